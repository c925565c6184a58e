import {
  action,
  appended,
  type BackendRecord,
  CommandFamily,
  query,
  withCommands,
} from "./command-family";

const languageOfCategory: ReadonlyArray<[category: number, language: string]> = [
  [3, "json"],
  [4, "ostra"],
  [5, "python"],
  [6, "javascript"],
  [7, "typescript"],
  [8, "sql"],
];

/** Data that modules store in the backend, in trees of profiles and user groups. */
export class ShellInterfaceModule extends withCommands(CommandFamily, {
  addData: query<
    [
      caption: string,
      content: string,
      dataCategoryId: number,
      treeIdentifier: string,
      folderPath: string,
      profileId: number,
    ],
    number
  >("gui.modules.add_data"),
  listData: query<[folderId: number, dataCategoryId?: number], BackendRecord[]>(
    "gui.modules.list_data",
  ),
  getDataContent: query<[id: number], string>("gui.modules.get_data_content"),
  createProfileDataTree: action<[treeIdentifier: string, profileId: number]>(
    "gui.modules.create_profile_data_tree",
  ),
  getProfileDataTree: query<[treeIdentifier: string, profileId: number], BackendRecord[]>(
    "gui.modules.get_profile_data_tree",
    { returns: appended },
  ),
  createUserGroupDataTree: action<[treeIdentifier: string, userGroupId: number]>(
    "gui.modules.create_user_group_data_tree",
  ),
  getUserGroupDataTree: action<[treeIdentifier: string, userGroupId: number]>(
    "gui.modules.get_user_group_data_tree",
  ),
  getProfileDataTreeIdentifiers: action<[profileId: number]>(
    "gui.modules.get_profile_tree_identifiers",
  ),
  shareDataToUserGroup: action<
    [id: number, userGroupId: number, readOnly: boolean, treeIdentifier: string, folderPath: string]
  >("gui.modules.share_data_to_user_group"),
  addDataToProfile: action<
    [id: number, profileId: number, readOnly: boolean, treeIdentifier: string, folderPath: string]
  >("gui.modules.add_data_to_profile"),
  updateData: action<[id: number, caption: string, content: string]>("gui.modules.update_data"),
  deleteData: action<[id: number, folderId: number]>("gui.modules.delete_data"),
  listDataCategories: query<[categoryId?: number], BackendRecord[]>(
    "gui.modules.list_data_categories",
  ),
  addDataCategory: action<[name: string, parentCategoryId?: number]>(
    "gui.modules.add_data_category",
  ),
  removeDataCategory: action<[categoryId: number]>("gui.modules.remove_data_category"),
}) {
  readonly scriptCategoryToLanguage = new Map(languageOfCategory);
  readonly languageToScriptCategory = new Map(
    languageOfCategory.map(([category, language]) => [language, category]),
  );

  scriptTypeFromLanguage(language: string): number | undefined {
    return this.languageToScriptCategory.get(language);
  }
}
