import type { CommandArguments } from "../arguments";
import type { Request } from "../request";
import type { DatabaseSession } from "../sessions/database-session";

const usualPacketSize = 1000;

/** Runs one statement and passes its result packets to the page as they come. */
export async function executeStatement(
  session: DatabaseSession,
  args: CommandArguments<"sql" | "params" | "options">,
  request: Request,
  forPage = false,
): Promise<void> {
  const params = args.has("params") ? args.list("params") : [];
  const { row_packet_size: packetSizeGiven, series } = args.optionalRecord("options") ?? {};
  const packetSize = Number(packetSizeGiven ?? usualPacketSize);
  if (!(packetSize >= 1)) throw new Error("The packet size must be 1 or more.");
  const onPacket = (json: Buffer[]) => request.sendJson(json);
  const kind = { series: typeof series === "string" ? series : undefined, forPage };
  await session.execute(args.text("sql"), params, packetSize, onPacket, kind);
}
