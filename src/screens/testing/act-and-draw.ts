import { act } from "react";

/** For what is drawn a frame after the text that was edited. */
export function actAndDraw(action: () => unknown): Promise<void> {
  return act(async () => {
    await action();
    await new Promise((frame) => requestAnimationFrame(frame));
    await new Promise((task) => setTimeout(task));
  });
}
