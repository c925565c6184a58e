import { useState } from "react";
import { expect, it } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { DateTimeInputType } from "../../../base";
import { DateTime } from "./date-time";

function Field({ type, start }: { type: DateTimeInputType; start: string }) {
  const [value, setValue] = useState<string | undefined>(start);
  const change = (_: unknown, { value: changed }: { value?: string }) => setValue(changed);
  return (
    <>
      <DateTime aria-label="Moment" autoFocus type={type} value={value} onChange={change} />
      {JSON.stringify(value)}
    </>
  );
}

const { Date: day, DateTime: moment, Time: time } = DateTimeInputType;

it.each([
  [day, "2024-05-01", "2031-12-24", "2031-12-24"],
  [day, "", "2031/12/24", "2031-12-24"],
  [day, "2024-05-01", "2031.1.5", "2031-01-05"],
  [day, "2024-05-01", "203{Backspace}31-12-23{Backspace}4", "2031-12-24"],
  [day, "2024-05-01", "12242031", "2031-12-24"],
  [day, "2024-05-01", "20311224", "2031-12-24"],
  [day, "2024-05-01", "6152031", "2031-06-15"],
  [day, "2024-05-01", "1112031", ""],
  [day, "2024-05-01", "2031615", ""],
  [day, "2024-05-01", "122431", ""],
  [day, "2024-05-01", "{ArrowRight}{ArrowLeft}1/14/2031", "2031-01-14"],
  [day, "2024-05-01", "2031-02-30", ""],
  [day, "2024-05-01", "1/4/2031", "2031-01-04"],
  [day, "2024-05-01", "31.12.2031", ""],
  [day, "2024-05-01", "1.4.2031", ""],
  [moment, "2024-05-01T08:00", "2031-12-24 9{Shift>}:{/Shift}15", "2031-12-24T09:15"],
  [moment, "2024-05-01T08:00", "2031-12-24", "2031-12-24T00:00"],
  [moment, "", "2031-12-24 10:15:30.123456", "2031-12-24T10:15:30.123456"],
  [moment, "", "12/24/2031 9:15 pm", "2031-12-24T21:15"],
  [moment, "", "20311224 0{Backspace}9:15", "2031-12-24T09:15"],
  [moment, "", "122420310915", "2031-12-24T09:15"],
  [time, "15:00", "093015 A", "09:30:15"],
  [time, "15:00", "0815", "08:15"],
  [time, "15:12:13", "9:30", "09:30"],
  [time, "15:00", "09:30:00", "09:30:00"],
  [time, "", "9:30:15 pm", "21:30:15"],
  [time, "08:00", "30:15:00", "30:15:00"],
  [time, "08:00", "-01:30", "-01:30"],
])("a field for a %s with %s takes %s as %s", async (type, start, typed, value) => {
  const { unmount } = await render(<Field type={type} start={start} />);
  await userEvent.keyboard(typed);
  await expect.element(page.getByText(`"${value}"`)).toBeVisible();
  await unmount();
});

it("takes a pasted text as it is", async () => {
  await render(<Field type={moment} start="" />);
  const clipboardData = new DataTransfer();
  clipboardData.setData("text", " 2031-12-24 10:15\n");
  const paste = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
  document.activeElement!.dispatchEvent(paste);
  await expect.element(page.getByText('"2031-12-24T10:15"')).toBeVisible();
});
