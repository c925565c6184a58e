import { spawn } from "node:child_process";
import { Duplex } from "node:stream";
import { createGunzip, createGzip } from "node:zlib";
import { lz4Compressor, lz4Decompressor } from "./lz4";

export type CompressionMethod = "lz4" | "lzma" | "zlib";

interface Compression {
  /** What the names of its files end with. Other programs can read them, too. */
  ending: string;
  compress(level: number): Duplex;
  decompress(): Duplex;
}

export const compressions: Record<CompressionMethod, Compression> = {
  lz4: { ending: ".lz4", compress: lz4Compressor, decompress: lz4Decompressor },
  lzma: {
    ending: ".xz",
    compress: (level) => throughXz(["--compress", `-${level}`]),
    decompress: () => throughXz(["--decompress"]),
  },
  zlib: {
    ending: ".gz",
    compress: (level) => createGzip({ level }),
    decompress: () => createGunzip(),
  },
};

function throughXz(words: string[]): Duplex {
  const xz = spawn("xz", [...words, "--stdout"], { stdio: ["pipe", "pipe", "pipe"] });
  const stream = Duplex.from({ writable: xz.stdin, readable: xz.stdout });
  let errors = "";
  xz.stderr.on("data", (text) => {
    errors += text;
  });
  xz.on("error", (error) => stream.destroy(error));
  xz.on("exit", (code) => {
    if (code !== 0) stream.destroy(new Error(errors.trim() || "The program xz has failed."));
  });
  stream.on("close", () => xz.kill());
  return stream;
}
