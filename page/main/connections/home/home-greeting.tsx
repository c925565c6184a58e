/*
 * Draws the welcome panel of the home screen: a logo with a heading, two paragraphs on the product
 * and a row of help links. It is a plain function without state, so the caller decides whether the
 * panel is there, and both closing and the tour come back to it as callbacks. The tour link is
 * added only in the desktop host.
 */
import type { MouseEvent, ReactNode } from "react";
import { releaseNumber } from "../../../app/about/release";
import { HelpLinkList, isDesktopHost } from "../../../base";
import { Assets, helpLinks, Image, Label } from "../../../controls";
import { ConnectionBrowserPanel } from "./connection-browser-panel";

/** Says hello to a new user, who can close it for good. */
export function renderGreeting(onClose: () => void, onTour: () => void): ReactNode {
  const startTour = (event: MouseEvent) => {
    // The link's href is "#tour", so without this the click would also change the address of the
    // page.
    event.preventDefault();
    onTour();
  };
  return (
    <ConnectionBrowserPanel
      id="connectionBrowserGreeting"
      closeButtonId="closeGreetingButton"
      onClose={onClose}
    >
      <header>
        <Image id="davenloftLogo" src={Assets.modules.appIcon} alt="Ostra Davenloft" />
        <Label heading wrap caption="Welcome to Ostra Davenloft" />
      </header>
      <p>
        Meet the all-new Ostra Davenloft {releaseNumber}, the successor of Ostra Davenloft 8 and of
        Ostra Shell for VS Code.
      </p>
      <p className="note">
        The new Ostra Davenloft fully supports Ostra Server versions 8.4 and newer. Note: some
        functionality may not be available or be fully compatible with the legacy Ostra Server 8.0.
      </p>
      <div id="linksHost">
        <HelpLinkList helpUrlMap={helpLinks} />
        {isDesktopHost() && (
          <a id="startHomeTourLink" className="vyr helpLink" href="#tour" onClick={startTour}>
            Take a tour &gt;
          </a>
        )}
      </div>
    </ConnectionBrowserPanel>
  );
}
