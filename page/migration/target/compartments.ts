import type { VeskCompartment } from "../../messaging";
import type { FormValues } from "../plan/settings";

/** Stands for a compartment that the migration makes. */
export const createNew = "create_new";

const defaultCompartmentName = "Ostra";

function findRootCompartment(
  compartments: readonly VeskCompartment[],
): VeskCompartment | undefined {
  return compartments.find(({ compartmentId }) => !compartmentId);
}

/** The chosen compartment, or the one that an earlier migration has made below the parent. */
function findOstraCompartment(
  compartments: readonly VeskCompartment[],
  compartmentId?: string,
  parentId?: string,
): VeskCompartment | undefined {
  if (compartmentId && compartmentId !== createNew) {
    return compartments.find(({ id }) => id === compartmentId);
  }
  return compartments.find(
    (compartment) =>
      compartment.compartmentId === parentId && compartment.name === defaultCompartmentName,
  );
}

export interface CompartmentChoice {
  compartments: VeskCompartment[];
  formGroupValues: FormValues;
}

/** Offers a new compartment below the parent, unless the one meant is there already. */
export function addCreateNewOstraCompartment(
  compartments: readonly VeskCompartment[],
  values: FormValues,
): CompartmentChoice {
  const chosenId = values["hosting.compartmentId"];
  const known = compartments.filter(({ id }) => id !== createNew);
  const parentId = values["hosting.parentCompartmentId"] || findRootCompartment(known)?.id;
  const existing = findOstraCompartment(known, chosenId, parentId);
  const name = values["hosting.compartmentName"] || existing?.name || defaultCompartmentName;
  const entry = { id: createNew, name: `${name} (create new)`, compartmentId: parentId };

  return {
    compartments: existing ? known : [entry, ...known],
    formGroupValues: {
      "hosting.compartmentId": existing?.id || chosenId || createNew,
      "hosting.compartmentName": name,
    },
  };
}

/** Shapes are those of a compartment that exists. */
export function resolveCompartmentIdForShapes(
  compartments: readonly VeskCompartment[],
  values: FormValues,
  compartmentId = values["hosting.compartmentId"],
): string | undefined {
  if (compartmentId && compartmentId !== createNew) return compartmentId;
  return values["hosting.parentCompartmentId"] || findRootCompartment(compartments)?.id;
}
