import {
  customConfigTemplate,
  MigrationConfigTemplates,
} from "../../../protocol/migration-records";
import { ui } from "../../base";
import type { MigrationAssistant } from "../assistant";
import { type FormValues, isOn } from "../plan/settings";
import { type ShapeSet, ShapesHelper } from "./shapes-helper";
import { clearConfigTemplateError, setConfigTemplateError } from "./target-errors";

export const shapesHelper = new ShapesHelper(MigrationConfigTemplates);

/** Makes the next lookup of shapes apply the template. */
export const noShapes = { "database.shapeName": "", "hosting.shapeName": "" };

/** Takes a template that the user has picked, at once if the shapes of the cloud are known. */
export async function chooseConfigTemplate(
  assistant: MigrationAssistant,
  caption: string,
  shapes: ShapeSet | undefined,
  validate: boolean,
): Promise<void> {
  const chosen = { "hosting.configTemplate": caption };
  clearConfigTemplateError(assistant);
  if (caption === customConfigTemplate) {
    const noExtras = { "database.enableBackup": "", "database.autoExpandStorage": "" };
    await assistant.setFormGroupValues({ ...chosen, ...noExtras });
    return;
  }
  await assistant.setFormGroupValues({ ...chosen, ...noShapes });
  if (shapes) await applyConfigTemplate(assistant, shapes, validate);
}

/** Fills in the shapes of the template if none are set. Else those that are set name the template. */
export async function applyConfigTemplate(
  assistant: MigrationAssistant,
  shapes: ShapeSet,
  validate: boolean,
): Promise<void> {
  const { formGroupValues } = assistant.state;
  const caption = formGroupValues["hosting.configTemplate"] ?? "";
  if (caption === customConfigTemplate || !Object.hasOwn(MigrationConfigTemplates, caption)) return;

  const set = Object.keys(noShapes).filter((name) => formGroupValues[name]);
  if (set.length === Object.keys(noShapes).length && !isTemplateOf(formGroupValues, caption)) {
    const actual = Object.keys(MigrationConfigTemplates).find((other) =>
      isTemplateOf(formGroupValues, other),
    );
    await assistant.setFormGroupValues({
      "hosting.configTemplate": actual ?? customConfigTemplate,
    });
    return;
  }

  const info = shapesHelper.getShapeInfoForTemplate(caption, shapes, validate);
  displayNotFoundShapes(assistant, info.notFoundShapesFor);
  if (set.length === 0) await assistant.setFormGroupValues(info.formGroupValues);
}

/** The settings are those of the template, as far as it decides on them alone. */
function isTemplateOf(values: FormValues, caption: string): boolean {
  const { computeShapes, databaseShapes } = MigrationConfigTemplates[caption];
  return (
    values["database.shapeName"] === databaseShapes.name &&
    isOn(values["database.enableBackup"]) === Boolean(databaseShapes.enableBackup) &&
    values["hosting.shapeName"] === computeShapes.shape &&
    Number(values["hosting.cpuCount"]) === computeShapes.ncpus &&
    Number(values["hosting.memorySizeGB"]) === computeShapes.memoryInGBs
  );
}

function displayNotFoundShapes(assistant: MigrationAssistant, missing: string[] = []): void {
  if (missing.length === 0) {
    clearConfigTemplateError(assistant);
  } else if (missing.some((entry) => entry.includes("Ostra.Free"))) {
    setConfigTemplateError(
      assistant,
      "This tenancy does not seem eligible for an Always Free Ostra DB System (note: there is a " +
        "limit of one per tenancy).",
    );
  } else {
    const message = `Shapes defined in the selected template are not available: ${missing.join(", ")}. Please pick from the list below.`;
    void ui.showErrorMessage(message);
    setConfigTemplateError(assistant, message);
  }
}
