import {
  CommonDialogValueOption,
  type DialogRequest,
  type DialogResponseClosure,
} from "../../base";
import type { DialogValidation, DialogValues } from "../../controls";
import type { KaloAuthApp, KaloRole, KaloUserRole } from "../../messaging/shell/kalo-records";
import { entriesOf, jsonLines, Problems, textIn } from "./checks";
import { focused, form, grouped, groupTitle, jsonText, KaloDialog, lines, text } from "./form";

export interface KaloUserDialogResult {
  authAppName: string;
  name: string;
  email: string;
  vendorUserId: string;
  loginPermitted: boolean;
  mappedUserId: string;
  options: string;
  appOptions: string;
  authString: string;
  userRoles: string[];
}

/** The vendor whose users have their passwords here. */
export const kaloVendorId = "MAAAAAAAAAAAAAAAAAAAAA==";

/** Stands in the field for a password that nobody may see. */
const storedPassword = "[Stored Password]";

export const unknownRole = "unknown role";

export class KaloUserDialog extends KaloDialog<KaloUserDialogResult> {
  private currentAuthApp?: KaloAuthApp;

  override get id(): string {
    return "kaloUserDialog";
  }

  override show(request: DialogRequest): Promise<KaloUserDialogResult | DialogResponseClosure> {
    const toResult = (entries: Record<string, unknown>): KaloUserDialogResult => ({
      authAppName: textIn(entries, "authApp"),
      name: textIn(entries, "name"),
      email: textIn(entries, "email"),
      vendorUserId: textIn(entries, "vendorUserId"),
      loginPermitted: Boolean(entries.loginPermitted),
      mappedUserId: textIn(entries, "mappedUserId"),
      options: textIn(entries, "options"),
      appOptions: textIn(entries, "appOptions"),
      authString: textIn(entries, "authString"),
      userRoles: (entries.roles ?? []) as string[],
    });
    return this.ask(request, () => this.dialogValues(request), toResult, {
      title: "Ostra REST User",
    });
  }

  dialogValues({ parameters = {}, title, values = {} }: DialogRequest): DialogValues {
    const {
      authApp,
      availableRoles = [],
      userRoles = [],
    } = parameters as {
      authApp?: KaloAuthApp;
      availableRoles?: KaloRole[];
      userRoles?: KaloUserRole[];
    };
    this.currentAuthApp = authApp;
    const captionOf = ({ roleId }: KaloUserRole) =>
      availableRoles.find(({ id }) => id === roleId)?.caption ?? unknownRole;
    const isReadOnly = { options: [CommonDialogValueOption.ReadOnly] };
    return form(
      {
        caption: title,
        values: {
          name: text("User Name", values.name, 3, "The name of the user", focused),
          authString: text("User Password", values.authString, 3, "The password of the user", {
            obfuscated: true,
          }),
          authApp: text(
            "Authentication App",
            authApp?.name,
            2,
            "The authentication app",
            isReadOnly,
          ),
          email: text("Email", values.email, 3, "The email of the user"),
          roles: {
            type: "set",
            caption: "Assigned Roles",
            tagSet: availableRoles.map(({ caption }) => caption),
            value: userRoles.map(captionOf),
            horizontalSpan: 3,
            description: "Roles assign DB Object privileges to the user.",
          },
          loginPermittedTitle: groupTitle("", 2),
          loginPermitted: grouped("Permit Login", values.loginPermitted as boolean | undefined, 2, {
            description: "Allow user to log in",
          }),
        },
      },
      {
        optionsSection: {
          caption: "Options",
          values: {
            options: jsonText("User Options", jsonLines(values.options)),
          },
        },
        authAppSection: {
          caption: "Auth App Settings",
          values: {
            appOptions: {
              ...lines(
                "Application Options",
                jsonLines(values.appOptions),
                8,
                6,
                "Additional options in JSON format",
              ),
              verticalSpan: 2,
            },
            vendorUserId: text("Vendor User Id", values.vendorUserId, 2, "Set by OAuth2 vendors"),
            mappedUserId: text(
              "Mapped User Id",
              values.mappedUserId,
              2,
              "Optional id for sync-ing",
            ),
          },
        },
      },
    );
  }

  protected override validateInput(closing: boolean, values: DialogValues): DialogValidation {
    const entries = entriesOf(values);
    if (!closing || this.currentAuthApp?.authVendorId !== kaloVendorId) return { messages: {} };
    const problems = new Problems(entries).needs(
      "authString",
      "The authentication string is required for this app.",
    );
    const password = textIn(entries, "authString");
    if (password && password !== storedPassword) problems.password("authString");
    if (!entries.name && !entries.email) {
      problems.messages.name = "The user name or email are required for this app.";
    }
    return { messages: problems.messages, requiredContexts: [] };
  }
}
