import { type ReactNode, useRef, useState } from "react";
import type { MigrationSubStepState } from "../../../protocol/migration-records";
import { bufferToBase64, ComponentPlacement } from "../../base";
import { Button, JsonView, Popup } from "../../controls";
import { requisitions } from "../../messaging";
import type { MigrationAssistant } from "../assistant";
import { getSourceUri } from "../cloud/source-password";
import { applyReplies } from "../plan/apply-replies";
import { showFailure } from "../plan/failures";
import { refreshFromBackend } from "../plan/submit";
import type { MigrationState } from "../state";
import { updateWorkStatus } from "../work/watch";
import "./developer.css";

interface DeveloperBarProperties {
  assistant: MigrationAssistant;
  state: MigrationState;
}

/** Drives the backend by hand, and plays the host and the backend to the window. */
export function DeveloperBar({ assistant, state }: DeveloperBarProperties): ReactNode {
  const { client } = assistant;
  const { databaseSource } = state;
  const actions: Array<[caption: string, run: () => Promise<unknown>]> = [
    ["New Project", () => client.newProject(databaseSource.name, getSourceUri(databaseSource))],
    ["List Projects", () => client.listProjects()],
    ["Get Plan Status", () => refreshFromBackend(assistant)],
    ["Get Steps", () => client.getSteps()],
    ["Show About", () => requisitions.execute("showAbout")],
  ];
  return (
    <div className="developerBar">
      <div className="actions">
        [DEV]
        {actions.map(([caption, run]) => (
          <Button
            key={caption}
            isDefault
            style={size}
            caption={caption}
            onClick={() => void run().then((answer) => console.log(caption, answer), showFailure)}
          />
        ))}
        <TextAction
          caption="Send web message"
          initialText={sampleSource(state)}
          run={(text) => sendWebMessage(text)}
        />
        <TextAction
          caption="Update Work Status"
          run={(text) => updateWorkStatus(assistant, JSON.parse(text))}
        />
        <TextAction caption="Update BE State" run={(text) => updateBackend(assistant, text)} />
      </div>
      <JsonView json={state.migrationSource ?? '""'} />
    </div>
  );
}

const size = { width: 100, height: 30 };

/** The window's own source, as the host would describe it. */
export function sampleSource({ databaseSource }: MigrationState): string {
  const { password: _, ...source } = databaseSource;
  return JSON.stringify(source);
}

export function sendWebMessage(source: string): Promise<boolean> {
  const migrate = bufferToBase64(new TextEncoder().encode(source));
  return requisitions.execute("setCommandLineArguments", JSON.stringify({ migrate }));
}

/** Lays made-up states over those that the backend has told. */
async function updateBackend(assistant: MigrationAssistant, text: string): Promise<void> {
  const { state } = assistant;
  const records = (JSON.parse(text) as MigrationSubStepState[])
    .filter(({ id }) => id)
    .map((record) => ({ ...state.backendState[record.id], ...record }));
  await assistant.updateState(applyReplies(state, records));
}

interface TextActionProperties {
  caption: string;
  initialText?: string;
  run(text: string): Promise<unknown>;
}

/** A button that asks for a text first. */
function TextAction({ caption, initialText = "", run }: TextActionProperties): ReactNode {
  const [text, setText] = useState(initialText);
  const popup = useRef<Popup>(null);
  const execute = async () => {
    try {
      await run(text);
    } catch (error) {
      console.error(error);
    }
    popup.current?.close(false);
  };
  return (
    <>
      <Button
        isDefault
        style={size}
        caption={caption}
        onClick={({ currentTarget }) =>
          popup.current?.open(currentTarget.getBoundingClientRect(), {})
        }
      />
      <Popup
        ref={popup}
        id="web-message-popup"
        showArrow={false}
        placement={ComponentPlacement.BottomRight}
      >
        <textarea
          aria-label="Web Message"
          rows={10}
          cols={60}
          spellCheck={false}
          value={text}
          onChange={({ target }) => setText(target.value)}
        />
        <Button caption="Execute" isDefault disabled={!text} onClick={() => void execute()} />
      </Popup>
    </>
  );
}
