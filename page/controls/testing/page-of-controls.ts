import { installControls } from "../install-controls";

// Every test of a component runs on a page that was started like the application's own.
installControls();
