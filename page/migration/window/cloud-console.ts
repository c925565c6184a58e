const address = "https://console.nimbra.example";

/** A page of the cloud's own console in the browser. */
export function cloudConsoleAddress(path = "", region = ""): string {
  const query = region && `?region=${encodeURIComponent(region)}`;
  return `${address}${path.split("/").map(encodeURIComponent).join("/")}${query}`;
}
