import { expect, onTestFinished, test, vi } from "vitest";
import { SyncRequests } from "./sync-requests";

test("a request that is told to have left after its answer leaves no silent server behind", async () => {
  vi.useFakeTimers({ toFake: ["performance", "setInterval", "setTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  let tellSent = () => {};
  const requests = new SyncRequests(
    { origin: "https://home.example", localAddress: "", networkPolicy: "any", token: "t" },
    {
      interfaces: () => ({}),
      async publicFetch(_, { onSent } = {}) {
        tellSent = () => onSent?.(2);
        return new Response("{}");
      },
      localFetch: () => Promise.reject(new Error("Not asked for.")),
    },
  );
  const answer = await requests.send("/uploads", { method: "POST", body: {} });
  vi.advanceTimersByTime(60_000);
  expect(requests.isServerSilent).toBe(true);
  await answer.text();
  tellSent();
  vi.advanceTimersByTime(60_000);
  expect(requests.isServerSilent).toBe(false);
});
