import { expect, it } from "vitest";
import { cleanMarkup, cleanSvg } from "./foreign-markup";

const harmful = [
  `<script>alert(1)</script><script href="OUTSIDE"/>`,
  `<g onload="alert(1)"><rect onclick="alert(1)"/></g>`,
  `<image href="OUTSIDE"/><image xlink:href="OUTSIDE"/><use href="OUTSIDE#a"/>`,
  `<foreignObject><body xmlns="http://www.w3.org/1999/xhtml"><img src="OUTSIDE"/></body></foreignObject>`,
  `<a href="javascript:alert(1)"><rect/></a>`,
  `<rect><set attributeName="onclick" to="alert(1)"/></rect>`,
  `<filter id="f"><feImage href="OUTSIDE"/></filter>`,
  `<rect fill="url(OUTSIDE#a)" mask="url('OUTSIDE')" style="background:url(OUTSIDE)"/>`,
  `<rect style="mask:u\\72l(OUTSIDE)"/>`,
  `<style>@import "OUTSIDE"; rect { background: url(OUTSIDE) } body { color: red }</style><rect/>`,
  `<title><![CDATA[</title><img src=OUTSIDE onerror="alert(1)">]]></title>`,
  `<g id="body" class="dialog" data-tooltip="alert(1)"/>`,
];

const svg = (content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink">${content}</svg>`;

it.each(harmful)("leaves nothing that runs or fetches of %s", (content) => {
  const picture = cleanSvg(svg(content))!;
  const left = [...picture.querySelectorAll("*")].flatMap((element) => [
    element.localName,
    ...Array.from(element.attributes, ({ name, value }) => `${name}=${value}`),
  ]);
  const bad = /OUTSIDE|alert|^(script|style|foreignObject|image|img|a|set|on\w+=.*|id=body)$/;
  expect(left.filter((part) => bad.test(part))).toEqual([]);
});

it("keeps what a picture is made of, its rules in the elements they name", () => {
  const picture = cleanSvg(
    svg(
      `<style>.box { fill: blue }</style><linearGradient id="g"/>` +
        `<g data-cost="5"><rect class="box" width="9"/><text fill="url(#g)">a</text></g>`,
    ),
  )!;
  expect(picture.querySelector("rect")!.style.fill).toBe("blue");
  expect(picture.querySelector("g")!.dataset.cost).toBe("5");
  expect(picture.querySelector("text")!.getAttribute("fill")).toBe(
    `url(#${picture.querySelector("linearGradient")!.id})`,
  );
  expect(cleanSvg("<p>no picture</p>")).toBeUndefined();
  expect(cleanSvg("<svg><g>")).toBeUndefined();
});

it("cleans texts with formatting", () => {
  const host = document.createElement("div");
  host.append(
    cleanMarkup(
      `<b onclick="alert(1)">bold</b><img src="https://outside/" srcset="#, https://outside/"><style>*{color:red}</style>` +
        `<a href="https://outside/">link</a><a href="javascript:alert(1)">bad</a>`,
    ),
  );
  expect(host.innerHTML).toBe(
    `<b>bold</b><img><a href="https://outside/" target="_blank">link</a><a>bad</a>`,
  );
});
