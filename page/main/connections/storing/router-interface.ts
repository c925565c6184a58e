/** The debug switch of a REST router. No router offers it yet, so every request is refused. */
export class RouterInterface {
  constructor(readonly port: number) {}

  getDebug(contextRoot: string): Promise<unknown> {
    return this.get(`${contextRoot}/_debug`);
  }

  async setDebug(contextRoot: string, enabled: boolean): Promise<void> {
    await this.put(`${contextRoot}/_debug`, { enabled });
  }

  get(path: string): Promise<unknown> {
    return this.httpsRequest("GET", path);
  }

  async put(path: string, body?: unknown): Promise<void> {
    await this.httpsRequest("PUT", path, body);
  }

  private async httpsRequest(_method: "GET" | "PUT", _path: string, _body?: unknown) {
    throw new Error("Ostra Router controls are unavailable while KALO support is deferred.");
  }
}
