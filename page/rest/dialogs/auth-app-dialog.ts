/*
 * Asks for the settings of a REST authentication app and hands them back as one flat result. The
 * form is built from the request's values and its lists of vendors and roles, and the entries are
 * read back by key alone. The oAuth context ties the parts together: show sets it for the starting
 * vendor, the vendor field switches it on later changes, and the OAuth2 section belongs to it. On
 * closing, validateInput goes by the vendor itself, not by that context, to decide whether the
 * OAuth2 fields are required.
 */
import type { DialogRequest, DialogResponseClosure } from "../../base";
import type { DialogValidation, DialogValues } from "../../controls";
import type { KaloAuthVendor, KaloRole } from "../../messaging/shell/kalo-records";
import { entriesOf, Problems, textIn } from "./checks";
import { form, grouped, groupTitle, jsonText, KaloDialog, lines, text } from "./form";

/**
 * Texts left blank arrive as empty strings, not as undefined. The vendor is given by name, and
 * options stays the JSON text as typed: it is checked on closing but not parsed here.
 */
export interface KaloAuthAppDialogResult {
  authVendorName: string;
  name: string;
  enabled: boolean;
  limitToRegisteredUsers: boolean;
  description: string;
  defaultRoleName: string;
  accessToken: string;
  appId: string;
  url: string;
  urlDirectAuth: string;
  options: string;
}

/**
 * Opening, changing the vendor and closing all consult this list, by exact spelling. A name added
 * here loses the OAuth2 section and its required fields together.
 */
const builtInVendors = ["KALO", "Ostra Internal"];

/** The page for vendors elsewhere. */
const oAuth = "oAuth";

export class KaloAuthenticationAppDialog extends KaloDialog<KaloAuthAppDialogResult> {
  override get id(): string {
    return "kaloAuthenticationAppDialog";
  }

  override show(request: DialogRequest): Promise<KaloAuthAppDialogResult | DialogResponseClosure> {
    // Without a stored vendor the dialog opens without the OAuth2 context, until a vendor is
    // picked.
    const vendor = String(request.values?.authVendorName ?? "");
    const toResult = (entries: Record<string, unknown>): KaloAuthAppDialogResult => ({
      authVendorName: textIn(entries, "authVendorName"),
      name: textIn(entries, "name"),
      enabled: Boolean(entries.enabled),
      limitToRegisteredUsers: Boolean(entries.limitToRegisteredUsers),
      description: textIn(entries, "description"),
      defaultRoleName: textIn(entries, "defaultRoleName"),
      accessToken: textIn(entries, "accessToken"),
      appId: textIn(entries, "appId"),
      url: textIn(entries, "url"),
      urlDirectAuth: textIn(entries, "urlDirectAuth"),
      options: textIn(entries, "options"),
    });
    return this.ask(request, () => this.dialogValues(request), toResult, {
      title: "Ostra REST Authentication App",
      contexts: vendor && !builtInVendors.includes(vendor) ? [oAuth] : [],
    });
  }

  /**
   * Keys must differ across all sections, because entriesOf puts their values into one record,
   * where a later duplicate would replace an earlier one.
   */
  dialogValues({ parameters = {}, title, values = {} }: DialogRequest): DialogValues {
    const vendors = (parameters.authVendors ?? []) as KaloAuthVendor[];
    const roles = (parameters.roles ?? []) as KaloRole[];
    return form(
      {
        caption: title,
        values: {
          authVendorName: {
            type: "choice",
            caption: "Vendor",
            choices: vendors.map(({ name }) => name),
            value: String(values.authVendorName ?? ""),
            horizontalSpan: 2,
            description: "The authentication vendor",
            // The contexts given in show cover only the starting vendor, so a later choice has to
            // switch the section here.
            onChange: (vendor, dialog) =>
              dialog.updateActiveContexts(
                builtInVendors.includes(vendor) ? { remove: [oAuth] } : { add: [oAuth] },
              ),
          },
          name: text("Name", values.name, 3, "The name of the authentication app"),
          flags: groupTitle("Flags", 3),
          enabled: grouped("Enabled", values.enabled as boolean | undefined, 3),
          limitToRegisteredUsers: grouped(
            "Limit to registered users",
            values.limitToRegisteredUsers as boolean | undefined,
            3,
          ),
        },
      },
      {
        oAuthSection: {
          caption: "OAuth2 Settings",
          contexts: [oAuth],
          values: {
            url: text("Custom URL", values.url, 8, "A custom OAuth2 service URL"),
            appId: text(
              "App ID",
              values.appId,
              4,
              "The OAuth2 App ID/Client ID for this app as defined by the vendor",
            ),
            accessToken: text(
              "App Secret",
              values.accessToken,
              4,
              "The OAuth2 App Secret/Client Secret for this app as defined by the vendor",
              { obfuscated: true },
            ),
            urlDirectAuth: text(
              "Custom URL for Access Token",
              values.urlDirectAuth,
              8,
              "A custom URL for exchanging the Access Token",
            ),
          },
        },
        settingsSection: {
          caption: "Settings",
          values: {
            description: lines(
              "Description",
              values.description,
              8,
              5,
              "A short description of the app",
            ),
            defaultRoleName: {
              type: "choice",
              caption: "Default Role",
              choices: roles.map(({ caption }) => caption),
              value: String(values.defaultRoleId ?? ""),
              optional: true,
              horizontalSpan: 3,
              description: "The default role for users",
            },
          },
        },
        optionsSection: {
          caption: "Options",
          values: {
            options: jsonText("Options", values.options),
          },
        },
      },
    );
  }

  /**
   * While the dialog stays open this only fills in a missing name; messages are made on closing
   * alone.
   */
  protected override validateInput(closing: boolean, values: DialogValues): DialogValidation {
    const entries = entriesOf(values);
    const vendor = textIn(entries, "authVendorName");
    if (!closing) {
      // An app without a name is called after its vendor.
      const { name } = values.sections.get("mainSection")!.values;
      // The field itself is written, since entries is a copy. A name already there stays, even
      // when the vendor changes afterwards.
      if (!name.value) {
        // "Ostra Internal" becomes "OstraInternal"; without the special case "Nimbra OAuth2" would
        // become "NimbraOAuth2".
        name.value = vendor === "Nimbra OAuth2" ? "Nimbra" : vendor.replaceAll(/\s/g, "");
      }
      return { messages: {} };
    }
    // Blank options pass, because readJson gives null for an empty text. An integer too long to be
    // kept exactly is reported with a message of its own.
    const problems = new Problems(entries)
      .needs("authVendorName", "The vendor name must not be empty.")
      .needs("name", "The name must not be empty.")
      .json("options");
    if (!builtInVendors.includes(vendor)) {
      problems
        .needs("url", "The App URL must not be empty for OAuth2 auth apps.")
        .needs("appId", "The App ID must not be empty for OAuth2 auth apps.")
        .needs("accessToken", "The App Secret must not be empty for OAuth2 auth apps.");
    }
    return { messages: problems.messages, requiredContexts: [] };
  }
}
