import type { ReactNode } from "react";
import { cognaLanguages } from "../../app";
import { CheckState } from "../../base";
import {
  Button,
  Dropdown,
  DropdownItem,
  Icon,
  IconButton,
  IconGlyph,
  Input,
  Label,
} from "../../controls";
import { checkIf } from "../storage/storage-browser";
import { storageIcons } from "../storage/storage-grid";
import type { StorageItem } from "../storage/storage-items";
import { StorageTab } from "../storage/storage-tab";
import { Pane } from "../tarnpool/pane";
import type { TarnpoolState } from "../tarnpool/tarnpool-state";
import { createSchema, startLoadingTask } from "./loading";
import { defaultDescription, documentFormats, type LoadingTask, withToggled } from "./task";

/** Objects of the storage on their way into a table. */
export function LoadTab({ state }: { state: TarnpoolState }): ReactNode {
  return (
    <StorageTab
      state={state}
      isSource
      browserId="objectStoreBrowserForNewLoadTask"
      formId="newLoadTask"
      checkOf={(item) => checkOf(state.view.task, item)}
      onToggle={(item) => state.change({ task: withToggled(state.view.task, item) })}
    >
      <TaskForm state={state} />
    </StorageTab>
  );
}

function checkOf({ items }: LoadingTask, { kind, parent, thing }: StorageItem) {
  if (kind !== "bucket" && kind !== "folder" && kind !== "object") return undefined;
  if (items.some((item) => item.thing === thing)) return CheckState.Checked;
  return items.some((item) => item.thing === parent?.thing)
    ? CheckState.Indeterminate
    : checkIf(false);
}

function TaskForm({ state }: { state: TarnpoolState }): ReactNode {
  const { isStartingTask, loadError, schema, schemas = [], task } = state.view;
  const change = (part: Partial<LoadingTask>) => state.change({ task: { ...task, ...part } });
  return (
    <Pane heading="New Loading Task">
      <div className="workflowList taskForm">
        <Label caption="Vector Store Table Name" />
        <Input
          aria-label="Vector Store Table Name"
          autoFocus
          spellCheck={false}
          placeholder="tarnpool_data_<#>"
          value={task.tableName}
          onChange={(_event, { value = "" }) => change({ tableName: value, isNamedByUser: true })}
        />
        <Label caption="Table Description" />
        <Input
          aria-label="Table Description"
          multiLine
          multiLineCount={2}
          placeholder={defaultDescription(task)}
          value={task.description}
          onChange={(_event, { value = "" }) => change({ description: value })}
        />
        <Label caption="Target Database Schema" />
        <div className="withButtons">
          <Dropdown
            aria-label="Target Database Schema"
            placeholder="Schema"
            selection={schema}
            onSelect={(_final, [name]) => name && state.setSchema(name)}
          >
            {schemas.map((name) => (
              <DropdownItem key={name} id={name} caption={name} />
            ))}
          </Dropdown>
          <IconButton
            icon={IconGlyph.Add}
            aria-label="Add Schema"
            tooltip="Add a database schema"
            onClick={() => void createSchema(state)}
          />
          <IconButton
            icon={IconGlyph.Refresh}
            aria-label="Refresh Schemas"
            tooltip="Refresh the list of schemas"
            onClick={() => void state.refreshSchemas()}
          />
        </div>
        <Choice
          caption="Formats:"
          choices={[["all", "All Supported Formats"], ...documentFormats]}
          chosen={task.format ?? "all"}
          onChoose={(format) => change({ format: format === "all" ? undefined : format })}
        />
        {state.hasLanguages && (
          <Choice
            caption="Language:"
            choices={cognaLanguages}
            chosen={task.language}
            onChoose={(language) => change({ language })}
          />
        )}
        <div className="taskItems">
          {task.items.map(({ caption, kind, thing, uri }, position) => (
            <div key={thing} className="workflowItem">
              <Icon src={storageIcons[kind]} />
              <div className="facts">
                <span className="name">{caption}</span>
                <label className="uri">
                  URI:
                  <Input
                    aria-label={`URI of ${caption}`}
                    spellCheck={false}
                    value={uri}
                    onChange={(_event, { value = "" }) =>
                      change({
                        items: task.items.with(position, { ...task.items[position], uri: value }),
                      })
                    }
                  />
                </label>
              </div>
              <IconButton
                icon={IconGlyph.Close}
                aria-label={`Remove ${caption}`}
                tooltip="Remove from the task"
                onClick={() => change({ items: task.items.filter((each) => each.thing !== thing) })}
              />
            </div>
          ))}
          {task.items.length === 0 && (
            <p className="pageNotice">Please select items from the Object Storage Browser.</p>
          )}
        </div>
      </div>
      <div className="workflowActions">
        <Button
          isDefault
          disabled={task.items.length === 0 || !schema || isStartingTask}
          onClick={() => void startLoadingTask(state)}
        >
          <Icon src={IconGlyph.ArrowRight} />
          <Label caption="Start Loading Task" />
        </Button>
        {loadError && <p className="workflowError">{loadError}</p>}
      </div>
    </Pane>
  );
}

function Choice(properties: {
  caption: string;
  choices: ReadonlyArray<readonly [id: string, caption: string]>;
  chosen: string;
  onChoose(id: string): void;
}): ReactNode {
  const { caption, choices, chosen, onChoose } = properties;
  return (
    <>
      <Label caption={caption} />
      <Dropdown
        aria-label={caption.replace(":", "")}
        selection={chosen}
        onSelect={(_final, [id]) => id && onChoose(id)}
      >
        {choices.map(([id, title]) => (
          <DropdownItem key={id} id={id} caption={title} />
        ))}
      </Dropdown>
    </>
  );
}
