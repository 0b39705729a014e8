// The application window's page begins here.

import { createRoot } from "react-dom/client";
import "../../look/look.css";
import "./app.css";
import "./section-pages.css";
import { AppRoot } from "./app-root";
import { AppWindow } from "./app-window";

createRoot(document.getElementById("root")!).render(
  <AppRoot app={new AppWindow(window.tamwick)} />,
);

// Nobody waits for an editor's code when a first file opens.
const quietStart = 1000; // ms
setTimeout(
  () =>
    requestIdleCallback(() => {
      void import("../document/document-editor");
      void import("../spreadsheet/spreadsheet-editor");
    }),
  quietStart,
);
