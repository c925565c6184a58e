import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { EntityType } from "../../app/entries/entity-types";
import { type ConnectionDetails, setUi, ui } from "../../base";
import type { ConnectionEntryImpl } from "../connections/tree/connection-entry";
import type { DocumentRequest } from "./document-opening";
import type { DocumentStatus } from "./open-document";
import { OpenDocumentDataModel } from "./open-document-data-model";
import { Workplace } from "./workplace";

const script: DocumentRequest = { type: EntityType.Script };
const confirm = vi.fn();
const formerUi = ui;
let heard: string[];
let status: DocumentStatus;
let mayLeave = true;

const note = (text: string) => async () => void heard.push(text);
const connection = (id: number, caption: string) =>
  ({
    details: { id, caption } as ConnectionDetails,
    close: note(`${caption} ended`),
  }) as unknown as ConnectionEntryImpl;

function createWorkplace(open = async () => {}) {
  const kind = {
    type: EntityType.Script,
    open: async () => {
      await open();
      return {
        status,
        render: () => null,
        mayLeave: async () => mayLeave,
        end: note("text ended"),
      };
    },
  };
  const model = new OpenDocumentDataModel();
  const workplace = new Workplace(
    { documents: [kind], standalone: [] },
    model,
    { createConnectionEntry: () => connection(0, "") },
    note("drawn"),
  );
  return { workplace, model };
}

beforeEach(() => {
  heard = [];
  mayLeave = true;
  status = { isDirty: false, isBusy: false, canExecute: true };
  confirm.mockReset().mockResolvedValue("Cancel");
  setUi({ ...formerUi, confirm });
});
afterEach(() => setUi(formerUi));

it("takes a document off the screen, ends it, and ends the session with the last one", async () => {
  const { workplace } = createWorkplace();
  const page = await workplace.openPage(connection(1, "Shop"), [script, script]);
  await workplace.showPage(page);
  heard.length = 0;
  await workplace.close([page.tabs[0]]);
  await workplace.close([page.tabs[0]]);
  const closed = ["drawn", "text ended"];
  expect(heard).toEqual([...closed, ...closed, "Shop ended"]);
  expect(workplace.workspace.kind).toBe("home");
});
