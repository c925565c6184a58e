import { createRoot } from "react-dom/client";
import {
  CdmEntityType,
  createTreeEntryState,
  DocumentContext,
  type DocumentModels,
} from "../page/app";
import { DataModel } from "../page/app/entries/data-model";
import { DBType } from "../page/base";
import type { CdmEntry } from "../page/main/connections/tree/cdm-entry";
import type { ConnectionEntryImpl } from "../page/main/connections/tree/connection-entry";
import { SchemaEntry } from "../page/main/connections/tree/schema-objects";
import { SchemasSection } from "../page/main/side-bar/schemas-section";

const words = ["customer", "invoice", "order", "payment", "product", "session", "stock", "visit"];

const answer = <Value,>(value: Value) =>
  new Promise<Value>((resolve) => setTimeout(() => resolve(value)));

/** A server that answers with the next turn, so that only the page's own work counts. */
function connectionOf(
  schemas: number,
  tables: number,
  model: DataModel<CdmEntry>,
): ConnectionEntryImpl {
  const names = Array.from(
    { length: tables },
    (_, index) => `${words[index % words.length]}_${index}`,
  );
  const backend = {
    hasSession: true,
    getSchemaObjectNames: (_schema: string, type: string) => answer(type === "Table" ? names : []),
    getRoutinesMetadata: () => answer([]),
    getLibrariesMetadata: () => answer([]),
  };
  const connection = {
    id: "connection",
    type: CdmEntityType.Connection,
    state: createTreeEntryState(),
    details: { dbType: DBType.Ostra, version: 80_400 },
    currentSchema: "schema_0",
    accessManager: model,
    backend,
  } as unknown as ConnectionEntryImpl;
  connection.schemaEntries = Array.from(
    { length: schemas },
    (_, index) => new SchemaEntry(connection, `schema_${index}`),
  );
  return connection;
}

const frame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));

async function until(selector: string): Promise<Element> {
  for (;;) {
    const found = document.querySelector(selector);
    if (found) return found;
    await frame();
  }
}

/** The time to the first table that a search finds, then that of each further key. */
async function search([schemas, tables]: [number, number]): Promise<[number, number[]]> {
  const host = document.createElement("div");
  host.style.cssText = "display: flex; flex-direction: column; width: 250px; height: 600px";
  document.body.replaceChildren(host);
  const connectionsDataModel = new DataModel<CdmEntry>();
  const models = { connectionsDataModel };
  const connection = connectionOf(schemas, tables, connectionsDataModel);
  createRoot(host).render(
    <DocumentContext.Provider value={models as unknown as DocumentModels}>
      <SchemasSection
        connection={connection}
        commands={new Map()}
        pageCommands={new Map()}
        track={(work) => work}
        onUse={() => {}}
      />
    </DocumentContext.Provider>,
  );
  await until(".tabulator-row");
  const field = (await until("input")) as HTMLInputElement;
  const setValue = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")!.set!;
  const type = async (text: string) => {
    const start = performance.now();
    setValue.call(field, text);
    field.dispatchEvent(new Event("input", { bubbles: true }));
    await frame();
    return performance.now() - start;
  };

  const start = performance.now();
  await type("i");
  const isTable = ({ textContent }: Element) => textContent?.startsWith("invoice_");
  while (![...document.querySelectorAll(".tabulator-row")].some(isTable)) await frame();
  const first = performance.now() - start;
  // The lists of the other schemas come in behind the first ones.
  await new Promise((resolve) => setTimeout(resolve, 3000));
  const keys: number[] = [];
  for (const text of ["in", "inv", "invo", "invoi", "invoic", "invoice"]) {
    keys.push(await type(text));
  }
  return [first, keys];
}

Object.assign(window, { search });
