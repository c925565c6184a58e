// The only script of the frame that workers start in. It starts them in the process of that frame, and
// passes on what they and the page say.
addEventListener("message", ({ data: code, ports: [port] }: MessageEvent<string | undefined>) => {
  if (!code) {
    port.postMessage("alive");
    return;
  }
  // Built code has short names, and the scripts that run beside it have such names, too. A module would
  // keep them to itself, but cannot start here.
  const blob = new Blob(["(() => {", code, "\n})()"], { type: "text/javascript" });
  const address = URL.createObjectURL(blob);
  const worker = new Worker(address);
  URL.revokeObjectURL(address);
  worker.onmessage = ({ data }) => port.postMessage({ data });
  worker.onerror = ({ message }) => port.postMessage({ failure: message || "It did not start." });
  port.onmessage = ({ data }: MessageEvent<{ data: unknown } | undefined>) => {
    if (data) worker.postMessage(data.data);
    else worker.terminate();
  };
});
