// The only script of the frame that workers start in. It starts them in the process of that frame, and
// passes on what they say: straight from them, a loop that prints would leave the page no moment. The page
// speaks to them over a line of its own.
addEventListener("message", ({ data: code, ports }: MessageEvent<string | undefined>) => {
  const [port, line] = ports;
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
  port.onmessage = () => worker.terminate();
  worker.postMessage(undefined, [line]);
});
