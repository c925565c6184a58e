/** All that the host calls in a page. The build makes one script of this folder. */
export { introducePage } from "./first-page";
export { connectPort } from "./port";
export { openSurface } from "./surface";
