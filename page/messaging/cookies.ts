/** The cookies of the page, names and values as texts. */
export class Cookies {
  set(name: string, value = "", attributes = ""): void {
    // biome-ignore lint/suspicious/noDocumentCookie: the cookie store has no answer at once.
    document.cookie = `${name}=${value}${attributes}`;
  }

  get(name: string): string | null {
    for (const cookie of document.cookie.split(";")) {
      const [found, ...value] = cookie.split("=");
      if (found.trim() === name.trim()) return value.join("=").trim();
    }
    return null;
  }

  remove(name: string): void {
    this.set(name, "", "; max-age=0");
  }

  clear(): void {
    for (const cookie of document.cookie.split(";")) {
      const name = cookie.split("=")[0].trim();
      if (name) this.remove(name);
    }
  }
}
