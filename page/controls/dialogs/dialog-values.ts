import type { CSSProperties, ReactElement } from "react";
import type { CheckState, CommonDialogValueOption } from "../../base";
import type { IconGlyph } from "../icon-glyph";
import type { PortalOptions } from "../popups/portal";
import type { ValueEditDialog } from "./value-edit-dialog";

/** A form as data. The dialog edits the record it is given in place. */
export interface DialogValues {
  /** The element id of the dialog. */
  id: string;
  sections: Map<string, DialogSection>;
}

export interface DialogSection {
  caption?: string;
  /** Neighbours with the same name become the pages of one tab view. */
  groupName?: string;
  /** The section is shown only while all of these are active. */
  contexts?: string[];
  /** A key holds no ".": that addresses a field of a relation's entry. */
  values: Record<string, DialogValue>;
  /** The page that its tab view shows first. */
  active?: boolean;
  /** The page fills the dialog. */
  expand?: boolean;
}

interface CommonValue {
  caption?: string;
  options?: CommonDialogValueOption[];
  /** Columns and rows of the form, which has eight columns. */
  horizontalSpan?: number;
  verticalSpan?: number;
  /** Stands under the editor. */
  description?: string;
  captionAction?: DialogCaptionAction;
}

/** A button beside the title of a value. */
export interface DialogCaptionAction {
  icon: string | IconGlyph;
  tooltip: string;
  onClick?(key: string, values: DialogValues, dialog: ValueEditDialog): void;
}

export interface TextValue extends CommonValue {
  type: "text";
  value?: string;
  placeholder?: string;
  multiLine?: boolean;
  multiLineCount?: number;
  /** Shows the text in the font of code. */
  isCode?: boolean;
  /** Masks the text like a password. */
  obfuscated?: boolean;
  /** Set by the dialog while the text is on its way. */
  showLoading?: boolean;
  onChange?(value: string, dialog: ValueEditDialog): void;
  onFocusLost?(value: string, dialog: ValueEditDialog): void;
}

export interface BooleanValue extends CommonValue {
  type: "boolean";
  value?: boolean;
  label?: string;
  onChange?(value: boolean, dialog: ValueEditDialog): void;
}

export interface NumberValue extends CommonValue {
  type: "number";
  value?: number | bigint;
  placeholder?: number | string;
  min?: number;
  max?: number;
  /** Leaves out fractions. */
  whole?: boolean;
  onChange?(value: number | bigint, dialog: ValueEditDialog): void;
}

export interface ChoiceValue extends CommonValue {
  type: "choice";
  /** The chosen text, empty for none. */
  value?: string;
  choices: string[];
  optional?: boolean;
  trailingDescription?: string;
  onChange?(value: string, dialog: ValueEditDialog): void;
}

export interface SetValue extends CommonValue {
  type: "set";
  value?: string[];
  tagSet: string[];
  tagStyles?: Map<string, CSSProperties>;
  onChange?(value: string[], dialog: ValueEditDialog): void;
}

export interface ResourceValue extends CommonValue {
  type: "resource";
  /** The path of a file or folder. */
  value?: string;
  filters?: Record<string, string[]>;
  multiSelection?: boolean;
  canSelectFiles?: boolean;
  canSelectFolders?: boolean;
  placeholder?: string;
  doRead?: boolean;
  onChange?(file: File | undefined, dialog: ValueEditDialog): void;
}

export interface CheckListEntry {
  data: { id: string; caption: string; checkState?: CheckState };
}

export interface CheckListValue extends CommonValue {
  type: "checkList";
  value?: undefined;
  checkList?: CheckListEntry[];
  onChange?(data: CheckListEntry["data"]): void;
}

export type RelationEntry = Record<string, unknown>;

/** A list of records, whose active entry is edited by other values of the section. */
export interface RelationValue extends CommonValue {
  type: "relation";
  value?: RelationEntry[];
  active?: string | number;
  /** The field that identifies an entry. */
  listItemId?: string;
  listItemCaptionFields?: string[];
  /** Which value edits which field, by field name. */
  relations?: Record<string, string>;
  onChange?(value: unknown, dialog: ValueEditDialog): void;
}

export interface MatrixValue extends CommonValue {
  type: "matrix";
  value?: Record<string, string>;
  /** Gets the name that was added, edited or removed. */
  onChange?(name: string, dialog: ValueEditDialog): void;
}

export interface CustomValue extends CommonValue {
  type: "custom";
  value?: unknown;
  /** Drawn with the properties of `CustomEditorProperties` added. */
  component?: ReactElement | (() => ReactElement);
}

export interface SeparatorValue extends CommonValue {
  type: "separator";
  value?: undefined;
  /** What follows up to the next such separator can be folded away. */
  collapsible?: boolean;
  expanded?: boolean;
}

export interface DescriptionValue extends CommonValue {
  type: "description";
  value?: string | number;
}

export interface ButtonValue extends CommonValue {
  type: "button";
  value?: string;
  icon?: string | IconGlyph;
  onClick?(key: string, values: DialogValues, dialog: ValueEditDialog): void;
}

export type DialogValue =
  | TextValue
  | BooleanValue
  | NumberValue
  | ChoiceValue
  | SetValue
  | ResourceValue
  | CheckListValue
  | RelationValue
  | MatrixValue
  | CustomValue
  | SeparatorValue
  | DescriptionValue
  | ButtonValue;

export interface DialogValidation {
  /** What is wrong, by value key. Empty for a valid form. */
  messages: Record<string, string>;
  /** The messages are about something outside the form: the next try may go well without an edit. */
  mayRetry?: boolean;
  /** Contexts to activate, so that the user can see what is meant. */
  requiredContexts?: string[];
}

export interface DialogShowOptions {
  title?: string;
  heading?: string;
  description?: string[];
  contexts?: string[];
  /** The dialog takes the size of its content. */
  autoResize?: boolean;
  autoMinWidth?: boolean;
  options?: PortalOptions;
}
