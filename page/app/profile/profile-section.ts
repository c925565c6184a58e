import { webSession } from "../../messaging";

export type NestedValues = Record<string, unknown>;

/**
 * The settings of the user's profile, or what pages remember in it: values by dot path. Several windows
 * share a profile, so saving touches only what this one has changed.
 */
export class ProfileSection {
  values: NestedValues;

  /** What is still to be stored, by path, the latest last. */
  private changes = new Map<string, unknown>();
  private isReset = false;
  /** The last save, which may still wait for the backend. */
  private saving: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly name: "options" | "state",
    private readonly initial: () => NestedValues = () => ({}),
  ) {
    this.values = initial();
  }

  get(path: string): unknown {
    const { target, key } = objectForKey(this.values, path, false);
    return target[key];
  }

  set(path: string, value: unknown): void {
    put(this.values, path, value);
    this.changes.delete(path);
    this.changes.set(path, value);
  }

  /** Takes over what is stored, but for what this window has still to store. */
  load(stored: NestedValues): void {
    Object.assign(this.values, structuredClone(stored));
    for (const [path, value] of this.changes) put(this.values, path, value);
  }

  /** As a profile without this section. */
  clear(): void {
    this.values = this.initial();
    this.changes.clear();
    this.isReset = false;
  }

  /** Forgets everything, in the stored profile too once that is saved. */
  reset(): void {
    this.clear();
    this.isReset = true;
  }

  get isDirty(): boolean {
    return this.isReset || this.changes.size > 0;
  }

  /** Resolves once the backend has answered to every save up to now; false when this one failed. */
  async save(force = false): Promise<boolean> {
    if (!this.isDirty && !force) {
      await this.saving;
      return true;
    }
    const { changes, isReset } = this;
    this.changes = new Map();
    this.isReset = false;
    const outcome = webSession.saveProfile((profile) => {
      profile[this.name] = merged(isReset ? this.initial() : profile[this.name], changes);
    });
    this.saving = Promise.all([this.saving, outcome]);
    if (await outcome) return true;
    // The user has been told. What could not be stored goes with the next save.
    this.changes = new Map([...changes, ...this.changes]);
    this.isReset ||= isReset;
    return false;
  }

  /** For the end of the page, which waits for no answer. */
  saveAtOnce(): void {
    if (!this.isDirty) return;
    webSession.profile[this.name] = merged(webSession.profile[this.name], this.changes);
    this.changes.clear();
    void webSession.saveProfile();
  }
}

function merged(stored: NestedValues, changes: ReadonlyMap<string, unknown>): NestedValues {
  const values = structuredClone(stored);
  for (const [path, value] of changes) put(values, path, value);
  return values;
}

function put(values: NestedValues, path: string, value: unknown): void {
  const { target, key } = objectForKey(values, path, true);
  target[key] = value;
}

/**
 * Finds the object that holds the last segment of a dot path. `create` makes what is missing on the
 * way; without it an unknown path leads into an empty object.
 */
export function objectForKey(
  values: NestedValues,
  path: string,
  create: boolean,
): { target: NestedValues; key: string } {
  const segments = path.split(".");
  const key = segments.pop()!;
  let target = values;
  for (const segment of segments) {
    if (!target[segment]) {
      if (!create) return { target: {}, key };
      target[segment] = {};
    }
    target = target[segment] as NestedValues;
  }
  return { target, key };
}
