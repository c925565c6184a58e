import { EntityType } from "../../../app";
import { errorText, ui } from "../../../base";
import { ShellInterface } from "../../../messaging";
import type { OpenDocumentDataModel } from "../open-document-data-model";
import type { SchemaDiagramDetails } from "../open-document-entry";
import { Wish } from "../wish";
import type { Workplace } from "../workplace";

/** Shows a new diagram beside what belongs to no connection. */
export async function openSchemaDiagram(
  workplace: Workplace,
  model: OpenDocumentDataModel,
): Promise<void> {
  if (!(await workplace.mayLeave())) return;
  let diagram: SchemaDiagramDetails | undefined;
  const wish = new Wish(workplace);
  const { id } = workplace.workspace;
  try {
    const create = async () => {
      diagram = (await ShellInterface.drav.getSchemaDiagram()) as unknown as SchemaDiagramDetails;
      const parameters = { diagram };
      const entry = model.openDocument(undefined, { type: EntityType.SchemaDiagram, parameters });
      return workplace.openStandalone(entry!);
    };
    const tab = await workplace.progress.during("Creating new EER Diagram ...", create, id);
    await workplace.showTab(tab, wish);
  } catch (error) {
    model.closeDocument(undefined, { id: diagram?.id });
    void ui.showErrorMessage(`Connection Error: ${errorText(error)}`);
  }
}

export function canOpenDiagrams({ documents }: Workplace): boolean {
  return documents.canOpenAlone(EntityType.SchemaDiagram);
}
