/*
 * Draws the head of the window, with the title and the project in a disabled dropdown, and a row
 * of facts about the source server. Both read what they show from the state and change nothing in
 * it. The facts about the server come from the data of the source selection; while that is absent,
 * their labels stay in place with empty text.
 */
import type { ReactNode } from "react";
import { MigrationSubStepId } from "../../../protocol/migration-records";
import { formatBytes } from "../../base";
import { Assets, Dropdown, DropdownItem, Icon, Label } from "../../controls";
import { getProjectCaption } from "../projects/projects";
import { type MigrationState, stepData } from "../state";
import { redrawnFor } from "./redrawn-for";

export const assistantTitle = "Ostra Cloud Migration Assistant";

/**
 * The two values are compared by identity. Whatever else Title comes to read from the state must
 * be added to this list, or a change of it alone will not be drawn.
 */
export const Header = redrawnFor(({ project, projects }) => [project, projects], Title);

function Title({ state }: { state: MigrationState }): ReactNode {
  const { project, projects = [] } = state;
  return (
    <header>
      <h1>{assistantTitle}</h1>
      {project && (
        <>
          <Label className="source" caption="Project:" />
          {/* A window stays with its project. */}
          <Dropdown
            aria-label="Project"
            className="database-source"
            selection={project.id}
            disabled
          >
            {projects.map((each) => (
              <DropdownItem
                key={each.id}
                id={each.id}
                caption={getProjectCaption(each, projects)}
                payload={each.id}
              />
            ))}
          </Dropdown>
        </>
      )}
    </header>
  );
}

/** What is known of the server whose data is migrated. */
export function SourceFacts({ state }: { state: MigrationState }): ReactNode {
  const { project } = state;
  const { serverInfo } = stepData(state, MigrationSubStepId.SOURCE_SELECTION) ?? {};
  const { serverType, version, versionComment, schemaCount, replicationStatus, dataSize } =
    serverInfo ?? {};
  // A size of 0 counts as unknown, so the label then ends with the bare "~".
  const size = dataSize ? formatBytes(dataSize) : "";
  // The position of a fact is its key, so a fact without text keeps its entry instead of being
  // filtered out.
  const facts: Array<[text?: string, icon?: string]> = [
    [project?.name, Assets.db.schemaIcon],
    [serverInfo && `${serverType} ${version} - ${versionComment}`],
    [serverInfo && `Schemas: ${schemaCount || ""}`],
    [project?.source, Assets.migration.infoNetwork],
    [replicationStatus],
    [serverInfo && `Estimated Size: ~${size}`],
  ];
  return (
    <div className="sourceFacts">
      {facts.map(([text, icon], index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: each fact has its place.
        <span key={index}>
          {icon && <Icon src={icon} />}
          <Label caption={text ?? ""} />
        </span>
      ))}
    </div>
  );
}
