import type { DBType } from "../../../base";
import { ShellInterface } from "../../../messaging";
import { signIn } from "../../connections/testing/sign-in";
import { ConnectionDataModel } from "../../connections/tree/connection-data-model";
import type { ConnectionEntryImpl } from "../../connections/tree/connection-entry";

/** An open connection to the sample shop of a new user, or to an empty SQLite file. */
export async function openConnection(dbType: DBType): Promise<ConnectionEntryImpl> {
  const folder = await signIn();
  const [sample] = await ShellInterface.dbConnections.listDbConnections(1);
  const isSample = sample.dbType === dbType;
  const dbFile = `${folder}/tables.sqlite3`;
  if (!isSample) await ShellInterface.core.createDatabaseFile(dbFile);
  const file = { ...sample, dbType, caption: "Tables", options: { dbFile } };
  const details = isSample ? sample : file;
  if (!isSample) {
    const id = await ShellInterface.dbConnections.addDbConnection(1, details);
    details.id = [id].flat()[0];
  }
  const connection = new ConnectionDataModel().createConnectionEntry(details);
  await connection.initialize();
  return connection;
}
