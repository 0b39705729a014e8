// How the window's screens reach the one `AppWindow`.

import { createContext, useContext, useSyncExternalStore } from "react";
import type { AppWindow, WindowState } from "./app-window";

export const AppContext = createContext<AppWindow | null>(null);

export function useApp(): AppWindow {
  const app = useContext(AppContext);
  if (!app) throw new Error("This screen stands outside the application window.");
  return app;
}

/** Redraws when the selected value changes. `select` must not make a new record each time. */
export function useWindowState<Value>(select: (state: WindowState) => Value): Value {
  const app = useApp();
  return useSyncExternalStore(app.subscribe, () => select(app.state));
}
