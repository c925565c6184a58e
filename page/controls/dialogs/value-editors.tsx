import { cloneElement, type ReactElement, type ReactNode } from "react";
import { CheckState, CommonDialogValueOption, clampValue, toNumericValue } from "../../base";
import { Button } from "../button";
import { CheckList } from "../check-list";
import { Checkbox } from "../checkbox";
import { Container } from "../container";
import { Divider } from "../divider";
import { Dropdown } from "../dropdown";
import { DropdownItem } from "../dropdown-item";
import { FileSelector } from "../file-selector";
import { Icon } from "../icon";
import { Input } from "../input";
import { Label } from "../label";
import { ContentAlignment } from "../layout";
import { MatrixEditor } from "../matrix-editor";
import { ProgressIndicator } from "../progress-indicator";
import { RelationList } from "../relation-list";
import { UpDown } from "../up-down";
import { hasOption } from "./dialog-layout";
import type { CheckListEntry, DialogValue } from "./dialog-values";

/** What an editor may ask of the form it stands in. */
export interface EditorHost {
  /** Stores an edit, validates and tells the owner: of the new value, or of each one `reported`. */
  store(newValue: unknown, ...reported: unknown[]): void;
  /** Stores without telling the owner, and runs the follow-up once the new value is drawn. */
  storeQuietly(newValue: unknown, followUp?: () => void): void;
  /** Tells the owner of an entry that the editor has changed itself. */
  reportEntry(data: CheckListEntry["data"]): void;
  accept(): void;
  leaveText(text: string): void;
  click(): void;
  selectEntry(id: string | number): void;
  openEntryMenu(event: MouseEvent, id: string | number | undefined): void;
}

/** What a custom editor gets from the form, besides its own properties. */
export interface CustomEditorProperties<T> {
  values?: T;
  onDataChange?(newValue: T, followUp?: () => void): void;
}

/**
 * Draws the editor of a value. `id` is the key of the value, or of the field it edits; the name is what
 * screen readers tell.
 */
export function renderEditor(
  id: string,
  value: DialogValue,
  host: EditorHost,
  name?: string,
): ReactNode {
  const render = (editors[value.type] ?? editors.text) as Editor<DialogValue>;
  return render(id, value, host, name);
}

type Editor<T extends DialogValue> = (
  id: string,
  value: T,
  host: EditorHost,
  name?: string,
) => ReactNode;

const editors: { [K in DialogValue["type"]]: Editor<Extract<DialogValue, { type: K }>> } = {
  text: (id, value, host, name) => (
    <Container
      className="inputWithProgress"
      crossAlignment={ContentAlignment.Center}
      fixedScrollbars={false}
    >
      <Input
        id={id}
        className={value.isCode ? "valueEditor code" : "valueEditor"}
        aria-label={name}
        value={textOf(value.value)}
        placeholder={value.placeholder}
        multiLine={value.multiLine}
        multiLineCount={value.multiLineCount}
        password={value.obfuscated}
        spellCheck={false}
        disabled={hasOption(value, CommonDialogValueOption.Disabled)}
        readOnly={hasOption(value, CommonDialogValueOption.ReadOnly)}
        autoFocus={hasOption(value, CommonDialogValueOption.AutoFocus)}
        onChange={(_event, props) => host.store(props.value)}
        onConfirm={() => host.accept()}
        onBlur={() => host.leaveText(textOf(value.value))}
      />
      {value.showLoading && (
        <ProgressIndicator
          linear
          backgroundOpacity={0.95}
          indicatorWidth={40}
          indicatorHeight={7}
        />
      )}
    </Container>
  ),

  boolean: (id, value, host) => (
    <Checkbox
      id={id}
      className="valueEditor"
      caption={value.label ?? value.caption}
      checkState={value.value === true ? CheckState.Checked : CheckState.Unchecked}
      disabled={hasOption(value, CommonDialogValueOption.Disabled)}
      onChange={(state) => host.store(state === CheckState.Checked)}
    />
  ),

  number: (id, value, host, name) => (
    <UpDown
      id={id}
      className="valueEditor"
      aria-label={name}
      value={value.value}
      placeholder={value.placeholder}
      nullable={value.placeholder !== undefined || undefined}
      step={1}
      min={value.min}
      max={value.max}
      onChange={(newValue) => {
        const typed = typeof newValue === "string" ? toNumericValue(newValue, true) : newValue;
        const number = value.whole && typeof typed === "number" ? Math.trunc(typed) : typed;
        // A field may be empty where a placeholder says what holds then.
        const isEmpty = number === undefined && value.placeholder !== undefined;
        // The field shows no more than the bounds allow, so no more is stored.
        host.store(
          isEmpty ? undefined : clampValue<number | bigint>(number ?? 0, value.min, value.max),
        );
      }}
      onConfirm={() => host.accept()}
    />
  ),

  choice: (id, value, host, name) => {
    const { choices, optional, trailingDescription, value: chosen } = value;
    const isForeign = Boolean(chosen) && !choices.includes(chosen as string);
    const dropdown = (
      <Dropdown
        id={id}
        className="valueEditor"
        aria-label={name}
        selection={chosen || undefined}
        selectedContent={isForeign ? <Label caption={chosen} /> : undefined}
        optional={optional}
        disabled={hasOption(value, CommonDialogValueOption.Disabled)}
        autoFocus={hasOption(value, CommonDialogValueOption.AutoFocus)}
        onSelect={(_final, selection) => host.store([...selection][0] ?? "")}
      >
        {choices.map((choice) => (
          <DropdownItem key={choice} id={choice} caption={choice} />
        ))}
      </Dropdown>
    );

    return trailingDescription ? (
      <Container
        className="choiceWithDescription"
        crossAlignment={ContentAlignment.Center}
        fixedScrollbars={false}
      >
        {dropdown}
        <Label className="choiceDescription" caption={trailingDescription} />
      </Container>
    ) : (
      dropdown
    );
  },

  set: (id, value, host, name) => (
    <Dropdown
      id={id}
      className="valueEditor"
      aria-label={name}
      multiSelect
      selection={new Set(value.value)}
      disabled={hasOption(value, CommonDialogValueOption.Disabled)}
      autoFocus={hasOption(value, CommonDialogValueOption.AutoFocus)}
      onSelect={(_final, selection) => host.store([...selection])}
    >
      {value.tagSet.map((tag) => (
        <DropdownItem key={tag} id={tag} caption={tag} tagStyle={value.tagStyles?.get(tag)} />
      ))}
    </Dropdown>
  ),

  resource: (id, value, host, name) => (
    <FileSelector
      id={id}
      className="valueEditor"
      aria-label={name}
      path={value.value}
      placeholder={value.placeholder}
      filters={value.filters}
      multiSelection={value.multiSelection ?? false}
      canSelectFiles={value.canSelectFiles ?? true}
      canSelectFolders={value.canSelectFolders ?? false}
      doRead={value.doRead ?? false}
      onChange={([file]) => host.store(file?.name ?? "", file)}
      onConfirm={() => host.accept()}
    />
  ),

  checkList: (_id, value, host, name) => (
    <CheckList
      aria-label={name}
      entries={value.checkList ?? []}
      onToggle={(data) => host.reportEntry(data)}
    />
  ),

  relation: (_id, value, host, name) => (
    <RelationList
      aria-label={name}
      relation={value}
      onSelect={(entry) => host.selectEntry(entry)}
      onContextMenu={(event, entry) => host.openEntryMenu(event, entry)}
    />
  ),

  matrix: (_id, value, host, name) => (
    <MatrixEditor
      aria-label={name}
      value={value.value ?? {}}
      onChange={(matrix, names) => host.store(matrix, ...names)}
    />
  ),

  custom: (_id, { component, value }, host) => {
    const element = typeof component === "function" ? component() : component;

    return (
      element &&
      cloneElement(element as ReactElement<CustomEditorProperties<unknown>>, {
        values: value,
        onDataChange: (newValue, followUp) => host.storeQuietly(newValue, followUp),
      })
    );
  },

  separator: () => <Divider className="separatorTitleUnderline" thickness={1} />,

  description: (_id, { caption, value }) => (
    <Label
      className="description"
      wrap
      caption={typeof value === "number" ? value.toLocaleString() : (value ?? caption)}
    />
  ),

  button: (id, value, host) => {
    const caption = value.value ?? value.caption;

    return (
      <Button
        id={id}
        className="valueEditor"
        imageOnly={Boolean(value.icon) && !caption}
        disabled={hasOption(value, CommonDialogValueOption.Disabled)}
        onClick={() => host.click()}
      >
        {value.icon && <Icon src={value.icon} width={16} height={16} />}
        {caption}
      </Button>
    );
  },
};

/** Values of unknown kinds are edited as text, whatever they hold. */
function textOf(value: unknown): string {
  return value === undefined || value === null ? "" : String(value);
}
