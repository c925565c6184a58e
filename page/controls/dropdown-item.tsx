import type { CSSProperties, ReactElement, ReactNode } from "react";
import { CheckState } from "../base";
import { Checkbox } from "./checkbox";
import { ComponentBase, type ComponentProperties } from "./component-base";
import { Container } from "./container";
import { Label } from "./label";
import { ContentAlignment, Orientation } from "./layout";

export interface DropdownItemProperties extends ComponentProperties {
  caption?: string;
  picture?: ReactElement;
  /** Shown under the list, if the drop-down shows descriptions. */
  description?: string;
  /** Highlighted as the entry that a key or click would choose. */
  selected?: boolean;
  /** Draws a check box. */
  checked?: boolean;
  /** Comes back when the entry is chosen. */
  payload?: unknown;
  /** The look of the entry's tag in a drop-down with several choices. */
  tagStyle?: CSSProperties;
}

/** An entry of a drop-down list. */
export class DropdownItem extends ComponentBase<DropdownItemProperties> {
  constructor(props: DropdownItemProperties) {
    super(props);

    this.addHandledProperties(
      "caption",
      "picture",
      "description",
      "selected",
      "checked",
      "payload",
      "tagStyle",
    );
  }

  override render(): ReactNode {
    return (
      <Container
        className={this.getEffectiveClassNames([
          "dropdownItem",
          "ellipsis",
          "verticalCenterContent",
          this.classFromProperty(this.props.selected, "selected"),
        ])}
        fixedScrollbars={false}
        {...this.unhandledProperties}
      >
        {this.props.children ?? this.renderContent()}
      </Container>
    );
  }

  private renderContent(): ReactNode {
    const { caption, checked, picture } = this.props;
    if (checked !== undefined) {
      return (
        <Checkbox
          caption={caption}
          checkState={checked ? CheckState.Checked : CheckState.Unchecked}
          ignoreExternalEvents
        />
      );
    }

    return picture ? (
      <PictureAndCaption picture={picture} caption={caption} />
    ) : (
      <Label caption={caption} />
    );
  }
}

/** The picture of an entry with its caption, as the list and the closed view show it. */
export function PictureAndCaption(properties: {
  picture: ReactElement;
  caption?: string;
  tooltip?: string;
}): ReactNode {
  const { caption, picture, tooltip } = properties;

  return (
    <Container
      className="pictureAndCaption"
      orientation={Orientation.LeftToRight}
      crossAlignment={ContentAlignment.Center}
      fixedScrollbars={false}
      data-tooltip={tooltip}
    >
      {picture}
      {caption && <Label caption={caption} />}
    </Container>
  );
}
