import { cut } from "../../characters";
import { EngineError, errorCode } from "../engine";

/** The server's error numbers with their texts; a `%` is filled with the next value. */
const messages = {
  cannotCreateSchema: [1007, "Can't create database '%'; database exists"],
  cannotDropSchema: [1008, "Can't drop database '%'; database doesn't exist"],
  changedMeanwhile: [1020, "Record has changed since last read in table '%'"],
  accessDeniedToSchema: [1044, "Access denied for user '%'@'%' to database '%'"],
  accessDenied: [errorCode.accessDenied, "Access denied for user '%'@'%' (using password: %)"],
  noSchemaSelected: [1046, "No database selected"],
  columnNotNull: [1048, "Column '%' cannot be null"],
  unknownSchema: [1049, "Unknown database '%'"],
  tableExists: [1050, "Table '%' already exists"],
  unknownTable: [1051, "Unknown table '%'"],
  ambiguousColumn: [1052, "Column '%' in % is ambiguous"],
  missingAlias: [1248, "Every derived table must have its own alias"],
  unknownColumn: [1054, "Unknown column '%' in '%'"],
  notInGroup: [
    1055,
    "Expression #% of % is not in GROUP BY clause and contains nonaggregated column '%' which is not functionally dependent on columns in GROUP BY clause; this is incompatible with sql_mode=only_full_group_by",
  ],
  duplicateColumn: [1060, "Duplicate column name '%'"],
  duplicateCheck: [3822, "Duplicate check constraint name '%'."],
  duplicateKeyName: [1061, "Duplicate key name '%'"],
  duplicateEntry: [1062, "Duplicate entry '%' for key '%'"],
  emptyQuery: [1065, "Query was empty"],
  notUniqueTable: [1066, "Not unique table/alias: '%'"],
  invalidDefault: [1067, "Invalid default value for '%'"],
  multiplePrimaryKeys: [1068, "Multiple primary key defined"],
  keyColumnMissing: [1072, "Key column '%' doesn't exist in table"],
  tooLongColumn: [1074, "Column length too big for column '%' (max = %); use BLOB or TEXT instead"],
  wrongAutoIncrement: [
    1075,
    "Incorrect table definition; there can be only one auto column and it must be defined as a key",
  ],
  cannotDropAllColumns: [
    1090,
    "You can't delete all columns with ALTER TABLE; use DROP TABLE instead",
  ],
  cannotDrop: [1091, "Can't DROP '%'; check that column/key exists"],
  unknownThread: [1094, "Unknown thread id: %"],
  noTablesUsed: [1096, "No tables used"],
  wrongSchemaName: [1102, "Incorrect database name '%'"],
  unknownFailure: [1105, "%"],
  invalidGroupFunction: [1111, "Invalid use of group function"],
  tableWithoutColumns: [1113, "A table must have at least 1 column"],
  unknownCharacterSet: [1115, "Unknown character set: '%'"],
  valueCount: [1136, "Column count doesn't match value count at row %"],
  mixedWithGroups: [
    1140,
    "In aggregated query without GROUP BY, expression #% of SELECT list contains nonaggregated column '%'; this is incompatible with sql_mode=only_full_group_by",
  ],
  noSuchGrant: [1141, "There is no such grant defined for user '%' on host '%'"],
  commandDenied: [1142, "% command denied to user '%'@'%' for table '%'"],
  columnDenied: [1143, "% command denied to user '%'@'%' for column '%' in table '%'"],
  unknownTableName: [1146, "Table '%.%' doesn't exist"],
  unknownVariable: [1193, "Unknown system variable '%'"],
  limitExceeded: [1226, "User '%' has exceeded the '%' resource (current value: %)"],
  tooManyConnections: [1040, "Too many connections"],
  passwordExpired: [
    errorCode.passwordExpired,
    "Your password has expired. To log in you must change it using a client that supports expired passwords.",
  ],
  passwordReused: [
    3638,
    "Cannot use these credentials for '%@%' because they contradict the password history policy",
  ],
  currentPasswordMissing: [
    3892,
    "Current password needs to be specified in the REPLACE clause in order to change it.",
  ],
  lockWaitTimeout: [1205, "Lock wait timeout exceeded; try restarting transaction"],
  deadlock: [1213, "Deadlock found when trying to get lock; try restarting transaction"],
  missingPrivilege: [
    1227,
    "Access denied; you need (at least one of) the % privilege(s) for this operation",
  ],
  globalVariable: [1229, "Variable '%' is a GLOBAL variable and should be set with SET GLOBAL"],
  wrongValueForVariable: [1231, "Variable '%' can't be set to the value of '%'"],
  wrongTypeForVariable: [1232, "Incorrect argument type to variable '%'"],
  unsafeChange: [
    1175,
    "You are using safe update mode and you tried to update a table without a WHERE that uses a KEY column.",
  ],
  cutList: [1260, "% row(s) were cut by GROUP_CONCAT()"],
  notSupported: [1235, "This version of the embedded Ostra server doesn't yet support '%'"],
  readOnlyVariable: [1238, "Variable '%' is a read only variable"],
  operandColumns: [1241, "Operand should contain % column(s)"],
  subqueryRows: [1242, "Subquery returns more than 1 row"],
  unknownStatementHandler: [1243, "Unknown prepared statement handler (%) given to %"],
  outOfRange: [1264, "Out of range value for column '%' at row %"],
  dataTruncated: [1265, "Data truncated for column '%' at row %"],
  unknownCollation: [1273, "Unknown collation: '%'"],
  unknownStorageEngine: [1286, "Unknown storage engine '%'"],
  notATable: [1347, "'%.%' is not %"],
  notUpdatableView: [1288, "The target table % of the % is not updatable"],
  incorrectLiteral: [1525, "Incorrect % value: '%'"],
  incorrectTemporal: [1292, "Incorrect % value: '%' for column '%' at row %"],
  routineExists: [1304, "% % already exists"],
  unknownRoutine: [1305, "% % does not exist"],
  undeclaredVariable: [1327, "Undeclared variable: %"],
  argumentCount: [1318, "Incorrect number of arguments for % %; expected %, got %"],
  unknownCondition: [1319, "Undefined CONDITION: %"],
  caseNotFound: [1339, "Case not found for CASE statement"],
  usedByStatement: [
    1442,
    "Can't update table '%' in stored function/trigger because it is already used by statement which invoked this stored function/trigger.",
  ],
  noHandler: [1645, "RESIGNAL when handler not active"],
  fetchVariables: [1328, "Incorrect number of FETCH variables"],
  columnTwice: [1110, "Column '%' specified twice"],
  noReturn: [1321, "FUNCTION % ended without RETURN"],
  cursorOpen: [1325, "Cursor is already open"],
  unknownCursor: [1324, "Undefined CURSOR: %"],
  cursorNotOpen: [1326, "Cursor is not open"],
  noData: [1329, "No data - zero rows fetched, selected, or processed"],
  intoVariables: [1222, "The used SELECT statements have a different number of columns"],
  triggerExists: [1359, "Trigger already exists"],
  unknownTrigger: [1360, "Trigger does not exist"],
  newRowFixed: [1362, "Updating of NEW row is not allowed in % trigger"],
  divisionByZero: [1365, "Division by 0"],
  noDefault: [1364, "Field '%' doesn't have a default value"],
  incorrectValue: [1366, "Incorrect % value: '%' for column '%' at row %"],
  cannotCreateUser: [1396, "Operation % failed for %"],
  dataTooLong: [1406, "Data too long for column '%' at row %"],
  outArgument: [
    1414,
    "OUT or INOUT argument % for routine % is not a variable or NEW pseudo-variable in BEFORE trigger",
  ],
  parameterCount: [1210, "Incorrect arguments to %"],
  notGrouped: [1463, "Non-grouping field '%' is used in HAVING clause"],
  incorrectForFunction: [1411, "Incorrect % value: '%' for function %"],
  hasReferences: [1451, "Cannot delete or update a parent row: a foreign key constraint fails"],
  missingParent: [1452, "Cannot add or update a child row: a foreign key constraint fails"],
  unknownDefiner: [1449, "The user specified as a definer ('%'@'%') does not exist"],
  recursionLimit: [1456, "Recursive limit % was exceeded for routine %"],
  eventExists: [1537, "Event '%' already exists"],
  unknownEvent: [1539, "Unknown event '%'"],
  neededKey: [1553, "Cannot drop index '%': needed in a foreign key constraint"],
  functionArguments: [1582, "Incorrect parameter count in the call to native function '%'"],
  signalled: [1644, "%"],
  outOfRangeResult: [1690, "% value is out of range in '%'"],
  referencedTable: [
    3730,
    "Cannot drop table '%' referenced by a foreign key constraint '%' on table '%'.",
  ],
  missingReferencedTable: [1824, "Failed to open the referenced table '%'"],
  missingReferencedKey: [
    1822,
    "Failed to add the foreign key constraint. Missing index for constraint '%' in the referenced table '%'",
  ],
  generatedColumn: [
    3105,
    "The value specified for generated column '%' in table '%' is not allowed.",
  ],
  invalidJson: [3140, "Invalid JSON text: \"%\" for column '%'."],
  wrongDocument: [1105, "The document cannot be written: %"],
  invalidJsonArgument: [3141, 'Invalid JSON text in argument % to function %: "%"'],
  invalidJsonPath: [
    3143,
    "Invalid JSON path expression. The error is around character position %.",
  ],
  jsonPathOfMany: [
    3149,
    "In this situation, path expressions may not contain the * and ** tokens or an array range.",
  ],
  jsonPathOfRoot: [3153, "The path expression '$' is not allowed in this context."],
  oneOrAll: [3154, "The oneOrAll argument to % may take these values: 'one' or 'all'."],
  jsonNullKey: [3158, "JSON documents may not contain NULL member names."],
  jsonPathOfCell: [3165, "A path expression is not a path to a cell in an array."],
  lockedByOthers: [
    3572,
    "Statement aborted because lock(s) could not be acquired immediately and NOWAIT is set.",
  ],
  patternStart: [3686, "Index out of bounds in regular expression search."],
  tooPrecise: [1426, "Too-big precision % specified for '%'. Maximum is %."],
  tooManyFractions: [1425, "Too big scale % specified for column '%'. Maximum is %."],
  moreFractionsThanDigits: [
    1427,
    "For float(M,D), double(M,D) or decimal(M,D), M must be >= D (column '%').",
  ],
  tooWide: [1439, "Display width out of range for column '%' (max = %)"],
  valueTwice: [1291, "Column '%' has duplicated value '%' in %"],
  noLiteralDefault: [1101, "BLOB, TEXT, GEOMETRY or JSON column '%' can't have a default value"],
  neededColumn: [
    1829,
    "Cannot drop column '%': needed in a foreign key constraint '%' of table '%'",
  ],
  invalidPattern: [3685, "Illegal argument to a regular expression."],
  roleNotGranted: [3530, "%@% is not granted to %@%"],
  checkViolated: [3819, "Check constraint '%' is violated."],
  unknownCheck: [3821, "Check constraint '%' is not found in the table."],
  wrongCurrentPassword: [
    3891,
    "Incorrect current password. Specify the correct password which has to be replaced.",
  ],
  userLocked: [3118, "Access denied for user '%'@'%'. Account is locked."],
  userBlocked: [
    3955,
    "Access denied for user '%'@'%'. Account is blocked for % day(s) (% day(s) remaining) due to % consecutive failed logins.",
  ],
  readOnly: [1290, "The server is running with the % option so it cannot execute this statement"],
  runningTransaction: [
    1568,
    "Transaction characteristics can't be changed while a transaction is in progress",
  ],
  readOnlyTransaction: [1792, "Cannot execute statement in a READ ONLY transaction."],
  unknownWindow: [3579, "Window name '%' is not defined."],
  tableNotLocked: [1100, "Table '%' was not locked with LOCK TABLES"],
  tableReadLocked: [1099, "Table '%' was locked with a READ lock and can't be updated"],
  fileMissing: [1017, "Can't find file: '%'. Put it back from a copy or a backup, or %."],
  fileDamaged: [1033, "Incorrect information in file: '%'"],
  diskFull: [1021, "Disk full (%); waiting for someone to free some space..."],
  libraryExists: [6400, "Library '%.%' already exists"],
  unknownLibrary: [6401, "Library '%.%' does not exist"],
  viewColumns: [
    1353,
    "In definition of view, derived table or common table expression, SELECT list and column names list have different column counts",
  ],
  tooManyAttached: [
    1637,
    "Too many active concurrent transactions: one transaction can use at most % databases of this server",
  ],
} as const satisfies Record<string, readonly [number, string]>;

/** An error as the server words it: `serverError("unknownTableName", "shop", "orders")`. */
export function serverError(
  name: keyof typeof messages,
  ...values: (string | number)[]
): EngineError {
  const [code, text] = messages[name];
  let next = 0;
  return new EngineError(
    text.replace(/%/g, () => String(values[next++] ?? "")),
    code,
  );
}

/** The page finds the failing line by this wording. */
export function syntaxError(sql: string, offset: number): EngineError {
  const near = cut(sql.slice(offset), 80);
  const line = sql.slice(0, offset).split("\n").length;
  return new EngineError(
    "You have an error in your SQL syntax; check the manual that corresponds to your Ostra server " +
      `version for the right syntax to use near '${near}' at line ${line}`,
    1064,
  );
}
