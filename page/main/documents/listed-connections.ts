import { runTask } from "../../app/tasks/tasks";
import type { End } from "../../base";
import type { ConnectionDataModel } from "../connections/tree/connection-data-model";
import type { ConnectionEntryImpl } from "../connections/tree/connection-entry";
import { openCurrentTables } from "../connections/tree/current-tables";
import { readNames } from "./page-work";
import type { Workplace } from "./workplace";

/**
 * What the side bar lists. Consoles and diagrams know no objects: where no page is open beside them, a session
 * of its own lists those of their connection, and ends with them.
 */
export class ListedConnections {
  /** By the id of the connection. */
  private readonly alone = new Map<
    number,
    { connection: ConnectionEntryImpl; opening: Promise<void> }
  >();

  constructor(
    private readonly workplace: Workplace,
    private readonly connections: Pick<ConnectionDataModel, "createConnectionEntry">,
  ) {}

  /** That of what is on the screen. */
  get shown(): ConnectionEntryImpl | undefined {
    const { details, page } = this.workplace.workspace;
    return page?.connection ?? (details && this.alone.get(details.id)?.connection);
  }

  /** After something was run in a console, which can have made objects in any language. */
  readonly readNames = async ({ connectionId }: { connectionId: number }): Promise<boolean> => {
    const alone = this.alone.get(connectionId)?.connection;
    const listed = [...this.workplace.pages.map(({ connection }) => connection), alone];
    for (const connection of listed) {
      if (connection?.isOpen && connection.details.id === connectionId)
        void readNames(connection).catch(() => {});
    }
    return true;
  };

  /** Called after each drawing. */
  readonly update = (): void => {
    const { workspace, workspaces } = this.workplace;
    this.keep((id) => workspaces.some(({ details, page }) => details?.id === id && !page));
    const { details, page } = workspace;
    if (!details || page || this.alone.has(details.id)) return;
    const connection = this.connections.createConnectionEntry(details);
    this.alone.set(details.id, { connection, opening: this.open(connection) });
  };

  readonly end: End = () => this.keep(() => false);

  private keep(isNeeded: (id: number) => boolean): void {
    for (const [id, { connection, opening }] of this.alone) {
      if (isNeeded(id)) continue;
      this.alone.delete(id);
      void opening.then(() => connection.close());
    }
  }

  /** Nobody has asked for it, so it asks for no password either. "Refresh Schemas" does. */
  private async open(connection: ConnectionEntryImpl): Promise<void> {
    await runTask(connection.caption, async () => {
      if (await connection.initialize(undefined, { mayAsk: false })) {
        await openCurrentTables(connection);
      }
    });
    void this.workplace.redraw();
  }
}
