import { Fragment, type ReactNode } from "react";
import { TarnpoolNavigatorTab } from "../../app";
import { Assets, Button, Icon, IconGlyph } from "../../controls";
import type { TarnpoolState } from "./tarnpool-state";

const { tarnpool } = Assets;

const steps = [
  {
    tab: TarnpoolNavigatorTab.Upload,
    icon: Assets.file.folderIcon,
    caption: "On-Premise",
    subtitle: ["Data to be analyzed", "(on your local storage)"],
    picture: tarnpool.navigatorOnPremiseIcon,
    title: "Upload Data to Object Storage",
    text: "Select this option to upload files from your local file system or local company network to the Object Storage.",
    button: "Upload Files >>",
  },
  {
    tab: TarnpoolNavigatorTab.Load,
    icon: tarnpool.dataLakeIcon,
    caption: "Object Storage",
    subtitle: ["Data to be analyzed", "(on Nimbra Object Storage)"],
    picture: tarnpool.navigatorObjectStorageIcon,
    title: "Load Data into Tarnpool",
    text: "If your files have been uploaded to the Nimbra Object Storage select this option to load the data into Tarnpool.",
    button: "Start Load >>",
  },
  {
    tab: TarnpoolNavigatorTab.Manage,
    icon: tarnpool.houseIcon,
    caption: "Tarnpool",
    subtitle: ["Data ready for analysis", "(held in memory)"],
    picture: tarnpool.navigatorTarnpoolIcon,
    title: "Manage Tarnpool Tables",
    text: "This option allows you to monitor running your data loading task and manage your data inside Tarnpool.",
    button: "Manage Tarnpool",
  },
];

/** The way of a document, from a local file to a table that can be asked. */
export function Overview({ state }: { state: TarnpoolState }): ReactNode {
  return (
    <div className="workflow" role="group" aria-label="Vantor Tarnpool Navigator">
      <div className="workflowSteps">
        {steps.map(({ button, caption, icon, picture, subtitle, tab, text, title }, index) => (
          <Fragment key={tab}>
            {index > 0 && <span className="workflowSeparator">{">>>"}</span>}
            <section className="workflowStep">
              <header>
                <Icon src={icon} />
                <h2>{caption}</h2>
                <p>
                  {subtitle[0]}
                  <br />
                  {subtitle[1]}
                </p>
              </header>
              <Icon className="picture" src={picture} />
              <h3>{title}</h3>
              <p>{text}</p>
              <Button caption={button} onClick={() => state.showTab(tab)} />
            </section>
          </Fragment>
        ))}
      </div>
      {!state.view.isSupported && (
        <p className="workflowWarning" role="status">
          <Icon src={IconGlyph.Warning} />
          <span>
            Unsupported Vantor Version.
            <br />
            Please update to 9.3.2 or later.
          </span>
        </p>
      )}
    </div>
  );
}
