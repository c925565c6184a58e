import { deflateRawSync, inflateRawSync } from "node:zlib";
import { crc32 } from "../crc32";

const localHeader = 0x04034b50;
const centralHeader = 0x02014b50;
const endHeader = 0x06054b50;
const stored = 0;
const deflated = 8;
/** Names are UTF-8. */
const flags = 0x0800;

export type Files = Map<string, Buffer>;

/** A ZIP archive of small files, which are all held in memory. */
export function zip(files: Files): Buffer {
  const parts: Buffer[] = [];
  const entries: Buffer[] = [];
  let offset = 0;
  for (const [path, content] of files) {
    const name = Buffer.from(path);
    const packed = deflateRawSync(content);
    const common = Buffer.alloc(26);
    common.writeUInt16LE(20, 0);
    common.writeUInt16LE(flags, 2);
    common.writeUInt16LE(deflated, 4);
    // The first day that the format knows: the same files give the same archive.
    common.writeUInt16LE(0x21, 8);
    common.writeUInt32LE(crc32(content), 10);
    common.writeUInt32LE(packed.length, 14);
    common.writeUInt32LE(content.length, 18);
    common.writeUInt16LE(name.length, 22);
    parts.push(number(localHeader), common, name, packed);
    const place = Buffer.alloc(14);
    place.writeUInt32LE(offset, 10);
    entries.push(number(centralHeader), Buffer.from([20, 0]), common, place, name);
    offset += 30 + name.length + packed.length;
  }
  const directory = Buffer.concat(entries);
  const end = Buffer.alloc(18);
  end.writeUInt16LE(files.size, 4);
  end.writeUInt16LE(files.size, 6);
  end.writeUInt32LE(directory.length, 8);
  end.writeUInt32LE(offset, 12);
  return Buffer.concat([...parts, directory, number(endHeader), end]);
}

export const isZip = (content: Buffer) => content.indexOf(number(localHeader)) === 0;

/** Fails when the files would need more than `limit` bytes, whatever the archive claims. */
export function unzip(archive: Buffer, limit: number): Files {
  const end = archive.lastIndexOf(number(endHeader));
  if (end < 0) throw new Error("This is no ZIP file.");
  const files: Files = new Map();
  let place = archive.readUInt32LE(end + 16);
  let left = limit;
  for (let count = archive.readUInt16LE(end + 10); count > 0; count--) {
    if (archive.readUInt32LE(place) !== centralHeader) throw new Error("The ZIP file is damaged.");
    const method = archive.readUInt16LE(place + 10);
    const packedLength = archive.readUInt32LE(place + 20);
    const nameLength = archive.readUInt16LE(place + 28);
    const start = archive.readUInt32LE(place + 42);
    const name = archive.toString("utf8", place + 46, place + 46 + nameLength);
    const extraLength = archive.readUInt16LE(place + 30) + archive.readUInt16LE(place + 32);
    if (!name.endsWith("/")) {
      const content =
        start + 30 + archive.readUInt16LE(start + 26) + archive.readUInt16LE(start + 28);
      const packed = archive.subarray(content, content + packedLength);
      if (method !== stored && method !== deflated) {
        throw new Error(`The ZIP file packs ${name} in a way that is not known here.`);
      }
      if (left <= 0) throw new Error("The ZIP file holds too much.");
      const file = method === stored ? packed : inflateRawSync(packed, { maxOutputLength: left });
      if (crc32(file) !== archive.readUInt32LE(place + 16)) {
        throw new Error(`The file ${name} in the ZIP file is damaged.`);
      }
      left -= file.length;
      files.set(name, file);
    }
    place += 46 + nameLength + extraLength;
  }
  return files;
}

function number(value: number): Buffer {
  const bytes = Buffer.alloc(4);
  bytes.writeUInt32LE(value);
  return bytes;
}
