import { writeJson } from "../../../../protocol/exact-json";
import type { StoreDatabase } from "./store";
import { storedRecord } from "./stored-record";

/** The folder that holds everything else; all profiles share it. */
export const rootFolderId = 1;

export interface Folder {
  id: number;
  type: "folder";
  caption: string;
  parent_folder_id: number | null;
  settings: Record<string, unknown>;
  /** Its place among the folders beside it. */
  index: number;
}

interface FolderRow {
  id: number;
  profile_id: number | null;
  parent_id: number | null;
  caption: string;
  settings: string;
  position: number;
}

/** The folders that connections lie in. */
export class Folders {
  constructor(private readonly database: StoreDatabase) {}

  get(id: number): Folder {
    return recordOf(this.row(id));
  }

  listIn(profileId: number, parentId: number | null): Folder[] {
    const rows = this.database
      .prepare(
        `select * from folders
         where parent_id is ? and (profile_id is null or profile_id = ?) order by position, id`,
      )
      .all(parentId, profileId) as FolderRow[];
    return rows.map(recordOf);
  }

  /** The folder's children, each followed by what lies below it. */
  listBelow(profileId: number, parentId: number | null): Folder[] {
    return this.listIn(profileId, parentId).flatMap((folder) => [
      folder,
      ...this.listBelow(profileId, folder.id),
    ]);
  }

  /** "/" for the root, else the captions from the top down, each after a "/". */
  pathOf(id: number): string {
    const captions: string[] = [];
    for (let row = this.row(id); row.parent_id !== null; row = this.row(row.parent_id)) {
      captions.unshift(row.caption);
    }
    return `/${captions.join("/")}`;
  }

  add(profileId: number, parentId: number, caption: string, settings: object): Folder {
    this.checkCaption(profileId, parentId, caption);
    const { lastInsertRowid } = this.database
      .prepare(
        `insert into folders (profile_id, parent_id, caption, settings, position)
         values (?, ?, ?, ?, (select coalesce(max(position), 0) + 1 from folders))`,
      )
      .run(profileId, this.row(parentId).id, caption, writeJson(settings));
    return this.get(Number(lastInsertRowid));
  }

  rename(id: number, caption: string): void {
    const folder = this.changeable(id);
    if (folder.caption === caption) return;
    this.checkCaption(folder.profile_id ?? 0, folder.parent_id ?? rootFolderId, caption);
    this.database.prepare("update folders set caption = ? where id = ?").run(caption, id);
  }

  move(id: number, parentId: number): void {
    const folder = this.changeable(id);
    if (folder.parent_id === parentId) return;
    for (let above: number | null = parentId; above !== null; above = this.row(above).parent_id) {
      if (above === id) throw new Error("A folder cannot be moved into itself.");
    }
    this.checkCaption(folder.profile_id ?? 0, parentId, folder.caption);
    this.database
      .prepare(
        `update folders set parent_id = ?, position = (select max(position) + 1 from folders)
         where id = ?`,
      )
      .run(parentId, id);
  }

  updateSettings(id: number, settings: object): void {
    this.row(id);
    const text = writeJson(settings);
    this.database.prepare("update folders set settings = ? where id = ?").run(text, id);
  }

  remove(id: number): void {
    this.changeable(id);
    if (!this.isEmpty(id)) throw new Error("The folder cannot be removed: it is not empty.");
    this.database.prepare("delete from folders where id = ?").run(id);
  }

  /** Removes every folder that holds no connection, however deep. */
  removeEmpty(profileId: number): void {
    const remove = this.database.transaction(() => {
      const folders = this.listBelow(profileId, rootFolderId).reverse();
      for (const { id } of folders) if (this.isEmpty(id)) this.remove(id);
    });
    remove();
  }

  private isEmpty(id: number): boolean {
    const held = this.database
      .prepare(
        `select exists (select 1 from folders where parent_id = ?)
           or exists (select 1 from connections where folder_id = ?)`,
      )
      .pluck()
      .get(id, id);
    return held === 0;
  }

  private row(id: number): FolderRow {
    const row = this.database.prepare("select * from folders where id = ?").get(id);
    if (!row) throw new Error(`There is no folder with the id ${id}.`);
    return row as FolderRow;
  }

  private changeable(id: number): FolderRow {
    if (id === rootFolderId) throw new Error("The top folder stays as it is.");
    return this.row(id);
  }

  /** Paths are built of captions, so these must tell folders apart. */
  private checkCaption(profileId: number, parentId: number, caption: string): void {
    if (!caption.trim() || caption.includes("/")) {
      throw new Error('The name of a folder cannot be empty or contain "/".');
    }
    if (this.listIn(profileId, parentId).some((folder) => folder.caption === caption)) {
      throw new Error(`There is a folder "${caption}" already.`);
    }
  }
}

function recordOf(row: FolderRow): Folder {
  return {
    id: row.id,
    type: "folder",
    caption: row.caption,
    parent_folder_id: row.parent_id,
    settings: storedRecord(row.settings, `settings of the folder "${row.caption}"`),
    index: row.position,
  };
}
