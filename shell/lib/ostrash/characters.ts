/** The first so many characters of a text. An emoji is one of them, and stays whole. */
export function cut(text: string, length: number): string {
  if (text.length <= length) return text;
  let end = 0;
  for (let count = 0; count < length && end < text.length; count++) {
    end += text.codePointAt(end)! > 0xffff ? 2 : 1;
  }
  return text.slice(0, end);
}

/** JSON in which half an emoji, which no reader would take, has become the mark for what is unknown. */
export function withWholeCharacters(json: string): string {
  if (!json.includes("\\ud")) return json;
  const escapes = /\\(ud[89ab][\da-f]{2}\\ud[c-f][\da-f]{2}|ud[89a-f][\da-f]{2}|.)/gi;
  return json.replace(escapes, (written, escaped) => (escaped.length === 5 ? "\ufffd" : written));
}
