/*
 * Renders the rows for the configuration template, the shapes of the DB System and the jump host,
 * and the Vantor cluster. Known shapes are read from the state for the present profile and
 * compartment, and shapesHelper makes the options from them. Picking a template goes through
 * chooseConfigTemplate, whereas picking a single shape switches to the custom template. Settings
 * that depend on each other, such as a cluster's shape and size, are written in one update.
 */
import type { ReactNode } from "react";
import {
  customConfigTemplate,
  MigrationConfigTemplates,
  MigrationSubStepId,
  vantorNodeLimit,
} from "../../../protocol/migration-records";
import type { MigrationAssistant } from "../assistant";
import { showFailure } from "../plan/failures";
import type { FormValues } from "../plan/settings";
import { submitSubStep } from "../plan/submit";
import type { SubStepViewProperties } from "../window-part";
import { FormGroupDropdown, UpDownGroup } from "./form-groups";
import { getExistingShapes, shouldValidateShapes, updateShapes } from "./shape-lookups";
import { type ComputeChoice, type Option, type ShapeOptions, vantorOff } from "./shapes-helper";
import { clearConfigTemplateError } from "./target-errors";
import { chooseConfigTemplate, shapesHelper } from "./template-choice";

type TargetProperties = Pick<SubStepViewProperties, "assistant" | "state">;

export function TemplateGroup({ assistant, state }: TargetProperties): ReactNode {
  // The keys of the templates serve as id and label alike, so what onSelect passes on as a caption
  // is the key itself.
  return (
    <FormGroupDropdown
      assistant={assistant}
      state={state}
      setting="hosting.configTemplate"
      caption="Configuration Template"
      options={Object.keys(MigrationConfigTemplates).map((id) => ({ id, label: id }))}
      tooltip="Choose one of the following pre-defined configuration templates for your new DB System."
      onSelect={(caption) => void updateConfigTemplate(assistant, caption)}
    />
  );
}

async function updateConfigTemplate(assistant: MigrationAssistant, caption: string): Promise<void> {
  const { state } = assistant;
  // Undefined means that no shapes are known for the present profile and compartment. The template
  // is chosen all the same, and updateShapes applies it again once it has fetched some.
  const shapes = getExistingShapes(state);
  await chooseConfigTemplate(assistant, caption, shapes, shouldValidateShapes(state));
  // Perhaps the cloud can be asked by now.
  if (!shapes) await updateShapes(assistant);
}

/** Choices of shapes, for those who want none of a template or can't have it. */
export function ShapeGroups({ assistant, state }: TargetProperties): ReactNode {
  const shapes = getExistingShapes(state);
  if (!shapes) return null;

  const validate = shouldValidateShapes(state);
  const values = state.formGroupValues;
  const template = values["hosting.configTemplate"] ?? "";
  const name = values["database.shapeName"] ?? "";
  const choice = computeChoice(values);
  // Both lists report whether the present shape exists, and each row is judged by its own list.
  // One may therefore appear without the other.
  const systems = shapesHelper.getDbSystemOptions(name, shapes, validate);
  const machines = shapesHelper.getComputeShapesOptions(choice, shapes, validate);
  return (
    <>
      {isOffered(systems, template) && (
        <FormGroupDropdown
          assistant={assistant}
          state={state}
          setting="database.shapeName"
          caption="Shape for Ostra DB System"
          options={systems.options}
          onSelect={(id) => void chooseShape(assistant, { "database.shapeName": id })}
        />
      )}
      {isOffered(machines, template) && (
        <FormGroupDropdown
          assistant={assistant}
          state={state}
          setting="hosting.shapeName"
          caption="Shape for Jump Host Compute"
          options={machines.options}
          selection={shapesHelper.getComputeShapesId(choice)}
          onSelect={(id) => {
            // The id packs three settings: "S|4|64" gives the shape "S", 4 CPUs and 64 GB. A
            // cleared choice arrives as an empty text and empties all three.
            const [shape = "", ncpus = "", memory = ""] = id.split("|");
            void chooseShape(assistant, {
              "hosting.shapeName": shape,
              "hosting.cpuCount": ncpus,
              "hosting.memorySizeGB": memory,
            });
          }}
        />
      )}
    </>
  );
}

/** A template decides on the shapes as long as they can be had. The free one has no others. */
function isOffered({ shapeExists }: ShapeOptions, template: string): boolean {
  // With an existing shape the row shows for the custom template only. With a missing one it shows
  // for any template whose name lacks " Free ", with a space on both sides.
  return shapeExists ? template === customConfigTemplate : !template.includes(" Free ");
}

function computeChoice(values: FormValues): ComputeChoice {
  // CPU counts may have decimals while memory is whole: "0.5" stays 0.5, but "16.5" becomes 16.
  // Unset or unreadable values become 0.
  return {
    shape: values["hosting.shapeName"] ?? "",
    ncpus: Number.parseFloat(values["hosting.cpuCount"] ?? "") || 0,
    memoryInGBs: Number.parseInt(values["hosting.memorySizeGB"] ?? "", 10) || 0,
  };
}

async function chooseShape(assistant: MigrationAssistant, shape: FormValues): Promise<void> {
  clearConfigTemplateError(assistant);
  // Template and shape go into one update. If another template stayed set, isOffered would hide
  // the row of an existing shape right after it was chosen.
  const formGroupValues = { "hosting.configTemplate": customConfigTemplate, ...shape };
  // The values have to be stored before the sub-step is submitted. A failed submission ends in
  // showFailure and does not reject, which matters because the callers don't wait for this
  // promise.
  await assistant.setFormGroupValues(formGroupValues);
  const options = { commit: false };
  await submitSubStep(assistant, MigrationSubStepId.TARGET_OPTIONS, options).catch(showFailure);
}

export function VantorGroups({ assistant, state }: TargetProperties): ReactNode {
  // The operator is || so that an empty name, not just an unset one, counts as no cluster.
  const name = state.formGroupValues["database.vantorShapeName"] || vantorOff;
  // The first shape stands at index 1, after the entry for no cluster. A list of one option thus
  // has no shape for nodes, and the field for their number is disabled.
  const { options } = shapesHelper.getVantorShapesOptions(
    name,
    getExistingShapes(state),
    shouldValidateShapes(state),
  );
  return (
    <>
      <FormGroupDropdown
        assistant={assistant}
        state={state}
        setting="database.vantorShapeName"
        caption="Vantor Shape"
        options={options}
        loading={state.isFetchingShapes}
        selection={name}
        tooltip={
          "The size of the Ostra Vantor cluster to provision and attach to your DB System\n and the shape to be used for its nodes."
        }
        onSelect={(id) => void assistant.setFormGroupValues(clusterOfShape(id))}
      />
      <UpDownGroup
        assistant={assistant}
        state={state}
        setting="database.vantorClusterSize"
        caption="Vantor Nodes"
        placeholder={1}
        step={1}
        min={0}
        max={vantorNodeLimit(name)}
        disabled={options.length === 1}
        onChange={(size) =>
          void assistant.setFormGroupValues(clusterOfSize(state.formGroupValues, options, size))
        }
      />
    </>
  );
}

function clusterOfShape(id: string): FormValues {
  // The switch is stored as its own setting name when on and as an empty text when off. Any real
  // shape sets the size to one node, whatever it was before.
  const isOff = id === vantorOff;
  return {
    "database.vantorShapeName": id,
    "database.enableVantor": isOff ? "" : "database.enableVantor",
    "database.vantorClusterSize": isOff ? "0" : "1",
  };
}

/** No nodes are no cluster. The first node brings the first shape. */
export function clusterOfSize(
  values: FormValues,
  options: readonly Option[],
  size: string,
): FormValues {
  // The empty text is ruled out first because Number("") is 0, and an emptied field would
  // otherwise count as zero nodes.
  if (size !== "" && Number(size) === 0) return clusterOfShape(vantorOff);
  // Going from "0" to "3" stores the size and the shape at options[1]. Going from "2" to "3"
  // leaves the shape as it is. Without a second option no shape is written.
  const wasOff = !Number(values["database.vantorClusterSize"]);
  return {
    "database.vantorClusterSize": size,
    "database.enableVantor": "database.enableVantor",
    ...(wasOff && options[1] && { "database.vantorShapeName": options[1].id }),
  };
}
