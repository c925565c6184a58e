/*
 * Checks that the list of compartments and the chosen id change together when a new compartment is
 * offered, and where shapes are looked for as long as it does not exist. The table rows share one
 * test body, which feeds the first result back in to see that it stays the same.
 */
import { expect, it } from "vitest";
import { addCreateNewOstraCompartment, resolveCompartmentIdForShapes } from "./compartments";

/**
 * The root is recognised by its lack of a compartmentId, so this entry must not get one.
 */
const tenancy = { id: "t", name: "tenancy" };
const apps = { id: "a", name: "Apps", compartmentId: "t" };
const former = { id: "o", name: "Ostra", compartmentId: "t" };
/**
 * An empty parent makes the code fall back to the root, "t" in these lists.
 */
const chosen = (id: string, parent = "") => ({
  "hosting.compartmentId": id,
  "hosting.parentCompartmentId": parent,
});

it.each([
  ["a new one below the root", [tenancy, apps], chosen("create_new"), "create_new", "t"],
  ["a new one below the parent", [tenancy, apps], chosen("create_new", "a"), "create_new", "a"],
  ["the one made before", [tenancy, former], chosen("create_new", "t"), "o", undefined],
  ["the chosen one", [tenancy, apps], chosen("a"), "a", undefined],
])("takes %s", (_rule, list, values, id, newBelow) => {
  const { compartments, formGroupValues } = addCreateNewOstraCompartment(list, values);
  expect(formGroupValues["hosting.compartmentId"]).toBe(id);
  expect(compartments).toEqual(
    newBelow
      ? [{ id: "create_new", name: "Ostra (create new)", compartmentId: newBelow }, ...list]
      : list,
  );
  // Once more, as after each loading, nothing comes twice.
  expect(addCreateNewOstraCompartment(compartments, { ...values, ...formGroupValues })).toEqual({
    compartments,
    formGroupValues,
  });
});

it("looks for the shapes of a new compartment in the one above", () => {
  const list = [tenancy, apps];
  expect(resolveCompartmentIdForShapes(list, chosen("a"))).toBe("a");
  expect(resolveCompartmentIdForShapes(list, chosen("create_new", "a"))).toBe("a");
  expect(resolveCompartmentIdForShapes(list, chosen("create_new"))).toBe("t");
});
