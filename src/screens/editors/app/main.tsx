// The application window's page begins here.

import { createRoot } from "react-dom/client";
import "../../look/look.css";
import "./app.css";
import "./work-area/section-pages.css";
import { offerTextMenu } from "../../text-menu/text-menu";
import { afterFrame } from "../after-frame";
import { AppRoot } from "./app-root";
import { AppWindow } from "./app-window";
import { FaultBoundary } from "./fault-boundary";
import { loadScreens, quietStart } from "./on-demand";
import { loadEditor } from "./work-area/hosted-screens";

const app = new AppWindow(window.tamwick, loadEditor);

// A screen that fails while it is taken away has no boundary of its own any more.
createRoot(document.getElementById("root")!).render(
  <FaultBoundary>
    <AppRoot app={app} />
  </FaultBoundary>,
);

offerTextMenu();

// While the main process reads the file that the window starts with.
afterFrame(() => void loadEditor("text"))();

// Nobody waits for the code of a screen when it first opens.
setTimeout(() => requestIdleCallback(loadScreens), quietStart);
