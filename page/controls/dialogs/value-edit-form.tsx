import { Component, type CSSProperties, type ReactNode, type RefObject } from "react";
import { MessageType } from "../../base";
import { Container } from "../container";
import { Grid, GridCell } from "../grid";
import { Icon } from "../icon";
import { IconButton } from "../icon-button";
import { IconGlyph } from "../icon-glyph";
import { Label, Message } from "../label";
import { ContentAlignment, Orientation } from "../layout";
import { Tabview } from "../tabview";
import {
  type CellLayout,
  cellLayout,
  fieldLinks,
  groupSections,
  type SectionGroup,
  type SectionPart,
  sectionParts,
  type ValueRun,
} from "./dialog-layout";
import type { DialogSection, DialogValidation, DialogValue, DialogValues } from "./dialog-values";
import { type EditorHost, renderEditor } from "./value-editors";

interface ValueEditFormProperties {
  values: DialogValues;
  /** Sections and values for other contexts are left out. */
  contexts: ReadonlySet<string>;
  /** Names the field of a question that has no caption. */
  title?: string;
  description?: string[];
  messages: DialogValidation["messages"];
  innerRef: RefObject<HTMLDivElement | null>;

  hostOf(section: DialogSection, id: string, value: DialogValue): EditorHost;
  onSelectPage(pages: SectionGroup["pages"], id: string): void;
  onCaptionAction(key: string, value: DialogValue): void;
}

const fullWidth: CSSProperties = { gridColumn: "span 8" };

/** Draws the form of a `ValueEditDialog`: sections, groups and cells, and what is wrong in them. */
export class ValueEditForm extends Component<ValueEditFormProperties> {
  override render(): ReactNode {
    const { contexts, description, innerRef, values } = this.props;

    return (
      <Grid id="contentGrid" innerRef={innerRef} columns={8} rowGap={16} columnGap={16}>
        {description && description.length > 0 && (
          <GridCell className="dialogDescriptionCell" columnSpan={8}>
            <Container className="dialogDescription" orientation={Orientation.TopDown}>
              {description.map((line, index) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: lines may repeat, and stay in place
                <Label key={index} id={`caption${index}`} language="text" wrap caption={line} />
              ))}
            </Container>
          </GridCell>
        )}
        {groupSections(values, contexts).map(this.renderGroup)}
      </Grid>
    );
  }

  private renderGroup = (group: SectionGroup): ReactNode => {
    const { activePage, pages } = group;
    if (pages.length === 1) return this.renderSection(pages[0].key, pages[0].section);

    return (
      <GridCell key={pages[0].key} className="sectionGroup" columnSpan={8}>
        <Tabview
          stretchTabs
          selectedId={activePage}
          pages={pages.map(({ key, section }, index) => {
            const id = `page${index}`;

            return {
              id,
              caption: section.caption ?? "No Title",
              content:
                id === activePage ? (
                  <Grid
                    key={key}
                    className={section.expand ? "expand" : undefined}
                    columns={8}
                    rowGap={16}
                    columnGap={16}
                  >
                    {this.renderSection(key, section)}
                  </Grid>
                ) : undefined,
            };
          })}
          onSelectTab={(id) => this.props.onSelectPage(pages, id)}
        />
      </GridCell>
    );
  };

  private renderSection(key: string, section: DialogSection): ReactNode[] {
    const parts = sectionParts(section).map((part) => this.renderPart(key, section, part));
    if (section.caption && !section.groupName) {
      parts.unshift(
        <Label
          key={`${key}.title`}
          className="sectionTitle"
          style={fullWidth}
          caption={section.caption}
        />,
      );
    }

    return parts;
  }

  private renderPart(sectionKey: string, section: DialogSection, part: SectionPart): ReactNode {
    if ("run" in part) return this.renderRun(sectionKey, section, part.run);

    return (
      <GridCell key={`${sectionKey}.${part.key}`} columnSpan={8}>
        <details className="collapsibleValueGroup" open={part.expanded}>
          <summary>
            <Icon src={IconGlyph.ChevronRight} />
            {part.caption}
          </summary>
          <Grid className="collapsibleValueGroupContent" columns={8} rowGap={16} columnGap={16}>
            {part.runs.map((run) => this.renderRun(sectionKey, section, run))}
          </Grid>
        </details>
      </GridCell>
    );
  }

  /** The values that share a cell: their title, their editors and what is wrong with them. */
  private renderRun(sectionKey: string, section: DialogSection, run: ValueRun): ReactNode {
    const layout = cellLayout(run);
    if (!layout) return null;

    const { messages, title: dialogTitle } = this.props;
    const { columnSpan, editors, rowSpan, title } = layout;

    return (
      <GridCell
        key={`${sectionKey}.${run[0][0]}`}
        className={title || columnSpan === 8 ? "valueCell" : "valueCell untitled"}
        columnSpan={columnSpan}
        rowSpan={rowSpan}
        orientation={Orientation.TopDown}
        crossAlignment={ContentAlignment.Stretch}
      >
        {this.renderTitle(run[0][0], layout)}
        {editors.map(([key, value]) =>
          this.renderValue(section, key, value, value.caption || title || dialogTitle),
        )}
        {editors.map(
          ([key]) =>
            messages[key] && (
              <Message key={`${key}.message`} type={MessageType.Error} role="alert">
                {messages[key]}
              </Message>
            ),
        )}
      </GridCell>
    );
  }

  private renderTitle(runKey: string, { first, title }: CellLayout): ReactNode {
    const [key, value] = first;
    const { captionAction } = value;
    if (!title) return null;

    const label = (
      <Label
        className={value.type === "separator" ? "separatorTitle" : "valueTitle"}
        caption={title}
      />
    );

    return captionAction ? (
      <Container className="valueTitleRow" crossAlignment={ContentAlignment.Center}>
        {label}
        <IconButton
          id={`${runKey}CaptionAction`}
          icon={captionAction.icon}
          tooltip={captionAction.tooltip}
          className="captionAction"
          onClick={() => this.props.onCaptionAction(key, value)}
        />
      </Container>
    ) : (
      label
    );
  }

  private renderValue(
    section: DialogSection,
    key: string,
    value: DialogValue,
    name?: string,
  ): ReactNode {
    const link = fieldLinks(section).get(key);
    if (link && link.value === undefined) return null;

    const id = link?.id ?? key;
    const shown = link ? ({ ...value, value: link.value } as DialogValue) : value;

    return [
      <Container key={key} className="valueHost" fixedScrollbars={false}>
        {renderEditor(id, shown, this.props.hostOf(section, id, value), name)}
      </Container>,
      value.description && (
        <Label
          key={`${key}.description`}
          className="cellDescription"
          wrap
          caption={value.description}
        />
      ),
    ];
  }
}
