// The application window's page begins here.

import { flushSync } from "react-dom";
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

const root = createRoot(document.getElementById("root")!);
// At once, so that the main process is asked for the first status before all else.
flushSync(() =>
  root.render(
    // A screen that fails while it is taken away has no boundary of its own any more.
    <FaultBoundary>
      <AppRoot app={app} />
    </FaultBoundary>,
  ),
);

offerTextMenu();

// While the main process reads the file that the window starts with.
afterFrame(() => void loadEditor("text"))();

// Nobody waits for the code of a screen when it first opens.
setTimeout(() => requestIdleCallback(loadScreens), quietStart);
