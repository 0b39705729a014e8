import { lazy, type ComponentType } from "react";

/** A screen whose code loads when it is first drawn. It stands inside a `Suspense`. */
export function onDemand<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  return lazy(async () => ({ default: await load() }));
}
