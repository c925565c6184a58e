import { errorText, ui } from "../../base";
import { cloudErrorText } from "../../messaging/service-error";
import { askYesNo } from "../tarnpool/questions";
import type { TarnpoolState } from "../tarnpool/tarnpool-state";
import { isWithin, type StorageItem } from "./storage-items";

/** Deletes a folder with all that is in it, or an object, once the user agrees. */
export async function deleteStored(state: TarnpoolState, item: StorageItem): Promise<void> {
  const { profile } = state.view;
  if (!profile || !(await isMeant(item))) return;
  try {
    await (item.kind === "folder" ? deleteFolder : deleteObject)(state, profile.profile, item);
    const { target, task } = state.view;
    state.change({
      target: target && isWithin(target, item) ? undefined : target,
      task: { ...task, items: task.items.filter((each) => !isWithin(each, item)) },
    });
  } catch (error) {
    void ui.showErrorMessage(`Failed to delete object: ${cloudErrorText(error)}`);
  }
  // Part of it may have gone, whatever went wrong. With its last object a folder goes as well.
  for (let place = item.parent; place; place = place.parent) {
    await state.storage.reload(place.thing);
    if (place.kind !== "folder" || place.children?.length) break;
  }
}

function isMeant({ caption, kind }: StorageItem): Promise<boolean> {
  return kind === "folder"
    ? askYesNo(
        "Delete Folder",
        `Are you sure you want to delete the folder ${caption} with everything in it?`,
      )
    : askYesNo("Delete Object", `Are you sure you want to delete the object ${caption}?`);
}

async function deleteFolder(
  { backend }: TarnpoolState,
  profile: string,
  { bucketName, compartmentId, name }: StorageItem,
): Promise<void> {
  await backend.quor.getVeskDeleteBucketObjects(profile, compartmentId, bucketName, `${name}*`);
  try {
    await backend.quor.getVeskDeleteBucketObjects(profile, compartmentId, bucketName, name);
  } catch (error) {
    // Most folders are there only as long as something is in them.
    if (!errorText(error).includes("'status': 404")) throw error;
  }
}

async function deleteObject(
  { backend }: TarnpoolState,
  profile: string,
  { bucketName, compartmentId, name }: StorageItem,
): Promise<void> {
  const place = [profile, compartmentId, bucketName] as const;
  if (name.endsWith("*")) {
    // To the service, such a name means all that begin so.
    const start = name.slice(0, -1);
    const { objects } = await backend.quor.getVeskBucketObjects(...place, undefined, start);
    if (objects.some((object) => object.name !== name)) {
      throw new Error(`Other objects begin with "${start}", and would be deleted as well.`);
    }
  }
  await backend.quor.getVeskDeleteBucketObjects(...place, name);
}
