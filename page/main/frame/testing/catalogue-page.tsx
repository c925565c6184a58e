import { createRef, type ReactNode } from "react";
import { render } from "vitest-browser-react";
import { DialogHost, EntityType } from "../../../app";
import { PageMessages } from "../../../app/dialogs/page-messages";
import { setUi } from "../../../base";
import { NotificationCenter, PasswordDialog } from "../../../controls";
import { signIn } from "../../connections/testing/sign-in";
import type { Feature } from "../../feature";
import { sideBar } from "../../side-bar";
import { DocumentModule } from "../document-module";
// Once an editor was open, its styles hold for the whole page.
import "../../editor/code-editor.css";

/** Shows the home screen as the application does, with its dialogs and messages. */
export async function showCatalogue(): Promise<{ folder: string; unmount(): Promise<void> }> {
  const folder = await signIn();
  const { unmount } = await render(<Page />);
  return { folder, unmount };
}

const notificationCenter = createRef<NotificationCenter>();
const passwordDialog = createRef<PasswordDialog>();

/** Connections open beside a document without any code editor, which takes its time to load. */
const features: readonly Feature[] = [
  sideBar,
  {
    documents: [
      { type: EntityType.Script, open: async () => ({ render: () => <p>An empty document</p> }) },
    ],
  },
];

function Page(): ReactNode {
  setUi(
    new PageMessages({
      notificationCenter: () => notificationCenter.current,
      passwordDialog: () => passwordDialog.current,
    }),
  );
  return (
    <div style={{ display: "flex", height: 700 }}>
      <DocumentModule features={features} />
      <NotificationCenter ref={notificationCenter} />
      <PasswordDialog ref={passwordDialog} />
      <DialogHost />
    </div>
  );
}
