// The application window's page begins here.

import { createRoot } from "react-dom/client";
import "../../look/look.css";
import { AppRoot } from "./app-root";

createRoot(document.getElementById("root")!).render(<AppRoot />);
