import { createContext, runInContext } from "node:vm";
import { expect, test, vi } from "vitest";
import { channelScript, wayOut } from "./page-channel-script";

test("after a long message that never arrived, the page still hears the next ones", async () => {
  const heard = vi.fn();
  const fail = vi.fn();
  const failure = new Error("The connection was lost.");
  let receive!: (text: string) => void;
  const page = createContext({
    [wayOut]: vi.fn(),
    inspect: (take: typeof receive) => void (receive = take),
    fetch: () => Promise.reject(failure),
    MessageChannel,
    TextDecoder,
    console: { error: fail },
    heard,
  });
  runInContext(`top = globalThis; ${channelScript('pageChannel.on("news", heard)')}`, page);

  receive(JSON.stringify({ kind: "waiting", paths: ["/message-1"] }));
  receive(JSON.stringify({ kind: "message", name: "news", value: "next" }));
  await expect.poll(() => heard.mock.calls).toEqual([["next"]]);
  expect(fail).toHaveBeenCalledExactlyOnceWith(failure);
});
