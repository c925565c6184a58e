/** What holds for new accounts and passwords. A value that could not be read is absent. */
export interface ServerPolicy {
  passwordLifetime?: number;
  passwordReuseHistory?: number;
  passwordReuseInterval?: number;
  passwordRequireCurrent?: boolean;
  maxUserConnections?: number;
  authenticationPolicy?: string;
  defaultAuthenticationPlugin?: string;
  passwordValidationInstalled?: boolean;
  passwordValidationPolicy?: string;
  passwordValidationLength?: number;
  requireSecureTransport?: boolean;
}

export interface SummaryItem {
  value: string;
  tooltip: string;
}

export const variablesQuery =
  "SHOW VARIABLES WHERE Variable_name IN " +
  "('authentication_policy', 'default_authentication_plugin', 'require_secure_transport') " +
  "OR Variable_name LIKE 'validate_password.%' OR Variable_name LIKE 'validate_password_%'";

export function policyFrom(variables: ReadonlyMap<string, string>): ServerPolicy {
  const validation = (name: string) =>
    variables.get(`validate_password.${name}`) ?? variables.get(`validate_password_${name}`);
  const length = Number.parseFloat(validation("length") ?? "");
  const transport = variables.get("require_secure_transport")?.toUpperCase() ?? "";
  return {
    authenticationPolicy: variables.get("authentication_policy"),
    defaultAuthenticationPlugin: variables.get("default_authentication_plugin"),
    passwordValidationInstalled: [...variables.keys()].some((name) =>
      /^validate_password[._]/.test(name),
    ),
    passwordValidationPolicy: validation("policy")?.toLocaleUpperCase(),
    passwordValidationLength: Number.isFinite(length) ? length : undefined,
    requireSecureTransport: { ON: true, OFF: false }[transport],
  };
}

export const counted = (count: number, what: string) => `${count} ${what}${count === 1 ? "" : "s"}`;

const unavailable = (what: string) => ({
  value: "Unavailable",
  tooltip: `The server ${what} could not be read.`,
});

/** The settings behind a tooltip stand at its end. */
const withSettings = ({ tooltip, value }: SummaryItem, names: string): SummaryItem => ({
  value,
  tooltip: `${tooltip} (${names})`,
});

export const expiration = ({ passwordLifetime: days }: ServerPolicy): SummaryItem =>
  withSettings(
    days === undefined
      ? unavailable("default password lifetime")
      : days === 0
        ? {
            value: "Never",
            tooltip:
              "Passwords do not expire automatically unless an account sets its own lifetime.",
          }
        : {
            value: counted(days, "day"),
            tooltip: `Passwords expire ${counted(days, "day")} after they are changed unless the account overrides the default.`,
          },
    "@@default_password_lifetime",
  );

export function validation(policy: ServerPolicy): SummaryItem {
  const { passwordValidationInstalled: isOn, passwordValidationLength: length } = policy;
  const { passwordValidationPolicy: name } = policy;
  const characters = length === undefined ? undefined : counted(length, "character");
  const strength = characters ? ` and be at least ${characters} long` : "";
  return withSettings(
    isOn === undefined
      ? unavailable("password-validation policy")
      : isOn
        ? {
            value: [name ?? "On", characters].filter(Boolean).join(" · "),
            tooltip: `New passwords must satisfy the ${name ?? "enabled"} validation policy${strength}.`,
          }
        : { value: "Off", tooltip: "The server is not enforcing password-strength validation." },
    "@@validate_password.policy, @@validate_password.length",
  );
}

export function reuse(policy: ServerPolicy): SummaryItem {
  const { passwordReuseHistory: count, passwordReuseInterval: days } = policy;
  const names = "@@password_history, @@password_reuse_interval";
  if (count === undefined || days === undefined) {
    return withSettings(unavailable("password-reuse limits"), names);
  }
  if (count === 0 && days === 0) {
    const tooltip = "Previously used passwords can be reused immediately.";
    return withSettings({ value: "Allowed", tooltip }, names);
  }
  const limits = [
    count > 0 && [counted(count, "password"), `outside the last ${counted(count, "password")}`],
    days > 0 && [counted(days, "day"), `at least ${counted(days, "day")} old`],
  ].filter((limit) => limit !== false);
  const tooltip = `A password can be reused only when it is ${limits.map(([, text]) => text).join(" and ")}.`;
  return withSettings({ value: limits.map(([value]) => value).join(" · "), tooltip }, names);
}

export const changes = ({ passwordRequireCurrent: isRequired }: ServerPolicy): SummaryItem =>
  withSettings(
    isRequired === undefined
      ? unavailable("password-change requirement")
      : isRequired
        ? {
            value: "Current required",
            tooltip: "Accounts must provide the current password when changing it.",
          }
        : {
            value: "Current optional",
            tooltip: "Accounts can change their password without providing the current password.",
          },
    "@@password_require_current",
  );

export function authentication(policy: ServerPolicy, plugins: readonly string[]): SummaryItem {
  const { authenticationPolicy = "", defaultAuthenticationPlugin: plugin } = policy;
  const names = "@@authentication_policy, @@default_authentication_plugin";
  if (authenticationPolicy.trim() === "") {
    const item = unavailable("authentication policy");
    const value = plugins.length > 0 ? counted(plugins.length, "active plugin") : item.value;
    return withSettings({ ...item, value }, names);
  }
  const factors = authenticationPolicy.split(",").flatMap((factor) => factor.trim() || []);
  if (factors.length === 0) {
    const tooltip = "New accounts have no default authentication factors configured.";
    return withSettings({ value: "No factors configured", tooltip }, names);
  }
  const named = (any: string) => (factors[0] === "*" ? (plugin ?? any) : factors[0]);
  const inText = named("any available plugin");
  const tooltip =
    factors.length === 1
      ? `New accounts use ${inText} as their default authentication factor.`
      : `New accounts use ${factors.length} authentication factors; the first uses ${inText}.`;
  const value = `${named("Any plugin")} · ${counted(factors.length, "factor")}`;
  return withSettings({ value, tooltip }, names);
}

export const secureTransport = ({ requireSecureTransport: isRequired }: ServerPolicy) =>
  withSettings(
    isRequired === undefined
      ? unavailable("secure-transport requirement")
      : isRequired
        ? {
            value: "Required",
            tooltip: "Accounts must connect using TLS or another secure transport.",
          }
        : {
            value: "Not required",
            tooltip: "Accounts may connect without TLS or another secure transport.",
          },
    "@@require_secure_transport",
  );
