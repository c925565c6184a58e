import type { ReactNode } from "react";
import { appParameters, formatBytes, selectFile } from "../../base";
import {
  AnimatedProgressIndicator,
  Button,
  Icon,
  IconButton,
  IconGlyph,
  Input,
  Label,
  Toolbar,
} from "../../controls";
import { requisitions } from "../../messaging";
import { cloudErrorText } from "../../messaging/service-error";
import { documentFormats } from "../loading/task";
import { Pane } from "../tarnpool/pane";
import type { TarnpoolState } from "../tarnpool/tarnpool-state";
import { checkIf } from "./storage-browser";
import type { StorageItem } from "./storage-items";
import { StorageTab } from "./storage-tab";
import { asFolder, newFile, targetPath, type UploadFile, uploadFiles } from "./upload";

/** Names the host's dialog, and its answer. */
export const uploadDialogId = "tarnpoolFileUpload";

/** Local files on their way into a bucket. */
export function UploadTab({ state }: { state: TarnpoolState }): ReactNode {
  const { target } = state.view;
  return (
    <StorageTab
      state={state}
      browserId="objectStoreBrowserForFileUpload"
      formId="filesForUpload"
      checkOf={({ kind, thing }) =>
        kind === "bucket" || kind === "folder" ? checkIf(thing === target?.thing) : undefined
      }
      onToggle={(item) => chooseTarget(state, item)}
    >
      <UploadFiles state={state} />
    </StorageTab>
  );
}

function chooseTarget(state: TarnpoolState, item: StorageItem): void {
  const isChosen = state.view.target?.thing === item.thing;
  state.change({ target: isChosen ? undefined : item, addedPath: "" });
}

function UploadFiles({ state }: { state: TarnpoolState }): ReactNode {
  const { addedPath, files, target, upload } = state.view;
  const start = targetPath(target);
  const isRunning = upload === "running";
  return (
    <Pane heading="Files for Upload">
      <Toolbar dropShadow={false}>
        <Label caption="Path:" />
        <Input
          className="uploadPath"
          aria-label="Path"
          spellCheck={false}
          disabled={!target}
          value={start + addedPath}
          onChange={(_event, { value = "" }) => {
            if (value.startsWith(start)) state.change({ addedPath: value.slice(start.length) });
          }}
          // The target's own path stays as it is.
          onFocus={({ target }) => (target as HTMLInputElement).setSelectionRange(1e4, 1e4)}
          onBlur={() => state.change({ addedPath: asFolder(addedPath) })}
        />
        <IconButton
          icon={IconGlyph.Trash}
          aria-label="Clear List"
          tooltip="Remove all files from the list"
          onClick={() => state.change({ files: [] })}
        />
      </Toolbar>
      <div className="workflowList">
        {files.map((file, index) => (
          <UploadLine
            // biome-ignore lint/suspicious/noArrayIndexKey: a file can be listed twice
            key={index}
            file={file}
            isRunning={isRunning}
            onRemove={() =>
              state.change({ files: state.view.files.filter(({ path }) => path !== file.path) })
            }
          />
        ))}
        <ul className="workflowHints">
          {files.length === 0 && (
            <li>
              <Button
                className="flat"
                caption="Add files for upload"
                onClick={() => void addFiles(state)}
              />
            </li>
          )}
          {!target && <li>Select a target in the Object Storage Browser</li>}
          {upload === "none" && <li>Click the Start File Upload button</li>}
        </ul>
      </div>
      <div className="workflowActions">
        <Button disabled={isRunning} onClick={() => void addFiles(state)}>
          <Icon src={IconGlyph.Add} />
          <Label caption="Add Files" />
        </Button>
        <Button
          isDefault
          disabled={isRunning || files.length === 0 || !target}
          onClick={() => void uploadFiles(state)}
        >
          <Icon src={IconGlyph.ArrowRight} />
          <Label caption="Start File Upload" />
        </Button>
      </div>
    </Pane>
  );
}

function UploadLine(properties: {
  file: UploadFile;
  isRunning: boolean;
  onRemove(): void;
}): ReactNode {
  const { file, isRunning, onRemove } = properties;
  const { error, isComplete, path, sent, size } = file;
  const name = path.slice(Math.max(path.lastIndexOf("/"), path.lastIndexOf("\\")) + 1);
  return (
    <div className="workflowItem">
      <Icon src={isComplete ? IconGlyph.Check : IconGlyph.File} />
      <div className="facts">
        <span className="name" data-tooltip={path}>
          {name}
        </span>
        <span className="detail">
          {size === undefined
            ? "Uploaded: -"
            : `Uploaded: ${formatBytes(sent)} / ${formatBytes(size)}`}
        </span>
        {error && <span className="workflowError">{cloudErrorText(error)}</span>}
      </div>
      {!isComplete && size !== undefined && (
        <AnimatedProgressIndicator
          active={isRunning}
          width={72}
          progress={size > 0 ? (100 * sent) / size : 0}
        />
      )}
      <IconButton
        icon={IconGlyph.Close}
        aria-label={`Remove ${name}`}
        tooltip="Remove from the list"
        onClick={onRemove}
      />
    </div>
  );
}

/** The host answers with an event of the hub. */
async function addFiles(state: TarnpoolState): Promise<void> {
  if (appParameters.embedded) {
    requisitions.executeRemote("showOpenDialog", {
      id: uploadDialogId,
      title: "Add files for upload",
      canSelectFiles: true,
      canSelectFolders: false,
      canSelectMany: true,
      openLabel: "Add",
    });
    return;
  }
  const extensions = documentFormats.map(([format]) => `.${format}`);
  const chosen = (await selectFile(extensions, true)) ?? [];
  const files = chosen.map(({ name }) => newFile(`~/Downloads/${name}`));
  state.change({ files: [...state.view.files, ...files] });
}
