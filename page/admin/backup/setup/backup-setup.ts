import type {
  BackupAccountValidation,
  BackupHomeValidation,
  CheckStatus,
  LocalAccessResult,
} from "../../../../protocol/backup-records";
import { errorText, type PasswordRequest, ui } from "../../../base";
import { ShellInterface } from "../../../messaging";
import type { BackupConfiguration } from "../configuration";

/** What the backend is asked about. */
export type SetupPart = "access" | "home" | "account";

export type SetupOperation =
  | "validateLocalAccess"
  | "validateBackupHome"
  | "createBackupHome"
  | "applyConfiguration"
  | AccountOperation;

export type AccountOperation = keyof typeof accountOperations;

/** An answer of the backend, or why there is none. */
export interface Outcome<Answer> {
  answer?: Answer;
  failure?: string;
}

export interface HomeCheck extends Outcome<BackupHomeValidation> {
  /** The directory that was looked at. */
  path: string;
}

export interface AccountCheck {
  home: string;
  user: string;
  /** The last one, which a later failure leaves as it is. */
  validation?: BackupAccountValidation;
  status?: CheckStatus;
  /** What is known of the account may not hold. */
  isOpen?: boolean;
}

/** What is shown while something is done to the account, and then. */
const accountOperations = {
  validateBackupAccount: { status: "Checking backup account." },
  createBackupAccount: {
    status: "Creating backup account.",
    done: "Backup account was created and credentials were stored.",
    failure: "Cannot create backup account",
  },
  fixBackupAccount: {
    status: "Fixing backup account grants.",
    done: "Backup account grants were fixed.",
    failure: "Cannot fix backup account",
  },
  resetBackupAccountPassword: {
    status: "Resetting backup account password.",
    done: "Backup account password was reset and stored.",
    failure: "Cannot reset backup account password",
  },
  storeBackupAccountPassword: {
    status: "Validating and storing backup account password.",
    done: "Backup account password was validated and stored.",
    failure: "Cannot validate backup account",
  },
} satisfies Record<string, { status: string; done?: string; failure?: string }>;

/**
 * What one showing of the setup knows: the configuration as the user wants it, and what the backend
 * says of it. It does one thing at a time. An answer counts only for what it was asked about.
 */
export class BackupSetup {
  operation?: SetupOperation;
  access?: Outcome<LocalAccessResult>;
  home?: HomeCheck;
  account?: AccountCheck;

  constructor(
    public configuration: BackupConfiguration,
    public session: string | undefined,
    private readonly changed: () => void,
    private readonly tolm = ShellInterface.tolm,
  ) {}

  /** Another session may belong to another server. */
  changeSession(session: string | undefined): void {
    this.session = session;
    this.forget("access", "home", "account");
  }

  /** Whoever shows that part next has it checked again. */
  forget(...parts: readonly SetupPart[]): void {
    for (const part of parts) this[part] = undefined;
    this.changed();
  }

  configure(part: Partial<BackupConfiguration>): void {
    this.configuration = { ...this.configuration, ...part };
    this.changed();
  }

  /** The home directory, if that can be used. */
  get validHome(): string | undefined {
    const { answer, path } = this.home ?? {};
    return answer?.valid && path === this.configuration.backupHomePath ? path : undefined;
  }

  get hasValidAccount(): boolean {
    const { account } = this;
    return (
      account !== undefined && this.isAboutCurrent(account) && account.validation?.valid === true
    );
  }

  /** True for what is known of the account as it is named now. */
  isAboutCurrent({ home, user }: AccountCheck): boolean {
    return home === this.validHome && user === this.configuration.backupUser.trim();
  }

  /** Another name alone waits until the user has typed it to the end, and says so. */
  get isAccountCheckDue(): boolean {
    const { account, configuration, session, validHome } = this;
    const isKnown = account !== undefined && account.home === validHome;
    return !isKnown && Boolean(session && validHome && configuration.backupUser.trim());
  }

  /** Checks what is on the screen and not known yet. */
  checkWhatIsDue(shown: readonly SetupPart[]): void {
    const { access, configuration, home } = this;
    const path = configuration.backupHomePath;
    if (shown.includes("access") && !access) void this.checkAccess();
    if (shown.includes("home") && path.trim() && home?.path !== path) void this.checkHome();
    if (shown.includes("account") && this.isAccountCheckDue) void this.checkAccount();
  }

  // Operations. While one runs, another is not begun.

  checkAccess(): Promise<void> {
    return this.run("validateLocalAccess", async (session) => {
      this.access = undefined;
      const access = await outcomeOf(this.tolm.validateLocalBackupAccess(session));
      if (session === this.session) this.access = access;
    });
  }

  checkHome(): Promise<void> {
    const path = this.configuration.backupHomePath;
    return this.run("validateBackupHome", async (session) => {
      this.home = undefined;
      const outcome = await outcomeOf(this.tolm.validateBackupHome(session, path));
      if (session === this.session) this.home = { path, ...outcome };
    });
  }

  createHome(): Promise<void> {
    const path = this.configuration.backupHomePath;
    return this.run("createBackupHome", async (session) => {
      const outcome = await outcomeOf<BackupHomeValidation>(
        this.tolm.createBackupHome(session, path),
      );
      if (session !== this.session) return;
      // Where nothing was made, nothing is known to be different.
      const answer = outcome.answer ?? this.home?.answer;
      const created = outcome.answer?.backupHomePath || path;
      this.home = { ...outcome, answer, path: created };
      this.configure({ backupHomePath: created });
    });
  }

  checkAccount(): Promise<void> {
    return this.runForAccount("validateBackupAccount", (...account) =>
      this.tolm.validateBackupOstraUser(...account),
    );
  }

  createAccount(): Promise<void> {
    return this.runForAccount("createBackupAccount", (...account) =>
      this.tolm.createBackupOstraUser(...account),
    );
  }

  fixAccount(): Promise<void> {
    return this.runForAccount("fixBackupAccount", (...account) =>
      this.tolm.fixBackupOstraUser(...account),
    );
  }

  /** The password goes from the question straight into the request. */
  inputPassword(): Promise<void> {
    return this.runForAccount("storeBackupAccountPassword", async (session, home, user) => {
      this.say("Opening password prompt.");
      const password = await ui.requestPassword(inputRequest(user));
      if (password === undefined || session !== this.session) return undefined;
      this.say(accountOperations.storeBackupAccountPassword.status);
      return this.tolm.validateBackupOstraUser(session, home, user, password);
    });
  }

  async resetPassword(): Promise<void> {
    const password = await ui.requestPassword(resetRequest(this.configuration.backupUser.trim()));
    if (password !== undefined) await this.resetPasswordTo(password);
  }

  /** Without a password the backend chooses one, which nobody needs to know. */
  resetPasswordTo(password?: string): Promise<void> {
    return this.runForAccount("resetBackupAccountPassword", (...account) =>
      this.tolm.resetBackupOstraUserPassword(...account, password),
    );
  }

  async run(operation: SetupOperation, work: (session: string) => Promise<unknown>): Promise<void> {
    const { session } = this;
    if (this.operation || !session) return;
    this.operation = operation;
    this.changed();
    try {
      await work(session);
    } finally {
      this.operation = undefined;
      this.changed();
    }
  }

  private say(message: string): void {
    if (this.account) this.account = { ...this.account, status: { message, tone: "info" } };
    this.changed();
  }

  private async runForAccount(
    operation: AccountOperation,
    send: (
      session: string,
      home: string,
      user: string,
    ) => Promise<BackupAccountValidation | undefined>,
  ): Promise<void> {
    const home = this.validHome;
    const user = this.configuration.backupUser.trim();
    if (!home || !user) return;
    const { done, failure, status }: { status: string; done?: string; failure?: string } =
      accountOperations[operation];
    await this.run(operation, async (session) => {
      const known = this.account && this.isAboutCurrent(this.account) ? this.account : undefined;
      const validation = known?.validation;
      this.account = { home, user, validation };
      this.say(status);
      try {
        const answer = await send(session, home, user);
        if (session !== this.session) return;
        this.account = answer
          ? { home, user, validation: answer, status: answer.status }
          : { home, user, validation, isOpen: !validation, status: withoutPassword };
        const hasWorked =
          operation === "fixBackupAccount"
            ? !answer?.missingGrants?.length
            : answer?.passwordStored;
        if (done && hasWorked) void ui.showInformationMessage(done);
      } catch (error) {
        if (session !== this.session) return;
        const isOpen = operation === "validateBackupAccount" || !validation;
        const message = errorText(error);
        this.account = { home, user, validation, isOpen, status: { message, tone: "warn" } };
        if (failure) void ui.showErrorMessage(`${failure}: ${message}`);
      }
    });
  }
}

const withoutPassword: CheckStatus = {
  message: "Password storage was cancelled or the password prompt could not be opened.",
  tone: "warn",
};

async function outcomeOf<Answer>(request: Promise<Answer>): Promise<Outcome<Answer>> {
  try {
    return { answer: await request };
  } catch (error) {
    return { failure: errorText(error) };
  }
}

function inputRequest(user: string): PasswordRequest {
  return {
    requestId: "tolmInputBackupPassword",
    caption: "Store Backup User Password",
    description: [`Enter the existing password for ${user}.`],
    user,
    passwordLabel: "Existing password",
    passwordRequired: true,
    confirmPassword: false,
    submitCaption: "Store",
  };
}

function resetRequest(user: string): PasswordRequest {
  return {
    requestId: "tolmResetBackupPassword",
    caption: "Reset Backup User Password",
    description: [`Enter a new password for ${user}.`],
    user,
    passwordLabel: "New password",
    confirmPassword: true,
    confirmPasswordLabel: "Confirm",
    submitCaption: "Reset",
  };
}
