import { afterEach, expect, test, vi } from "vitest";
import { dateAndTime } from "./date-and-time";

afterEach(() => void vi.unstubAllEnvs());

test("a time is written as the clocks show it where the computer is now", () => {
  const noon = Date.UTC(2026, 0, 2, 12, 30);
  const shown = ["Asia/Tokyo", "America/New_York"].map((zone) => {
    vi.stubEnv("TZ", zone);
    return dateAndTime.format(noon).replace("\u202f", " ");
  });
  expect(shown).toEqual(["Jan 2, 2026, 9:30 PM", "Jan 2, 2026, 7:30 AM"]);
});
