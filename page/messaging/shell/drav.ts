import { type BackendRecord, CommandFamily, query, withCommands } from "./command-family";

/** The manager of schema projects. */
export class ShellInterfaceDrav extends withCommands(CommandFamily, {
  createNewProjectFolder: query<
    [
      schemaName: string,
      targetPath: string,
      copyrightHolder: string,
      license?: string,
      allowSpecialChars?: boolean,
      overwriteExisting?: boolean,
      enforceTargetPath?: boolean,
    ],
    BackendRecord
  >("drav.create_new_project_folder", {
    defaults: { allowSpecialChars: false, overwriteExisting: false, enforceTargetPath: true },
  }),
  getProjectInformation: query<[schemaProjectPath: string], BackendRecord>(
    "drav.get.project_information",
  ),
  prepareRelease: query<
    [
      schemaProjectPath: string,
      version: string,
      nextVersion: string,
      allowToStayOnSameVersion?: boolean,
      overwriteExisting?: boolean,
    ],
    BackendRecord
  >("drav.prepare_release", {
    defaults: { allowToStayOnSameVersion: false, overwriteExisting: false },
  }),
  generateDeploymentScript: query<
    [schemaProjectPath: string, version: string, overwriteExisting?: boolean],
    BackendRecord
  >("drav.generate_deployment_script", {
    defaults: { overwriteExisting: false },
  }),
  getAvailableLicenses: query<[], string[]>("drav.get.available_licenses"),
  getReleasedVersions: query<[schemaProjectPath: string], BackendRecord[]>(
    "drav.get.released_versions",
  ),
  getDeploymentScriptVersions: query<[schemaProjectPath: string], BackendRecord[]>(
    "drav.get.deployment_script_versions",
  ),
  getSchemaDiagram: query<[sourcePath?: string, schemaName?: string], BackendRecord>(
    "drav.get_schema_diagram",
  ),
}) {}
