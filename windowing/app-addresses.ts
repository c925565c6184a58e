/**
 * The browser cannot be taught a scheme of its own, so the page at `app://NAME/path` lives at
 * `https://NAME.localhost/path`. Requests to it never reach the network: the host answers them.
 */
export class AppAddresses {
  /** Other names below `localhost` belong to the user's own servers. */
  private readonly names = new Set<string>();

  toBrowser(url: string): string {
    const match = /^app:\/\/([a-z0-9-]+)(\/.*)?$/i.exec(url);
    if (!match) return url;
    const name = match[1].toLowerCase();
    this.names.add(name);
    return `https://${name}.localhost${match[2] ?? "/"}`;
  }

  toApp(url: string): string {
    const match = /^https:\/\/([a-z0-9-]+)\.localhost(\/.*)$/i.exec(url);
    return match && this.names.has(match[1]) ? `app://${match[1]}${match[2]}` : url;
  }
}
