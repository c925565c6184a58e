import { createServer } from "vite";

/** The exact JSON parser against the built-in one, on 50 MB of reply lines. */
export async function run() {
  const server = await createServer({
    configFile: false,
    logLevel: "silent",
    optimizeDeps: { noDiscovery: true },
    server: { middlewareMode: true, ws: false },
  });
  try {
    const { JsonParser } = await server.ssrLoadModule("/page/messaging/json-parser.ts");
    const plain = replyLines((index) => index);
    const exact = replyLines((index) => `${9_007_199_254_740_993n + BigInt(index)}`);
    return [
      ...compare("reply lines", plain, JsonParser.parseJson),
      ...compare("reply lines with 64-bit ids", exact, JsonParser.parseJson),
    ];
  } finally {
    await server.close();
  }
}

function compare(name, lines, parse) {
  const megabytes = lines.reduce((sum, line) => sum + line.length, 0) / 1e6;
  const builtIn = bestTime(lines, JSON.parse);
  const own = bestTime(lines, parse);
  return [
    { name: `${name}, built-in parser`, value: (megabytes / builtIn) * 1000, unit: "MB/s" },
    {
      name: `${name}, exact parser`,
      value: (megabytes / own) * 1000,
      unit: "MB/s",
      ratio: own / builtIn,
    },
  ];
}

function bestTime(lines, parse) {
  let best = Number.POSITIVE_INFINITY;
  for (let round = 0; round < 5; round++) {
    const start = performance.now();
    for (const line of lines) parse(line);
    best = Math.min(best, performance.now() - start);
  }
  return best;
}

/** Lines as a statement's rows come from the backend: 1000 rows a line. */
function replyLines(idOf) {
  const lines = [];
  for (let size = 0, id = 0; size < 50e6; ) {
    const rows = [];
    for (let i = 0; i < 1000; i++, id++) {
      const day = String((id % 28) + 1).padStart(2, "0");
      rows.push(
        `[${idOf(id)},"customer ${id % 977}",${((id * 37) % 100_000) / 100},"2024-06-${day} 12:30:00",` +
          `null,"${"text of a column ".repeat(id % 4)}",${(id * 7919) % 1_000_003},${id % 2 === 0}]`,
      );
    }
    lines.push(
      `{"request_id":"0b7f2a52-5f0c-4d8e-9d3b-0c7d2f1a9e55","request_state":{"type":"PENDING",` +
        `"msg":""},"result":{"rows":[${rows.join()}]}}`,
    );
    size += lines.at(-1).length;
  }
  return lines;
}
