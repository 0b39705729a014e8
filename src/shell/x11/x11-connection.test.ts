import { afterAll, beforeAll, expect, test } from "vitest";
import { provideDisplay, type Display } from "../testing/display";
import { X11Connection } from "./x11-connection";

let display: Display;
beforeAll(async () => {
  display = await provideDisplay();
});
afterAll(() => display.end());

// Other programs close their windows while ours is looked for among them.
test("a window that has just been closed has no properties", async () => {
  const server = await X11Connection.open();
  const closed = 0x1ff_ffff;
  expect(await server.property(closed, "WM_CLASS")).toHaveLength(0);
  server.close();
});
