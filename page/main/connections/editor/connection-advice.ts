import { type ConnectionDetails, DBType, ResponseError } from "../../../base";

/**
 * What the user can do about a connection that doesn't open, as a paragraph to put under the error.
 * Nothing when there is no advice.
 */
export function connectionAdvice(error: unknown, { dbType, options }: ConnectionDetails): string {
  const text = messages(error);
  const code = errorCode(error);
  const advice = advices.find((candidate) => {
    const isOfType = candidate.dbType === undefined || candidate.dbType === dbType;
    return isOfType && (candidate.codes?.includes(code ?? -1) || candidate.text?.test(text));
  });
  return advice ? `\n\n${advice.say(options)}` : "";
}

interface Advice {
  dbType?: DBType;
  codes?: number[];
  text?: RegExp;
  say(options: ConnectionDetails["options"]): string;
}

const advices: Advice[] = [
  {
    codes: [1045],
    say: ({ user }) =>
      `Check the user name and type the password for "${user}" again. A stored password that is out of date can be removed with "Clear Password" in the connection's settings.`,
  },
  {
    codes: [1862],
    say: () => "Open the connection: you are asked for a new password there.",
  },
  {
    codes: [1044, 1049],
    say: () => "Change or clear the default schema in the connection's settings.",
  },
  {
    dbType: DBType.Ostra,
    codes: [2002, 2003, 2005],
    say: ({ socket }) =>
      socket
        ? "Check that the server is running and listens on that socket."
        : "Check that the server is running, and that the host name and port are right.",
  },
  {
    dbType: DBType.Sqlite,
    text: /not a database|malformed/,
    say: () => "Choose a file in SQLite format. It may also be damaged or encrypted.",
  },
  {
    dbType: DBType.Sqlite,
    text: /There is no database file/,
    say: () =>
      "Opening the connection creates an empty database there if the folder exists. If yours exists already, check its path and that its drive is connected.",
  },
  {
    dbType: DBType.Sqlite,
    text: /ENOENT|no database file/,
    say: () =>
      "Check that the folder exists and its drive is connected, or choose the file in the connection's settings.",
  },
  {
    dbType: DBType.Sqlite,
    text: /EACCES|EPERM|EROFS|EEXIST|readonly|unable to open/,
    say: () => "Check that you may read and write the file and its folder.",
  },
  {
    dbType: DBType.Sqlite,
    text: /locked/,
    say: () => "Another program is writing to the file. Try again when it is done.",
  },
];

function messages(error: unknown): string {
  return error instanceof Error ? `${error.message}\n${messages(error.cause)}` : "";
}

function errorCode(error: unknown): number | undefined {
  if (error instanceof ResponseError) return error.info.requestState.code;
  return error instanceof Error ? errorCode(error.cause) : undefined;
}
