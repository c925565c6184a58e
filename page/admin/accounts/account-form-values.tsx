import { CommonDialogValueOption } from "../../base";
import type { DialogSection, DialogValue, DialogValues } from "../../controls";
import type { AccountForm } from "./account-form";
import { TlsModeSelector } from "./tls-mode-selector";

/** What may be changed of an account: a clone keeps its host and plugin, an edited one its name, too. */
export type FormMode = "create" | "edit" | "clone";

export const fallbackAuthenticationPlugins = ["ostra_native_password", "caching_sha2_password"];

/** Those that work with a password. */
export function authenticationPluginChoices(plugins: readonly string[]): string[] {
  const names = plugins.map((name) => name.trim()).filter((name) => name.endsWith("_password"));
  return names.length > 0 ? [...new Set(names)] : fallbackAuthenticationPlugins;
}

/** Where each part of an account stands in the dialog. */
const places: Record<keyof AccountForm, [section: string, key: string]> = {
  userName: ["general", "userName"],
  hostName: ["general", "hostName"],
  locked: ["general", "lockAccount"],
  comment: ["general", "comment"],
  plugin: ["authentication", "authenticationPlugin"],
  randomPassword: ["authentication", "randomPassword"],
  passwordExpire: ["authentication", "passwordExpire"],
  password: ["authentication", "password"],
  passwordConfirmation: ["authentication", "passwordConfirmation"],
  passwordLifetime: ["authentication", "passwordExpiration"],
  passwordReuseHistory: ["authentication", "passwordHistory"],
  passwordReuseInterval: ["authentication", "passwordReuseInterval"],
  failedLoginAttempts: ["authentication", "failedPasswordAttempts"],
  passwordLockTime: ["authentication", "passwordLockTime"],
  passwordRequireCurrent: ["authentication", "lockAccount"],
  tlsMode: ["tls", "tlsMode"],
  tlsCipher: ["tls", "tlsCipher"],
  tlsIssuer: ["tls", "tlsIssuer"],
  tlsSubject: ["tls", "tlsSubject"],
  maxQuestions: ["resourceLimits", "maxQueriesPerHour"],
  maxConnections: ["resourceLimits", "maxConnectionsPerHour"],
  maxUpdates: ["resourceLimits", "maxUpdatesPerHour"],
  maxUserConnections: ["resourceLimits", "maxUserConnections"],
};

export function readForm({ sections }: DialogValues): AccountForm {
  const values = Object.entries(places).map(([name, [section, key]]) => [
    name,
    sections.get(section)?.values[key].value,
  ]);
  const { tlsMode, ...form } = Object.fromEntries(values);
  return { ...form, ...tlsMode };
}

/** The form outlives its dialog, typed passwords must not. */
export function forgetPasswords({ sections }: DialogValues): void {
  const { password, passwordConfirmation } = sections.get("authentication")!.values;
  password.value = "";
  passwordConfirmation.value = "";
}

const { AutoFocus, Disabled, ReadOnly } = CommonDialogValueOption;

const number = (caption: string, value: number, description: string): DialogValue => ({
  type: "number",
  caption,
  value,
  // An account that stays shut for ever has -1 days.
  min: Math.min(0, value),
  whole: true,
  horizontalSpan: 4,
  description,
});

const text = (caption: string, value: string, placeholder: string): DialogValue => ({
  type: "text",
  caption,
  value,
  placeholder,
  multiLine: true,
  multiLineCount: 3,
  horizontalSpan: 8,
});

export function createDialogValues(
  form: AccountForm,
  plugins: readonly string[],
  mode: FormMode,
): DialogValues {
  const general: DialogSection["values"] = {
    userName: {
      type: "text",
      caption: "User Name",
      value: form.userName,
      placeholder: "<enter user name>",
      horizontalSpan: 3,
      options: [AutoFocus, ...(mode === "edit" ? [ReadOnly] : [])],
    },
    hostName: {
      type: "text",
      caption: "Host",
      value: form.hostName,
      placeholder: "<host or %>",
      horizontalSpan: 3,
      options: mode === "create" ? [] : [ReadOnly],
    },
    lockAccount: {
      type: "boolean",
      caption: "Lock Account",
      value: form.locked,
      horizontalSpan: 2,
    },
    comment: {
      ...text("Comment", form.comment, "<comment string>"),
      multiLineCount: 4,
    } as DialogValue,
  };
  const tls: DialogSection["values"] = {
    tlsMode: {
      type: "custom",
      value: { tlsMode: form.tlsMode },
      horizontalSpan: 8,
      component: <TlsModeSelector />,
    },
    tlsCipher: text("Cipher", form.tlsCipher, "<cipher list>"),
    tlsIssuer: text("X.509 Issuer", form.tlsIssuer, "<issuer>"),
    tlsSubject: text("X.509 Subject", form.tlsSubject, "<subject>"),
  };
  const resourceLimits: DialogSection["values"] = {
    maxQueriesPerHour: number(
      "Max Queries/Hour",
      form.maxQuestions,
      "Maximum queries allowed per hour (0 - no limitation).",
    ),
    maxConnectionsPerHour: number(
      "Max Connections/Hour",
      form.maxConnections,
      "Maximum connections allowed per hour (0 - no limitation).",
    ),
    maxUpdatesPerHour: number(
      "Max Updates/Hour",
      form.maxUpdates,
      "Maximum updates allowed per hour (0 - no limitation).",
    ),
    maxUserConnections: number(
      "Max User Connections",
      form.maxUserConnections,
      "Maximum concurrent connections for this account (0 - no limitation).",
    ),
  };
  const page = (caption: string, values: DialogSection["values"]): DialogSection => ({
    caption,
    groupName: "account",
    values,
  });
  return {
    id: "createUser",
    sections: new Map([
      ["general", { values: general }],
      ["authentication", page("Authentication", authenticationValues(form, plugins, mode))],
      ["tls", page("TLS", tls)],
      ["resourceLimits", page("Resource Limits", resourceLimits)],
    ]),
  };
}

function authenticationValues(
  form: AccountForm,
  plugins: readonly string[],
  mode: FormMode,
): DialogSection["values"] {
  const choices = authenticationPluginChoices(plugins);
  const usual = choices.find((name) => name === "caching_sha2_password") ?? choices[0];
  const password = (caption: string, placeholder: string) => ({
    type: "text" as const,
    caption,
    value: "",
    obfuscated: true,
    placeholder,
    horizontalSpan: 4,
    options: [] as CommonDialogValueOption[],
  });
  const typed = {
    password: password("Password", "<enter password>"),
    passwordConfirmation: password("Password Confirmation", "<confirm password>"),
  };
  return {
    authenticationPlugin: {
      type: "choice",
      caption: "Authentication Plugin",
      choices,
      value: mode === "create" ? usual : form.plugin,
      horizontalSpan: 4,
      options: mode === "create" ? [] : [Disabled],
    },
    randomPassword: {
      type: "boolean",
      caption: "Random Password",
      value: false,
      horizontalSpan: 2,
      onChange: (isRandom, dialog) => {
        for (const value of Object.values(typed)) value.options = isRandom ? [Disabled] : [];
        dialog.setDialogValues(dialog.getDialogValues());
      },
    },
    passwordExpire: {
      type: "boolean",
      caption: "Require Reset",
      value: form.passwordExpire,
      horizontalSpan: 2,
    },
    ...typed,
    passwordManagement: { type: "separator", caption: "Password Management", collapsible: true },
    passwordExpiration: number(
      "Password Expiration",
      form.passwordLifetime,
      "Password valid for N days (0 - forever)",
    ),
    passwordHistory: number(
      "Password History",
      form.passwordReuseHistory,
      "Prevent re-use of last N passwords (0 - always allow)",
    ),
    passwordReuseInterval: number(
      "Password Re-use Interval",
      form.passwordReuseInterval,
      "Prevent re-use of password for N days (0 - always allow)",
    ),
    failedPasswordAttempts: number(
      "Failed Attempts",
      form.failedLoginAttempts,
      "Lock account after N incorrect password entries",
    ),
    passwordLockTime: number(
      "Account Lock Interval",
      form.passwordLockTime,
      "Lock account for N days after too many failed password entries",
    ),
    lockAccount: {
      type: "boolean",
      caption: "Password Change requires Password",
      value: form.passwordRequireCurrent,
      horizontalSpan: 4,
      description: "Changing the password should require the password itself",
    },
  };
}
