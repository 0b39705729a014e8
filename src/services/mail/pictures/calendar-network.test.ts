import path from "node:path";
import { expect, test } from "vitest";
import { hasHomeNetwork, inHomeNetwork } from "../../../testing/home-network";
import { calendarRequest, calendarURL } from "./calendar-network";

test.each([
  ["HTTPS://News.example:443/%7Ea?b", "https://news.example/%7Ea?b"],
  ["webcal://news.example/", "https://news.example/"],
  ["http://news.example/", "must use HTTPS"],
  ["https://ada@news.example/", "must use HTTPS"],
  ["https://news.example/#top", "must use HTTPS"],
  ["https://news.example:8443/", "must use HTTPS"],
  [`https://news.example/${"a".repeat(4_000)}`, "must use HTTPS"],
  ["/news", "Enter a valid"],
])("%.40s: %s", (address, outcome) => {
  if (outcome.startsWith("https:")) expect(calendarURL(address).href).toBe(outcome);
  else expect(() => calendarURL(address)).toThrow(outcome);
});

test("a name that nobody answers for ends with the request", async () => {
  const lookup = () => new Promise<never>(() => {});
  const asked = calendarRequest("https://a.example", { signal: AbortSignal.timeout(10), lookup });
  await expect(asked).rejects.toThrow("timeout");
});

// Some containers allow no network of one's own: the table of addresses is tried everywhere.
test.skipIf(!hasHomeNetwork)("only public hosts are reached, under their own names", async () => {
  const program = path.join(import.meta.dirname, "testing/strangers-network.ts");
  const { outcomes, asked } = JSON.parse(await inHomeNetwork(program));
  const refused = "Calendar address must resolve to a public server";
  expect(outcomes).toEqual({
    public: "200 a picture",
    large: "Provider response exceeds size limit",
    oneOfBoth: refused,
    home: refused,
    neighbour: refused,
    homeByAddress: refused,
    thisComputer: refused,
    inOneNumber: refused,
    mapped: refused,
    otherName: expect.stringContaining("other.example"),
  });
  expect(asked).toEqual(["5.6.7.8/", "5.6.7.8/large"]);
});
