import type { ReactNode, RefObject } from "react";
import { AccordionItem } from "./accordion-item";
import {
  type AccordionAction,
  type AccordionCommand,
  AccordionSection,
  renderActions,
} from "./accordion-section";
import { ComponentBase, type ComponentProperties } from "./component-base";
import { Container } from "./container";
import { Label } from "./label";
import { ContentAlignment, Orientation } from "./layout";
import { type PaneRecord, SplitContainer, type SplitPane } from "./split-container";
import "./accordion.css";

export interface AccordionSectionDescription {
  id?: string;
  caption?: string;
  content?: ReactNode;
  expanded?: boolean;
  /** Shows the content faded. */
  dimmed?: boolean;
  actions?: AccordionAction[];
  initialSize?: number;
  minSize?: number;
  maxSize?: number;
  stretch?: boolean;
  resizable?: boolean;
  ref?: RefObject<AccordionSection | null>;
}

export interface AccordionProperties extends ComponentProperties {
  caption?: string;
  actions?: AccordionAction[];
  sections?: AccordionSectionDescription[];
  /** The height of a collapsed section: its title alone. */
  sectionClosedSize?: number;
  footer?: ReactNode;

  onSectionExpand?(props: Readonly<AccordionProperties>, id: string, expand: boolean): void;
  onSectionAction?(command: AccordionCommand): void;
  /** Gets the open sections: a closed one has the height of its title, and keeps its own. */
  onSectionResize?(props: Readonly<AccordionProperties>, panes: PaneRecord[]): void;
}

/** Stacks sections that can be opened, closed and resized. Its owner keeps how they stand. */
export class Accordion extends ComponentBase<AccordionProperties> {
  static readonly Item = AccordionItem;
  static readonly sectionClosedSize = 22;

  constructor(props: AccordionProperties) {
    super(props);

    this.addHandledProperties(
      "caption",
      "actions",
      "sections",
      "sectionClosedSize",
      "footer",
      "onSectionExpand",
      "onSectionAction",
      "onSectionResize",
    );
  }

  override render(): ReactNode {
    const { actions, caption, footer, onSectionAction, sections = [] } = this.props;

    return (
      <Container
        className={this.getEffectiveClassNames(["accordion"])}
        orientation={Orientation.TopDown}
        {...this.unhandledProperties}
      >
        <Container
          className="actions"
          mainAlignment={ContentAlignment.End}
          crossAlignment={ContentAlignment.Center}
          fixedScrollbars={false}
        >
          {caption && <Label className="title" caption={caption} />}
          {renderActions(actions, (command) => onSectionAction?.(command))}
        </Container>
        <SplitContainer
          className="accordionContent"
          orientation={Orientation.TopDown}
          panes={sections.map(this.createPane)}
          onPaneResized={this.handleResize}
        />
        {footer && <Label className="footer">{footer}</Label>}
      </Container>
    );
  }

  private handleResize = (panes: PaneRecord[]): void => {
    const { onSectionResize, sections = [] } = this.props;
    const open = panes.filter((_pane, index) => sections[index].expanded !== false);
    onSectionResize?.(this.props, open);
  };

  private createPane = (section: AccordionSectionDescription): SplitPane => {
    const { actions, caption, content, dimmed, expanded = true, id = "", ref } = section;
    const { sectionClosedSize = Accordion.sectionClosedSize } = this.props;
    const { initialSize, maxSize, minSize = sectionClosedSize } = section;
    const sizes = expanded
      ? { initialSize, maxSize, minSize }
      : { initialSize: sectionClosedSize, maxSize: sectionClosedSize, minSize: sectionClosedSize };

    return {
      id: section.id,
      ...sizes,
      snap: true,
      stretch: section.stretch ?? false,
      resizable: section.resizable ?? false,
      collapsed: !expanded,
      content: (
        <AccordionSection
          ref={ref}
          id={section.id}
          caption={caption}
          dimmed={dimmed}
          expanded={expanded}
          actions={actions}
          onToggleExpandState={() => this.props.onSectionExpand?.(this.props, id, !expanded)}
          onAction={(command) => this.props.onSectionAction?.(command)}
        >
          {content}
        </AccordionSection>
      ),
    };
  };
}
