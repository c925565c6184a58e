import { readdirSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";

const app = "protocol page/base page/messaging page/reference page/themes page/controls page/app";
const feature = `${app} page/main`;
const byEvents = "Features reach each other by events of the hub.";
const ownWindow = "This window has a page of its own, on top of page/app.";

/** What each folder may use besides itself, and the way out. One that is missing may use nothing. */
const layers = {
  protocol: ["", "It serves all programs and knows none of them: pass the value in."],
  windowing: ["protocol", "It knows none of our windows: pass it in through the options of Shell."],
  src: [
    "protocol windowing",
    "Page and backend are reached by message: share records in protocol/.",
  ],
  shell: ["protocol", "The backend is a program of its own: put shared records into protocol/."],
  "page/base": ["protocol", "It serves every page folder: move the code up or pass the value in."],
  "page/messaging": [
    "protocol page/base",
    "It knows no screen: raise an event of the hub instead.",
  ],
  "page/parsing": ["protocol page/base page/reference", "A worker has no page: pass the text in."],
  "page/controls": [
    "protocol page/base page/messaging page/reference",
    "A control knows no feature: take the value as a property.",
  ],
  "page/app": [app, "It knows no feature: page/start.tsx hands them in."],
  "page/main": [`${app} page/parsing`, "Raise an event of the hub, or add a field to Feature."],
  "page/admin": [feature, byEvents],
  "page/cloud": [feature, byEvents],
  "page/designers": [feature, byEvents],
  "page/rest": [
    `${feature} shell/lib/ostrash/plugins/kalo_plugin/sdk`,
    `${byEvents} The login speaks as exported code does, with the classes of the SDK.`,
  ],
  "page/migration": [app, ownWindow],
  "page/file-viewer": [app, ownWindow],
};

const shared = "What several rooms need belongs into the lowest of them.";

/** The rooms of the largest folders from the ground up, and the way out. Each may use those before it. */
const houses = {
  "shell/lib/ostrash/engines/ostra/": {
    errors: shared,
    types: "A type knows no SQL: what reads or writes that belongs into a room above.",
    reading: "The reader knows nothing but the text: leave the question to the translator.",
    pieces: "A piece knows its value alone: what looks for names belongs into translating/.",
    functions: "What a function asks the session stands in FunctionContext.",
    translating: "What the translator asks the session stands in Surroundings.",
    storage: "The files know no session: pass the value in.",
    session: "What the rooms above do for a session stands in Above.",
    system: shared,
    running: shared,
    managing: shared,
    sample: shared,
  },
  "page/main/": {
    connections: "It knows nothing that is open: raise an event of the hub.",
    results: "What a result asks its owner stands in ResultHandlers.",
    editor: "What the editor asks its owner stands in CodeEditorProperties.",
    documents: "What the kinds of documents do each for themselves stands in OpenDocument.",
    feature: shared,
    workspaces: byEvents,
    "side-bar": byEvents,
    debugger: byEvents,
    frame: shared,
  },
};

/** What keeps a file in a room from using another one, if anything does. */
function wayDown(file, path) {
  const house = Object.keys(houses).find((one) => file.startsWith(one));
  if (!house || !`${path}/`.startsWith(house)) return undefined;
  const rooms = houses[house];
  const [room, other] = [file, path].map((one) => one.slice(house.length).split(/[/.]/)[0]);
  const below = Object.keys(rooms).slice(0, Object.keys(rooms).indexOf(room) + 1);
  return below.includes(other) ? undefined : rooms[room];
}

/** The imports that lead where they may not. Tests may look at everything. */
export function forbiddenImports(root) {
  const programs = ["protocol", "windowing", "src", "shell", "page"];
  const files = programs
    .flatMap((name) =>
      readdirSync(join(root, name), { recursive: true }).map((f) => `${name}/${f}`),
    )
    .map((file) => file.replaceAll("\\", "/"))
    .filter((file) => /\.tsx?$/.test(file) && !/\.test\.tsx?$/.test(file));
  return files.flatMap((file) => {
    const folder = /^(page\/[^/]+|[^/]+)\//.exec(file)[1];
    const [others, wayOut] = layers[folder] ?? [
      "",
      "Give this folder its line in scripts/layers.mjs.",
    ];
    const allowed = [folder, ...others.split(" ")];
    const text = readFileSync(join(root, file), "utf8");
    return [...text.matchAll(/(?:from|import)[ (]\s*"(\.[^"]+)"/g)]
      .map(([, path]) => join(dirname(file), path).replaceAll("\\", "/"))
      .filter((path) => programs.includes(path.split("/")[0]))
      .flatMap((path) => {
        const isOpen = allowed.some((place) => `${path}/`.startsWith(`${place}/`));
        const reason = isOpen ? wayDown(file, path) : wayOut;
        return reason ? `${file} uses ${path}: ${reason}` : [];
      });
  });
}
