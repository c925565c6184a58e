import type { ConnectionPage } from "../main/documents/open-document";
import type { ShellInterfaceSqlEditor } from "../messaging";

/** The backend of a page, for administration: all that is asked of it asks for the password, if need be. */
export function signedInBackend({
  connection: { backend },
  work,
}: Pick<ConnectionPage, "connection" | "work">): ShellInterfaceSqlEditor {
  return new Proxy(backend, {
    get(_, name) {
      const value: unknown = Reflect.get(backend, name);
      if (typeof value !== "function") return value;
      return (...values: unknown[]) => work.signedIn(async () => value.apply(backend, values));
    },
  });
}
