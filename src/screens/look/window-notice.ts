// The window's one message line, as dialogs see it. A dialog covers the line, so
// it shows the messages that come while it is open.

import { createContext } from "react";

export const WindowNotice = createContext("");

/** Empties the line. */
export const ClearNotice = createContext(() => {});
