/** Takes an account apart, in which both names may stand in back-ticks. Without a host it can come from any. */
export function accountName(text: string): { user: string; host: string } {
  if (!text.startsWith("`")) {
    const at = text.indexOf("@");
    return at < 0
      ? { user: text, host: "%" }
      : { user: text.slice(0, at), host: text.slice(at + 1) };
  }
  const end = text.includes("`@`") ? text.indexOf("`@`") : text.indexOf("`@");
  if (end < 0) return { user: text.slice(1, -1), host: "%" };
  const host = text.slice(end + 2);
  return { user: text.slice(1, end), host: host.startsWith("`") ? host.slice(1, -1) : host };
}
