import type { ReactElement, ReactNode } from "react";
import { adminPageIcons, EntityType, ErrorBoundary } from "../../app";
import {
  Assets,
  Button,
  type ComponentProperties,
  Icon,
  IconGlyph,
  type TabviewPage,
} from "../../controls";
import { tabCaption } from "../documents/captions";
import type { DocumentTab, ToolbarItems } from "../documents/open-document";
import type { ConnectionDocumentEntry } from "../documents/open-document-entry";

interface TabLook {
  tab: DocumentTab;
  /** The caption of its connection. */
  connection?: string;
  isShown: boolean;
  close(): unknown;
}

/** How a document appears in the strip of tabs. */
export function tabPage({ close, connection, isShown, tab }: TabLook): TabviewPage {
  const { document, entry } = tab;
  const caption = tabCaption(tab);
  const { isBusy, isDirty } = document.status ?? {};
  return {
    id: entry.id,
    caption,
    tooltip: connection ? `${document.file?.fileName ?? caption} - ${connection}` : caption,
    state: [isDirty && "changed", isBusy && "running"].filter(Boolean).join(", "),
    icon: iconOf(entry as ConnectionDocumentEntry),
    canClose: true,
    auxiliary: closeButton(tab, close),
    content: isShown && (
      <ErrorBoundary key={entry.id} part={caption}>
        <DocumentView document={document} />
      </ErrorBoundary>
    ),
  };
}

/** A component of its own, so that a document that fails to draw itself takes nothing else along. */
function DocumentView({ document }: Pick<DocumentTab, "document">): ReactNode {
  return document.render(noToolbarItems);
}

const noToolbarItems: ToolbarItems = { navigation: [], execution: [], editor: [], auxiliary: [] };

const { documents, file, misc } = Assets;

/** Simpler than in the trees: the caption tells the language. */
const icons: ReadonlyMap<EntityType, string> = new Map([
  [EntityType.Notebook, documents.notebookIcon],
  [EntityType.Script, misc.scriptIcon],
  [EntityType.ShellSession, misc.scriptingIcon],
  [EntityType.StandaloneDocument, misc.scriptingIcon],
]);

function iconOf({ pageType, type }: ConnectionDocumentEntry): string | IconGlyph {
  return adminPageIcons.get(pageType ?? "") ?? icons.get(type) ?? file.defaultIcon;
}

/** The dot of unsaved text gives way to the cross under the pointer, and both to a running statement. */
function closeButton(
  { document }: DocumentTab,
  close: () => unknown,
): ReactElement<ComponentProperties> {
  const { isBusy, isDirty } = document.status ?? {};
  return (
    <Button
      round
      tabIndex={-1}
      className={`closeButton ${isDirty ? "dirty" : ""} ${isBusy ? "executing" : ""}`}
      data-tooltip="Close"
      onClick={() => void close()}
    >
      {isBusy ? (
        <Icon className="closeSpinner codicon-modifier-spin" src={IconGlyph.Loading} />
      ) : (
        <span className="closeIconStack">
          {isDirty && <Icon className="dirtyIndicator" src={IconGlyph.CircleFilled} />}
          <Icon className="closeIcon" src={IconGlyph.Close} />
        </span>
      )}
    </Button>
  );
}
