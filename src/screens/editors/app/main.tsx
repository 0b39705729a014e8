// The application window's page begins here.

import { createRoot } from "react-dom/client";
import "../../look/look.css";
import "./app.css";
import { AppRoot } from "./app-root";
import { AppWindow } from "./app-window";

createRoot(document.getElementById("root")!).render(
  <AppRoot app={new AppWindow(window.tamwick)} />,
);
