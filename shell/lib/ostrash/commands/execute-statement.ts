import type { CommandArguments } from "../arguments";
import type { Request } from "../request";
import type { DatabaseSession } from "../sessions/database-session";

const usualPacketSize = 1000;

/** Runs one statement and passes its result packets to the page as they come. */
export async function executeStatement(
  session: DatabaseSession,
  args: CommandArguments,
  request: Request,
  forPage = false,
): Promise<void> {
  const params = args.has("params") ? args.list("params") : [];
  const packetSize = Number(args.optionalRecord("options")?.row_packet_size ?? usualPacketSize);
  if (!(packetSize >= 1)) throw new Error("The packet size must be 1 or more.");
  const onPacket = (json: Buffer[]) => request.sendJson(json);
  await session.execute(args.text("sql"), params, packetSize, onPacket, forPage);
}
