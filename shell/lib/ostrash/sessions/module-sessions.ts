import { randomUUID } from "node:crypto";
import type { SessionLine } from "../../../../protocol/backend-lines";
import { EngineError, errorCode } from "../engines/engine";
import type { DatabaseSession } from "./database-session";

/**
 * What the page calls a session: an editor or a tool and its database sessions. An editor has two,
 * so that lists refresh and statements can be ended while a statement of the user runs.
 */
export class ModuleSession {
  readonly id = randomUUID();
  private editor?: DatabaseSession;
  private service?: DatabaseSession;
  private isClosed = false;
  private told = 0;

  constructor(private readonly onLost?: (session: ModuleSession) => void) {}

  /** Runs the user's statements. */
  get editorSession(): DatabaseSession {
    return this.editor ?? notOpen();
  }

  /** Runs what the page needs for itself. */
  get serviceSession(): DatabaseSession {
    return this.service ?? notOpen();
  }

  /**
   * Where the catalogue and plans are read. The editor's own session sees its temporary and uncommitted
   * objects, so it comes first whenever it is free.
   */
  get catalogSession(): DatabaseSession {
    return this.editor?.isOpen && !this.editor.isBusy ? this.editor : this.serviceSession;
  }

  /**
   * Where the page's statements about objects run: they find what the lists show, wait for no statement
   * of the user, and stay out of the user's session otherwise.
   */
  get objectSession(): DatabaseSession {
    const session = this.catalogSession;
    return session.hasObjectsOfItsOwn ? session : this.serviceSession;
  }

  /** What the page is told of the session that runs the user's statements. */
  describe(): SessionLine | undefined {
    return (
      this.editor && {
        module_session_id: this.id,
        number: ++this.told,
        ...this.editor.describe(),
      }
    );
  }

  async attach(sessions: { editor?: DatabaseSession; service: DatabaseSession }): Promise<void> {
    await this.release();
    this.editor = sessions.editor;
    this.service = sessions.service;
    await this.service.serve(this.editor);
    if (this.editor) this.editor.onLost = () => this.editor && this.onLost?.(this);
    if (!this.isClosed) return;
    await this.release();
    throw new EngineError("The session was closed meanwhile.", errorCode.sessionLost);
  }

  close(): Promise<void> {
    this.isClosed = true;
    return this.release();
  }

  private async release(): Promise<void> {
    const open = [this.editor, this.service];
    this.editor = undefined;
    this.service = undefined;
    await Promise.all(open.map((session) => session?.close()));
  }
}

export class ModuleSessions {
  /** Called when the user's session has ended without a request of its page. */
  onLost?: (session: ModuleSession) => void;
  private readonly sessions = new Map<string, ModuleSession>();

  start(): ModuleSession {
    const session = new ModuleSession((lost) => this.onLost?.(lost));
    this.sessions.set(session.id, session);
    return session;
  }

  get(id: string): ModuleSession {
    const session = this.sessions.get(id);
    if (!session) throw new Error(`There is no session "${id}".`);
    return session;
  }

  find(id: unknown): ModuleSession | undefined {
    return this.sessions.get(String(id));
  }

  async close(id: string): Promise<void> {
    const session = this.get(id);
    this.sessions.delete(id);
    await session.close();
  }
}

function notOpen(): never {
  throw new EngineError("No connection is open in this session.", errorCode.sessionLost);
}
