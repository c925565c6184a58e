/*
 * Draws the pages of the import of legacy data: one per kind of source with what was found and
 * what to do, then a summary and the results. The pages hold no state of their own. Choices come
 * in as properties and go back through `onInclude` and `onSelect`, so the owner has to pass the
 * new values in again. What differs between the action pages stands in the table `pageTexts`, and
 * one component draws them all.
 */
import type { ReactNode } from "react";
import type {
  LegacyDiscovery,
  LegacyImportIssue,
  LegacyImportPhase,
  LegacyImportReport,
  LegacyProjectSource,
} from "../../../../protocol/legacy-records";
import { countNoun, wasOrWere } from "../../../app";
import { CheckState } from "../../../base";
import { Assets, Checkbox, Icon, IconGlyph, Image } from "../../../controls";
import { type ActionPage, type ProjectSelections, sumOf } from "./discovery";

/**
 * `onSelect` gets just the fields that change, so the owner has to merge them into its
 * `selections`.
 */
interface ActionPageProperties {
  page: ActionPage;
  discovery: LegacyDiscovery;
  isIncluded: boolean;
  selections: ProjectSelections;
  onInclude(isIncluded: boolean): void;
  onSelect(part: Partial<ProjectSelections>): void;
}

/** What was found of one kind of older tool, and what to do with it. */
export function ActionPageContent(properties: ActionPageProperties): ReactNode {
  const { discovery, isIncluded, onInclude, page } = properties;
  const { found, heading, icon, includeCaption, notes, tool } = pageTexts[page];
  // The lines and notes serve as their own React keys, so no two in the same list may be equal.
  // The id of the checkbox ends in the page's name with a capital: "projects" gives "Projects".
  return (
    <section>
      <h2>
        {icon && <Image src={icon} alt={tool} width={24} height={24} />}
        {heading}
      </h2>
      {found(discovery).map((line) => (
        <p key={line}>{line}</p>
      ))}
      <IssueList issues={discovery[page]?.issues ?? []} isWarning />
      <div className="choices">
        <Checkbox
          id={`includeLegacyConfigurationImport${page[0].toUpperCase()}${page.slice(1)}`}
          caption={includeCaption}
          checkState={stateOf(isIncluded)}
          onChange={(state) => onInclude(state === CheckState.Checked)}
        />
        {notes.map((note) => (
          <p key={note} className="hint">
            {note}
          </p>
        ))}
        {page === "projects" && <ProjectChoices {...properties} />}
      </div>
    </section>
  );
}

interface PageTexts {
  heading: string;
  tool?: string;
  icon?: string;
  /**
   * The functions in the table read their part of the discovery with `!`, so a page may be shown
   * only when that part is present; otherwise drawing it throws.
   */
  found(discovery: LegacyDiscovery): string[];
  includeCaption: string;
  notes: string[];
}

const pageTexts: Record<ActionPage, PageTexts> = {
  davenloft: {
    heading: "Import Ostra Davenloft 8 Connections",
    tool: "Ostra Davenloft 8",
    icon: Assets.modules.olderDavenloftIcon,
    found: ({ davenloft }) => [foundLine(davenloft!.connectionCount, "connection definition")],
    includeCaption: "Import Ostra Davenloft 8 connections",
    notes: ["Note: passwords will not be imported."],
  },
  vscode: {
    heading: "Import Ostra Shell for VS Code Connections",
    tool: "Ostra Shell for VS Code",
    icon: Assets.modules.olderShellExtensionIcon,
    // With nothing pending the page has no line with a count, but its checkbox and notes remain.
    found: ({ vscode }) =>
      vscode!.connectionsPending
        ? [foundLine(vscode!.connectionCount, "connection definition")]
        : [],
    includeCaption: "Import Ostra Shell for VS Code data",
    notes: [
      "Old VS Code extension logs will be deleted after import.",
      "Saved passwords remain available to both applications.",
    ],
  },
  projects: {
    heading: "Import Migration Assistant Projects",
    found: ({ projects }) => {
      const { sources, sshKeyCount } = projects!;
      // Projects and issues are summed over the sources: with 2 and 3 projects in two sources the
      // line speaks of 5. The SSH keys come as one number beside them.
      const count = sumOf(sources, ({ projectCount }) => projectCount);
      const issueCount = sumOf(sources, (source) => source.issueCount);
      const instances = sshKeyCount === 1 ? "instance was" : "instances were";
      return [
        foundLine(count, "migration assistant project"),
        `${countNoun(sshKeyCount, "SSH key")} for Nimbra jump host ${instances} found.`,
        ...(issueCount > 0 ? [`${countNoun(issueCount, "project")} could not be validated`] : []),
      ];
    },
    includeCaption: "Import Migration Assistant projects and SSH keys",
    notes: [],
  },
};

/**
 * Stands below the table that uses it, which works because `found` is called only while drawing,
 * after the module has loaded.
 */
const foundLine = (count: number, noun: string) =>
  `${countNoun(count, noun)} ${wasOrWere(count)} found.`;

function ProjectChoices({ onSelect, selections }: ActionPageProperties): ReactNode {
  const choice = (field: keyof ProjectSelections, caption: string, disabled = false) => (
    <Checkbox
      id={field}
      caption={caption}
      disabled={disabled}
      checkState={stateOf(selections[field])}
      onChange={(state) => {
        const isOn = state === CheckState.Checked;
        // Clearing the copy also clears the deletion of the original keys, as a tick from before
        // would otherwise stay in the selections behind a disabled checkbox. Clearing gives {
        // copyProjectSshKeys: false, deleteProjectSshKeys: false }, ticking just {
        // copyProjectSshKeys: true }, since spreading false adds nothing.
        const alsoOff = field === "copyProjectSshKeys" && !isOn && { deleteProjectSshKeys: false };
        onSelect({ [field]: isOn, ...alsoOff });
      }}
    />
  );
  return (
    <>
      {choice("deleteProjectSources", "Delete original Migration Assistant project files")}
      {choice("copyProjectSshKeys", "Copy SSH keys for jump host instances")}
      {choice(
        "deleteProjectSshKeys",
        "Delete original SSH keys after copying",
        !selections.copyProjectSshKeys,
      )}
    </>
  );
}

const stateOf = (isOn: boolean) => (isOn ? CheckState.Checked : CheckState.Unchecked);

/**
 * The lines are the React keys too, so each text may occur only once.
 */
export function SummaryPage({ lines }: { lines: readonly string[] }): ReactNode {
  return (
    <section>
      <h2>Import Summary</h2>
      <p>The following actions will be performed when Import is clicked:</p>
      <ul>
        {lines.map((line) => (
          <li key={line}>{line}</li>
        ))}
      </ul>
    </section>
  );
}

/**
 * The Record type makes the compiler ask for a caption when a phase is added.
 */
const phaseCaptions: Record<LegacyImportPhase, string> = {
  davenloftConnections: "Ostra Davenloft",
  vscodeConnections: "Ostra Shell for VS Code",
  vscodeLogCleanup: "Ostra Shell for VS Code logs",
  migrationAssistantProjects: "Migration Assistant",
};

interface ResultsPageProperties {
  reports: readonly LegacyImportReport[];
  sources: readonly LegacyProjectSource[];
}

/** What each phase of the import did. */
export function ResultsPage({ reports, sources }: ResultsPageProperties): ReactNode {
  return (
    <section>
      <h2>Import results</h2>
      {reports.length === 0 && <p>No import actions were completed.</p>}
      {reports.map(({ phase, sourceId, ...report }) => {
        // Falls back to the bare id for an unknown source. A report without one gets the caption
        // of its phase alone as heading.
        const source = sources.find(({ id }) => id === sourceId)?.label ?? sourceId;
        // For the log cleanup the line with the import counts is left out, and the deleted items
        // are called log files.
        const isLogCleanup = phase === "vscodeLogCleanup";
        const { cleanup, failed, imported, merged, skipped, warnings } = report;
        // Phase and source together must be unique among the reports; the phase alone wouldn't do
        // when it reports on several sources.
        return (
          <section key={`${phase} ${sourceId}`}>
            <h3>{source ? `${phaseCaptions[phase]} (${source})` : phaseCaptions[phase]}</h3>
            {!isLogCleanup && <p>{`${imported} imported, ${merged} merged, ${skipped} skipped`}</p>}
            {cleanup && (
              <p>
                {countNoun(cleanup.deleted, isLogCleanup ? "log file" : "source item")} deleted;{" "}
                {cleanup.retained} retained.
              </p>
            )}
            <IssueList issues={warnings} isWarning />
            <IssueList issues={failed} />
            <IssueList issues={cleanup?.failed ?? []} />
          </section>
        );
      })}
    </section>
  );
}

interface IssueListProperties {
  issues: readonly LegacyImportIssue[];
  isWarning?: boolean;
}

function IssueList({ issues, isWarning = false }: IssueListProperties): ReactNode {
  // Callers pass their lists unchecked, so an empty one must leave nothing behind, not even an
  // empty list element.
  if (issues.length === 0) return null;
  return (
    <ul className={isWarning ? "issues warnings" : "issues"}>
      {issues.map(({ item, message }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two issues can be the same, and none moves
        <li key={index}>
          <Icon src={isWarning ? IconGlyph.Warning : IconGlyph.Error} />
          <span>{`${item}: ${message}`}</span>
        </li>
      ))}
    </ul>
  );
}
