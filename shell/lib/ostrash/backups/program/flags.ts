/** Tells the backend's program that it was started as `ostrabackup`. */
export const backupProgramFlag = "--ostrabackup";

/** Stops the work when whoever has started it goes. */
export const attendedFlag = "--attended";
