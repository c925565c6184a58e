/*
 * An extension that lets texts stand in double quotes, as SQLite does by itself. The npm package is
 * compiled without, which is right for our own files, but many views and triggers of others need it.
 */
#include "sqlite3ext.h"
SQLITE_EXTENSION_INIT1

int sqlite3_extension_init(sqlite3 *database, char **message, const sqlite3_api_routines *api) {
  SQLITE_EXTENSION_INIT2(api);
  sqlite3_db_config(database, SQLITE_DBCONFIG_DQS_DDL, 1, (int *)0);
  sqlite3_db_config(database, SQLITE_DBCONFIG_DQS_DML, 1, (int *)0);
  return SQLITE_OK;
}
