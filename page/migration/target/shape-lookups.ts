/*
 * Fetches the DB System, cluster and compute shapes of a compartment and keeps them in
 * state.shapes. updateShapes leads the work: it gets what is missing and hands the result to
 * applyConfigTemplate. getExistingShapes and shouldValidateShapes merely read the state, so views
 * can call them while rendering. Reading and writing both build their key with shapesKey and have
 * to agree on it, or stored shapes would not be found again.
 */
import { errorText, ui } from "../../base";
import type { VeskComputeShape, VeskDbSystemShape } from "../../messaging";
import type { MigrationAssistant } from "../assistant";
import { lookUp } from "../cloud/lookups";
import { hasNimbraAccess, type MigrationState } from "../state";
import { resolveCompartmentIdForShapes } from "./compartments";
import type { ShapeSet } from "./shapes-helper";
import {
  clearCompartmentShapesAccessError,
  isAuthorizationError,
  setCompartmentShapesAccessError,
} from "./target-errors";
import { applyConfigTemplate } from "./template-choice";

type CloudState = Pick<MigrationState, "compartments" | "formGroupValues" | "shapes">;

/**
 * Without a region its place stays empty: profile "P" and compartment "c" give "P__c".
 */
function shapesKey(profile: string, compartmentId: string, region = ""): string {
  return `${profile}_${region}_${compartmentId}`;
}

function compartmentForShapes({ compartments, formGroupValues }: CloudState): string | undefined {
  return resolveCompartmentIdForShapes(compartments, formGroupValues);
}

/** What is known of the shapes for the present choices. */
export function getExistingShapes(state: CloudState): ShapeSet | undefined {
  const { profile, region } = state.formGroupValues;
  const compartmentId = compartmentForShapes(state);
  return profile && compartmentId
    ? state.shapes[shapesKey(profile, compartmentId, region)]
    : undefined;
}

/** The cloud can tell which shapes there are. Without it, those of the templates are offered. */
export function shouldValidateShapes(state: MigrationState): boolean {
  return (
    hasNimbraAccess(state) &&
    state.compartments.length > 0 &&
    compartmentForShapes(state) !== undefined
  );
}

/** Asks only for what is not known yet. Resolves with nothing after a failure, which has been shown. */
async function fetchShapes(
  assistant: MigrationAssistant,
  profile: string,
  compartmentId: string,
): Promise<ShapeSet | undefined> {
  const { quor, state } = assistant;
  // The key is fixed before the requests start. Shapes that arrive late are stored under the
  // choices they were asked for, even if the form has changed by then.
  const key = shapesKey(profile, compartmentId, state.formGroupValues.region);
  const known = state.shapes[key];
  // Both halves must be there to skip the requests. If one is missing, ask fetches just that one.
  if (known?.dbSystemShapes && known.computeShapes) {
    clearCompartmentShapesAccessError(assistant);
    return known;
  }

  const ask = async (): Promise<ShapeSet> => {
    const domains = await quor.listAvailabilityDomains(profile, compartmentId);
    // The domains are asked in parallel, and one failure rejects the whole lookup, so no partial
    // list is stored. The results keep the order of the domains.
    const ofAllDomains = async <Shape>(list: (domain: string) => Promise<Shape[]>) =>
      (await Promise.all(domains.map(list))).flat();
    const [systems, computeShapes] = await Promise.all([
      known?.dbSystemShapes
        ? undefined
        : ofAllDomains((domain) =>
            quor.listDbSystemShapes("DBSYSTEM, VANTORCLUSTER", profile, compartmentId, domain),
          ),
      known?.computeShapes
        ? undefined
        : ofAllDomains((domain) => quor.listComputeShapes(profile, compartmentId, domain)),
    ]);
    // A half that was already known comes back as undefined and adds nothing here, so the spread
    // of known keeps it.
    return { ...known, ...byUse(systems), ...(computeShapes && byShape(computeShapes)) };
  };
  const shapes = await lookUp(
    assistant,
    "isFetchingShapes",
    ["hosting.compartmentId", "hosting.parentCompartmentId"],
    ask,
    (error) => {
      // Clearing first matters when the failure is of another kind: an earlier access error would
      // otherwise remain next to the new message.
      clearCompartmentShapesAccessError(assistant);
      if (isAuthorizationError(error)) setCompartmentShapesAccessError(assistant);
      else void ui.showErrorMessage(`Failed to fetch shapes: ${errorText(error)}`);
      return undefined;
    },
  );
  if (!shapes) return undefined;

  clearCompartmentShapesAccessError(assistant);
  // The shapes are read from assistant.state again after the wait, so that entries stored by
  // another lookup in the meantime are kept.
  await assistant.updateState({ shapes: { ...assistant.state.shapes, [key]: shapes } });
  return shapes;
}

/** Reads the shapes for the chosen compartment, and fills in those of the template if none are set. */
export async function updateShapes(assistant: MigrationAssistant): Promise<void> {
  const { state } = assistant;
  const compartmentId = compartmentForShapes(state);
  if (!hasNimbraAccess(state) || !compartmentId) return;

  const shapes = await fetchShapes(assistant, state.formGroupValues.profile!, compartmentId);
  // The state is read anew here because the fetch may have changed it.
  if (shapes) await applyConfigTemplate(assistant, shapes, shouldValidateShapes(assistant.state));
}

/** Every availability domain lists its own shapes: the first of each name stands for all. */
function byUse(shapes?: readonly VeskDbSystemShape[]): ShapeSet {
  if (!shapes) return {};
  const each = firstOf(shapes, ({ name }) => name);
  // A shape that supports both uses goes to the cluster list alone, so no name is in both lists.
  const isCluster = ({ isSupportedFor }: VeskDbSystemShape) =>
    isSupportedFor.includes("VANTORCLUSTER");
  return {
    dbSystemShapes: each.filter((shape) => !isCluster(shape)),
    vantorClusterShapes: each.filter(isCluster),
  };
}

function byShape(shapes: readonly VeskComputeShape[]): ShapeSet {
  return { computeShapes: firstOf(shapes, ({ shape }) => shape) };
}

function firstOf<Shape>(shapes: readonly Shape[], nameOf: (shape: Shape) => string): Shape[] {
  const firsts = new Map<string, Shape>();
  for (const shape of shapes) {
    // Without this check a later shape would replace the first of its name. A Map keeps the order
    // of insertion, so names A, B, A give the first A, then B.
    if (!firsts.has(nameOf(shape))) firsts.set(nameOf(shape), shape);
  }
  return [...firsts.values()];
}
