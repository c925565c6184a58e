import { createRoot } from "react-dom/client";
import { ThemeManager } from "../page/app";
import { installControls } from "../page/controls";
import type { ShellInterfaceSqlEditor } from "../page/messaging";
import { KaloObjectFieldEditor } from "../page/rest/fields/field-editor";
import type { KaloObjectFieldEditorValues } from "../page/rest/fields/records";
import { KaloJSON } from "../shell/lib/ostrash/plugins/kalo_plugin/sdk/typescript/exact-json";
import "../page/app/start/app.css";

installControls();
ThemeManager.get.activeTheme = "Dark Modern";

const frame = () => new Promise<number>(requestAnimationFrame);

const median = (times: number[]) => times.sort((one, other) => one - other)[times.length >> 1];

function timeOf(work: () => void): number {
  const times = Array.from({ length: 7 }, () => {
    const start = performance.now();
    work();
    return performance.now() - start;
  });
  return median(times);
}

/** So many megabytes of documents whose ids are longer than a double holds. */
function measureReading(size: number) {
  const item = (index: number) =>
    `{"id":${9007199254740993n + BigInt(index)},"total":${index}.25,"name":"customer ${index}","note":null,"tags":["a","b"],"_metadata":{"etag":"4123577792B3"}}`;
  const count = Math.round((size * 1e6) / item(1000).length);
  const text = `{"items":[${Array.from({ length: count }, (_, index) => item(index))}]}`;
  const options = { bigIntKeys: ["id"], fixedPointKeys: ["total"] };
  return {
    plain: timeOf(() => JSON.parse(text)),
    exact: timeOf(() => KaloJSON.parse(text, options)),
  };
}

interface Size {
  columns: number;
  keys: number;
}

function backendWith({ columns, keys }: Size) {
  const nameOf = (index: number) => (index === 3 ? "note" : `column_${index}`);
  const column = (_: unknown, index: number) => ({
    name: nameOf(index),
    position: index + 1,
    dbColumn: { name: nameOf(index), datatype: "int", isPrimary: index === 0 },
  });
  const key = (_: unknown, index: number) => ({
    name: `table_${index}`,
    position: columns + index + 1,
    referenceMapping: {
      kind: "n:1",
      referencedSchema: "bench",
      referencedTable: `table_${index}`,
      columns: [],
    },
  });
  const entries = [
    ...Array.from({ length: columns }, column),
    ...Array.from({ length: keys }, key),
  ];
  const kalo = { getTableColumnsWithReferences: async () => entries };
  return { kalo } as unknown as ShellInterfaceSqlEditor;
}

/** How long the page works from a click on the box of a field until the grid shows it. */
async function measureClicks({ columns, keys }: Size): Promise<number> {
  const host = document.createElement("div");
  host.style.cssText = "display: flex; width: 1000px; height: 700px";
  document.body.replaceChildren(host);
  const dbObject = { id: "", name: "whole", schemaName: "bench", objectType: "TABLE" };
  const values = {
    dbObject,
    servicePath: "/bench",
    dbSchemaName: "bench",
    dbSchemaPath: "/bench",
    defaultKaloObjectName: "Whole",
    crudOperations: [],
    kaloObjects: [],
    currentTreeItems: [],
    load: "loading",
  } as unknown as KaloObjectFieldEditorValues;
  const root = createRoot(host);
  const draw = () =>
    root.render(
      <KaloObjectFieldEditor
        values={values}
        backend={backendWith({ columns, keys })}
        getCurrentDbObject={() => undefined}
        onDataChange={draw}
      />,
    );
  draw();
  const box = () => host.querySelector('[aria-label="note"]');
  while (!box()) await frame();
  await new Promise((end) => setTimeout(end, 500));
  const rounds = 10;
  const start = await window.workingTime();
  for (let round = 0; round < rounds; round++) {
    const before = box()?.ariaChecked;
    (box() as HTMLElement).click();
    while (!box() || box()?.ariaChecked === before) await frame();
    // The frame in which it changed has been painted when the next one begins.
    await frame();
  }
  const time = (await window.workingTime()) - start;
  root.unmount();
  return time / rounds;
}

Object.assign(window, { measureReading, measureClicks });
