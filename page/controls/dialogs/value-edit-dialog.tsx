import { type CSSProperties, createRef, type ReactElement, type ReactNode } from "react";
import { CheckState, DialogResponseClosure } from "../../base";
import { Button, type ButtonProperties } from "../button";
import { Checkbox } from "../checkbox";
import { ComponentBase, type ComponentProperties } from "../component-base";
import { Container } from "../container";
import { focusableElements } from "../focus";
import { Icon } from "../icon";
import { IconGlyph } from "../icon-glyph";
import { Label } from "../label";
import { Menu, MenuItem } from "../popups/menu";
import { ProgressIndicator } from "../progress-indicator";
import { canRemoveActiveEntry, removeActiveEntry } from "../relation-list";
import { Dialog } from "./dialog";
import { groupSections, type SectionGroup, storeValue } from "./dialog-layout";
import type {
  DialogSection,
  DialogShowOptions,
  DialogValidation,
  DialogValue,
  DialogValues,
  RelationValue,
} from "./dialog-values";
import { ValueEditForm } from "./value-edit-form";
import type { EditorHost } from "./value-editors";
import "./value-edit-dialog.css";

type Payload = Record<string, unknown>;

export interface ValueEditDialogProperties extends ComponentProperties {
  container?: HTMLElement;
  advancedActionCaption?: string;
  confirmCaption?: string;
  customFooter?: ReactElement;

  /** `closing` is false after an edit and true when the user accepts. */
  onValidate?(
    closing: boolean,
    values: DialogValues,
    payload?: Payload,
  ): DialogValidation | Promise<DialogValidation>;

  /** An answer of false to an accepted form keeps the dialog open. */
  onClose?(closure: DialogResponseClosure, values: DialogValues, payload?: Payload): unknown;
  advancedAction?(values: DialogValues, props: Readonly<ButtonProperties>): void;
  onToggleAdvanced?(checked: boolean): void;
  onSelectTab?(caption: string): void;
}

interface ValueEditDialogState {
  title?: string;
  heading?: string;
  description?: string[];
  values: DialogValues;
  activeContexts: ReadonlySet<string>;
  validations: DialogValidation;
  preventConfirm: boolean;
  /** What was accepted is being checked or carried out. */
  isWorking?: boolean;
  /** It cannot be called back any more. */
  isStoring?: boolean;
  data?: Payload;
  autoResize?: boolean;
  autoMinWidth?: boolean;
  /** The caption of the advanced button, once it was changed. */
  actionText?: string;
}

/** The one context that the dialog sets itself. It outlives the dialog's closing. */
const advancedContext = "advanced";

/**
 * Edits a form that is described as data. The given record is edited in place, and everything on
 * screen is derived from it at each drawing.
 */
export class ValueEditDialog extends ComponentBase<
  ValueEditDialogProperties,
  ValueEditDialogState
> {
  override state: ValueEditDialogState = {
    values: { id: "", sections: new Map() },
    activeContexts: new Set(),
    validations: { messages: {} },
    preventConfirm: false,
  };

  private readonly dialogRef = createRef<Dialog>();
  private readonly formRef = createRef<HTMLDivElement>();
  private readonly entryMenuRef = createRef<Menu>();

  /** Only the latest validation counts, whichever comes back last. */
  private lastValidation = 0;
  /** Stands for the acceptance under way. */
  private accepting?: symbol;
  /** Holds at once, while the state may still wait to be applied. */
  private isConfirmPrevented = false;

  constructor(props: ValueEditDialogProperties) {
    super(props);

    this.addHandledProperties(
      "id",
      "advancedActionCaption",
      "confirmCaption",
      "customFooter",
      "onValidate",
      "advancedAction",
      "onToggleAdvanced",
      "onSelectTab",
    );
  }

  /** What the user is looking at stays in place, whatever appears or goes below it. */
  override getSnapshotBeforeUpdate(): number | null {
    return this.scrollArea?.scrollTop ?? null;
  }

  override componentDidUpdate(_props: unknown, _state: unknown, scrollTop: number | null): void {
    if (this.scrollArea && scrollTop !== null) {
      this.scrollArea.scrollTop = scrollTop;
    }
  }

  show(values: DialogValues, options?: DialogShowOptions, payload?: Payload): void {
    const { autoMinWidth, autoResize, contexts = [], description, heading, title } = options ?? {};
    this.lastValidation++;
    this.isConfirmPrevented = false;
    this.setState(
      ({ activeContexts }) => ({
        title,
        heading,
        description,
        values,
        activeContexts: new Set(
          activeContexts.has(advancedContext) ? [...contexts, advancedContext] : contexts,
        ),
        validations: { messages: {} },
        preventConfirm: false,
        data: payload,
        autoResize,
        autoMinWidth,
      }),
      () => this.dialogRef.current?.open(options?.options),
    );
  }

  get activeContexts(): ReadonlySet<string> {
    return this.state.activeContexts;
  }

  getDialogValues(): DialogValues {
    return this.state.values;
  }

  setDialogValues(values: DialogValues): void {
    this.setState({ values });
  }

  updateActiveContexts(changes: { add?: string[]; remove?: string[] }): void {
    this.setState(({ activeContexts }) => {
      const contexts = new Set([...activeContexts, ...(changes.add ?? [])]);
      for (const context of changes.remove ?? []) {
        contexts.delete(context);
      }
      return { activeContexts: contexts };
    });
  }

  /** Sets a text or choice. A choice also learns to offer it. */
  updateInputValue(text: string, key: string): void {
    this.updateValues(key, (value) => {
      if (value.type === "text") {
        value.value = text;
        value.showLoading = false;
        return true;
      }

      if (value.type === "choice") {
        value.value = text;
        if (!value.choices.includes(text)) {
          value.choices.push(text);
        }
        return true;
      }

      return false;
    });
  }

  /** Shows a text, e.g. "Loading...", until `updateInputValue` brings the real one. */
  beginValueUpdating(text: string, key: string): void {
    this.updateValues(key, (value) => {
      if (value.type === "text") {
        value.value = text;
        value.showLoading = true;
      }
      return value.type === "text";
    });
  }

  /** Takes effect with the next drawing. */
  updateInputDescription(description: string, key: string): void {
    for (const { values } of this.state.values.sections.values()) {
      const value = values[key];
      if (value && ["text", "choice", "checkList"].includes(value.type)) {
        value.description = description;
      }
    }
  }

  updateDropdownValue(choices: string[], chosen: string, key: string): void {
    this.updateValues(key, (value) => {
      if (value.type === "choice") {
        value.choices = choices;
        value.value = chosen;
      }
      return value.type === "choice";
    });
  }

  updateSetValue(
    tagSet: string[],
    chosen: string[],
    key: string,
    tagStyles?: Map<string, CSSProperties>,
  ): void {
    this.updateValues(key, (value) => {
      if (value.type === "set") {
        value.tagSet = tagSet;
        value.value = chosen;
        value.tagStyles = tagStyles;
      }
      return value.type === "set";
    });
  }

  changeAdvActionText(text: string): void {
    this.setState({ actionText: text });
  }

  preventConfirm(flag: boolean): void {
    this.isConfirmPrevented = flag;
    this.setState({ preventConfirm: flag });
  }

  override render(): ReactNode {
    const { activeContexts, autoMinWidth, autoResize, description, heading } = this.state;
    const { title, validations, values } = this.state;

    return (
      <>
        <Dialog
          ref={this.dialogRef}
          id={this.props.id ?? values.id}
          className={this.getEffectiveClassNames([
            "valueEditDialog",
            autoResize && "autoResize",
            autoMinWidth && "autoMinWidth",
          ])}
          caption={
            <>
              <Icon src={IconGlyph.Terminal} />
              <Label caption={title} />
            </>
          }
          header={heading && <Label id="dialogHeading" wrap caption={heading} />}
          content={
            <ValueEditForm
              innerRef={this.formRef}
              values={values}
              contexts={activeContexts}
              title={title}
              description={description}
              messages={validations.messages}
              hostOf={(...place) => this.editorHost(...place)}
              onSelectPage={(pages, page) => this.selectPage(pages, page)}
              onCaptionAction={(key, { captionAction }) =>
                captionAction?.onClick?.(key, this.state.values, this)
              }
            />
          }
          actions={{ begin: this.renderAdvancedActions(), end: this.renderButtons() }}
          disabled={this.state.isStoring}
          {...this.unhandledProperties}
          onClose={this.handleClose}
        />
        <Menu
          ref={this.entryMenuRef}
          isItemDisabled={(_item, relation) => !canRemoveActiveEntry(relation as RelationValue)}
          onItemClick={this.handleEntryMenu}
        >
          <MenuItem command={{ title: "Remove Selected Entry", command: "removeEntry" }} />
        </Menu>
      </>
    );
  }

  private get scrollArea(): Element | null | undefined {
    return this.formRef.current?.closest(".content");
  }

  private renderAdvancedActions(): ReactElement[] {
    const { advancedAction, advancedActionCaption, customFooter } = this.props;
    const { actionText, activeContexts, isWorking } = this.state;
    const result: ReactElement[] = [];
    if (advancedActionCaption) {
      result.push(
        advancedAction ? (
          <Button
            key="advanced"
            id="advanced-btn"
            caption={actionText ?? advancedActionCaption}
            onClick={(_event, props) => advancedAction(this.state.values, props)}
          />
        ) : (
          <Checkbox
            key="advanced"
            id="show-advanced"
            caption={advancedActionCaption}
            checkState={
              activeContexts.has(advancedContext) ? CheckState.Checked : CheckState.Unchecked
            }
            onChange={this.handleAdvancedChange}
          />
        ),
      );
    }
    if (customFooter) {
      result.push(<Container key="custom">{customFooter}</Container>);
    }
    if (isWorking) {
      result.push(
        <ProgressIndicator
          key="working"
          className="working"
          linear
          indicatorWidth={80}
          indicatorHeight={2}
        />,
      );
    }

    return result;
  }

  private renderButtons(): ReactElement[] {
    const { preventConfirm, validations } = this.state;
    const isRefused = hasMessages(validations) && !validations.mayRetry;

    return [
      <Button
        key="ok"
        id="ok"
        caption={this.props.confirmCaption ?? "OK"}
        isDefault
        disabled={preventConfirm || isRefused}
        // The field with the message may stand on another page.
        data-tooltip={isRefused ? Object.values(validations.messages).find(Boolean) : undefined}
        onClick={this.accept}
      />,
      <Button key="cancel" id="cancel" caption="Cancel" onClick={this.cancel} />,
    ];
  }

  private editorHost(section: DialogSection, id: string, value: DialogValue): EditorHost {
    const isOwnKey = section.values[id] === value;

    return {
      store: (newValue, ...reported) => {
        const stored = storeValue(section, id, newValue);
        if (!stored) return;

        this.redrawAndValidate();
        const onChange = "onChange" in stored ? (stored.onChange as AnyChangeHandler) : undefined;
        for (const change of reported.length > 0 ? reported : [newValue]) {
          onChange?.(change, this);
        }
      },
      storeQuietly: (newValue, followUp) => {
        storeValue(section, id, newValue);
        this.redrawAndValidate(followUp);
      },
      reportEntry: (data) => {
        this.redrawAndValidate();
        if (value.type === "checkList") {
          value.onChange?.(data);
        }
      },
      accept: () => void this.accept(),
      leaveText: (text) => {
        if (value.type === "text" && isOwnKey) {
          value.onFocusLost?.(text, this);
        }
      },
      click: () => {
        if (value.type === "button" && isOwnKey) {
          value.onClick?.(id, this.state.values, this);
        }
      },
      selectEntry: async (entry) => {
        if (value.type === "relation" && !hasMessages(await this.validate(false))) {
          value.active = entry;
        }
        this.forceUpdate();
      },
      openEntryMenu: (event, entry) => {
        if (value.type === "relation") {
          value.active = entry ?? value.active;
          this.forceUpdate();
          this.entryMenuRef.current?.openFor(event, value);
        }
      },
    };
  }

  private handleEntryMenu = async (
    _item: unknown,
    _altActive: boolean,
    payload: unknown,
  ): Promise<boolean> => {
    const relation = payload as RelationValue;
    if (canRemoveActiveEntry(relation) && !hasMessages(await this.validate(false))) {
      removeActiveEntry(relation);
      this.forceUpdate();
    }
    return true;
  };

  private updateValues(key: string, update: (value: DialogValue) => boolean): void {
    for (const { values } of this.state.values.sections.values()) {
      if (values[key] && update(values[key])) {
        this.redrawAndValidate();
      }
    }
  }

  private selectPage(pages: SectionGroup["pages"], id: string): void {
    pages.forEach(({ section }, index) => {
      section.active = id === `page${index}`;
      if (section.active) {
        this.props.onSelectTab?.(section.caption ?? "");
      }
    });
    this.forceUpdate();
  }

  /** Leads to the first field with a message, which may be on another page. */
  private showProblem({ messages }: DialogValidation): void {
    const { activeContexts, values } = this.state;
    for (const { activePage, pages } of groupSections(values, activeContexts)) {
      const page = pages.findIndex(({ section }) =>
        Object.keys(section.values).some((key) => messages[key]),
      );
      if (page < 0) continue;
      if (`page${page}` !== activePage) this.selectPage(pages, `page${page}`);
      break;
    }
    // Once the messages are on the screen.
    this.forceUpdate(() => {
      const cell = this.formRef.current?.querySelector<HTMLElement>(".valueCell:has(> .message)");
      if (cell && !cell.contains(document.activeElement)) focusableElements(cell)[0]?.focus();
      // The message stands below the field.
      cell?.scrollIntoView({ block: "nearest" });
    });
  }

  /** Text fields need what they report back at once, or the caret would jump to the end. */
  private redrawAndValidate(followUp?: () => void): void {
    this.forceUpdate(followUp);
    void this.validate(false);
  }

  private async validate(closing: boolean): Promise<DialogValidation> {
    const { data, values } = this.state;
    const validation = ++this.lastValidation;
    let validations: DialogValidation = { messages: {} };
    try {
      validations = (await this.props.onValidate?.(closing, values, data)) ?? validations;
    } finally {
      if (validation === this.lastValidation) {
        this.setState({ validations });
        this.updateActiveContexts({ add: validations.requiredContexts });
      }
    }

    return validations;
  }

  private accept = async (): Promise<void> => {
    // The Enter key gets here too, when the button is disabled or a first press still works.
    if (this.accepting || this.isConfirmPrevented) return;

    const accepting = Symbol();
    this.accepting = accepting;
    // Cancelled meanwhile, and perhaps open again with another form.
    const isGone = () => this.accepting !== accepting;
    this.setState({ isWorking: true });
    try {
      let validation: DialogValidation;
      let number: number;
      do {
        const validating = this.validate(true);
        number = this.lastValidation;
        validation = await validating;
        if (isGone()) return;
        // What was typed meanwhile is to be checked, too.
      } while (number !== this.lastValidation && !hasMessages(validation));
      if (hasMessages(validation)) {
        this.showProblem(validation);
        return;
      }

      this.preventConfirm(true);
      this.setState({ isStoring: true });
      const { data, values } = this.state;
      const answer = await this.props.onClose?.(DialogResponseClosure.Accept, values, data);
      if (isGone()) return;
      if (answer === false) {
        this.preventConfirm(false);
      } else {
        this.dialogRef.current?.close(false);
      }
    } catch (error) {
      if (!isGone()) this.preventConfirm(false);
      throw error;
    } finally {
      if (!isGone()) this.stopWorking();
    }
  };

  private stopWorking(): void {
    this.accepting = undefined;
    this.setState({ isWorking: false, isStoring: false });
  }

  private cancel = (): void => this.dialogRef.current?.close(true);

  private handleClose = (cancelled: boolean): void => {
    if (cancelled) {
      this.stopWorking();
      const { data, values } = this.state;
      void this.props.onClose?.(DialogResponseClosure.Decline, values, data);
    }
  };

  private handleAdvancedChange = (checkState: CheckState): void => {
    const isChecked = checkState === CheckState.Checked;
    this.updateActiveContexts({ [isChecked ? "add" : "remove"]: [advancedContext] });
    this.props.onToggleAdvanced?.(isChecked);
  };
}

type AnyChangeHandler = (value: unknown, dialog: ValueEditDialog) => void;

function hasMessages({ messages }: DialogValidation): boolean {
  return Object.keys(messages).length > 0;
}
