import type { ReactNode } from "react";
import { type MigrationIssue, MigrationMessageLevel } from "../../../protocol/migration-records";
import {
  Assets,
  Dropdown,
  DropdownItem,
  Icon,
  IconButton,
  IconGlyph,
  Label,
  LongList,
} from "../../controls";
import type { MigrationAssistant } from "../assistant";
import type { MigrationState } from "../state";
import { Markup } from "../window/markup";

type Issue = Partial<MigrationIssue>;

interface IssuesProperties {
  assistant: MigrationAssistant;
  state: Pick<MigrationState, "expandedIssues" | "issueResolution">;
  issues: readonly Issue[];
}

/** What the checks have found, with the user's decision for each. */
export function Issues({ assistant, issues, state }: IssuesProperties): ReactNode {
  return (
    <ul className="issues">
      {issues.map((issue) => {
        const { checkId } = issue;
        if (!checkId) return null;

        const isExpanded = state.expandedIssues[checkId];
        const expand = () => {
          const { expandedIssues } = assistant.state;
          void assistant.updateState({ expandedIssues: { ...expandedIssues, [checkId]: true } });
        };
        const resolution = state.issueResolution[checkId];
        return (
          <li
            key={checkId}
            data-testid="migration-compatibility-issue"
            data-check-id={checkId}
            className={isExpanded ? "issue" : "issue-collapsed"}
            onClick={isExpanded ? undefined : expand}
          >
            {isExpanded ? (
              <ExpandedIssue
                issue={issue}
                resolution={resolution}
                onResolve={(choice) => {
                  const { issueResolution } = assistant.state;
                  void assistant.updateState({
                    issueResolution: { ...issueResolution, [checkId]: choice },
                  });
                }}
              />
            ) : (
              <>
                <div className="title">
                  <LevelIcon level={issue.level} />
                  {"\u00a0"}
                  {issue.title}
                  <IconButton
                    icon={IconGlyph.Ellipsis}
                    tooltip="Show details"
                    appearance="flat"
                    onClick={expand}
                  />
                </div>
                {resolution && <div className="comment">Resolve with {resolution}</div>}
              </>
            )}
          </li>
        );
      })}
    </ul>
  );
}

const choiceCaptions: Record<string, string> = {
  EXCLUDE_OBJECT: "Exclude Objects",
  IGNORE: "Ignore Issue",
};

function ExpandedIssue({
  issue: { checkId, choices = [], description = "", level, objects = [], title },
  onResolve,
  resolution,
}: {
  issue: Issue;
  resolution?: string;
  onResolve(choice: string): void;
}): ReactNode {
  return (
    <>
      <div className="title">
        <LevelIcon level={level} /> {level}: {title}
      </div>
      <Markup text={description} />
      {objects.length > 0 && (
        <>
          <Label caption="Affected objects:" />
          <div className="objects" role="list">
            <LongList
              count={objects.length}
              entryHeight={20}
              renderEntry={(index) => (
                <div
                  key={objects[index]}
                  role="listitem"
                  className="ellipsis"
                  data-tooltip="expand"
                >
                  {describeObject(objects[index])}
                </div>
              )}
            />
          </div>
        </>
      )}
      <Label caption="Resolution:" />
      {choices.length > 0 && (
        <Dropdown
          id={`choice-${checkId}`}
          aria-label="Resolution"
          selection={resolution}
          onSelect={(_final, _selection, payload) => onResolve(payload as string)}
        >
          {choices.map((choice) => (
            <DropdownItem
              key={choice}
              id={choice}
              payload={choice}
              caption={choiceCaptions[choice] ?? choice}
            />
          ))}
        </Dropdown>
      )}
    </>
  );
}

const levelIcons: Record<string, [glyph: IconGlyph, className: string]> = {
  [MigrationMessageLevel.ERROR]: [IconGlyph.Error, "error"],
  [MigrationMessageLevel.WARNING]: [IconGlyph.Warning, "warning"],
  [MigrationMessageLevel.NOTICE]: [IconGlyph.Info, "notice"],
};

function LevelIcon({ level = "" }: { level?: string }): ReactNode {
  const [glyph, className] = levelIcons[level] ?? [];
  return glyph !== undefined && <Icon src={glyph} className={className} />;
}

const { eventIcon, functionIcon, procedureIcon, tableIcon, triggerIcon, viewIcon } = Assets.db;

const objectKinds: Record<string, [icon: string, tooltip: string]> = {
  table: [tableIcon, "Table"],
  view: [viewIcon, "View"],
  procedure: [procedureIcon, "Procedure"],
  routine: [procedureIcon, "Procedure"],
  function: [functionIcon, "Function"],
  event: [eventIcon, "Event"],
  trigger: [triggerIcon, "Trigger"],
};

/** An object is a kind, a colon and a name, which may hold further colons. */
function describeObject(object: string): ReactNode {
  const end = object.indexOf(":");
  const [kind, name] = end < 0 ? [object, ""] : [object.slice(0, end), object.slice(end + 1)];
  if (kind === "user") {
    return (
      <>
        <Icon src={IconGlyph.Account} className="account" data-tooltip="User" />
        {name}
      </>
    );
  }
  if (!Object.hasOwn(objectKinds, kind)) return `${kind} - ${name}`;

  const [icon, tooltip] = objectKinds[kind];
  return (
    <>
      <Icon src={icon} width={14} height={14} data-tooltip={tooltip} /> {name}
    </>
  );
}
