import {
  CommonDialogValueOption,
  type DialogRequest,
  DialogResponseClosure,
  KaloServiceAccess,
} from "../../base";
import {
  AwaitableValueEditDialog,
  type BooleanValue,
  type DialogSection,
  type DialogShowOptions,
  type DialogValue,
  type DialogValues,
  type TextValue,
} from "../../controls";
import { entriesOf } from "./checks";

const { AutoFocus, Grouped, NewGroup } = CommonDialogValueOption;

/** A form about something of a REST service, and the record that is made of it. */
export abstract class KaloDialog<Result> extends AwaitableValueEditDialog {
  protected async ask(
    request: DialogRequest,
    createValues: () => DialogValues,
    toResult: (entries: Record<string, unknown>) => Result,
    options: DialogShowOptions,
  ): Promise<Result | DialogResponseClosure> {
    const form = await this.formFor(request, createValues);
    const { closure, values } = await this.doShow(() => form, options);
    if (closure !== DialogResponseClosure.Accept) return DialogResponseClosure.Cancel;
    return toResult(entriesOf(values));
  }
}

/** The first section stands above the others, which share a tab view. */
export function form(main: DialogSection, pages: Record<string, DialogSection> = {}): DialogValues {
  const grouped = Object.entries(pages).map(
    ([id, section]) => [id, { groupName: "group1", ...section }] as const,
  );
  return { id: "mainSection", sections: new Map([["mainSection", main], ...grouped]) };
}

export function text(
  caption: string,
  value: unknown,
  horizontalSpan: number,
  description?: string,
  more: Partial<TextValue> = {},
): DialogValue {
  const known = value === undefined || value === null ? undefined : String(value);
  return { type: "text", caption, value: known, horizontalSpan, description, ...more };
}

export const focused = { options: [AutoFocus] };

export function lines(
  caption: string,
  value: unknown,
  multiLineCount = 8,
  horizontalSpan = 8,
  description?: string,
): DialogValue {
  return text(caption, value, horizontalSpan, description, { multiLine: true, multiLineCount });
}

export function jsonText(
  caption: string,
  value: unknown,
  multiLineCount = 8,
  description = "Additional options in JSON format",
): DialogValue {
  return text(caption, value, 8, description, { multiLine: true, multiLineCount, isCode: true });
}

/** Begins a cell with a title of its own, which holds the grouped values that follow. */
export function groupTitle(caption: string, horizontalSpan: number): DialogValue {
  return { type: "description", caption, horizontalSpan, options: [Grouped, NewGroup] };
}

export function grouped(
  caption: string,
  value: boolean | undefined,
  horizontalSpan: number,
  more: Partial<BooleanValue> = {},
): DialogValue {
  return { type: "boolean", caption, value, horizontalSpan, options: [Grouped], ...more };
}

const accessTexts = ["Access DISABLED", "Access ENABLED", "PRIVATE Access Only"];

export function accessChoice(access: unknown): DialogValue {
  const isKnown = access === KaloServiceAccess.Enabled || access === KaloServiceAccess.PrivateOnly;
  return {
    type: "choice",
    caption: "Access",
    choices: accessTexts,
    value: accessTexts[isKnown ? access : KaloServiceAccess.Disabled],
    horizontalSpan: 2,
    options: [Grouped],
  };
}

interface ListedService {
  id: string;
  fullServicePath?: string;
  isCurrent?: number;
}

/** The service that something belongs to; for something new the current one. */
export function serviceFor<Service extends ListedService>(
  id: unknown,
  services: readonly Service[],
): Service | undefined {
  return (
    services.find((service) => service.id === id) ??
    services.find(({ isCurrent }) => isCurrent === 1) ??
    services[0]
  );
}

export function pathChoice(
  caption: string,
  paths: readonly (string | undefined)[],
  value: string | undefined,
  horizontalSpan: number,
  description: string,
): DialogValue {
  const choices = paths.map((path = "") => path);
  return { type: "choice", caption, choices, value: value ?? "", horizontalSpan, description };
}
