import { useState } from "react";
import { expect, it, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { DateTimeInputType } from "../../../base";
import { DateTime } from "./date-time";

const onConfirm = vi.fn();
const onCancel = vi.fn();

function Field() {
  const [value, setValue] = useState<string | undefined>("2024-05-01");
  const properties = { "aria-label": "Day", autoFocus: true, value, onConfirm, onCancel };
  const change = (_: unknown, { value: changed }: { value?: string }) => setValue(changed);
  return (
    <>
      <DateTime type={DateTimeInputType.Date} onChange={change} {...properties} />
      {value}
    </>
  );
}

it("tells of a change, of Enter and of Escape", async () => {
  await render(<Field />);
  await userEvent.keyboard("12242031");
  await expect.element(page.getByText("2031-12-24")).toBeVisible();
  expect(onConfirm).not.toHaveBeenCalled();
  await userEvent.keyboard("{Enter}{Escape}");
  expect(onConfirm.mock.calls.map(([, { value }]) => value)).toEqual(["2031-12-24"]);
  expect(onCancel).toHaveBeenCalledOnce();
});
