/** Gives the empty first page of a window the name and the icon of its own, which is to come. */
export function introducePage(title: string, icon: string): void {
  if (location.protocol.startsWith("http")) return;
  const start = (): void => {
    document.title = title;
    const link = Object.assign(document.createElement("link"), { rel: "icon", href: icon });
    document.head.append(link);
  };
  if (document.readyState === "loading") addEventListener("DOMContentLoaded", start);
  else start();
}
