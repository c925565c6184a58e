import { names } from "../names";

/**
 * The host's line as the bridge script of a page sees it. The script of `WindowOptions.bridge` finds
 * it as `port`, runs before every script of the page, and decides what of it the page may use:
 *
 * ```ts
 * bridge: `globalThis.notes = Object.freeze({
 *   save: (text) => port.request("save", text),
 *   onChange: (listener) => port.on("changed", listener),
 * })`
 * ```
 *
 * Only the main frame of a window has a port. Channels are names of the host's choosing; payloads are
 * plain JSON values.
 */
export interface BridgePort {
  /** The version of the desktop shell. */
  readonly version: string;
  /** Tells the host something; nothing comes back. */
  post(channel: string, payload?: unknown): void;
  /** Asks the host; rejects with the message of its error. */
  request(channel: string, payload?: unknown): Promise<unknown>;
  /** Hears what the host posts on a channel, in its order. The result ends it. */
  on(channel: string, listener: (payload: unknown) => void): () => void;
}

/** From this length on a payload of the page goes by the network, in pieces of so many characters. */
const pieceLength = 256 * 1024;

/** What the page says. A request has a number; of a long payload only the name comes, and its form. */
export type PageCall = [
  channel: string,
  request: number,
  payload: unknown,
  name?: string,
  form?: "text" | "json",
];

/**
 * One delivery to the page. A text is a channel; a number answers the request of that number, and a
 * negative one fails it. Of a long payload only the number comes, by which the page fetches it.
 */
export type Delivery = [to: string | number, form: "none" | "text" | "json", body: string | number];

/** Connects the page with the host, and hands the line to the bridge script. */
export function connectPort(version: string, bridge: (port: BridgePort) => void): void {
  const page = globalThis as unknown as Record<string, unknown>;
  const send = page[names.binding] as (message: string) => void;
  delete page[names.binding];
  if (typeof send !== "function" || self !== top || !location.protocol.startsWith("http")) return;

  // The page may later replace any of these.
  const { parse, stringify } = JSON;
  const fetchLong = fetch.bind(globalThis);
  const report = reportError.bind(globalThis);
  const PayloadPiece = Blob;
  const encoder = new TextEncoder();

  const listeners = new Map<string, Set<(payload: unknown) => void>>();
  const requests = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  let lastRequest = 0;
  let queue: [to: string | number, payload: unknown][] = [];
  let delivering = false;

  const hand = (to: string | number, payload: unknown): void => {
    if (typeof to === "number") {
      const request = requests.get(Math.abs(to));
      requests.delete(Math.abs(to));
      if (to > 0) request?.resolve(payload);
      else request?.reject(new Error(String(payload)));
      return;
    }
    for (const listener of [...(listeners.get(to) ?? [])]) {
      try {
        listener(payload);
      } catch (error) {
        report(error);
      }
    }
  };

  const fetchPayload = async (number: number, form: string): Promise<unknown> => {
    const response = await fetchLong(names.longPayloads + number);
    return form === "text" ? response.text() : response.json();
  };

  // Long payloads are fetched at once, several side by side, and handed on in their order.
  const deliver = async (): Promise<void> => {
    if (delivering) return;
    delivering = true;
    while (queue.length) {
      const batch = queue;
      queue = [];
      for (const [to, payload] of batch) {
        try {
          hand(to, payload instanceof Promise ? await payload : payload);
        } catch (error) {
          report(error);
        }
      }
    }
    delivering = false;
  };

  Object.defineProperty(globalThis, names.receiver, {
    value: (deliveries: Delivery[]) => {
      for (const [to, form, body] of deliveries) {
        if (typeof body === "number") {
          const payload = fetchPayload(body, form);
          // A failure is reported when its turn comes.
          payload.catch(() => {});
          queue.push([to, payload]);
        } else if (form === "none") queue.push([to, undefined]);
        else queue.push([to, form === "json" ? parse(body) : body]);
      }
      void deliver();
    },
  });

  /** The next page of the window counts anew, but what this one has sent can still be on its way. */
  const document = crypto.randomUUID();
  let longPayloads = 0;

  /** Through the binding, a long payload would hold up the page for seconds. */
  const tell = (channel: string, request: number, payload: unknown): void => {
    const isText =
      typeof payload === "string" && payload.length >= pieceLength && payload.isWellFormed();
    const text = isText ? payload : (stringify(payload) ?? "null");
    if (text.length < pieceLength) {
      send(`[${stringify(channel)},${request},${text}]`);
      return;
    }
    const name = `${document}-${++longPayloads}`;
    const call: PageCall = [channel, request, null, name, isText ? "text" : "json"];
    send(stringify(call));
    // The browser's network can fail for a moment, but nothing that is said may be lost.
    sendPieces(name, text).catch(() => send(stringify([name, text])));
  };

  const sendPieces = async (name: string, text: string): Promise<void> => {
    for (let start = 0, end = 0; start < text.length; start = end) {
      end = Math.min(start + pieceLength, text.length);
      // Half a character cannot be written as bytes.
      if (end < text.length && text.codePointAt(end - 1)! > 0xffff) end--;
      const body = new PayloadPiece([encoder.encode(text.slice(start, end))]);
      const address = `${names.longPayloads}${name}/${end === text.length ? "last" : start}`;
      const { ok } = await fetchLong(address, { method: "POST", body });
      if (!ok) throw new Error(address);
    }
  };

  bridge({
    version,
    post: (channel, payload) => tell(channel, 0, payload),
    request: (channel, payload) =>
      new Promise((resolve, reject) => {
        requests.set(++lastRequest, { resolve, reject });
        tell(channel, lastRequest, payload);
      }),
    on: (channel, listener) => {
      const all = listeners.get(channel) ?? new Set();
      listeners.set(channel, all.add(listener));
      return () => void all.delete(listener);
    },
  });
  send("ready");
}
