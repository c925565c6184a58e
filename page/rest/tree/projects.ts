import { errorText, ui } from "../../base";
import type { CdmEntry } from "../../main/connections/tree/cdm-entry";
import type { KaloService } from "../../messaging/shell/kalo-records";
import type { KaloServiceEntry } from "./entries";
import { askForText } from "./questions";

export interface ProjectSource {
  description: string;
  prompt: string;
  value: string;
}

/** Loads services that were kept in files. Answers what is to be listed again. */
export async function loadProject(
  entry: CdmEntry,
  source: ProjectSource,
): Promise<CdmEntry[] | undefined> {
  const question = { title: "Load REST Project", ...source };
  const path = await askForText(question);
  if (!path || !entry.connection) return undefined;
  const item = ui.createStatusBarItem();
  item.text = `$(loading~spin) Loading REST Project from ${path} ...`;
  try {
    await entry.connection.backend.kalo.loadProject(path);
    void ui.showInformationMessage("The REST Project was loaded successfully.");
  } catch (error) {
    void ui.showInformationMessage(`Failed to load the REST Project.\n${errorText(error)}`);
    return undefined;
  } finally {
    item.dispose();
  }
  const root =
    entry.type === entry.connection.type ? entry : ((entry as KaloServiceEntry).parent ?? entry);
  return root.state.expanded ? [root] : undefined;
}

const steps: ReadonlyArray<readonly [prompt: string, value: string]> = [
  ["Enter the folder or ZIP path", ""],
  ["Enter the name of the project", ""],
  ["Enter the project description", ""],
  ["Enter the project publisher", ""],
  ["Enter the project version", "1.0.0"],
  ["Enter the project icon path", ""],
];

export async function dumpServiceAsProject({
  connection,
  details,
}: KaloServiceEntry): Promise<void> {
  const answers: string[] = [];
  for (const [prompt, value] of steps) {
    const answer = await askForText({
      title: "Dump REST Project",
      description: "Dump REST Project either to a folder or a ZIP file.",
      prompt,
      value,
    });
    if (answer === undefined) {
      void ui.showInformationMessage("Dump REST Project canceled.");
      return;
    }
    answers.push(answer);
  }
  const [path, name, description, publisher, version, iconPath] = answers;
  const item = ui.createStatusBarItem();
  item.text = `$(loading~spin) Dumping REST Project to ${path} ...`;
  try {
    const isZip = path.toLowerCase().endsWith(".zip");
    const { kalo } = connection.backend;
    await kalo.dumpServiceAsProject(
      ...([pathOf(details), path, name, description, publisher, version, iconPath, isZip] as const),
    );
    void ui.showInformationMessage("The REST Project was dumped successfully.");
  } catch (error) {
    void ui.showInformationMessage(`Failed to dump the REST Project.\n${errorText(error)}`);
  } finally {
    item.dispose();
  }
}

/** With its host, by which the tree may call it otherwise. */
const pathOf = ({ fullServicePath, urlContextRoot }: KaloService) =>
  fullServicePath ?? urlContextRoot;

/** The statements that make a service again, with all that it offers. */
export async function dumpServiceScript({ connection, details }: KaloServiceEntry): Promise<void> {
  const path = await askForText({
    title: "Dump REST Service SQL Script",
    description: "Dump the SQL statements that create this REST service again.",
    prompt: "Enter the path of the SQL or ZIP file.",
    value: "",
  });
  if (!path) return;
  try {
    const isZip = path.toLowerCase().endsWith(".zip");
    await connection.backend.kalo.dumpServiceSqlScript(
      pathOf(details),
      "database",
      path,
      false,
      isZip,
    );
    void ui.showInformationMessage("The REST Service SQL script was dumped successfully.");
  } catch (error) {
    void ui.showErrorMessage(`Failed to dump the REST Service SQL script.\n${errorText(error)}`);
  }
}
