import { foreignPages } from "../../rest/http/origins";
import type { RestReader } from "./reader";

type Values = Record<string, unknown>;

/** Each reads what follows its first word, and answers the fields of a record. */
const clauses = {
  enabled: (reader) => {
    if (reader.take("ENABLED")) return { enabled: 1 };
    return reader.take("DISABLED") ? { enabled: 0 } : undefined;
  },
  private: (reader) => (reader.take("PRIVATE") ? { enabled: 2 } : undefined),
  published: (reader) => {
    if (reader.take("PUBLISHED")) return { published: true };
    return reader.take("UNPUBLISHED") ? { published: false } : undefined;
  },
  protocol: (reader) => {
    const all: string[] = [];
    while (reader.take("PROTOCOL")) all.push(reader.takeOneOf("HTTPS", "HTTP"));
    return all.length > 0 ? { url_protocol: all } : undefined;
  },
  login: (reader) => {
    if (!reader.take("AUTHENTICATION")) return undefined;
    const values: Values = {};
    for (;;) {
      const part = loginParts.find(([words]) => reader.take(words));
      if (!part) return values;
      values[part[1]] = reader.take("DEFAULT") ? part[2] : reader.text();
    }
  },
  authentication: (reader) => {
    if (reader.take("AUTHENTICATION NOT REQUIRED")) return { requires_auth: false };
    return reader.take("AUTHENTICATION REQUIRED") ? { requires_auth: true } : undefined;
  },
  procedure: (reader) =>
    reader.take("AUTHENTICATION PROCEDURE")
      ? { auth_stored_procedure: reader.names().join(".") }
      : undefined,
  itemsPerPage: (reader) =>
    reader.take("ITEMS PER PAGE") ? { items_per_page: reader.number() } : undefined,
  mediaType: (reader) => {
    if (!reader.take("MEDIA TYPE")) return undefined;
    const isDetected = reader.take("AUTODETECT");
    return { auto_detect_media_type: isDetected, media_type: isDetected ? "" : reader.text() };
  },
  format: (reader) =>
    reader.take("FORMAT")
      ? { crud_operation_format: reader.takeOneOf("FEED", "ITEM", "MEDIA") }
      : undefined,
  options: (reader) => {
    if (reader.take("MERGE OPTIONS")) return { merged_options: reader.json() };
    return reader.take("OPTIONS") ? { options: reader.json() } : undefined;
  },
  metadata: (reader) => (reader.take("METADATA") ? { metadata: reader.json() } : undefined),
  comment: (reader) => (reader.take("COMMENT") ? { comments: reader.text() } : undefined),
  update: (reader) => {
    if (!reader.take("UPDATE")) return undefined;
    reader.take("IF AVAILABLE");
    return { update_if_available: true };
  },
  ignored: (reader) => (reader.take("IGNORE") ? { ignore_list: reader.text() } : undefined),
  /** What a set holds was chosen when its files were read. */
  ignoredLater: (reader) => {
    if (!reader.take("IGNORE")) return undefined;
    throw new Error(
      "IGNORE belongs to the folder of a content set. Use CREATE OR REPLACE REST CONTENT SET … FROM … IGNORE ….",
    );
  },
  scripts: (reader) => {
    if (!reader.take("LOAD")) return undefined;
    reader.take("TYPESCRIPT");
    reader.expect("SCRIPTS");
    throw new Error("The scripts of content sets are not run here. Leave out LOAD SCRIPTS.");
  },

  registering: (reader) => {
    const isLimited = reader.take("DO NOT ALLOW NEW USERS");
    if (!isLimited && !reader.take("ALLOW NEW USERS")) return undefined;
    reader.take("TO REGISTER");
    return { limit_to_registered_users: isLimited };
  },
  role: (reader) => (reader.take("DEFAULT ROLE") ? { default_role: reader.name() } : undefined),
  appId: (reader) =>
    reader.take("APP ID") || reader.take("CLIENT ID") ? { app_id: reader.text() } : undefined,
  secret: (reader) =>
    reader.take("APP SECRET") || reader.take("CLIENT SECRET")
      ? { access_token: reader.text() }
      : undefined,
  url: (reader) => (reader.take("URL") ? { url: reader.text() } : undefined),

  lock: (reader) => {
    if (reader.take("ACCOUNT LOCK")) return { login_permitted: false };
    return reader.take("ACCOUNT UNLOCK") ? { login_permitted: true } : undefined;
  },
  appOptions: (reader) => (reader.take("APP OPTIONS") ? { app_options: reader.json() } : undefined),
} satisfies Record<string, (reader: RestReader) => Values | undefined>;

type Clause = keyof typeof clauses;

const loginParts = [
  ["PATH", "auth_path", "/authentication"],
  ["REDIRECTION", "auth_completed_url", ""],
  ["VALIDATION", "auth_completed_url_validation", ""],
  ["PAGE CONTENT", "auth_completed_page_content", ""],
] as const;

/** The clauses that a kind of thing has, in any order. */
export const clausesOf = {
  configuration: ["enabled", "options", "update"],
  service: ["enabled", "published", "protocol", "login", "options", "metadata", "comment"],
  schema: [
    ...["enabled", "private", "authentication", "itemsPerPage"],
    ...["options", "metadata", "comment"],
  ] as Clause[],
  object: [
    ...["enabled", "private", "authentication", "procedure", "itemsPerPage", "mediaType"],
    ...["format", "options", "metadata", "comment"],
  ] as Clause[],
  contentSet: [
    ...["enabled", "private", "authentication", "options", "comment", "ignored"],
    "scripts",
  ] as Clause[],
  /** Of one that has its files. */
  heldContentSet: [
    ...["enabled", "private", "authentication", "options", "comment", "ignoredLater"],
    "scripts",
  ] as Clause[],
  contentFile: ["enabled", "private", "authentication", "options"],
  app: ["enabled", "comment", "registering", "role", "appId", "secret", "url"],
  user: ["lock", "appOptions", "options"],
  role: ["options", "comment"],
} satisfies Record<string, Clause[]>;

/** Of a new record, where the statement has no clause for them. */
export const noTexts = { comments: "", options: null, metadata: null };

/** Reads clauses until something else follows. `more` takes what is no field. */
export function readClauses(
  reader: RestReader,
  names: readonly Clause[],
  more: () => boolean = () => false,
): Values {
  const values: Values = {};
  for (;;) {
    const found = names.reduce<Values | undefined>(
      (read, name) => read ?? clauses[name](reader),
      undefined,
    );
    // Each of these names more.
    if (found?.ignore_list && values.ignore_list) values.ignore_list += `,${found.ignore_list}`;
    else if (found) Object.assign(values, found);
    else if (!more()) break;
  }
  reader.pages.push(...foreignPages(values), ...foreignPages({ options: values.merged_options }));
  return values;
}

/** What a record has after a statement has changed it. */
export function withClauses(held: Values, { merged_options: merged, ...values }: Values): Values {
  const all = { ...held, ...values };
  if (merged) all.options = Object.assign({}, held.options, merged);
  return all;
}
