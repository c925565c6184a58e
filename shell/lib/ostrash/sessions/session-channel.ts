/** Tells the program that it was started to hold a database session. */
export const sessionProcessFlag = "--database-session";
