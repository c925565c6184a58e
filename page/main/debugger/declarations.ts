/** What the editors of the debugger tell about `ws`. */
export const debuggerDeclarations = `
/** Values by name, as requests and replies hold them. */
interface INativeShellDictionary {
  [key: string]: string | number | boolean | undefined | INativeShellDictionary | INativeShellDictionary[];
}

/** What the backend is asked. */
interface INativeShellRequest extends INativeShellDictionary {
  request_id: string;
  request: string;
  command?: string;
  args?: INativeShellDictionary;
}

/** What the backend answers. */
interface INativeShellResponse extends INativeShellDictionary {
  request_id: string;
  request_state: { type: string; msg: string };
}

/** The line to the backend. */
declare const ws: {
  /** Whether requests can be sent. */
  readonly isConnected: boolean;
  /** The last reply, while the trace is on. */
  lastResponse?: any;
  /** Values that later requests need. */
  tokens: { [key: string]: any };
  /** The module session of the last reply that named one, while the trace is on. */
  readonly lastModuleSessionId: string;
  lastGeneratedRequestId: string;
  /** A new id for a request. */
  generateRequestId(): string;
  /** Sends a request as it stands. */
  send(request: INativeShellRequest): Promise<INativeShellResponse>;
  /** Sends a request and compares each reply with the value at its place. */
  sendAndValidate(request: INativeShellRequest, expected: any[]): Promise<void>;
  validateResponse(actual: any, expected: any, index?: number): boolean;
  validateLastResponse(expected: any, index?: number): boolean;
  /** Stands for any value. */
  readonly ignore: any;
  /** Stands for texts in which the pattern is found. */
  matchRegexp(pattern: string | RegExp): any;
  /** Stands for lists that begin with these values, or have no others. */
  matchList(list: any[], full?: boolean): any;
  /** Writes into the output. */
  log(value: any): void;
  /** Runs another script. */
  execute(path: string): Promise<void>;
  /** Forgets tokens, ids and the last reply. */
  clearState(): void;
};
`;
