import { lazy, type ComponentType } from "react";

/** From when on nobody waits for the window any more, in ms. */
export const quietStart = 1000;

const likely: (() => Promise<unknown>)[] = [];

/**
 * A screen whose code loads when it is first drawn. It stands inside a `Suspense`. One that
 * `isLikely` may load before, and is then drawn at once.
 */
export function onDemand<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  { isLikely = false } = {},
) {
  let loaded: { default: ComponentType<Props> } | undefined;
  const loading = async () => (loaded ??= { default: await load() });
  if (isLikely) likely.push(loading);
  // React waits for a promise, even for a fulfilled one, and then for some 300 ms more.
  const atOnce = { then: (draw: (screen: typeof loaded) => void) => draw(loaded) };
  return lazy(() => (loaded ? (atOnce as ReturnType<typeof loading>) : loading()));
}

export function loadLikelyScreens(): void {
  for (const load of likely) void load();
}
