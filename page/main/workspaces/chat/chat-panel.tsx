import { Component, createRef, type ReactNode } from "react";
import { cognaLanguages } from "../../../app";
import { CheckState, type End } from "../../../base";
import {
  Accordion,
  Assets,
  Button,
  Dropdown,
  DropdownItem,
  Icon,
  IconButton,
  IconGlyph,
  Input,
  Label,
  TagInput,
  Toggle,
} from "../../../controls";
import { requisitions } from "../../../messaging";
import type { ConnectionPage } from "../../documents/open-document";
import { Chat } from "./chat";
import { askToLoad, askToSave } from "./chat-files";
import { DocumentList, HistoryList } from "./chat-lists";
import {
  type ChatOptions,
  type ChatTable,
  chatModels,
  type TypedOption,
  typedText,
  withAnswerLanguage,
  withModel,
  withTranslation,
  withTyped,
} from "./chat-options";
import "./chat-panel.css";

interface ChatPanelProperties {
  page: ConnectionPage;
}

interface Section {
  id: string;
  caption: string;
  height: number;
  isClosedAtFirst?: boolean;
  content(panel: ChatPanel): ReactNode;
}

const closedHeight = Accordion.sectionClosedSize;

const allSchemas = "schemaDropdownAllSchemas";
const noTranslation = "noTranslation";
const translationModel = "mistral-7b-instruct-v1";

const typedOptions: ReadonlyArray<readonly [name: TypedOption, label: string, hint: string]> = [
  ["temperature", "Temperature:", "(0.0 - 5.0)"],
  ["maxTokens", "Max Tokens:", "(1 - 4096)"],
  ["topK", "Top k:", "(0 - 500)"],
  ["topP", "Top p:", "(0.0 - 1.0)"],
  ["repeatPenalty", "Repeat Penalty:", "(0.0 - 1.0)"],
  ["stopSequences", "Stop Sequences:", ""],
];

const sections: readonly Section[] = [
  {
    id: "schemaSection",
    caption: "Schema Scope",
    height: 60,
    content: (panel) => panel.renderSchemas(),
  },
  {
    id: "historySection",
    caption: "History",
    height: 126,
    content: ({ chat }) => (
      <HistoryList
        history={chat.options.chatHistory ?? []}
        onRemove={(id) =>
          chat.change({
            ...chat.options,
            chatHistory: chat.options.chatHistory?.filter(({ chatQueryId }) => chatQueryId !== id),
          })
        }
      />
    ),
  },
  {
    id: "tablesSection",
    caption: "Database Tables",
    height: 106,
    content: (panel) => panel.renderTables(),
  },
  {
    id: "docsSection",
    caption: "Matched Documents",
    height: 120,
    content: ({ chat }) => <DocumentList documents={chat.options.documents ?? []} />,
  },
  {
    id: "modelSection",
    caption: "Model Options",
    height: 86,
    content: (panel) => panel.renderModel(),
  },
  {
    id: "advancedModelSection",
    caption: "Advanced Model Options",
    height: 208,
    isClosedAtFirst: true,
    content: ({ chat }) => (
      <div className="chatFields">
        {typedOptions.map(([name, label, hint]) => (
          <TypedField
            key={name}
            label={label}
            hint={hint}
            isLong={name === "stopSequences"}
            value={typedText(chat.options, name)}
            onLeave={(text) => chat.change(withTyped(chat.options, name, text))}
          />
        ))}
      </div>
    ),
  },
  {
    id: "promptSection",
    caption: "Review Generated Prompt",
    height: 172,
    isClosedAtFirst: true,
    content: ({ chat }) => (
      <div className="chatSection">
        <PromptField
          options={chat.options}
          onChange={(preamble) => chat.change({ ...chat.options, preamble })}
        />
        <Switch
          id="chatReturnPrompt"
          caption="Capture generated prompt"
          isOn={chat.options.returnPrompt === true}
          onChange={(returnPrompt) => chat.change({ ...chat.options, returnPrompt })}
        />
      </div>
    ),
  },
  {
    id: "languageSection",
    caption: "Language Settings",
    height: 112,
    isClosedAtFirst: true,
    content: (panel) => panel.renderLanguages(),
  },
];

/** Beside a notebook: what the chat may use, what it knows, and how it answers. */
export class ChatPanel extends Component<ChatPanelProperties> {
  readonly chat = Chat.of(this.props.page);
  private stopListening?: End;

  override componentDidMount(): void {
    this.stopListening = this.chat.subscribe(() => this.forceUpdate());
    if (this.chat.hasLanguages === undefined) void this.readStatus();
  }

  override componentWillUnmount(): void {
    this.stopListening?.();
  }

  override render(): ReactNode {
    const { chat } = this;
    const shown = sections.map(({ caption, content, height, id, isClosedAtFirst = false }) => {
      const expanded = chat.sections[id] ?? !isClosedAtFirst;
      const sizes = { initialSize: height, minSize: height, maxSize: height };
      return { id, caption, expanded, ...sizes, content: expanded && content(this) };
    });
    const height = shown.reduce(
      (sum, { expanded, initialSize }) => sum + (expanded ? initialSize : closedHeight),
      8,
    );
    return (
      <aside className="chatPanel">
        <header>
          <Icon src={Assets.tarnpool.chatOptionsIcon} />
          <h2>Vantor Chat</h2>
          <p>AI Profile Editor</p>
          <IconButton
            icon={IconGlyph.Close}
            tooltip="Close"
            onClick={() => void requisitions.execute("showChatOptions")}
          />
        </header>
        <div className="chatSections">
          <Accordion
            style={{ minHeight: height }}
            sections={shown}
            onSectionExpand={(_properties, id, isOpen) => chat.openSection(id, isOpen)}
          />
        </div>
        <footer>
          <Button caption="Save" onClick={askToSave} />
          <Button caption="Load" onClick={askToLoad} />
          <Button caption="Start New Chat" onClick={() => chat.begin()} />
        </footer>
      </aside>
    );
  }

  renderSchemas(): ReactNode {
    const { chat } = this;
    const { schemaName } = chat.options;
    const { currentSchema } = this.props.page.connection;
    const names = new Set([schemaName, currentSchema].filter((name) => name !== undefined && name));
    return (
      <div className="chatSection">
        <Choice
          label="Schema Scope"
          choices={[
            [allSchemas, "All Database Schemas"],
            ...Array.from(names, (name) => [name as string, name as string] as const),
          ]}
          chosen={schemaName ?? allSchemas}
          onChoose={(id) =>
            chat.change({ ...chat.options, schemaName: id === allSchemas ? undefined : id })
          }
        />
      </div>
    );
  }

  renderTables(): ReactNode {
    const { chat } = this;
    const { lockTableList = false, tables = [] } = chat.options;
    const captions = [...new Set(tables.map(tableCaption))];
    return (
      <div className="chatSection">
        <TagInput
          removable
          tags={captions.map((caption) => ({ id: caption, caption }))}
          onRemove={(removed) =>
            chat.change({
              ...chat.options,
              tables: tables.filter((table) => tableCaption(table) !== removed),
            })
          }
        />
        <Switch
          id="chatLockTables"
          caption="Lock table list"
          isOn={lockTableList}
          onChange={(isOn) => chat.change({ ...chat.options, lockTableList: isOn })}
        />
      </div>
    );
  }

  renderModel(): ReactNode {
    const { chat } = this;
    const { modelOptions } = chat.options;
    return (
      <div className="chatFields">
        <Choice
          label="Model:"
          choices={chatModels(this.props.page.connection.details.version)}
          chosen={modelOptions?.modelId ?? "default"}
          onChoose={(modelId) => chat.change(withModel(chat.options, { modelId }))}
        />
        {chat.hasLanguages && (
          <Choice
            label="Language:"
            choices={cognaLanguages}
            chosen={modelOptions?.language ?? "en"}
            onChoose={(language) => chat.change(withAnswerLanguage(chat.options, language))}
          />
        )}
      </div>
    );
  }

  renderLanguages(): ReactNode {
    const { chat } = this;
    const { languageOptions = {}, modelOptions } = chat.options;
    const languages = ["English", "German", "Spanish", "Portuguese", "Japanese", "Italian"];
    const { language, modelId, translateUserPrompt = true } = languageOptions;
    return (
      <div className="chatFields">
        <Choice
          label="Translation:"
          disabled={(modelOptions?.language ?? "en") !== "en"}
          choices={[
            [noTranslation, "No translation"],
            ...languages.map((name) => [name, name] as const),
          ]}
          chosen={language ?? noTranslation}
          onChoose={(id) =>
            chat.change(
              withTranslation(chat.options, { language: id === noTranslation ? undefined : id }),
            )
          }
        />
        <Choice
          label="Translation Model:"
          choices={[[translationModel, "Mistral"]]}
          chosen={modelId ?? translationModel}
          onChoose={(id) => chat.change(withTranslation(chat.options, { modelId: id }))}
        />
        <Switch
          id="chatTranslateAnswers"
          caption="Only translate answers"
          isOn={!translateUserPrompt}
          onChange={(isOn) =>
            chat.change(withTranslation(chat.options, { translateUserPrompt: !isOn }))
          }
        />
      </div>
    );
  }

  /** Without an answer there are no languages to choose from, and the next showing asks again. */
  private async readStatus(): Promise<void> {
    const { moduleSessionId, quor } = this.props.page.connection.backend;
    if (!moduleSessionId) return;
    const status = await quor.getVeskGetCognaStatus(moduleSessionId).catch(() => undefined);
    if (!status) return;
    this.chat.hasLanguages = status.languageSupport === true;
    this.chat.changed();
  }
}

const tableCaption = ({ schemaName, tableName }: ChatTable) => `${schemaName}.${tableName}`;

function Choice(properties: {
  label: string;
  choices: ReadonlyArray<readonly [id: string, caption: string]>;
  chosen: string;
  disabled?: boolean;
  onChoose(id: string): void;
}): ReactNode {
  const { choices, chosen, disabled, label, onChoose } = properties;
  return (
    <div className="chatField">
      {label.endsWith(":") && <Label caption={label} />}
      <Dropdown
        aria-label={label.replace(":", "")}
        disabled={disabled}
        selection={chosen}
        onSelect={(_final, [id]) => id && onChoose(id)}
      >
        {choices.map(([id, caption]) => (
          <DropdownItem key={id} id={id} caption={caption} />
        ))}
      </Dropdown>
    </div>
  );
}

function Switch(properties: {
  id: string;
  caption: string;
  isOn: boolean;
  onChange(isOn: boolean): void;
}): ReactNode {
  const { caption, id, isOn, onChange } = properties;
  return (
    <Toggle
      id={id}
      caption={caption}
      checkState={isOn ? CheckState.Checked : CheckState.Unchecked}
      onChange={(_event, state) => onChange(state === CheckState.Checked)}
    />
  );
}

interface TypedFieldProperties {
  label: string;
  hint: string;
  isLong: boolean;
  value: string;
  onLeave(text: string): void;
}

/** Keeps what is typed until the user leaves it. */
class TypedField extends Component<TypedFieldProperties, { typed?: string }> {
  override state: { typed?: string } = {};

  override render(): ReactNode {
    const { hint, isLong, label, onLeave, value } = this.props;
    const { typed } = this.state;
    return (
      <div className="chatField">
        <Label caption={`${label} ${hint}`} />
        <Input
          aria-label={label.replace(":", "")}
          spellCheck={false}
          multiLine={isLong}
          multiLineCount={2}
          value={typed ?? value}
          onChange={(_event, { value: text = "" }) => this.setState({ typed: text })}
          onBlur={() => {
            if (typed !== undefined) onLeave(typed);
            this.setState({ typed: undefined });
          }}
        />
      </div>
    );
  }
}

interface PromptFieldProperties {
  options: ChatOptions;
  onChange(preamble: string): void;
}

/** Shows the prompt as it was made, until the user writes what is to go before the next one. */
class PromptField extends Component<PromptFieldProperties, { typed?: string }> {
  override state: { typed?: string } = {};

  private readonly fieldRef = createRef<HTMLTextAreaElement>();

  /** The next prompt takes the place of what was written, but not while somebody writes. */
  override componentDidUpdate({ options }: PromptFieldProperties): void {
    const isNew = options.prompt !== this.props.options.prompt;
    if (isNew && document.activeElement !== this.fieldRef.current)
      this.setState({ typed: undefined });
  }

  override render(): ReactNode {
    const { onChange, options } = this.props;
    const { preamble = "", prompt = "" } = options;
    const { typed } = this.state;
    return (
      <Input
        innerRef={this.fieldRef}
        aria-label="Generated Prompt"
        multiLine
        multiLineCount={5}
        spellCheck={false}
        // A new chat has forgotten it.
        value={typed === preamble ? typed : prompt}
        onChange={(_event, { value = "" }) => {
          this.setState({ typed: value });
          onChange(value);
        }}
      />
    );
  }
}
