import { useState } from "react";
import { expect, it } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { DateTimeInputType } from "../../../base";
import { DateTime } from "./date-time";

function Field({ type, start }: { type: DateTimeInputType; start: string }) {
  const [value, setValue] = useState<string | undefined>(start);
  const change = (_: unknown, { value: changed }: { value?: string }) => setValue(changed);
  return <DateTime aria-label="Moment" autoFocus type={type} value={value} onChange={change} />;
}

const { Date: day, DateTime: moment } = DateTimeInputType;

it.each([
  [day, "2024-05-01", "2031-12-24", "2031-12-24"],
  [day, "", "2031-12-24", "2031-12-24"],
  [day, "2024-05-01", "12242031", "2031-12-24"],
  [moment, "2024-05-01T08:00", "2031-12-24 10:15", "2031-12-24T10:15"],
  [moment, "2024-05-01T08:00", "2031-12-24 10:15:30", "2031-12-24T10:15:30"],
])("a field for a %s with %s takes %s", async (type, start, typed, value) => {
  const { unmount } = await render(<Field type={type} start={start} />);
  await userEvent.keyboard(typed);
  await expect.element(page.getByLabelText("Moment")).toHaveValue(value);
  await unmount();
});
