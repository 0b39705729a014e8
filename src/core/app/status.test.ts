import { expect, test, vi } from "vitest";
import { fake, testZezavav } from "../testing/test-zezavav";
import { broadcast, status } from "./status";

test("a new installation has files, but nothing is open, paired or recovered", () => {
  const { store, zezavav } = testZezavav();
  expect(status(zezavav)).toMatchObject({
    workspace: store.workspace,
    connection: { paired: false },
    recovery: [],
    pdfImporting: false,
    fullScreen: false,
  });
});

test("another account drops what belonged to the last one", () => {
  const close = vi.fn();
  const context = vi.fn();
  const bind = vi.fn();
  const account = { key: "grace", generation: 2 };
  const { window, zezavav } = testZezavav({
    services: {
      attachments: fake({ bind }),
      organizer: fake({ context: () => account }),
      connection: fake({ generation: 2, view: () => fake({ paired: true }) }),
      serverMedia: fake({ context }),
      detachedVideo: fake({ close, state: () => fake({ id: "server-film" }) }),
    },
  });
  Object.assign(zezavav.serverMode, { music: true, video: true });
  broadcast(zezavav);
  expect(zezavav.serverMode).toEqual({ music: false, video: false });
  expect(bind).toHaveBeenCalledWith(account);
  expect(close).toHaveBeenCalled();
  expect(context).toHaveBeenCalled();
  expect(window.sent).toMatchObject([
    { name: "zezavav:status", value: { connection: { paired: true } } },
  ]);
});
