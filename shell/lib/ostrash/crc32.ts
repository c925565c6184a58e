const remainders = Uint32Array.from({ length: 256 }, (_, byte) => {
  let value = byte;
  for (let bit = 0; bit < 8; bit++) value = value & 1 ? (value >>> 1) ^ 0xedb88320 : value >>> 1;
  return value;
});

/** The checksum of ZIP files, and of the server's function. */
export function crc32(data: Uint8Array): number {
  let value = ~0;
  for (const byte of data) value = (value >>> 8) ^ remainders[(value ^ byte) & 0xff];
  return ~value >>> 0;
}
