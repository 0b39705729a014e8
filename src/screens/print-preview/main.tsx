// The page of the print preview begins here.

import { createRoot } from "react-dom/client";
import "../look/look.css";
import { PrintPreview } from "./print-preview";

createRoot(document.getElementById("root")!).render(<PrintPreview />);
