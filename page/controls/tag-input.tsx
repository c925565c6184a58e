import type {
  CSSProperties,
  DragEvent,
  KeyboardEvent,
  MouseEvent,
  ReactElement,
  ReactNode,
  RefObject,
} from "react";
import { DragEventType } from "../base";
import { Assets } from "./assets";
import { Button, type ButtonProperties } from "./button";
import { ComponentBase, type ComponentProperties } from "./component-base";
import { Container } from "./container";
import { Icon } from "./icon";
import { Label } from "./label";
import { ContentWrap, type Orientation } from "./layout";
import "./tag-input.css";

export interface Tag {
  id: string;
  caption: string;
  picture?: ReactElement;
  style?: CSSProperties;
}

export interface TagInputProperties extends ComponentProperties {
  tags?: Tag[];
  removable?: boolean;
  orientation?: Orientation;
  innerRef?: RefObject<HTMLDivElement | null>;

  /** Whether the tag that is being dragged over may be dropped. */
  canAdd?(props: Readonly<TagInputProperties>): boolean;
  onAdd?(caption: string, props: Readonly<TagInputProperties>): void;
  onRemove?(id: string, props: Readonly<TagInputProperties>): void;
}

/** What a dragged tag carries. */
const tagDataType = "text/tag";

/** A list of tags, which can be dragged from one list to another. */
export class TagInput extends ComponentBase<TagInputProperties> {
  constructor(props: TagInputProperties) {
    super(props);

    this.addHandledProperties(
      "tags",
      "removable",
      "onAdd",
      "onRemove",
      "orientation",
      "canAdd",
      "innerRef",
    );
    this.connectDragEvents();
  }

  override render(): ReactNode {
    const { children, innerRef, orientation, removable, tags } = this.props;

    return (
      <Container
        innerRef={innerRef}
        className={this.getEffectiveClassNames(["tagInput"])}
        orientation={orientation}
        wrap={ContentWrap.Wrap}
        {...this.unhandledProperties}
      >
        {tags?.map((tag) => (
          <Label key={tag.id} className="tag" style={tag.style} draggable>
            {tag.picture}
            <span className="ellipsis" data-tooltip="expand">
              {tag.caption}
            </span>
            {removable && (
              <Button
                id={tag.id}
                imageOnly
                aria-label={`Remove ${tag.caption}`}
                onClick={this.handleRemoveClick}
              >
                <Icon src={Assets.misc.closeIcon} />
              </Button>
            )}
          </Label>
        ))}
        {children}
      </Container>
    );
  }

  protected override handleDragEvent(type: DragEventType, event: DragEvent): boolean {
    const { canAdd, onAdd, tags } = this.props;
    const element = event.currentTarget;
    const data = event.dataTransfer;

    switch (type) {
      case DragEventType.Start: {
        if (data) {
          data.setData(tagDataType, (event.target as HTMLElement).textContent.trim());
          data.effectAllowed = "copy";
        }
        break;
      }

      case DragEventType.Over: {
        if (data) {
          const isTag = data.items.length === 1 && data.items[0].type === tagDataType;
          data.dropEffect = isTag && (canAdd?.(this.props) ?? true) ? "copy" : "none";
          event.preventDefault();
        }
        break;
      }

      case DragEventType.Enter: {
        element.classList.add("dropTarget");
        break;
      }

      case DragEventType.Leave: {
        element.classList.remove("dropTarget");
        break;
      }

      case DragEventType.Drop: {
        event.preventDefault();
        element.classList.remove("dropTarget");
        const caption = data?.getData(tagDataType);
        if (caption !== undefined && !tags?.some((tag) => tag.caption === caption)) {
          onAdd?.(caption, this.props);
        }
        break;
      }
    }

    return true;
  }

  private handleRemoveClick = (
    event: MouseEvent | KeyboardEvent,
    props: ButtonProperties,
  ): void => {
    // A press beside the cross is rather meant for the tag.
    const isOnIcon = (event.target as HTMLElement).className === "vyr icon";
    if (isOnIcon || event.type === "keydown") {
      event.stopPropagation();
      this.props.onRemove?.(props.id ?? "", this.props);
    }
  };
}
