import { accessSync, closeSync, constants, openSync, statSync } from "node:fs";
import { connect } from "node:net";
import type { CommandArguments } from "../arguments";
import { sharedPath, userPath } from "../user-path";
import type { CommandFamily } from "./command";

/** What the backend says about itself, files for databases, and whether a server answers. */
export const core: CommandFamily<"gui.core"> = {
  get_backend_information: () => ({
    major: 9,
    minor: 1,
    patch: 0,
    platform: process.platform,
    architecture: process.arch,
    server_distribution: "Embedded Ostra Server",
    server_major: 9,
    server_minor: 5,
    server_patch: 0,
  }),

  validate_path: (args) => {
    const path = pathOf(args);
    if (!statSync(path, { throwIfNoEntry: false })) throw new Error(`"${path}" does not exist.`);
    accessSync(path, constants.R_OK);
    return true;
  },

  /** An empty file is a valid, empty SQLite database. An existing one is never overwritten. */
  create_file: (args) => closeSync(openSync(sharedPath(pathOf(args)), "wx")),

  probe_local_connection_endpoint: async (args) => {
    const kind = args.text("kind");
    const name = args.text("target");
    const port = args.optionalNumber("port");
    const target = kind === "tcp" && port !== undefined ? `${name}:${port}` : name;
    const problem = await connectionProblem(
      kind === "tcp" ? { host: name, port: port ?? 3306 } : { path: name },
    );
    return { kind, status: problem ? "not reachable" : "reachable", target, message: problem };
  },
};

function pathOf(args: CommandArguments<"path">): string {
  const path = args.text("path");
  if (!path) throw new Error("The path is empty.");
  return userPath(path);
}

/** Tries to connect. The answer is why it failed, or nothing. */
function connectionProblem(
  endpoint: { host: string; port: number } | { path: string },
): Promise<string | undefined> {
  return new Promise((resolve) => {
    const socket = connect(endpoint);
    const answer = (problem?: string) => {
      socket.destroy();
      resolve(problem);
    };
    socket.setTimeout(3000, () => answer("No answer within 3 seconds"));
    socket.once("connect", () => answer());
    socket.once("error", (error: NodeJS.ErrnoException) => answer(error.message || error.code));
  });
}
