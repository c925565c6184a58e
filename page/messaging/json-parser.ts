import { keysOf, readJson } from "../../protocol/exact-json";

/** Reads what the backend and servers send, with every digit of their whole numbers. */
export const JsonParser = { parseJson: readJson, keysOf };
