import type { NetworkInterfaceInfo } from "node:os";
import { expect, test } from "vitest";
import { privateAddress, syncRoute, validMask, validOrigin } from "./network-route";

const home = (address: string, netmask = "255.255.255.0", internal = false) => ({
  lan: [{ address, netmask, internal, family: "IPv4" } as NetworkInterfaceInfo],
});
const settings = { origin: "https://Home.Example.org:443/", localAddress: "192.168.1.244" };

test.each([
  ["at home", home("192.168.1.7"), "192.168.1.244"],
  ["in a wide network", home("192.168.9.9", "255.255.0.0"), "192.168.1.244"],
  ["elsewhere", home("192.168.2.7"), null],
  ["with a mask full of holes", home("192.168.1.7", "255.0.255.0"), null],
  ["with no mask at all", home("192.168.1.7", "0.0.0.0"), null],
  ["with a public address", home("203.0.113.7", "255.255.255.0"), null],
  ["on this computer alone", home("192.168.1.7", "255.255.255.0", true), null],
  ["without a network", {}, null],
])("the home address is used %s: %#", (_, interfaces, address) => {
  const origin = "https://home.example.org";
  expect(syncRoute({ ...settings, networkPolicy: "any" }, interfaces)).toEqual({
    allowed: true,
    mode: "any",
    origin,
    address,
  });
  const route = syncRoute(settings, interfaces);
  if (address) expect(route).toEqual({ allowed: true, mode: "home", origin, address });
  else expect(route).toMatchObject({ allowed: false, mode: "home" });
});

test.each([
  "http://home.example.org",
  "https://home.example.org/files",
  "https://user@home.example.org",
  "https://home.example.org/?a",
  "https://home.example.org/#a",
  "home.example.org",
])("%s is no server to trust", (origin) => {
  expect(() => syncRoute({ origin, networkPolicy: "any" }, {})).toThrow(
    "Zezavav sync requires a trusted HTTPS server address.",
  );
});

test("addresses and masks are read as they stand", () => {
  const isPrivate = ["10.0.0.1", "172.16.0.1", "172.31.255.255", "192.168.0.1"];
  const isNot = [
    "192.168.1.010",
    "172.32.0.1",
    "127.0.0.1",
    "169.254.10.1",
    "10.0.0",
    "10.0.0.256",
  ];
  expect(isPrivate.filter(privateAddress)).toEqual(isPrivate);
  expect(isNot.filter(privateAddress)).toEqual([]);
  const masks = ["255.255.255.255", "128.0.0.0", "255.255.240.0"];
  expect(masks.filter(validMask)).toEqual(masks);
});

test.each([
  ["https://home.example.org", true],
  ["http://192.168.1.2:8080", true],
  ["http://localhost", true],
  ["http://home.example.org", false],
  ["https://home.example.org/", false],
  ["https://home.example.org:443", false],
])("sync accepts %s: %s", (origin, isValid) => {
  if (isValid) expect(validOrigin(origin)).toBe(origin);
  else expect(() => validOrigin(origin)).toThrow("Use HTTPS, localhost, or a private IPv4");
});
