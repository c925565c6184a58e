import { names } from "../names";
import { takeParts, withParts } from "../parts";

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
 * plain JSON values of any length. The host's may hold bytes, too.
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

/** From this length on a text of the page goes by the network. */
const long = 256 * 1024;

/** In pieces of so many characters, each packed by itself. */
const pieceLength = 2 * 1024 * 1024;

/** What the page says. A request has a number. The names are those of the payload's long texts. */
export type PageCall = [channel: string, request: number, payload: unknown, ...longTexts: string[]];

/**
 * One delivery to the page. A text is a channel; a number answers the request of that number, and a
 * negative one fails it. Of a long payload, and of the bytes in one, only the numbers come, by which the
 * page fetches them.
 */
export type Delivery = [
  to: string | number,
  form: "none" | "text" | "json",
  body: string | number,
  ...bytes: number[],
];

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
  const { Blob, CompressionStream, Response, XMLHttpRequest } = globalThis;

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

  /** Step by step: `fetch` takes a long file in one go, which holds up the page for seconds. */
  const fetchBytes = (number: number) =>
    new Promise<Uint8Array>((resolve, reject) => {
      const request = new XMLHttpRequest();
      request.open("GET", names.longPayloads + number);
      request.responseType = "arraybuffer";
      request.onloadend = () => {
        // Without enough memory there is none either. That must not pass for an empty file.
        if (request.response) resolve(new Uint8Array(request.response));
        else reject(new Error("The bytes of a message did not arrive."));
      };
      request.send();
    });

  const fetchPayload = async ([, form, body, ...numbers]: Delivery): Promise<unknown> => {
    const load = (number: number) => fetchLong(names.longPayloads + number);
    const parts = await Promise.all(numbers.map(fetchBytes));
    if (typeof body === "string") return withParts(parse(body), parts);
    const response = await load(body);
    return form === "text" ? response.text() : withParts(await response.json(), parts);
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
      for (const delivery of deliveries) {
        const [to, form, body, ...bytes] = delivery;
        if (typeof body === "number" || bytes.length) {
          const payload = fetchPayload(delivery);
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
  let longTexts = 0;

  /** Through the binding, a long text would hold up the page for seconds. */
  const tell = (channel: string, request: number, payload: unknown): void => {
    const parts: string[] = [];
    const json = stringify(takeParts(payload, isLongText, parts)) ?? "null";
    const texts = parts.map((text) => ({ name: `${document}-${++longTexts}`, text }));
    const ending = texts.map(({ name }) => `,"${name}"`).join("");
    send(`[${stringify(channel)},${request},${json}${ending}]`);
    for (const { name, text } of texts) {
      // The browser's network can fail for a moment, but nothing that is said may be lost.
      sendPieces(name, text).catch(() => send(stringify([name, text])));
    }
  };

  /** Half a character cannot be written as bytes, only as the escape that JSON has for it. */
  const isLongText = (value: unknown): value is string =>
    typeof value === "string" && value.length >= long && value.isWellFormed();

  const sendPieces = async (name: string, text: string): Promise<void> => {
    for (let start = 0, end = 0; start < text.length; start = end) {
      end = Math.min(start + pieceLength, text.length);
      // Half a character cannot be written as bytes.
      if (end < text.length && text.codePointAt(end - 1)! > 0xffff) end--;
      const piece = new Blob([text.slice(start, end)]).stream();
      const body = await new Response(piece.pipeThrough(new CompressionStream("gzip"))).blob();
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
