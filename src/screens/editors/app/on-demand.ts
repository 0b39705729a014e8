import { lazy, type ComponentType } from "react";

/** From when on nobody waits for the window any more, in ms. */
export const quietStart = 1000;

const screens: (() => Promise<unknown>)[] = [];

/**
 * A screen whose code loads soon after the start, or when it is drawn before that. It stands
 * inside a `Suspense`.
 */
export function onDemand<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  let loaded: { default: ComponentType<Props> } | undefined;
  const loading = async () => (loaded ??= { default: await load() });
  screens.push(loading);
  // React waits for a promise, even for a fulfilled one, and then for some 300 ms more.
  const atOnce = { then: (draw: (screen: typeof loaded) => void) => draw(loaded) };
  return lazy(() => (loaded ? (atOnce as ReturnType<typeof loading>) : loading()));
}

/** From then on, each of them is drawn at the first click. */
export function loadScreens(): void {
  for (const load of screens) void load();
}
