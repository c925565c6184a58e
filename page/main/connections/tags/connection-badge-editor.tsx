import type { ChangeEvent, ReactNode } from "react";
import { connectionBadgeColors } from "../../../app";
import {
  Assets,
  Button,
  type ButtonProperties,
  Container,
  ContentAlignment,
  ContentWrap,
  Dropdown,
  DropdownItem,
  IconButton,
  Input,
  type InputProperties,
  Label,
  Orientation,
  ValueEditCustom,
} from "../../../controls";
import { ConnectionTags } from "./connection-tags";
import type { TagDefinitions } from "./tag-definitions";
import "./connection-badge-editor.css";

const maxBadgeLength = 16;

interface BadgeValues {
  badges: TagDefinitions;
  /** The tag that is being named. Who goes on to OK without "Add" wants it, too. */
  draft?: TagDefinitions;
}

interface BadgeEditorState {
  newBadgeText: string;
  newBadgeColor: string;
}

/** Edits the tags that connections can have. */
export class ConnectionBadgeEditor extends ValueEditCustom<
  BadgeValues,
  ValueEditCustom<BadgeValues>["props"],
  BadgeEditorState
> {
  static readonly colors = connectionBadgeColors;

  override state = { newBadgeText: "", newBadgeColor: connectionBadgeColors[0] };

  override render(): ReactNode {
    const { newBadgeColor, newBadgeText } = this.state;
    return (
      <Container className="connectionBadgeEditor" orientation={Orientation.TopDown}>
        <Container className="badges" wrap={ContentWrap.Wrap} fixedScrollbars={false}>
          {Object.entries(this.badges).map(([name, backgroundColor]) => (
            <span
              key={name}
              className="tileTag badge"
              style={{ backgroundColor, color: ConnectionTags.foreground(backgroundColor) }}
            >
              <Label caption={name} />
              <IconButton
                id={name}
                icon={Assets.misc.close2Icon}
                tooltip="Delete badge"
                onClick={this.removeBadge}
              />
            </span>
          ))}
        </Container>
        <Container crossAlignment={ContentAlignment.Center} fixedScrollbars={false}>
          <Input
            id="newBadgeText"
            placeholder="Badge text"
            value={newBadgeText}
            onChange={this.changeText}
            onConfirm={this.addBadge}
          />
          <Dropdown
            id="newBadgeColor"
            aria-label="Color"
            iconOnly
            selection={newBadgeColor}
            onSelect={(_final, selection) =>
              this.changeDraft(newBadgeText, [...selection][0] ?? newBadgeColor)
            }
          >
            {connectionBadgeColors.map((color) => (
              <DropdownItem
                key={color}
                id={color}
                aria-label={color}
                picture={<span className="swatch" style={{ backgroundColor: color }} />}
              />
            ))}
          </Dropdown>
          <Button id="addBadge" caption="Add" data-tooltip="Add badge" onClick={this.addBadge} />
        </Container>
      </Container>
    );
  }

  private get badges(): TagDefinitions {
    return this.props.values?.badges ?? {};
  }

  private changeText = (_event: ChangeEvent, { value = "" }: InputProperties): void => {
    this.changeDraft(value.slice(0, maxBadgeLength), this.state.newBadgeColor);
  };

  private changeDraft(newBadgeText: string, newBadgeColor: string): void {
    this.setState({ newBadgeText, newBadgeColor });
    const name = newBadgeText.trim();
    const draft = name === "" ? undefined : { [name]: newBadgeColor };
    this.props.onDataChange?.({ badges: this.badges, draft });
  }

  private addBadge = (): void => {
    const { values } = this.props;
    if (!values?.draft) return;
    this.props.onDataChange?.({ badges: allBadges(values) });
    this.setState({ newBadgeText: "" });
  };

  private removeBadge = (_event: unknown, { id = "" }: ButtonProperties): void => {
    const { [id]: _removed, ...badges } = this.badges;
    this.props.onDataChange?.({ badges, draft: this.props.values?.draft });
  };
}

export function allBadges({ badges, draft }: BadgeValues): TagDefinitions {
  return { ...badges, ...draft };
}

/** What is wrong with the tags; nothing when they can be stored. */
export function badgeProblem(badges: TagDefinitions): string | undefined {
  const seen = new Set<string>();
  for (const [text, color] of Object.entries(badges)) {
    const name = text.trim().toLowerCase();
    if (name === "" || text.length > maxBadgeLength) {
      return `Badge text must be between 1 and ${maxBadgeLength} characters.`;
    }
    if (seen.has(name)) return "Badge text must be unique.";
    seen.add(name);
    if (color.trim() === "") return "Badge color must not be empty.";
  }
  return undefined;
}
