import type { ReactNode } from "react";
import { MigrationSubStepId } from "../../../protocol/migration-records";
import { appParameters, CheckState } from "../../base";
import { Checkbox, JsonView } from "../../controls";
import type { MigrationAssistant } from "../assistant";
import { masked } from "../backend/masked-log";
import { requestValues } from "../backend/request-values";
import { stepIdOf } from "../plan/step-tree";
import { ErrorList } from "../projects/error-list";
import type { MigrationState } from "../state";
import "./developer.css";

interface StepDataProperties {
  assistant: MigrationAssistant;
  state: MigrationState;
  id: MigrationSubStepId;
}

/** For developers: what a sub-step would send, and what the backend holds of it. */
export function StepData(properties: StepDataProperties): ReactNode {
  const { id } = properties;
  if (!appParameters.inDevelopment) return null;
  const { NIMBRA_PROFILE, TARGET_OPTIONS } = MigrationSubStepId;
  const ids = id === NIMBRA_PROFILE ? [id, TARGET_OPTIONS] : [id];
  const showsRequest = appParameters.get("showBackendRequest") && stepIdOf(id) === 1000;
  return (
    <>
      {showsRequest && <h3>Backend Request</h3>}
      {showsRequest &&
        ids.map((each) => (
          <div key={each}>
            <h4>Sub Step {each}</h4>
            <RequestView {...properties} id={each} />
          </div>
        ))}
      {appParameters.get("showBackendState") && (
        <>
          <h3>Backend State</h3>
          {ids.map((each) => (
            <div key={each}>
              <h4>Sub Step {each}</h4>
              <BackendState {...properties} id={each} />
            </div>
          ))}
        </>
      )}
    </>
  );
}

/** Without secrets: people show this to each other. */
export function getBackendRequestPreview(state: MigrationState, id: MigrationSubStepId): string {
  try {
    return JSON.stringify(masked(requestValues(state, id)));
  } catch {
    return '""';
  }
}

function RequestView({ assistant, id, state }: StepDataProperties): ReactNode {
  const { requestEditorEnabled, subStepConfig } = state;
  const isEdited = Boolean(requestEditorEnabled[id]);
  const preview = getBackendRequestPreview(state, id);
  const keep = (text: string) => ({ subStepConfig: { ...subStepConfig, [id]: text } });
  return (
    <>
      {isEdited ? (
        <textarea
          aria-label="Backend Request"
          rows={8}
          spellCheck={false}
          value={subStepConfig[id] ?? ""}
          onChange={({ target }) => void assistant.updateState(keep(target.value))}
        />
      ) : (
        <JsonView json={preview} />
      )}
      <Checkbox
        caption="Enable Request Editor"
        checkState={isEdited ? CheckState.Checked : CheckState.Unchecked}
        onChange={(checkState) =>
          void assistant.updateState({
            requestEditorEnabled: {
              ...requestEditorEnabled,
              [id]: checkState === CheckState.Checked,
            },
            // The backend takes an empty password for an unchanged one.
            ...keep(preview.replaceAll('"[[redacted]]"', '""')),
          })
        }
      />
    </>
  );
}

function BackendState({ id, state }: StepDataProperties): ReactNode {
  const record = state.backendState[id];
  if (!record) return null;
  return (
    <div className="backend-state">
      <div className="status">{record.status}</div>
      <JsonView className="values" json={JSON.stringify(masked(record.values ?? {}))} />
      <JsonView className="data" json={JSON.stringify(masked(record.data ?? {}))} />
      <ErrorList record={record} />
    </div>
  );
}
