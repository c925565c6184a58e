import { type ReactNode, useLayoutEffect, useRef } from "react";
import { cleanMarkup } from "../../app/foreign-markup";

/** Formatted text of the backend. What comes in with it can neither run nor fetch anything. */
export function Markup({ className, text }: { className?: string; text: string }): ReactNode {
  const host = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    host.current?.replaceChildren(cleanMarkup(text));
  }, [text]);
  return <div ref={host} className={className} />;
}
