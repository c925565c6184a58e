import { useState } from "react";
import { expect, it } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import type { SideBarSection } from "../feature";
import type { SideBarState } from "./modes";
import { SideBar } from "./side-bar";

const content = () => null;
const sections: SideBarSection[] = [
  { id: "pages", caption: "PAGES", initialSize: 160, content },
  { id: "schemas", caption: "SCHEMAS", stretch: true, content },
  { id: "cloud", caption: "CLOUD", isClosedAtFirst: true, content },
];

function Frame() {
  const [state, setState] = useState<SideBarState>({});
  return (
    <div id="frame" style={{ display: "flex", width: 300, height: 600 }}>
      <SideBar
        features={[{ sections }]}
        commands={new Map()}
        pageCommands={new Map()}
        workspace="connection"
        state={state}
        onStateChange={setState}
        onUse={() => {}}
      />
    </div>
  );
}

it("leaves its sections as high as the user has made them, also while one is closed", async () => {
  const { container, getByText } = await render(<Frame />);
  const frame = container.querySelector<HTMLElement>("#frame")!;
  const height = (id: string) => document.getElementById(id)!.offsetHeight;
  expect(height("pages")).toBe(160);

  const sash = document.querySelector(".sash")!.getBoundingClientRect();
  const y = sash.top + 2 - frame.getBoundingClientRect().top;
  await userEvent.dragAndDrop(frame, frame, {
    sourcePosition: { x: 100, y },
    targetPosition: { x: 100, y: y + 60 },
  });
  await expect.poll(() => height("pages")).toBe(220);

  await userEvent.click(getByText("PAGES"));
  await expect.poll(() => height("pages")).toBeLessThan(30);
  await userEvent.click(getByText("PAGES"));
  await expect.poll(() => height("pages")).toBe(220);
});
