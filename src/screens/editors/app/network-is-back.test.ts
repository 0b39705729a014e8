import { expect, onTestFinished, test, vi } from "vitest";
import { fakeTamwick } from "../../testing/fake-tamwick";
import { tellNetworkIsBack } from "./network-is-back";

test("the application hears of a network that is back, as long as it listens", () => {
  const tamwick = fakeTamwick();
  vi.stubGlobal("window", Object.assign(new EventTarget(), { tamwick }));
  onTestFinished(() => void vi.unstubAllGlobals());
  const end = tellNetworkIsBack();
  window.dispatchEvent(new Event("online"));
  end();
  window.dispatchEvent(new Event("online"));
  expect(tamwick.requests.map(({ command }) => command)).toEqual(["networkIsBack"]);
});
