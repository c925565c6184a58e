import { isValidElement, type ReactElement, type ReactNode } from "react";

/** The children of a component that are elements, as one flat list in their order. */
export function elementChildren(children: ReactNode): ReactElement[] {
  return ([children] as unknown[])
    .flat(Number.POSITIVE_INFINITY)
    .filter((child) => isValidElement(child));
}
