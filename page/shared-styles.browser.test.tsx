import { expect, it } from "vitest";
import { render } from "vitest-browser-react";
import { AdministrationPageHeading, Figure, FigureGroup } from "./app/admin-pages/page-frame";
import { Section as Inputs } from "./controls/gallery/1-input.section";
import { Section as Forms } from "./controls/gallery/4-forms.section";

const properties = [
  "display",
  "position",
  "margin",
  "padding",
  "color",
  "background",
  "border",
  "font",
  "opacity",
];

const looks = () =>
  Array.from(document.querySelectorAll("#shared *"), (element) => {
    const style = getComputedStyle(element);
    const values = properties.map((name) => `${name}: ${style.getPropertyValue(name)}`);
    return `${element.tagName} ${element.className} { ${values.join("; ")} }`;
  });

it("lets no page's styles reach what all pages share", async () => {
  await render(
    <div id="shared">
      <AdministrationPageHeading icon="" heading="Heading" subtitle="Subtitle">
        <FigureGroup caption="Group">
          <Figure label="Figure" value="1" />
        </FigureGroup>
      </AdministrationPageHeading>
      <Inputs />
      <Forms />
    </div>,
  );
  const before = looks();
  // Pages bring their styles with them when they are opened first, and these stay.
  const styles = import.meta.glob(["./*/**/*.css", "!./{app,controls}/**"]);
  await Promise.all(Object.values(styles).map((load) => load()));
  expect(looks()).toEqual(before);
});
