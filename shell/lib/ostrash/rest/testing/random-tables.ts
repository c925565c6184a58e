import type { TestConnection } from "../../testing";
import type { Random } from "./random";

export interface RandomColumn {
  name: string;
  type: string;
  /** Which table's rows it names. */
  to?: RandomTable;
  /** No two rows name the same one. */
  isUnique?: boolean;
}

/** Each has an `id`, and a column that can say to which user a row belongs. */
export interface RandomTable {
  name: string;
  columns: RandomColumn[];
}

export type Row = Record<string, unknown>;
/** All rows, by the names of their tables. */
export type Rows = Record<string, Row[]>;

export const isId = ({ name }: RandomColumn) => name === "id";
export const holdsUsers = ({ type }: RandomColumn) => type.includes("BINARY");
export const isPlain = (column: RandomColumn) => !isId(column) && !holdsUsers(column) && !column.to;

/** Some tables of the schema "shop" that name each other's rows. No two of their values are the same. */
export class RandomTables {
  all: RandomTable[] = [];
  private last = 100_000_000;

  constructor(
    private readonly root: TestConnection,
    private readonly random: Random,
    /** The ids of users, in base64. */
    private readonly users: string[],
  ) {}

  /** For a new table or column. */
  newName = (letter: string) => `${letter}${++this.last}`;

  newValue(column: RandomColumn): number | string {
    if (holdsUsers(column)) return this.random.pick(this.users);
    this.last++;
    return column.type.includes("INT") ? this.last : `v${this.last}`;
  }

  async make(): Promise<void> {
    for (const table of this.all.toReversed()) await this.root.execute(`DROP TABLE ${table.name}`);
    this.all = [];
    for (let count = 3 + this.random.below(2); count > 0; count--) await this.add();
  }

  private async add(): Promise<void> {
    const { random } = this;
    const plain = Array.from({ length: 2 + random.below(3) }, () => this.newColumn());
    const links = this.all.flatMap((to): RandomColumn[] =>
      // Two columns can lead to the same table.
      Array.from({ length: random.pick([0, 1, 1, 2]) }, () => ({
        name: this.newName("link"),
        type: "INT",
        to,
        isUnique: random.once(5),
      })),
    );
    const owner = { name: this.newName("owner"), type: "BINARY(16)" };
    const columns = random.shuffled([{ name: "id", type: "INT" }, owner, ...plain, ...links]);
    const table = { name: this.newName("shop.t"), columns };
    this.all.push(table);
    await this.create(table);
  }

  newColumn(): RandomColumn {
    return { name: this.newName("c"), type: this.random.pick(["INT", "VARCHAR(20)"]) };
  }

  private async create({ columns, name }: RandomTable): Promise<void> {
    const { random, root, users } = this;
    const parts = columns.map((column) => {
      const { isUnique, name: own, to, type } = column;
      if (isId(column)) return "id INT PRIMARY KEY AUTO_INCREMENT";
      const key = to && `, FOREIGN KEY (${own}) REFERENCES ${to.name} (id)`;
      return `${own} ${type}${isUnique ? " UNIQUE" : ""}${key ?? ""}`;
    });
    await root.execute(`CREATE TABLE ${name} (${parts})`);
    const ids = new Map<RandomTable, number[]>();
    for (const { to } of columns) {
      if (!to || ids.has(to)) continue;
      const found = await root.rows(`SELECT id FROM ${to.name} ORDER BY id`);
      ids.set(to, found.map(Number));
    }
    const free = new Map(
      columns.map((column) => [column, column.to ? [...ids.get(column.to)!] : []]),
    );
    const rows = Array.from({ length: 3 + random.below(5) }, () => {
      const values = columns.map((column) => {
        if (holdsUsers(column)) return `FROM_BASE64('${random.pick(users)}')`;
        if (!isId(column) && random.once(6)) return "NULL";
        if (!column.to) return `'${this.newValue(column)}'`;
        const named = free.get(column)!;
        const at = random.below(named.length);
        return column.isUnique ? (named.splice(at, 1)[0] ?? "NULL") : named[at];
      });
      return `(${values})`;
    });
    await root.execute(`INSERT INTO ${name} VALUES ${rows}`);
  }

  /** What the tables hold now, whoever may see it. */
  async rows(): Promise<Rows> {
    const rows: Rows = {};
    for (const { columns, name } of this.all) {
      const parts = columns.map((one) => (holdsUsers(one) ? `TO_BASE64(${one.name})` : one.name));
      const found = await this.root.rows(`SELECT ${parts} FROM ${name} ORDER BY id`);
      rows[name] = found.map((row) =>
        Object.fromEntries(columns.map((column, index) => [column.name, row[index]])),
      );
    }
    return rows;
  }

  /** Does to a table what developers do while its rows are published. */
  async alter(): Promise<string> {
    const { random, root } = this;
    const table = random.pick(this.all);
    const { columns, name } = table;
    const plain = columns.filter(isPlain);
    const column = random.pick(plain.length > 1 ? plain : columns.filter(holdsUsers));
    const change = async (sql: string) => {
      await root.execute(`ALTER TABLE ${name} ${sql}`);
      return `${name} ${sql}`;
    };
    const isNamed = this.all.some((one) => one.columns.some(({ to }) => to === table));
    const kind = random.pick(["rename", "owner", "retype", "drop", "add", "add", "anew"]);
    if (kind === "add") {
      const added = this.newColumn();
      columns.push(added);
      return change(`ADD ${added.name} ${added.type} DEFAULT '${this.newValue(added)}'`);
    }
    if (kind === "drop" && isPlain(column)) {
      columns.splice(columns.indexOf(column), 1);
      return change(`DROP COLUMN ${column.name}`);
    }
    if (kind === "retype" && isPlain(column)) {
      column.type = column.type === "INT" ? "VARCHAR(30)" : "TEXT";
      return change(`MODIFY ${column.name} ${column.type}`);
    }
    if (kind === "anew" && !isNamed) {
      table.columns = random.shuffled(columns);
      await root.execute(`DROP TABLE ${name}`);
      await this.create(table);
      return `${name} anew`;
    }
    const renamed =
      kind === "owner"
        ? columns.find(holdsUsers)!
        : random.pick(columns.filter((one) => !isId(one)));
    const former = renamed.name;
    renamed.name = this.newName("c");
    return change(`RENAME COLUMN ${former} TO ${renamed.name}`);
  }
}
