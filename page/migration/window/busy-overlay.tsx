import { type ReactNode, useEffect, useRef } from "react";
import { Portal, ProgressIndicator } from "../../controls";

/** Short requests pass without a flicker. */
const delay = 500;

/** Covers the window while the backend takes its time for a request. */
export function BusyOverlay({ busy }: { busy: boolean }): ReactNode {
  const portal = useRef<Portal>(null);
  useEffect(() => {
    if (!busy) return;
    const open = () => portal.current?.open({ backgroundOpacity: 0.2, closeOnEscape: false });
    const timer = setTimeout(open, delay);
    return () => {
      clearTimeout(timer);
      portal.current?.close(false);
    };
  }, [busy]);
  return (
    <Portal ref={portal} id="backend-request-overlay">
      <ProgressIndicator backgroundOpacity={0} indicatorWidth={100} indicatorHeight={100} />
    </Portal>
  );
}
