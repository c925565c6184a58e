import type { ReactNode } from "react";
import {
  ComponentBase,
  type ComponentProperties,
  cellElement,
  cellIcon,
  Icon,
  type IconGlyph,
  Label,
} from "../../controls";
import "./page-frame.css";

/** The page of an administration document: a heading with a body below. */
export class AdministrationPageFrame extends ComponentBase {
  override render(): ReactNode {
    return (
      <div
        className={this.getEffectiveClassNames(["administrationPageFrame"])}
        {...this.unhandledProperties}
      >
        {this.props.children}
      </div>
    );
  }
}

export interface AdministrationPageHeadingProperties extends ComponentProperties {
  icon?: string | IconGlyph;
  heading: string;
  subtitle?: string;
  /** Beside the title, such as the choice of a report. */
  headerContent?: ReactNode;
  status?: ReactNode;
  actions?: ReactNode;
}

/** The top of an administration page: what it is, what it can do, and its key figures. */
export class AdministrationPageHeading extends ComponentBase<AdministrationPageHeadingProperties> {
  constructor(props: AdministrationPageHeadingProperties) {
    super(props);
    this.addHandledProperties(
      "icon",
      "heading",
      "subtitle",
      "headerContent",
      "status",
      "actions",
      "children",
    );
  }

  override render(): ReactNode {
    const { actions, children, headerContent, heading, icon, status, subtitle } = this.props;
    return (
      <header
        className={this.getEffectiveClassNames(["administrationPageHeading"])}
        {...this.unhandledProperties}
      >
        <div className="headerRow">
          <div className="identity">
            {icon !== undefined && <Icon src={icon} />}
            <h1>{heading}</h1>
            {subtitle && <p>{subtitle}</p>}
          </div>
          {headerContent}
          {(status !== undefined || actions !== undefined) && (
            <div className="end">
              {status}
              {actions}
            </div>
          )}
        </div>
        {children && <div className="figures">{children}</div>}
      </header>
    );
  }
}

/** A caption over its figures. */
export function FigureGroup(properties: { caption: string; children: ReactNode }): ReactNode {
  return (
    <dl className="figureGroup">
      <dt>{properties.caption}</dt>
      <dd>{properties.children}</dd>
    </dl>
  );
}

export function Figure(properties: { label?: string; value: string; tooltip?: string }): ReactNode {
  const { label, tooltip, value } = properties;
  return (
    <span className="figure" data-tooltip={tooltip}>
      {label && <Label caption={label} data-tooltip="inherit" />}
      <b data-tooltip="inherit">{value}</b>
    </span>
  );
}

export type Tone = "alert" | "warning" | "positive" | "informational" | "neutral";

/** A state in a word, for grids. The tone never says more than the word. */
export function pill(text: string, tone: Tone, icon?: IconGlyph): HTMLElement {
  return cellElement(`pill ${tone}`, icon && cellIcon(icon), text);
}

/** The same for pages. */
export function Pill(properties: { text: string; tone: Tone; icon?: IconGlyph }): ReactNode {
  const { icon, text, tone } = properties;
  return (
    <span className={`pill ${tone}`}>
      {icon && <Icon src={icon} />}
      {text}
    </span>
  );
}
