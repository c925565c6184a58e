import { connect, type IpcNetConnectOpts, type TcpNetConnectOpts } from "node:net";

/** Why no window can be shown, or nothing when one can. */
export async function missingDisplay(
  { DISPLAY, WAYLAND_DISPLAY }: NodeJS.ProcessEnv,
  platform: string = process.platform,
) {
  if (platform !== "linux" || WAYLAND_DISPLAY) return undefined;
  if (!DISPLAY) return "No display";
  return (await answers(DISPLAY)) ? undefined : `The display ${DISPLAY} does not answer`;
}

/** A display reads "host:number.screen"; without a host it is a socket of this machine. */
async function answers(display: string) {
  const [, host, number] = /^(.*):(\d+)(?:\.\d+)?$/.exec(display) ?? [];
  if (number === undefined) return false;
  if (host && host !== "unix") return canConnect({ host, port: 6000 + Number(number) });
  const path = `/tmp/.X11-unix/X${number}`;
  // Some servers listen on the abstract name alone.
  return (await canConnect({ path })) || (await canConnect({ path: `\0${path}` }));
}

function canConnect(target: IpcNetConnectOpts | TcpNetConnectOpts) {
  return new Promise<boolean>((resolve) => {
    const socket = connect({ ...target, timeout: 3000 });
    const finish = (connected: boolean) => {
      socket.destroy();
      resolve(connected);
    };
    socket.once("connect", () => finish(true));
    socket.once("timeout", () => finish(false));
    socket.once("error", () => finish(false));
  });
}
