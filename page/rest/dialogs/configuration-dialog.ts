/*
 * Lets the user set up or change the configuration of the REST service, and turns the flat entries
 * of the form back into nested options. The context is either init, which has the fields for a
 * first REST user, or config, which has the fields for the options. Options with fields of their
 * own are split from the others, which are edited together as one JSON text; processResults joins
 * both again and uses the stored options to keep what has no field. untouchedConfiguration takes
 * the same path without opening a dialog.
 */
import { writeJson } from "../../../protocol/exact-json";
import {
  CommonDialogValueOption,
  type DialogRequest,
  type DialogResponseClosure,
  isRecord,
} from "../../base";
import type { DialogSection, DialogValidation, DialogValue, DialogValues } from "../../controls";
import type { FreeRecord, KaloStatus } from "../../messaging/shell/kalo-records";
import { entriesOf, Problems, readJson, textIn } from "./checks";
import { focused, form, jsonText, KaloDialog, text } from "./form";

/**
 * The optional members are added only in some cases: performUpdate is true or absent, never false,
 * and the two for the admin user can be present but undefined.
 */
export interface KaloConfigurationDialogResult {
  enabled: boolean;
  version: string;
  options: FreeRecord;
  kaloAdminUser?: string;
  kaloAdminUserPassword?: string;
  performUpdate?: true;
}

/**
 * This is both the label of a choice and the mark by which processResults recognizes that no
 * update is wanted, so both places must use this constant.
 */
const noUpdate = "No Update";

/** The options that have fields of their own. All others are edited as a text. */
const shownOptions = [
  ...["authentication", "responseCache", "fileCache", "gtid"],
  ...["directoryIndexDirective", "defaultStaticContent", "defaultRedirects"],
];

interface Throttling {
  perAccount?: FreeRecord;
  perHost?: FreeRecord;
  blockWhenAttemptsExceededInSeconds?: number;
}

export class KaloConfigurationDialog extends KaloDialog<KaloConfigurationDialogResult> {
  override get id(): string {
    return "kaloConfigurationDialog";
  }

  override show(
    request: DialogRequest,
  ): Promise<KaloConfigurationDialogResult | DialogResponseClosure> {
    // The options as they were on opening are held for the result, so that a part without a field,
    // such as another key below authentication, is not lost.
    const stored = (request.values?.options ?? {}) as FreeRecord;
    const toResult = (entries: Record<string, unknown>) => processResults(entries, stored);
    return this.ask(request, () => this.dialogValues(request), toResult, {
      title: "Ostra REST Service",
      contexts: [request.parameters?.init ? "init" : "config"],
    });
  }

  /**
   * The work is done outside the class so that untouchedConfiguration can build the same form
   * without a dialog.
   */
  dialogValues(request: DialogRequest): DialogValues {
    return formValues(request);
  }

  protected override validateInput(closing: boolean, values: DialogValues): DialogValidation {
    if (!closing) return { messages: {} };
    const entries = entriesOf(values);
    const problems = new Problems(entries).json("options");
    // This is the object that problems writes to, not a copy, so the messages set directly below
    // and those from problems.password end up together.
    const { messages } = problems;
    // The JSON check alone would let "[1]" or "5" pass, but optionsOf spreads the parsed text into
    // a record, where an array would leave keys such as "0". An earlier message is kept, as it may
    // name the number that would lose digits.
    if (!messages.options && !isRecordText(textIn(entries, "options"))) {
      messages.options = "Please provide a valid JSON object.";
    }
    // entriesOf takes no notice of contexts, and kaloAdminCreation starts as true. Without this
    // condition, closing in the config context could ask for a REST user name in a section that
    // belongs to init.
    if (this.dialog?.activeContexts.has("init")) {
      const password = textIn(entries, "kaloAdminUserPassword");
      // The order matters: a user name without a password gets the plain request for one, and only
      // a password that was entered is checked for strength. For example, "abc" fails there with
      // the message about 8 characters.
      if (entries.kaloAdminUser && !password) {
        messages.kaloAdminUserPassword = "Please specify a password for the KALO Admin User.";
      } else if (entries.kaloAdminUser) {
        problems.password("kaloAdminUserPassword");
      } else if (entries.kaloAdminCreation && !password) {
        messages.kaloAdminCreation =
          "Please specify a REST user name or disable this option to skip the creation of the default REST authentication app.";
      }
    }
    return { messages, requiredContexts: [] };
  }
}

/** What the form gives when nothing is changed in it. */
export function untouchedConfiguration(request: DialogRequest): KaloConfigurationDialogResult {
  // The stored options go through the same conversion as a real result, so the two can be
  // compared. Compared with the raw options, a stored refresh rate of 0 would look like a change,
  // since the conversion makes it undefined.
  const stored = (request.values?.options ?? {}) as FreeRecord;
  return processResults(entriesOf(formValues(request)), stored);
}

function formValues({ parameters = {}, title, values }: DialogRequest): DialogValues {
  // Without values the form has no sections at all, whereas an empty record of values still gives
  // the full form with blank fields.
  if (!values) return { id: "", sections: new Map() };
  const options = (values.options ?? {}) as FreeRecord;
  // Whatever has no field must reach the text, because optionsOf takes such options from there and
  // not from the stored ones. Deleting one from the text therefore removes it.
  const others = Object.entries(options).filter(([name]) => !shownOptions.includes(name));
  // With nothing left over the text is empty instead of "{}"; readJson turns that into null, which
  // adds nothing when it is spread.
  const otherText = others.length > 0 ? writeJson(Object.fromEntries(others)) : "";
  const config = (caption: string, shown: Record<string, DialogValue>): DialogSection => ({
    caption,
    contexts: ["config"],
    values: shown,
  });
  return form(
    { caption: title, values: versionValues(parameters, values) },
    {
      authSection: { caption: "Authentication", contexts: ["init"], values: adminValues() },
      authThrottlingSection: config("Authentication Throttling", throttlingValues(options)),
      cacheSection: config("Caches", cacheValues(options)),
      contentRedirectSection: config("Redirects & Static Content", contentValues(options)),
      optionsSection: config("Options", {
        options: jsonText("Options:", otherText, 12),
      }),
    },
  );
}

/**
 * Looking at the first character is enough only because the text has already been parsed without
 * error by then. A blank text counts as no options.
 */
const isRecordText = (json: string) => !json.trim() || json.trim().startsWith("{");

function versionValues(parameters: FreeRecord, values: FreeRecord): Record<string, DialogValue> {
  const { init, isCloudInstance, status = {}, versionsAvailable } = parameters;
  const { serviceUpgradeable, serviceUpgradeIgnored } = status as Partial<KaloStatus>;
  const current = String(values.version ?? "");
  const listed = (versionsAvailable as string[] | undefined) ?? [current];
  // The current version has to be among the choices even when the list doesn't have it; it is then
  // put last, so all the listed ones count as newer.
  const versions = listed.includes(current) ? listed : [...listed, current];
  // What stands before the current version counts as newer, so the list must come newest first.
  // With 3.0.2, 3.0.1, 3.0.0 and 3.0.1 as the current one, the choices are 3.0.2 and "No Update".
  // The first is preselected, so an untouched form asks for that update.
  const newer = [...versions.slice(0, versions.indexOf(current)), noUpdate];
  // The text is shown only where no update can be chosen. The first case that fits wins: a first
  // setup, then a cloud instance, then an ignored upgrade.
  const info = init
    ? "The Ostra REST Service will be configured using the selected version."
    : isCloudInstance
      ? "Version upgrades for this instance are managed by the cloud vendor."
      : serviceUpgradeIgnored
        ? "The current Ostra REST Service update is being skipped."
        : "The Ostra REST Service metadata schema is up to date.";
  // Outside of init the version field is disabled, and another version can be chosen only through
  // updateToVersion. Where that field is missing, processResults finds undefined and makes no
  // update.
  return {
    enabled: {
      type: "choice",
      caption: "Ostra REST Service Status",
      choices: ["Enabled", "Disabled"],
      value: values.enabled ? "Enabled" : "Disabled",
      horizontalSpan: 3,
      description: "If set to disabled, all Ostra REST Service endpoints will be disabled.",
    },
    version: {
      type: "choice",
      caption: init ? "Version" : "Current Version",
      choices: versions,
      value: current,
      horizontalSpan: 2,
      options: init ? [] : [CommonDialogValueOption.Disabled],
      description: "The version of the Ostra REST Service metadata schema.",
    },
    ...(!init && !isCloudInstance && serviceUpgradeable
      ? {
          updateToVersion: {
            type: "choice",
            caption: "Update to Version",
            choices: newer,
            value: newer[0],
            horizontalSpan: 3,
            description: "The version to update to Ostra REST Service metadata schema to.",
          },
        }
      : { info: { type: "description", caption: info, horizontalSpan: 3 } }),
  };
}

/** Made anew each time: the dialog keeps what is typed in them. */
const adminValues = (): Record<string, DialogValue> => ({
  kaloAdminCreation: {
    type: "boolean",
    caption: "Create default REST authentication app",
    value: true,
    horizontalSpan: 8,
    description:
      "Select this option to create a REST authentication app using the built-in KALO vendor. REST authentication apps are required to allow end users to login into the Ostra REST Service and access REST endpoints that require authentication.",
  },
  kaloAdminUser: text(
    "REST User Name",
    "",
    4,
    "The user name of the REST user account. This account will be enabled to login into the Ostra REST Service and access all REST endpoints of the linked REST services.",
    focused,
  ),
  kaloAdminUserPassword: text(
    "REST User Password",
    "",
    4,
    "The password of the REST user account.",
    {
      obfuscated: true,
    },
  ),
});

/**
 * Only a real number is taken over: a stored text such as "1500" leaves the field blank. The
 * placeholder is never part of the value, so a blank field comes back as undefined and not as the
 * placeholder's number.
 */
function number(
  caption: string,
  value: unknown,
  horizontalSpan: number,
  description: string,
  placeholder?: number,
  verticalSpan?: number,
): DialogValue {
  const known = typeof value === "number" ? value : undefined;
  return {
    ...{ type: "number", caption, value: known, horizontalSpan, verticalSpan },
    ...{ description, placeholder },
  };
}

const separator = (caption: string, horizontalSpan: number): DialogValue => ({
  type: "separator",
  caption,
  horizontalSpan,
});

/**
 * The keys that begin with perAccount and perHost must keep their exact form, because optionsOf
 * puts them together from that prefix and the rest of the name.
 */
function throttlingValues({ authentication }: FreeRecord): Record<string, DialogValue> {
  const { throttling = {} } = (authentication ?? {}) as { throttling?: Throttling };
  const { blockWhenAttemptsExceededInSeconds: block, perAccount = {}, perHost = {} } = throttling;
  const time = "Minimum Time Between Requests";
  const attempts = "Maximum Attempts Per Minute";
  return {
    throttlingPerAccountSep: separator("Per-Account Throttling", 3),
    throttlingPerHostSep: separator("Per-Host Throttling", 3),
    throttlingSep: separator("Throttling General", 2),
    perAccountMinimumTimeBetweenRequestsInMs: number(
      time,
      perAccount.minimumTimeBetweenRequestsInMs,
      3,
      "Sets the minimum time between connection attempts. The value is given in milliseconds.",
      1500,
    ),
    perHostMinimumTimeBetweenRequestsInMs: number(
      time,
      perHost.minimumTimeBetweenRequestsInMs,
      3,
      "Sets the minimum time between connection attempts for a give host. The value is given in ms.",
      1500,
    ),
    blockWhenAttemptsExceededInSeconds: number(
      "Block Timeout",
      block,
      2,
      "Sets the amount of time the account or client host will be blocked from authentication. The value is given in seconds.",
      120,
      2,
    ),
    perAccountMaximumAttemptsPerMinute: number(
      attempts,
      perAccount.maximumAttemptsPerMinute,
      3,
      "Sets the maximum amount of attempts per minute per client. Further attempts will be blocked.",
      5,
    ),
    perHostMaximumAttemptsPerMinute: number(
      attempts,
      perHost.maximumAttemptsPerMinute,
      3,
      "Sets the maximum amount of attempts per minute for a given host.",
      5,
    ),
  };
}

function cacheValues(options: FreeRecord): Record<string, DialogValue> {
  // A missing option or size gives an empty text. The fields' keys are the option's name followed
  // by MaxCacheSize, which is how optionsOf finds them again.
  const sizeOf = (name: string) =>
    ((options[name] ?? {}) as { maxCacheSize?: string }).maxCacheSize ?? "";
  const { cache = {} } = (options.gtid ?? {}) as { cache?: FreeRecord };
  const placeholder = { placeholder: "1M" };
  return {
    responseCacheMaxCacheSize: text(
      "Endpoint Response Cache",
      sizeOf("responseCache"),
      4,
      "Global options for the REST endpoint response cache, which keeps an in-memory cache of responses to GET requests on tables, views, procedures and functions. To enable caching of an endpoint, you must also set the cacheTimeToLive option for each object to be cached.",
      placeholder,
    ),
    fileCacheMaxCacheSize: text(
      "Static File Cache",
      sizeOf("fileCache"),
      4,
      "Global options for the static file data cache, which keeps an in-memory cache of responses to GET requests on content set files. Maximum size of the cache. Default is 1M.",
      placeholder,
    ),
    gtidCacheEnable: {
      type: "boolean",
      caption: "GTID Cache",
      value: Boolean(cache.enable),
      horizontalSpan: 2,
      description:
        "Enables the Global Transaction Id (GTID) cache. GTIDs are used to ensure a given commit can be read on secondary instances.",
    },
    gtidCacheRefreshRate: number(
      "Refresh Rate",
      cache.refreshRate,
      3,
      "Defines how often the GTID cache will be refreshed on Ostra Router instances. The value has to be set in seconds, e.g. 5.",
    ),
    gtidCacheRefreshWhenIncreasesBy: number(
      "Refresh When Increased",
      cache.refreshWhenIncreasesBy,
      3,
      "In addition to the time based refresh, the GTID cache can also be refreshed based on the number of transactions that happened since the last refresh. Set in number of transactions, e.g. 500.",
    ),
  };
}

function contentValues(options: FreeRecord): Record<string, DialogValue> {
  // With nothing stored, index.html is offered as a tag but not selected, so an untouched form
  // doesn't add the directive's value.
  const indexes = options.directoryIndexDirective as string[] | undefined;
  return {
    directoryIndexDirective: {
      type: "set",
      caption: "Directory Index",
      tagSet: indexes ?? ["index.html"],
      value: indexes,
      horizontalSpan: 8,
      description:
        "Holds an ordered list of files that should be returned when a directory path has been requested. The first matching file that is available will be returned.",
    },
    defaultStaticContent: {
      type: "matrix",
      caption: "Default Static Content",
      value: options.defaultStaticContent as Record<string, string> | undefined,
      horizontalSpan: 4,
      description:
        "Allows the definition of static content for the root path / that will be returned for file paths matching the given JSON keys. A JSON key index.html will be served as /index.html by the Ostra Router.",
    },
    defaultRedirects: {
      type: "matrix",
      caption: "Default Redirects",
      value: options.defaultRedirects as Record<string, string> | undefined,
      horizontalSpan: 4,
      description:
        "Is used to define internal redirects performed by the Ostra Router. This can be used to expose content of a REST service on the root path /. A JSON key index.html holding the value /myService/myContentSet/index.html will exposed the corresponding file from the given path as /index.html.",
    },
  };
}

function processResults(
  entries: Record<string, unknown>,
  stored: FreeRecord,
): KaloConfigurationDialogResult {
  const { updateToVersion } = entries;
  // A missing field, an empty choice and "No Update" all mean that the version stays.
  const isUpdate = Boolean(updateToVersion) && updateToVersion !== noUpdate;
  const isAdminWanted = Boolean(entries.kaloAdminCreation);
  // Empty texts become undefined. This also covers the config context, where kaloAdminCreation can
  // still be true while both texts are blank.
  const admin = {
    kaloAdminUser: textIn(entries, "kaloAdminUser") || undefined,
    kaloAdminUserPassword: textIn(entries, "kaloAdminUserPassword") || undefined,
  };
  // With version 3.0.1 and 3.0.2 chosen as the update, the result has version 3.0.2 and
  // performUpdate. Spreading false adds no member, so without an update performUpdate is absent.
  return {
    enabled: entries.enabled === "Enabled",
    version: String(isUpdate ? updateToVersion : entries.version),
    options: optionsOf(entries, stored),
    ...(isAdminWanted && admin),
    ...(isUpdate && { performUpdate: true }),
  };
}

function optionsOf(entries: Record<string, unknown>, stored: FreeRecord): FreeRecord {
  // What is empty or 0 is left to the server.
  const set = (name: string) => entries[name] || undefined;
  // For "responseCache" this reads the entry responseCacheMaxCacheSize.
  const size = (name: string) => ({ maxCacheSize: set(`${name}MaxCacheSize`) });
  const throttle = (who: string) => ({
    minimumTimeBetweenRequestsInMs: set(`${who}MinimumTimeBetweenRequestsInMs`),
    maximumAttemptsPerMinute: set(`${who}MaximumAttemptsPerMinute`),
  });
  // The nesting must match that of the stored options, as changed merges the two by name at each
  // level. The enable flag bypasses set, which would turn an explicit false into undefined.
  const shown: FreeRecord = {
    authentication: {
      throttling: {
        perAccount: throttle("perAccount"),
        perHost: throttle("perHost"),
        blockWhenAttemptsExceededInSeconds: set("blockWhenAttemptsExceededInSeconds"),
      },
    },
    responseCache: size("responseCache"),
    fileCache: size("fileCache"),
    gtid: {
      cache: {
        enable: Boolean(entries.gtidCacheEnable),
        refreshRate: set("gtidCacheRefreshRate"),
        refreshWhenIncreasesBy: set("gtidCacheRefreshWhenIncreasesBy"),
      },
    },
  };
  // Each of these options is merged with its stored counterpart, so that parts without a field
  // survive.
  const kept = Object.entries(shown).map(([name, own]) => [name, changed(stored[name], own)]);
  // The order decides conflicts: a "gtid" typed into the text loses to the fields. The last three
  // replace the stored values whole; merged through changed, a redirect deleted in the form would
  // come back from the stored record.
  return {
    ...readJson(textIn(entries, "options")),
    ...Object.fromEntries(kept),
    defaultStaticContent: entries.defaultStaticContent,
    defaultRedirects: entries.defaultRedirects,
    directoryIndexDirective: entries.directoryIndexDirective,
  };
}

/** What the form doesn't show of a record stays in it. */
function changed(stored: unknown, shown: unknown): unknown {
  // As soon as either side is no record, the form's value wins, even when it is undefined. That is
  // how clearing a field clears a stored value.
  if (!isRecord(stored) || !isRecord(shown)) return shown;
  const own = Object.entries(shown).map(([name, value]) => [name, changed(stored[name], value)]);
  // For a stored cache of { refreshRate: 5, other: 1 } and a form with refreshRate 10 and enable
  // true, this gives refreshRate 10, other 1 and enable true.
  return { ...stored, ...Object.fromEntries(own) };
}
