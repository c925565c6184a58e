/** The languages of code blocks: "ostra" is the server's SQL, "sql" that of SQLite. */
export const editorLanguages = [
  "text",
  "typescript",
  "javascript",
  "ostra",
  "sql",
  "python",
  "json",
  "markdown",
  "vyr",
  "xml",
  "ini",
] as const;

export type EditorLanguage = (typeof editorLanguages)[number];

/** Links into the online documentation, by caption. */
export const helpLinks: ReadonlyMap<string, string> = new Map([
  [
    "Release Notes",
    import.meta.env?.VITE_RELEASE_NOTES_URL ?? "https://docs.example.com/release-notes",
  ],
]);
