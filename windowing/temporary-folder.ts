import { tmpdir } from "node:os";

/** Sockets must have short paths, and the temporary folder of a shared computer can have a long one. */
export const socketRoot = () =>
  process.platform !== "win32" && Buffer.byteLength(tmpdir()) > 50 ? "/tmp" : tmpdir();
