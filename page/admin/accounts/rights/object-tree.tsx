import { Component, createRef, type KeyboardEvent, type ReactNode } from "react";
import { runTask } from "../../../app/tasks/tasks";
import { classNames, KeyboardKeys } from "../../../base";
import { Assets, Icon, IconGlyph, LongList } from "../../../controls";
import type { ObjectName } from "../object-privileges";
import { assignedTo, type ObjectRights, type ObjectTarget, ownName } from "./object-rights";

interface ObjectTreeProperties {
  rights: ObjectRights;
  selected: ObjectTarget;
  onSelect(target: ObjectTarget): void;
  onLoaded(parent: ObjectTarget, loaded: readonly ObjectTarget[]): void;
}

interface ObjectTreeState {
  /** By id. Both begin anew whenever the page of the dialog is shown. */
  expanded: ReadonlySet<string>;
  loading: ReadonlySet<string>;
}

interface Row {
  target: ObjectTarget;
  level: number;
}

const rowHeight = 22;

export function iconOf(name: ObjectName): string {
  const { columnNullableIcon, functionIcon, procedureIcon, schemaIcon, tableIcon } = Assets.db;
  if (name.kind === "routine")
    return name.routineType === "FUNCTION" ? functionIcon : procedureIcon;
  return { schema: schemaIcon, table: tableIcon, column: columnNullableIcon }[name.kind];
}

/** Schemas with their tables, columns and routines. What is below a node loads when it is opened. */
export class ObjectTree extends Component<ObjectTreeProperties, ObjectTreeState> {
  override state: ObjectTreeState = { expanded: new Set(), loading: new Set() };

  private readonly listRef = createRef<LongList>();
  private readonly loaded = new Set<string>();
  private isGone = false;

  override componentDidMount(): void {
    this.isGone = false;
  }

  override componentWillUnmount(): void {
    this.isGone = true;
  }

  override render(): ReactNode {
    const { rights } = this.props;
    const rows = this.rows();
    const marked = markedTargets(rights);
    return (
      <div
        className="objectTree"
        role="tree"
        ref={(tree) => {
          if (tree) tree.ariaActiveDescendantElement = tree.querySelector(".selected");
        }}
        aria-label="Objects"
        tabIndex={0}
        onKeyDown={(event) => this.handleKey(event, rows)}
      >
        <LongList
          ref={this.listRef}
          count={rows.length}
          entryHeight={rowHeight}
          renderEntry={(index) => this.renderRow(rows[index], marked)}
        />
      </div>
    );
  }

  private rows(): Row[] {
    const { expanded } = this.state;
    const below = new Map<string, ObjectTarget[]>();
    for (const target of this.props.rights.targets) {
      const parent = parentId(target.name);
      const siblings = below.get(parent);
      if (siblings) siblings.push(target);
      else below.set(parent, [target]);
    }
    const rowsOf = (parent: string, level: number): Row[] =>
      (below.get(parent) ?? []).flatMap((target) => [
        { target, level },
        ...(expanded.has(target.id) ? rowsOf(target.id, level + 1) : []),
      ]);
    return rowsOf("", 0);
  }

  private renderRow({ level, target }: Row, marked: ReadonlySet<string>): ReactNode {
    const { onSelect, rights, selected } = this.props;
    const { available, hasChildren, id, name } = target;
    const isExpanded = this.state.expanded.has(id);
    const isSelected = id === selected.id;
    const count = assignedTo(rights, target).length;
    return (
      <div
        key={id}
        role="treeitem"
        tabIndex={-1}
        aria-label={ownName(name)}
        aria-level={level + 1}
        aria-selected={isSelected}
        aria-expanded={hasChildren ? isExpanded : undefined}
        className={classNames(
          "objectRow",
          isSelected && "selected",
          !available && "unavailable",
          marked.has(id) && "marked",
        )}
        style={{ height: rowHeight, paddingLeft: 4 + level * 16 }}
        onClick={() => onSelect(target)}
      >
        {hasChildren ? (
          <span
            className="toggle"
            onClick={(event) => {
              event.stopPropagation();
              this.toggle(target);
            }}
          >
            <Icon src={isExpanded ? IconGlyph.ChevronDown : IconGlyph.ChevronRight} />
          </span>
        ) : (
          <span className="toggle" />
        )}
        <Icon src={iconOf(name)} />
        <span className="objectName">{ownName(name)}</span>
        {name.kind === "schema" && this.state.loading.has(id) && <Icon src={IconGlyph.Loading} />}
        {count > 0 && <span className="grantCount">{count}</span>}
      </div>
    );
  }

  private toggle(target: ObjectTarget, isOpen = !this.state.expanded.has(target.id)): void {
    this.setState(({ expanded }) => ({ expanded: changed(expanded, target.id, isOpen) }));
    if (isOpen) void this.load(target);
  }

  private async load(target: ObjectTarget): Promise<void> {
    const { id, label } = target;
    if (this.loaded.has(id) || this.state.loading.has(id)) return;
    this.setState(({ loading }) => ({ loading: changed(loading, id, true) }));
    const found = await runTask(`Cannot load what is in ${label}`, () =>
      this.props.rights.loadChildren(target),
    );
    if (this.isGone) return;
    this.setState(({ expanded, loading }) => ({
      loading: changed(loading, id, false),
      // Closed again, it can be tried once more.
      expanded: found ? expanded : changed(expanded, id, false),
    }));
    if (!found) return;
    this.loaded.add(id);
    this.props.onLoaded(target, found);
  }

  private handleKey(event: KeyboardEvent, rows: readonly Row[]): void {
    const { onSelect, selected } = this.props;
    const index = rows.findIndex(({ target }) => target.id === selected.id);
    const isExpanded = this.state.expanded.has(selected.id);
    const steps: Record<string, () => number | undefined> = {
      [KeyboardKeys.ArrowUp]: () => Math.max(0, index - 1),
      [KeyboardKeys.ArrowDown]: () => Math.min(rows.length - 1, index + 1),
      Home: () => 0,
      End: () => rows.length - 1,
      [KeyboardKeys.ArrowRight]: () => {
        if (isExpanded) return Math.min(rows.length - 1, index + 1);
        if (selected.hasChildren) this.toggle(selected, true);
        return undefined;
      },
      [KeyboardKeys.ArrowLeft]: () => {
        if (!isExpanded)
          return rows.findIndex(({ target }) => target.id === parentId(selected.name));
        this.toggle(selected, false);
        return undefined;
      },
    };
    if (!Object.hasOwn(steps, event.key)) return;
    event.preventDefault();
    const next = steps[event.key]();
    if (next === undefined || next < 0) return;
    onSelect(rows[next].target);
    this.listRef.current?.reveal(next);
  }
}

function changed(set: ReadonlySet<string>, id: string, isIn: boolean): ReadonlySet<string> {
  const copy = new Set(set);
  if (isIn) copy.add(id);
  else copy.delete(id);
  return copy;
}

const schemaId = (schema: string) => JSON.stringify(["schema", schema, null, null]);

function parentId(name: ObjectName): string {
  if (name.kind === "schema") return "";
  return name.kind === "column"
    ? JSON.stringify(["table", name.schema, name.table, null])
    : schemaId(name.schema);
}

/** Those with grants, and those above them. */
function markedTargets(rights: ObjectRights): ReadonlySet<string> {
  const marked = new Set<string>();
  for (const target of rights.targets) {
    if (assignedTo(rights, target).length === 0) continue;
    marked.add(target.id).add(parentId(target.name)).add(schemaId(target.name.schema));
  }
  return marked;
}
