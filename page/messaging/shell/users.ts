import { SpecialRequest } from "../../base";
import { MessageScheduler, type Outcome, profileSections } from "../message-scheduler";
import { type ShellProfile, webSession } from "../web-session";
import {
  action,
  type BackendRecord,
  CommandFamily,
  query,
  resultOf,
  withCommands,
} from "./command-family";

const addProfile = query<[], number>("gui.users.add_profile");
const deleteProfile = action<[]>("gui.users.delete_profile");

/** Sign-in, users, roles and profiles, and the backend's store of passwords. */
export class ShellInterfaceUser extends withCommands(CommandFamily, {
  createUser:
    action<[username: string, password: string, role: string, allowedHosts?: string]>(
      "gui.users.create_user",
    ),
  getDefaultProfile: query<[userId: number], ShellProfile | undefined>(
    "gui.users.get_default_profile",
    { exempt: profileSections },
  ),
  setDefaultProfile: action<[userId: number, profileId: number]>("gui.users.set_default_profile"),
  getGuiModuleList: query<[userId: number], BackendRecord[]>("gui.users.get_gui_module_list", {
    returns: (outcome) => resultOf(outcome) ?? [],
  }),
  getProfile: query<[profileId: number], ShellProfile | undefined>("gui.users.get_profile", {
    exempt: profileSections,
  }),
  updateProfile: query<[profile: ShellProfile], BackendRecord>("gui.users.update_profile", {
    exempt: profileSections,
  }),
  grantRole: action<[username: string, role: string]>("gui.users.grant_role"),
  listProfiles: query<[userId: number], Array<Pick<ShellProfile, "id" | "name">>>(
    "gui.users.list_profiles",
  ),
  listRolePrivileges: action<[role: string]>("gui.users.list_role_privileges"),
  listRoles: action<[]>("gui.users.list_roles"),
  listUserPrivileges: action<[username: string]>("gui.users.list_user_privileges"),
  listUserRoles: action<[username: string]>("gui.users.list_user_roles"),
  listUsers: action<[]>("gui.users.list_users"),
  setCurrentProfile: action<[profileId: number]>("gui.users.set_current_profile"),
  /** The address names the account: "user@host:port". */
  storePassword: action<[url: string, password: string]>("gui.dbConnections.set_credential"),
  clearPassword: action<[url: string]>("gui.dbConnections.delete_credential"),
  listCredentials: action<[]>("gui.dbConnections.list_credentials"),
}) {
  /** Signs a user in and makes the profile that the backend answers the active one. */
  async authenticate(username: string, password: string): Promise<ShellProfile> {
    const request = {
      caseConversionIgnores: profileSections,
      requestType: SpecialRequest.UserAuthenticate,
      parameters: { username, password },
    };
    const profile = activeProfileOf(await MessageScheduler.get.sendRequest(request, false));
    webSession.userName = username;
    webSession.userId = profile.userId;
    webSession.loadProfile(profile);
    return profile;
  }

  async logout(): Promise<void> {
    await MessageScheduler.get.sendRequest({ requestType: SpecialRequest.LogOut }, false);
  }

  addProfile(profile: ShellProfile): Promise<number> {
    return this.runWith(addProfile, { userId: profile.userId, profile });
  }

  deleteProfile({ userId, id }: ShellProfile): Promise<void> {
    return this.runWith(deleteProfile, { userId, profileId: id });
  }
}

function activeProfileOf(outcome: Outcome): ShellProfile {
  const reply = Array.isArray(outcome) ? undefined : outcome;
  if (!reply?.activeProfile) throw new Error("The backend has not answered with a profile.");
  return reply.activeProfile as ShellProfile;
}
