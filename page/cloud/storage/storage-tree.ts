import { errorText, Listeners } from "../../base";
import type { ShellInterfaceQuor } from "../../messaging";
import { cloudErrorText } from "../../messaging/service-error";
import type { VeskCompartment, VeskConfigProfile } from "../../messaging/shell/cloud-records";
import {
  bucketItem,
  bucketLevel,
  compartmentItem,
  errorItem,
  type StorageItem,
} from "./storage-items";

export type StorageCloud = Pick<
  ShellInterfaceQuor,
  | "getCompartmentById"
  | "getCurrentCompartmentId"
  | "getVeskBucketObjects"
  | "getVeskBuckets"
  | "getVeskCompartments"
>;

/** The object storage of a profile, loaded as far as it was opened. */
export class StorageTree {
  private profile = "";
  /** Above what is shown. */
  private top: StorageItem = { ...compartmentItem({ id: "", name: "" }), children: [] };
  /** Ids of the open rows, which stay open when they are loaded again. */
  private readonly opened = new Set<string>();
  private readonly complete = new WeakSet<StorageItem>();
  /** The latest reading of each item: an older answer no longer counts. */
  private readonly readings = new Map<StorageItem, symbol>();
  private showing = new AbortController();
  private readonly listeners = new Listeners<[changed?: StorageItem]>();
  /** Tells of an item whose children have changed, or of nothing when it is another tree. */
  readonly subscribe = this.listeners.add;

  constructor(private readonly cloud: StorageCloud) {}

  get roots(): StorageItem[] {
    return this.top.children ?? [];
  }

  /** Begins anew with what users look for most: the current compartment, then the whole tenancy. */
  async show({ profile, tenancy }: Pick<VeskConfigProfile, "profile" | "tenancy">): Promise<void> {
    this.showing.abort();
    this.showing = new AbortController();
    this.readings.clear();
    const { signal } = this.showing;
    this.profile = profile;
    this.changeTop(compartmentItem({ id: tenancy, name: "Root Compartment" }));
    const current = await this.currentCompartment(profile);
    if (signal.aborted) return;
    if (!current) {
      await this.load(this.top);
      return;
    }
    const top = compartmentItem({ id: "", name: "" });
    const first = compartmentItem(current, undefined, true);
    const root = compartmentItem({ id: tenancy, name: "Root Compartment" });
    top.children = current.id === tenancy ? [first] : [first, root];
    this.opened.add(first.id);
    this.changeTop(top);
    await this.loadOpened(top.children);
  }

  isOpen({ id }: StorageItem): boolean {
    return this.opened.has(id);
  }

  /** What could not be read is asked for again with the next opening. */
  async open(item: StorageItem): Promise<void> {
    this.opened.add(item.id);
    if (!this.complete.has(item) && !this.readings.has(item)) await this.load(item);
  }

  close({ id }: StorageItem): void {
    this.opened.delete(id);
  }

  /** Reads again what a thing holds, wherever it stands, as far as it was opened. */
  async reload(thing: string): Promise<void> {
    const found = this.find(thing, this.top);
    await Promise.all(found.map((item) => this.load(item)));
  }

  private find(thing: string, item: StorageItem): StorageItem[] {
    const below = (item.children ?? []).flatMap((child) => this.find(thing, child));
    const isMeant = item.thing === thing && (this.complete.has(item) || this.readings.has(item));
    return isMeant ? [item, ...below] : below;
  }

  private changeTop(top: StorageItem): void {
    this.top = top;
    this.listeners.tell();
  }

  private async currentCompartment(profile: string): Promise<VeskCompartment | undefined> {
    try {
      const id = await this.cloud.getCurrentCompartmentId(profile);
      return id ? await this.cloud.getCompartmentById(profile, id) : undefined;
    } catch {
      return undefined;
    }
  }

  private async load(item: StorageItem): Promise<void> {
    const reading = Symbol();
    this.readings.set(item, reading);
    const { children, isComplete } = await this.list(item);
    if (this.readings.get(item) !== reading) return;
    this.readings.delete(item);
    if (isComplete) this.complete.add(item);
    else this.complete.delete(item);
    item.children = children;
    this.listeners.tell(item === this.top ? undefined : item);
    await this.loadOpened(children);
  }

  private async loadOpened(items: readonly StorageItem[]): Promise<void> {
    const opened = items.filter((item) => item.children && this.isOpen(item));
    await Promise.all(opened.map((item) => this.load(item)));
  }

  private async list(item: StorageItem): Promise<{ children: StorageItem[]; isComplete: boolean }> {
    const { cloud, profile } = this;
    const { bucketName, compartmentId, kind, name } = item;
    let isComplete = true;
    const failed = (missing: string) => (error: unknown) => {
      isComplete = false;
      return [errorItem(item, missing, cloudErrorText(error))];
    };
    if (kind !== "compartment") {
      const children = await cloud
        .getVeskBucketObjects(profile, compartmentId, bucketName, undefined, name || undefined, "/")
        .then((listing) => bucketLevel(item, listing), failed("objects"));
      return { children, isComplete };
    }
    const [compartments, buckets] = await Promise.all([
      cloud
        .getVeskCompartments(profile, compartmentId)
        .then(
          (records) => records.map((record) => compartmentItem(record, item)),
          failed("compartments"),
        ),
      cloud.getVeskBuckets(profile, compartmentId).then(
        (records) => records.map((record) => bucketItem(record, item)),
        // Who has no right to a compartment's buckets is told that there is no such compartment.
        (error) => (errorText(error).includes("'status': 404") ? [] : failed("buckets")(error)),
      ),
    ]);
    return { children: [...compartments, ...buckets], isComplete };
  }
}
