import { afterEach, expect, test, vi } from "vitest";
import { nameTimeZone } from "./time-zone";

afterEach(() => vi.unstubAllEnvs());

const zone = () => Intl.DateTimeFormat().resolvedOptions().timeZone;
vi.stubEnv("TZ", undefined);
const systemZone = zone();

test.each([
  [":/etc/localtime", systemZone],
  ["/usr/share/zoneinfo/Europe/Vienna", "Europe/Vienna"],
  [":Asia/Tokyo", "Asia/Tokyo"], // is understood as it is
])("where TZ is %s, the time is that of %s", (TZ, expected) => {
  vi.stubEnv("TZ", TZ);
  nameTimeZone();
  expect(zone()).toBe(expected);
});
