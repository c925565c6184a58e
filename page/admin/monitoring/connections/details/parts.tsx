import { Fragment, type ReactNode } from "react";
import {
  type ColumnDefinition,
  IconButton,
  IconGlyph,
  Input,
  TreeGrid,
} from "../../../../controls";
import { textCell } from "../connection-grid";
import { IdPill, idCell } from "../id-pill";
import { type IdKind, textOf } from "../process-list";
import type { DetailsActions } from "./details-tab";
import type { Answer } from "./queries";

/** A label with its value; nothing is drawn for a value that is not there. */
export type Fact = readonly [label: string, value: ReactNode];

export function Facts({ facts }: { facts: readonly Fact[] }): ReactNode {
  return (
    <dl className="detailRows">
      {facts.map(
        ([label, value]) =>
          value !== undefined && (
            <Fragment key={label}>
              <dt>{label}</dt>
              <dd>{value}</dd>
            </Fragment>
          ),
      )}
    </dl>
  );
}

/** The facts of an answer, without those that the server left empty. */
export function factsOf(answer: Answer, captions: Readonly<Record<string, string>>): Fact[] {
  return Object.entries(captions).map(([key, label]) => [label, textOf(answer[key]) || undefined]);
}

export function Section(properties: { title: string; children: ReactNode }): ReactNode {
  return (
    <section className="detailsSection">
      <div className="sectionHeader">
        <h2>{properties.title}</h2>
      </div>
      {properties.children}
    </section>
  );
}

export function Notice({ text }: { text: string }): ReactNode {
  return <p className="detailsNotice">{text}</p>;
}

/** A statement, which the user can take into an editor. */
export function SqlText(properties: {
  label: string;
  text: string;
  caption: string;
  actions: Pick<DetailsActions, "openSql">;
}): ReactNode {
  const { actions, caption, label, text } = properties;
  return (
    <section className="detailsSection">
      <div className="sectionHeader">
        <h2>{label}</h2>
        <IconButton
          icon={IconGlyph.NewFile}
          tooltip="Open in SQL Editor"
          disabled={!text}
          onClick={() => actions.openSql(text, caption)}
        />
      </div>
      <div className="infoText">
        <Input multiLine multiLineCount={4} readOnly aria-label={label} value={text} />
      </div>
    </section>
  );
}

export interface AnswerColumn {
  key: string;
  title: string;
  minWidth: number;
  /** Of ids, which lead to their connection. */
  kind?: IdKind;
}

const rowHeight = 28;
/** Wide lists end with one. */
const scrollbarHeight = 12;

/** Short lists: all their rows are shown. */
export function AnswerGrid(properties: {
  rows: readonly Answer[] | undefined;
  columns: readonly AnswerColumn[];
  empty: string;
  actions?: Pick<DetailsActions, "jump">;
}): ReactNode {
  const { actions, columns, empty, rows = [] } = properties;
  if (rows.length === 0) return <Notice text={empty} />;

  const definitions = columns.map(
    ({ key, kind, minWidth, title }): ColumnDefinition => ({
      field: key,
      title,
      minWidth,
      formatter: textCell,
      // Times are written out by the server: sorting "900 ms" against "1 s" would mislead.
      headerSort: false,
      ...(kind && {
        formatter: (cell) =>
          idCell(cell.getValue(), kind, !!actions?.jump(textOf(cell.getValue()), kind)),
        cellClick: (_event, cell) => actions?.jump(textOf(cell.getValue()), kind)?.(),
      }),
    }),
  );
  return (
    <TreeGrid
      height={rowHeight * (rows.length + 1) + scrollbarHeight}
      columns={definitions}
      tableData={rows as object[]}
      options={{ layout: "fitColumns", rowHeight, horizontalGridLines: true }}
    />
  );
}

/** An id in a fact. */
export function idFact(id: unknown, kind: IdKind, { jump }: DetailsActions): ReactNode {
  const text = textOf(id);
  return text ? <IdPill id={text} kind={kind} onJump={jump(text, kind)} /> : "";
}
