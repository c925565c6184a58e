import { expect, it, vi } from "vitest";
import { ApplicationDB } from "../../app";
import { nextTask } from "../../base";
import { type RowsView, StoredRows } from "./stored-rows";

it("gives a view all rows in their order, stored ones and those on their way, a part at a time", async () => {
  const stored = new StoredRows({ tabId: "tab", resultId: "rows" }, { onLoss: () => {} });
  let count = 0;
  const addPackets = (packets: number) => {
    for (let packet = 0; packet < packets; packet++) {
      stored.add(Array.from({ length: 100 }, () => ({ id: count++ })));
    }
  };
  const watch = () => {
    let seen: unknown[] = [];
    const sizes: number[] = [];
    const view: RowsView = (rows, replace) => {
      seen = [...(replace ? [] : seen), ...rows.map(({ id }) => id)];
      sizes.push(seen.length);
    };
    return { end: stored.attach(view, 150), sizes, seen: () => seen };
  };
  const all = () => Array.from({ length: count }, (_, id) => id);

  addPackets(20);
  await nextTask();
  const early = watch();
  addPackets(20);
  await expect.poll(early.seen).toEqual(all());
  expect(early.sizes[0]).toBeLessThanOrEqual(200);
  early.end();

  addPackets(5);
  const late = watch();
  addPackets(5);
  await expect.poll(late.seen).toEqual(all());
  expect(late.sizes[0]).toBe(200);
  late.end();
  await stored.remove();
});

it("leaves the rows to somebody who has begun to type while they were read again", async () => {
  let typing: PromiseWithResolvers<void> | undefined;
  const stored = new StoredRows(
    { tabId: "tab", resultId: "typed" },
    { beforeReplace: () => typing?.promise, onLoss: () => {} },
  );
  stored.add([{ id: 0 }]);
  const view = vi.fn<RowsView>();
  stored.attach(view);
  await stored.packets();
  for (let task = 0; task < 3; task++) await nextTask();
  typing = Promise.withResolvers();
  const isShown = stored.showAgain(() => view([{ id: 0 }], true));
  for (let task = 0; task < 3; task++) await nextTask();
  expect(view).toHaveBeenCalledOnce();
  typing.resolve();
  await isShown;
  expect(view).toHaveBeenCalledTimes(2);
  await stored.remove();
});

it("keeps the rows itself while there is no storage, and none that they have replaced", async () => {
  const onLoss = vi.fn();
  const stored = new StoredRows({ tabId: "tab", resultId: "full" }, { onLoss });
  stored.add([{ id: 0 }]);
  await stored.packets();
  vi.spyOn(ApplicationDB, "loaded", "get").mockImplementation(async () => {
    throw new Error("The disk is full.");
  });
  const packets = [[{ id: 1 }], [{ id: 2 }]];
  stored.replace(packets, () => {});
  const view = vi.fn<RowsView>();
  stored.attach(view);
  await expect.poll(() => view.mock.calls.length).toBeGreaterThan(0);
  expect(await stored.packets()).toEqual(packets);
  expect(onLoss).toHaveBeenCalled();
  await stored.remove();
  expect(await stored.packets()).toEqual([]);
  vi.restoreAllMocks();
});
