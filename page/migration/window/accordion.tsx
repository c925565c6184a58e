import { Component, type KeyboardEvent, type ReactNode } from "react";
import { KeyboardKeys } from "../../base";
import { Icon, IconGlyph } from "../../controls";
import "./accordion.css";

export interface AccordionSection {
  key: string;
  caption: ReactNode;
  content: ReactNode;
  expanded?: boolean;
}

interface AccordionProperties {
  id: string;
  header?: ReactNode;
  sections: readonly AccordionSection[];
  /** Marks sections that the window opens by itself. A click on their caption counts all the same. */
  disableSections?: boolean;
  /** Without it, the accordion keeps by itself which sections are open. */
  onSectionExpand?(key: string, expand: boolean): void;
}

/** Sections below each other that open and close by their captions. */
export class Accordion extends Component<AccordionProperties, { expanded: ReadonlySet<string> }> {
  override state = {
    expanded: new Set(this.props.sections.filter((each) => each.expanded).map(({ key }) => key)),
  };

  override render(): ReactNode {
    const { header, id, sections } = this.props;
    return (
      <div id={id} className="accordion">
        {header && <h2 className="header">{header}</h2>}
        {sections.map(this.renderSection)}
      </div>
    );
  }

  private renderSection = (section: AccordionSection): ReactNode => {
    const { disableSections, onSectionExpand } = this.props;
    const { caption, content, key } = section;
    const expanded = onSectionExpand ? Boolean(section.expanded) : this.state.expanded.has(key);
    const look = disableSections ? "disabled" : expanded ? "collapsible" : "expandable";
    const toggle = () => this.toggle(key, !expanded);
    return (
      <div key={key} className="section" data-key={key}>
        <div
          className={`sub-header ${look}`}
          role="button"
          tabIndex={0}
          aria-expanded={expanded}
          onClick={toggle}
          onKeyDown={(event: KeyboardEvent) => {
            if (event.key !== KeyboardKeys.Enter && event.key !== KeyboardKeys.Space) return;
            event.preventDefault();
            toggle();
          }}
        >
          <Icon src={expanded ? IconGlyph.ChevronDown : IconGlyph.ChevronRight} />
          {caption}
        </div>
        <div className={`content ${expanded ? "expanded" : "collapsed"}`}>{content}</div>
      </div>
    );
  };

  private toggle(key: string, expand: boolean): void {
    const { onSectionExpand } = this.props;
    if (onSectionExpand) {
      onSectionExpand(key, expand);
      return;
    }
    this.setState(({ expanded }) => {
      const others = [...expanded].filter((each) => each !== key);
      return { expanded: new Set(expand ? [...others, key] : others) };
    });
  }
}
