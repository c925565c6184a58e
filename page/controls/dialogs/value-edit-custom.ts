import type { ReactNode } from "react";
import { ComponentBase, type ComponentProperties } from "../component-base";
import type { CustomEditorProperties } from "./value-editors";

/**
 * The base of editors of one's own in a value edit dialog. They get their value as `values` and
 * report each change as a complete new value.
 */
export class ValueEditCustom<
  T = unknown,
  P extends ComponentProperties & CustomEditorProperties<T> = ComponentProperties &
    CustomEditorProperties<T>,
  S = {},
> extends ComponentBase<P, S> {
  override render(): ReactNode {
    return null;
  }
}
