import { type CSSProperties, createRef, type ReactNode } from "react";
import { JsonParser } from "../messaging";
import { codeColor } from "./code-colors";
import { ComponentBase, type ComponentProperties } from "./component-base";
import "./json-view.css";

export interface JsonViewProperties extends ComponentProperties {
  /** A JSON text, or a value that was parsed already. */
  json: unknown;
}

const colorScopes = {
  "--arrayDelimiterColor": "delimiter.array.json",
  "--objectDelimiterColor": "delimiter.brackets.json",
  "--colonDelimiterColor": "delimiter.colon.json",
  "--keyColor": "string.key.json",
  "--valueColor": "string.value.json",
  "--keywordColor": "keyword.json",
};

/** Shows a JSON value as a tree, in which objects and arrays can be collapsed. */
export class JsonView extends ComponentBase<JsonViewProperties> {
  private readonly hostRef = createRef<HTMLDivElement>();

  override componentDidMount(): void {
    this.showValue();
  }

  override componentDidUpdate(previous: JsonViewProperties): void {
    if (previous.json !== this.props.json) {
      this.showValue();
    }
  }

  override render(): ReactNode {
    const colors = Object.entries(colorScopes).map(([name, scope]) => [name, codeColor(scope)]);

    return (
      <div
        ref={this.hostRef}
        className={this.getEffectiveClassNames(["jsonView"])}
        style={{ ...this.props.style, ...Object.fromEntries(colors) } as CSSProperties}
      />
    );
  }

  private showValue(): void {
    const { json } = this.props;
    const value = typeof json === "string" ? JsonParser.parseJson(json) : json;
    this.hostRef.current!.replaceChildren(createValueNode(value));
  }
}

/** Elements are copied from these, since a large value takes thousands. */
const templates = new Map<string, HTMLElement>();

function part(className: string, text = ""): HTMLElement {
  let template = templates.get(className);
  if (!template) {
    template = document.createElement("span");
    template.className = className;
    templates.set(className, template);
  }
  const element = template.cloneNode() as HTMLElement;
  element.textContent = text;
  return element;
}

/** The entry of a value, with its key if it belongs to an object. */
export function createValueNode(value: unknown, key?: string): HTMLElement {
  const entry = part("entry");
  entry.addEventListener("click", toggleEntry);

  const isObject = typeof value === "object" && value !== null && !Array.isArray(value);
  if (isObject && Object.keys(value).length > 0) {
    entry.append(part("e"));
  }
  entry.classList.add(key === undefined ? "arrElem" : "objProp");
  if (key !== undefined) {
    entry.append('"', part("k", escapedText(key)), '"', part("del", ":\u00A0"));
  }

  if (Array.isArray(value)) {
    appendBlock(
      entry,
      "a",
      "[]",
      value.map((element) => createValueNode(element)),
    );
  } else if (isObject) {
    const record = value as Record<string, unknown>;
    const members = JsonParser.keysOf(value).map((name) => createValueNode(record[name], name));
    appendBlock(entry, "o", "{}", members);
  } else {
    entry.append(...simpleValue(value));
  }

  return entry;
}

function simpleValue(value: unknown): Array<Node | string> {
  switch (typeof value) {
    case "string": {
      const text = part("s", isAddress(value) ? "" : escapedText(value));
      if (isAddress(value)) {
        text.append(outsideLink(value));
      }
      return ['"', text, '"'];
    }
    case "number":
    case "bigint":
      return [part("n", String(value))];
    case "boolean":
      return [part("bl", String(value))];
    case "object":
      return [part("nl", "null")];
    default:
      return [];
  }
}

function appendBlock(
  entry: HTMLElement,
  className: string,
  brackets: string,
  parts: HTMLElement[],
) {
  entry.dataset.size = ` // ${parts.length} ${parts.length === 1 ? "item" : "items"}`;
  entry.append(part(className, brackets[0]));
  if (parts.length > 0) {
    const block = part("blockInner");
    for (const [index, element] of parts.entries()) {
      if (index < parts.length - 1) {
        element.append(",");
      }
      block.append(element);
    }
    entry.append(part("ell"), block);
  }
  entry.append(part(className, brackets[1]));
}

function escapedText(text: string): string {
  return JSON.stringify(text).slice(1, -1);
}

function isAddress(text: string): boolean {
  return /^(https?:\/\/|\/)/.test(text);
}

/** Data must never be able to replace the page: its links lead out of the application. */
function outsideLink(address: string): HTMLElement {
  const link = document.createElement("a");
  link.href = address;
  link.target = "_blank";
  link.rel = "noopener noreferrer";
  link.textContent = escapedText(address);
  return link;
}

function toggleEntry(event: MouseEvent): void {
  // The end of a selection is a click, too.
  if (getSelection()?.type === "Range") return;

  const target = event.target as HTMLElement;
  const entry = target.matches(".entry") ? target : target.parentElement;
  if (!entry?.matches(".entry")) return;

  event.stopPropagation();
  const isCollapsed = entry.classList.toggle("collapsed");
  if (event.altKey) {
    for (const sibling of entry.parentElement?.children ?? []) {
      sibling.classList.toggle("collapsed", isCollapsed);
    }
  }
}
