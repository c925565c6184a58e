import { expect, it, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { CdmEntityType, DocumentContext, type DocumentModels } from "../../app";
import { DataModel } from "../../app/entries/data-model";
import type { SectionProperties } from "../feature";
import { SchemasSection } from "./schemas-section";

it("follows what comes and goes while a search is on", async () => {
  const state = () => ({ isLeaf: false, initialized: true, expanded: false, expandedOnce: true });
  const table = (caption: string) => ({
    id: caption,
    caption,
    type: CdmEntityType.Event,
    state: { ...state(), isLeaf: true },
  });
  let tables = ["orders", "old_orders"].map(table);
  const schema = {
    id: "shop",
    caption: "shop",
    type: CdmEntityType.Schema,
    state: state(),
    getChildren: () => tables,
  };
  const connection = { state: state(), schemaEntries: [schema] };
  const connectionsDataModel = new DataModel();
  const { getByPlaceholder, getByText } = await render(
    <DocumentContext.Provider value={{ connectionsDataModel } as unknown as DocumentModels}>
      <div style={{ display: "flex", flexDirection: "column", width: 200, height: 300 }}>
        <SchemasSection
          {...({ connection } as unknown as SectionProperties)}
          commands={new Map()}
          track={(work) => work}
        />
      </div>
    </DocumentContext.Provider>,
  );
  const rows = () => [...document.querySelectorAll(".tabulator-row")].map((row) => row.textContent);
  await userEvent.fill(getByPlaceholder("Search DB objects"), "ord");
  await expect.poll(rows).toEqual(["shop", "orders", "old_orders"]);

  tables = [tables[0], table("ordinals")];
  connectionsDataModel.notifySubscribers([]);
  await expect.poll(rows).toEqual(["shop", "orders", "ordinals"]);
  await userEvent.click(getByText("ordinals"));

  await userEvent.fill(getByPlaceholder("Search DB objects"), "gone");
  await expect.poll(rows).toEqual([]);
  await userEvent.fill(getByPlaceholder("Search DB objects"), "orde");
  await expect.poll(rows).toEqual(["shop", "orders"]);
  await userEvent.fill(getByPlaceholder("Search DB objects"), "ordi");
  await expect.poll(rows).toEqual(["shop", "ordinals"]);
  await expect
    .poll(() => document.querySelector(".tabulator-selected")?.textContent)
    .toBe("ordinals");

  const refresh = vi.fn(async () => true);
  const group = { ...table("Tables"), state: { ...state(), initialized: false }, refresh };
  const other = { ...schema, id: "new", caption: "new", getChildren: () => [group] };
  connection.schemaEntries = [schema, other as unknown as typeof schema];
  connectionsDataModel.notifySubscribers([]);
  await expect.poll(() => refresh).toHaveBeenCalled();
});
