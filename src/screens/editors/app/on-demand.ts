import { createElement, useEffect, useState, type ComponentType } from "react";

/** From when on nobody waits for the window any more, in ms. */
export const quietStart = 1000;

const screens: (() => Promise<unknown>)[] = [];

/**
 * A screen whose code loads soon after the start, or when it is drawn before that. React's own
 * `lazy` would show it some 300 ms later.
 */
export function onDemand<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  let screen: ComponentType<Props> | undefined;
  const loading = async () => (screen ??= await load());
  screens.push(loading);
  function OnDemand(props: Props) {
    const [outcome, settle] = useState<{ failure?: unknown }>({});
    useEffect(() => {
      if (!screen)
        loading().then(
          () => settle({}),
          (failure: unknown) => settle({ failure }),
        );
    }, []);
    if ("failure" in outcome) throw outcome.failure;
    return screen ? createElement(screen, props) : null;
  }
  return Object.assign(OnDemand, { load: loading });
}

/** From then on, each of them is drawn at the first click. */
export function loadScreens(): void {
  for (const load of screens) void load();
}
