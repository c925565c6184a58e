/** The introducers of texts in a character set, as in `_utf8mb4'text'`. */
export const characterSetIntroducers: ReadonlySet<string> = new Set(
  `big5 dec8 cp850 hp8 koi8r latin1 latin2 swe7 ascii ujis sjis hebrew tis620 euckr koi8u gb18030
  gb2312 greek cp1250 gbk latin5 armscii8 utf8 ucs2 cp866 keybcs2 macce macroman cp852 latin7 cp1251
  cp1256 cp1257 binary geostd8 cp932 eucjpms utf8mb4 utf16 utf32`
    .split(/\s+/)
    .map((name) => `_${name}`),
);
