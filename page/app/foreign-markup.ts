import DOMPurify, { type Config } from "dompurify";

/**
 * Markup that others have written: pictures and texts out of databases, servers and files. What comes
 * out can neither run nor fetch anything, nor reach beyond the place it is put into.
 */

// An instance of its own: hooks hold for all who share one.
const purify = DOMPurify(window);

/** In the attributes and style rules of a picture. */
const outside = /url\s*\(\s*['"]?(?!['"]?#)|\\|@import|image-set|expression/i;
/** Names inside it must not meet those of the page. */
const prefix = "foreign-";

purify.addHook("uponSanitizeAttribute", (element, attribute) => {
  const { attrName, attrValue } = attribute;
  if (attrName.startsWith("data-")) return;
  if (attrName === "id" || attrName === "name") {
    attribute.attrValue = prefix + attrValue;
  } else if (/(^|:)(href|src|poster|background)$/.test(attrName)) {
    // Links of a text open outside, when the user follows them.
    const isLink = element.localName === "a" && /^(https?|mailto):/i.test(attrValue.trim());
    attribute.keepAttr = isLink || /^(#|data:image\/(png|jpeg|gif|webp);)/i.test(attrValue.trim());
  } else if (outside.test(attrValue)) {
    attribute.keepAttr = false;
  } else {
    attribute.attrValue = attrValue.replace(/(url\s*\(\s*['"]?#)/gi, `$1${prefix}`);
  }
});

const common: Config = {
  // A list of pictures can begin with a harmless one.
  FORBID_ATTR: ["class", "data-tooltip", "srcset"],
  RETURN_DOM_FRAGMENT: true,
};

/** Text with formatting. */
export function cleanMarkup(markup: string): DocumentFragment {
  const content = purify.sanitize(markup, {
    ...common,
    USE_PROFILES: { html: true },
    FORBID_TAGS: ["style", "form", "input", "button", "select", "textarea", "audio", "video"],
  }) as unknown as DocumentFragment;
  for (const link of content.querySelectorAll("a[href^=http]")) {
    link.setAttribute("target", "_blank");
  }
  return content;
}

/** A picture as page elements, or nothing when the text is no SVG. */
export function cleanSvg(text: string): SVGSVGElement | undefined {
  const parsed = new DOMParser().parseFromString(text, "image/svg+xml");
  const root = parsed.documentElement;
  if (parsed.querySelector("parsererror") || root.localName !== "svg") return undefined;
  inlineStyles(root);
  const content = purify.sanitize(root.outerHTML, {
    ...common,
    USE_PROFILES: { svg: true, svgFilters: true },
    FORBID_TAGS: [
      "style",
      "a",
      "animate",
      "animateMotion",
      "animateTransform",
      "set",
      "use",
      "image",
      "feImage",
    ],
  }) as unknown as DocumentFragment;
  return content.querySelector("svg") ?? undefined;
}

/** Style sheets of a picture would hold for the whole page: their rules go into the elements they name. */
function inlineStyles(root: Element): void {
  for (const { textContent } of root.querySelectorAll("style")) {
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(textContent ?? "");
    for (const rule of sheet.cssRules) {
      if (!(rule instanceof CSSStyleRule)) continue;
      for (const element of root.querySelectorAll<SVGElement>(rule.selectorText)) {
        for (const name of rule.style) {
          const value = rule.style.getPropertyValue(name);
          const isFree = !element.style.getPropertyValue(name);
          if (isFree && !outside.test(value)) element.style.setProperty(name, value);
        }
      }
    }
  }
}
