// @vitest-environment jsdom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test, vi } from "vitest";
import { fakeTamwick } from "../../testing/fake-tamwick";
import { PhotoCard } from "./photo-card";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test("a picture that is gone from memory is drawn anew, but not for ever", async () => {
  let drawn = 0;
  const tamwick = fakeTamwick({ photoThumbnail: () => ({ url: `picture ${++drawn}` }) });
  Object.assign(window, { tamwick });
  let see!: (isNear: boolean) => void;
  vi.stubGlobal(
    "IntersectionObserver",
    class {
      constructor(tell: (entries: { isIntersecting: boolean }[]) => void) {
        see = (isIntersecting) => tell([{ isIntersecting }]);
      }
      observe() {}
      disconnect() {}
    },
  );
  const place = document.createElement("ul");
  const root = createRoot(place);
  onTestFinished(() => act(async () => root.unmount()));
  const draw = (attempt: number) =>
    act(async () =>
      root.render(
        <PhotoCard
          row={{ key: "k", name: "Pier.jpg", size: 1_572_864 }}
          attempt={attempt}
          onOpen={() => {}}
        />,
      ),
    );
  const picture = () => place.querySelector("img");
  const fire = (event: string) => act(async () => picture()!.dispatchEvent(new Event(event)));

  await draw(1);
  expect([drawn, place.textContent]).toEqual([0, "Loading preview…Pier.jpg1.5 MB"]);
  await act(async () => see(true));
  expect(picture()!.src).toContain("picture%201");
  await act(async () => see(false));
  await fire("error");
  expect(drawn).toBe(1); // out of sight
  await act(async () => see(true));
  await fire("load");
  for (let i = 0; i < 3; i += 1) await fire("error");
  expect([drawn, place.textContent]).toEqual([4, "Preview unavailablePier.jpg1.5 MB"]);
  await draw(2); // the user pressed "Refresh photos"
  expect([drawn, picture()!.src]).toEqual([5, expect.stringContaining("picture%205")]);
});
