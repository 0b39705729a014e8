import { expect, onTestFinished, test, vi } from "vitest";
import { syncRoute } from "../connection/network-route";
import { SyncRequests } from "./sync-requests";

test("a request that is told to have left after its answer leaves no silent server behind", async () => {
  vi.useFakeTimers({ toFake: ["performance", "setInterval", "setTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  let tellSent = () => {};
  const requests = new SyncRequests(
    "t",
    {
      route: () => syncRoute({ origin: "https://home.example", networkPolicy: "any" }, {}),
      async publicFetch(_, { onSent } = {}) {
        tellSent = () => onSent?.(2);
        return new Response("{}");
      },
      localFetch: () => Promise.reject(new Error("Not asked for.")),
    },
    new AbortController().signal,
  );
  const answer = await requests.send("/uploads", { method: "POST", body: {} });
  vi.advanceTimersByTime(60_000);
  expect(requests.isServerSilent).toBe(true);
  await answer.text();
  tellSent();
  vi.advanceTimersByTime(60_000);
  expect(requests.isServerSilent).toBe(false);
});
