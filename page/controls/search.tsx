import type { ChangeEvent, KeyboardEvent, MouseEvent, ReactNode, SyntheticEvent } from "react";
import type { ButtonProperties } from "./button";
import { ComponentBase, type ComponentProperties } from "./component-base";
import { Container } from "./container";
import { Icon } from "./icon";
import { IconButton } from "./icon-button";
import { IconGlyph } from "./icon-glyph";
import { Input, type InputProperties } from "./input";
import { Label } from "./label";
import { ContentAlignment } from "./layout";
import "./search.css";

export interface SearchValues {
  value?: string;
  matchCase?: boolean;
  matchWholeWord?: boolean;
  useRegExp?: boolean;
}

/** The buttons that stand in the field. */
export interface SearchButtons {
  matchCase?: boolean;
  matchWholeWord?: boolean;
  useRegExp?: boolean;
  clearAll?: boolean;
  clearAllIcon?: string | IconGlyph;
  /** Takes the clear button away while there is no text, instead of disabling it. */
  hideClearAllWhenEmpty?: boolean;
}

export interface SearchProperties extends ComponentProperties {
  placeholder?: string;
  autoFocus?: boolean;
  /** Stands behind the text, e.g. the number of hits. */
  result?: string;
  leadingIcon?: string | IconGlyph;
  buttons?: SearchButtons;
  values?: SearchValues;

  onChange?(
    event: SyntheticEvent,
    props: Readonly<SearchProperties>,
    values: Required<SearchValues>,
  ): void;
  onConfirm?(event: KeyboardEvent, props: Readonly<SearchProperties>, values: SearchValues): void;
}

const toggles = [
  { id: "toggleCase", flag: "matchCase", icon: IconGlyph.CaseSensitive, tooltip: "Match Case" },
  {
    id: "toggleWhole",
    flag: "matchWholeWord",
    icon: IconGlyph.WholeWord,
    tooltip: "Match Whole Word",
  },
  {
    id: "toggleRegExp",
    flag: "useRegExp",
    icon: IconGlyph.Regex,
    tooltip: "Use Regular Expression",
  },
] as const;

/** A search field with its options. Its owner keeps the values. */
export class Search extends ComponentBase<SearchProperties> {
  constructor(props: SearchProperties) {
    super(props);

    this.addHandledProperties(
      "placeholder",
      "autoFocus",
      "result",
      "leadingIcon",
      "buttons",
      "values",
    );
  }

  override render(): ReactNode {
    const { autoFocus, buttons, leadingIcon, placeholder = "Search", result, values } = this.props;

    return (
      <Container
        className="searchContainer"
        crossAlignment={ContentAlignment.Center}
        fixedScrollbars={false}
        {...this.unhandledProperties}
      >
        {leadingIcon && <Icon className="leadingIcon" src={leadingIcon} />}
        <Input
          id="search"
          className={this.getEffectiveClassNames(["search"])}
          placeholder={placeholder}
          spellCheck={false}
          autoFocus={autoFocus}
          value={values?.value}
          onChange={this.handleTextChange}
          onConfirm={this.handleConfirm}
          onCancel={this.handleCancel}
        />
        {result !== undefined && (
          <Label id="searchResult" data-tooltip="Search Result" caption={result} />
        )}
        {toggles.map(
          ({ flag, icon, id, tooltip }) =>
            buttons?.[flag] && (
              <IconButton
                key={id}
                id={id}
                icon={icon}
                tooltip={tooltip}
                className={this.classFromProperty(values?.[flag], "active")}
                aria-pressed={values?.[flag] ?? false}
                {...{ "search-type": "option" }}
                onClick={(event) => this.sendChange(event, { [flag]: !values?.[flag] })}
              />
            ),
        )}
        {this.renderClearButton()}
      </Container>
    );
  }

  private renderClearButton(): ReactNode {
    const { buttons, values } = this.props;
    const isEmpty = !values?.value;
    if (!buttons?.clearAll || (isEmpty && buttons.hideClearAllWhenEmpty)) return undefined;

    return (
      <IconButton
        id="clearAll"
        icon={buttons.clearAllIcon ?? IconGlyph.ClearAll}
        tooltip="Clear Search Input"
        disabled={isEmpty}
        onClick={this.handleClear}
      />
    );
  }

  private handleTextChange = (event: ChangeEvent, { value = "" }: InputProperties): void =>
    this.sendChange(event, { value });

  private handleClear = (event: MouseEvent | KeyboardEvent, _props: ButtonProperties): void =>
    this.sendChange(event, { value: "" });

  /** Escape does what the clear button does. */
  private handleCancel = (event: KeyboardEvent): void => {
    const { buttons, values } = this.props;
    if (!buttons?.clearAll || !values?.value) return;
    event.stopPropagation();
    this.sendChange(event, { value: "" });
  };

  private handleConfirm = (event: KeyboardEvent): void =>
    this.props.onConfirm?.(event, this.props, this.props.values ?? {});

  private sendChange(event: SyntheticEvent, change: SearchValues): void {
    const {
      matchCase = false,
      matchWholeWord = false,
      useRegExp = false,
      value = "",
    } = this.props.values ?? {};

    this.props.onChange?.(event, this.props, {
      value,
      matchCase,
      matchWholeWord,
      useRegExp,
      ...change,
    });
  }
}
