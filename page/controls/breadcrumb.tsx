import { Fragment, type KeyboardEvent, type MouseEvent, type ReactNode } from "react";
import { classNames } from "../base";
import { Button } from "./button";
import { ComponentBase, type ComponentProperties } from "./component-base";
import { Container } from "./container";
import { Label } from "./label";
import "./breadcrumb.css";

export interface BreadcrumbSegment {
  id: number;
  caption?: string;
  className?: string;
  selected?: boolean;
  disabled?: boolean;
}

export interface BreadcrumbProperties extends Omit<ComponentProperties, "onSelect"> {
  path?: BreadcrumbSegment[];
  /** Stands behind every segment. */
  separator?: ReactNode;
  /** Ends the path with a button "…" for more. */
  showPicker?: boolean;

  /** Gets the ids of the path up to the chosen segment. */
  onSelect?(path: number[]): void;
}

/** Shows a path; a click on a segment chooses the path that ends there. */
export class Breadcrumb extends ComponentBase<BreadcrumbProperties> {
  constructor(props: BreadcrumbProperties) {
    super(props);

    this.addHandledProperties("path", "separator", "showPicker");
  }

  override render(): ReactNode {
    const { children, path = [], showPicker = false } = this.props;

    return (
      <Container
        className={this.getEffectiveClassNames(["breadcrumb"])}
        fixedScrollbars={false}
        {...this.unhandledProperties}
      >
        {children ?? path.map(this.renderSegment)}
        {!children && showPicker && <Button className="picker" caption="..." appearance="flat" />}
      </Container>
    );
  }

  private renderSegment = (segment: BreadcrumbSegment): ReactNode => {
    const { caption, className, disabled, id, selected } = segment;
    const { separator } = this.props;

    return (
      <Fragment key={id}>
        <Button
          id={String(id)}
          appearance="flat"
          className={classNames("breadcrumbItem", className, selected && "selected")}
          disabled={disabled}
          caption={caption}
          onClick={this.selectSegment}
        />
        {typeof separator === "string" ? (
          <Label className="separator" caption={separator} />
        ) : (
          separator
        )}
      </Fragment>
    );
  };

  private selectSegment = (event: MouseEvent | KeyboardEvent): void => {
    const { path = [] } = this.props;
    const index = path.findIndex(({ id }) => String(id) === event.currentTarget.id);
    this.props.onSelect?.(path.slice(0, index + 1).map(({ id }) => id));
  };
}
