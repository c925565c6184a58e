const pattern =
  /^(?:ostrax?:\/\/)?(?:(?<user>[^:@/]+)(?::(?<password>[^@/]*))?@)?(?<host>\[[^\]]+\]|[^:/@\s]+)(?::(?<port>\d+))?(?:\/(?<schema>[^?\s]*))?$/i;

const usualPort = 3306;

/** The connection that "user:password@host:port/schema" means. */
export function connectionOf(uri: string): {
  db_type: string;
  options: Record<string, unknown>;
  password?: string;
} {
  const parts = pattern.exec(uri.trim())?.groups;
  if (!parts) throw new Error("Say where to connect to: \\connect user@host:port");
  const { host, password, port = usualPort, schema, user = "root" } = parts;
  return {
    db_type: "Ostra",
    options: {
      scheme: "ostra",
      host: host.replace(/^\[(.*)\]$/, "$1"),
      port: Number(port),
      user: decodeURIComponent(user),
      ...(schema && { schema: decodeURIComponent(schema) }),
    },
    password: password === undefined ? undefined : decodeURIComponent(password),
  };
}

/** Without the password. */
export function addressOf({ host, port, user }: Record<string, unknown>): string {
  return `${encodeURIComponent(String(user))}@${host}:${port}`;
}
