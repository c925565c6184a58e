import { serveLanguageRequests } from "./language-requests";

/** The background worker of the page in which both SQL dialects are read. */
serveLanguageRequests({
  post: (message) => self.postMessage(message),
  onMessage: (listener) => self.addEventListener("message", ({ data }) => listener(data)),
});
