// The page of the film's own window begins here.

import { createRoot } from "react-dom/client";
import "../look/look.css";
import { VideoWindow } from "./video-window";

createRoot(document.getElementById("root")!).render(<VideoWindow />);
