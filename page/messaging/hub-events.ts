import type { DialogRequest, DialogResponse, ShellReply } from "../base";

/**
 * The hub's events and messages to the host, with their data. Whoever raises one declares it, beside
 * its own code:
 *
 *     declare module "../messaging/hub-events" {
 *       interface HubEvents { shopOpened: { name: string } }
 *     }
 */
export interface HubEvents {
  /** True when the connection to the backend has opened, false when it has closed. */
  socketStateChanged: boolean;
  /** The backend has announced a web session, as a reply without a request. */
  webSessionStarted: ShellReply;
  /** A copy of what was sent or received, while the scheduler traces. */
  debugger: { request: unknown } | { response: unknown };
  profileLoaded: undefined;
  showDialog: DialogRequest;
  dialogResponse: DialogResponse;
  /** Without data: all settings may have changed. */
  settingsChanged: { key: string; value: unknown } | undefined;
}

export type HubEventName = keyof HubEvents;

export type HubHandler<Name extends HubEventName> = (
  data: HubEvents[Name],
) => boolean | Promise<boolean>;

export type HubHandlers = { readonly [Name in HubEventName]?: HubHandler<Name> };

/** The data of an event as an argument; events without data take none. */
export type HubEventArguments<Name extends HubEventName> = undefined extends HubEvents[Name]
  ? [data?: HubEvents[Name]]
  : [data: HubEvents[Name]];
