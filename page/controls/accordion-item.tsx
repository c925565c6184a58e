import type { KeyboardEvent, MouseEvent, ReactNode } from "react";
import { onActivationKey } from "./accordion-section";
import { ComponentBase, type ComponentProperties } from "./component-base";
import { Container } from "./container";
import { Icon } from "./icon";
import { IconGlyph } from "./icon-glyph";
import { Image } from "./image";
import { Label } from "./label";
import { ContentAlignment } from "./layout";

export interface AccordionItemProperties extends Omit<ComponentProperties, "onClose"> {
  caption?: string;
  picture?: string | IconGlyph | ReactNode;
  active?: boolean;
  closable?: boolean;

  onClose?(event: MouseEvent | KeyboardEvent, id?: string): void;
}

/** A row in a section. */
export class AccordionItem extends ComponentBase<AccordionItemProperties> {
  constructor(props: AccordionItemProperties) {
    super(props);

    this.addHandledProperties("caption", "picture", "active", "closable");
  }

  override render(): ReactNode {
    const { active, caption, closable } = this.props;

    return (
      <Container
        className={this.getEffectiveClassNames([
          "accordionItem",
          this.classFromProperty(active, "selected"),
          this.classFromProperty(closable, "closable"),
        ])}
        tabIndex={0}
        crossAlignment={ContentAlignment.Center}
        fixedScrollbars={false}
        {...this.unhandledProperties}
      >
        {closable && (
          <Icon
            src={IconGlyph.Close}
            role="button"
            tabIndex={0}
            data-tooltip="Close Editor"
            onClick={this.close}
            onKeyDown={onActivationKey(this.close)}
          />
        )}
        {this.renderPicture()}
        <Label caption={caption} />
      </Container>
    );
  }

  private renderPicture(): ReactNode {
    const { picture } = this.props;
    switch (typeof picture) {
      case "string":
        return <Image src={picture} width={20} height={20} />;
      case "number":
        return <Icon src={picture as IconGlyph} width={20} height={20} />;
      default:
        return picture;
    }
  }

  private close = (event: MouseEvent | KeyboardEvent): void => {
    event.stopPropagation();
    this.props.onClose?.(event, this.props.id);
  };
}
