import { serverError } from "../errors";
import {
  type FoundTable,
  isTemporary,
  type StoredTable,
  type Translation,
} from "../pieces/translation";
import { mentionsOf } from "../reading/mentions";
import { readProgramStatement, type TriggerPlace } from "../reading/programs";
import type { ColumnDefinition, TriggerDefinition } from "../types/definitions";
import { sameName } from "../types/names";

type Event = TriggerDefinition["event"];

export const byAge = (one: TriggerDefinition, other: TriggerDefinition) =>
  one.number - other.number;

/** The triggers that some events set off at a table, the oldest first. */
export function triggersOf(
  { around }: Pick<Translation, "around">,
  table: FoundTable,
  ...events: Event[]
): TriggerDefinition[] {
  // A temporary table hides the one that the triggers belong to.
  if (isTemporary(table)) return [];
  return around
    .triggers(table.schema)
    .filter((one) => events.includes(one.event) && sameName(one.table, table.definition.name))
    .sort(byAge);
}

/** The columns for those who write: what BEFORE triggers are still to fill may arrive empty. */
export function columnsBefore(
  t: Translation,
  table: StoredTable,
  event: Event,
): ColumnDefinition[] {
  const filled = triggersOf(t, table, event).flatMap(({ body }) => {
    const { handedOver, set } = mentionsOf(t.around.parse(body, readProgramStatement));
    return [...set, ...handedOver];
  });
  const { columns } = table.definition;
  if (filled.length === 0) return columns;
  const isFilled = ({ name }: ColumnDefinition) => filled.includes(`new.${name.toLowerCase()}`);
  return columns.map((column) => (isFilled(column) ? { ...column, nullable: true } : column));
}

/** Numbers a new trigger, and those whose turn comes behind it. */
export function placed(
  others: TriggerDefinition[],
  trigger: TriggerDefinition,
  place?: TriggerPlace,
): TriggerDefinition[] {
  const { event, table, timing } = trigger;
  const moment = others
    .filter((one) => one.event === event && one.timing === timing && sameName(one.table, table))
    .sort(byAge);
  const neighbour = moment.findIndex(({ name }) => place && sameName(name, place.trigger));
  if (place && neighbour < 0) throw serverError("noSuchNeighbour", place.trigger);
  const behind = place ? moment.slice(neighbour + Number(place.side === "FOLLOWS")) : [];
  const last = Math.max(0, ...others.map(({ number }) => number));
  return [trigger, ...behind].map((one, index) => ({ ...one, number: last + 1 + index }));
}
