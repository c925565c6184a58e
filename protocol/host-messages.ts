/** The small command protocol between a page and the host, apart from the backend traffic. */
export interface HostMessage {
  /** The host writes "host", pages write "app". */
  source: string;
  command: string;
  data?: unknown;
}

/** What a page reports of one of its commands, so that the application menu can show it. */
export interface DesktopCommandState {
  id: string;
  label?: string;
  accelerator?: string;
  enabled?: boolean;
  checked?: boolean;
}

/** The answer to the question whether a migration may be started now. */
export interface MigrationStartAnswer {
  allowed: boolean;
  message?: string;
}
