import type { ReactNode } from "react";
import { Icon, IconGlyph, SplitContainer } from "../../controls";
import type { TarnpoolState } from "../tarnpool/tarnpool-state";
import { StorageBrowser } from "./storage-browser";
import type { StorageChoice } from "./storage-grid";

interface StorageTabProperties extends StorageChoice {
  state: TarnpoolState;
  browserId: string;
  formId: string;
  /** Data comes from the storage, which then stands first; otherwise it goes there. */
  isSource?: boolean;
  children: ReactNode;
}

/** The object storage beside a form that says what becomes of its things. */
export function StorageTab(properties: StorageTabProperties): ReactNode {
  const { browserId, checkOf, children, formId, isSource = false, onToggle, state } = properties;
  const arrow = <Icon className="workflowArrow" src={IconGlyph.ArrowRight} />;
  const browser = {
    id: browserId,
    minSize: 300,
    stretch: true,
    resizable: isSource,
    content: (
      <div className="workflowPane">
        {!isSource && arrow}
        <StorageBrowser state={state} checkOf={checkOf} onToggle={onToggle} />
        {isSource && arrow}
      </div>
    ),
  };
  const form = {
    id: formId,
    minSize: 380,
    initialSize: state.places[formId] ?? 380,
    snap: true,
    resizable: !isSource,
    content: children,
  };
  return (
    <SplitContainer
      onPaneResized={state.keepSizes}
      panes={isSource ? [browser, form] : [form, browser]}
    />
  );
}
