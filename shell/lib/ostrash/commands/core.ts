import type { CommandFamily } from "./command";

/** What the backend says about itself, files for databases, and whether a server answers. */
export const core: CommandFamily = {
  get_backend_information: () => ({
    major: 9,
    minor: 1,
    patch: 0,
    platform: process.platform,
    architecture: process.arch,
    server_distribution: "Embedded Ostra Server",
    server_major: 9,
    server_minor: 1,
    server_patch: 0,
  }),
};
