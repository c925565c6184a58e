/** The kinds of dialogs, and what travels between a caller and the dialog host. */

export enum DialogType {
  Prompt = 0,
  Confirm = 1,
  Select = 2,
}

export enum KaloDialogType {
  KaloService = 10,
  KaloAuthenticationApp = 11,
  KaloUser = 12,
  KaloSchema = 13,
  KaloDbObject = 14,
  KaloContentSet = 15,
  KaloSdkExport = 16,
  KaloConfiguration = 17,
  JdvObject = 18,
}

export enum CloudDialogType {
  VeskVantorCluster = 20,
  VeskVantorLoadData = 21,
  VeskEndpoint = 22,
}

export enum LibraryDialogType {
  CreateLibraryFrom = 30,
}

export enum DualityDialogType {
  JdvObject = 40,
}

/** How a dialog was closed. */
export enum DialogResponseClosure {
  Accept,
  Decline,
  Alternative,
  Cancel,
}

export type AnyDialogType =
  DialogType | KaloDialogType | CloudDialogType | LibraryDialogType | DualityDialogType;

export interface DialogRequest {
  /** Chosen by the caller and returned in the answer. */
  id: string;
  type: AnyDialogType;
  title?: string;
  /** Lines below the question. */
  description?: string[];
  parameters?: DialogParameters;
  /** What a prompt shows in and around its field. */
  values?: { prompt?: string; placeholder?: string; value?: string; [name: string]: unknown };
  /** Returned in the answer. */
  data?: Record<string, unknown>;
}

export interface DialogParameters {
  title?: string;
  prompt?: string;
  /** Captions of the three buttons; a button without one is not shown. */
  accept?: string;
  refuse?: string;
  alternative?: string;
  /** The caption of the default button, or the position of the preselected option from 1. */
  default?: string | number;
  options?: string[];
  checkboxId?: string;
  checkboxChecked?: boolean;
  checkboxCaption?: string;
  [name: string]: unknown;
}

export interface DialogResponse {
  id: string;
  type: AnyDialogType;
  closure: DialogResponseClosure;
  /** The text entered or the option chosen. */
  values?: { input?: string; [name: string]: unknown };
  data?: Record<string, unknown>;
}

export interface PasswordRequest {
  requestId: string;
  caption?: string;
  description?: string[];
  payload?: unknown;
  service?: string;
  user?: string;
  passwordLabel?: string;
  confirmPasswordLabel?: string;
  /** Asks for the password a second time. */
  confirmPassword?: boolean;
  /** Does not accept an empty password. */
  passwordRequired?: boolean;
  submitCaption?: string;
}
