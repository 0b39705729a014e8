// @vitest-environment jsdom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test, vi } from "vitest";
import { fakeTamwick } from "../../testing/fake-tamwick";
import { PhotoCard } from "./photo-card";

// React logs warnings about act in a test environment unless this global flag is set.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test("a picture is fetched once, when its tile comes near", async () => {
  // The count goes into each address, so a second fetch would show both in the number and in the
  // picture's name.
  let drawn = 0;
  const tamwick = fakeTamwick({ photoThumbnail: () => ({ url: `picture ${++drawn}` }) });
  Object.assign(window, { tamwick });
  let see!: (isNear: boolean) => void;
  // jsdom has no IntersectionObserver. This one keeps the card's callback behind `see`, so the
  // test decides when the tile is near.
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
  await act(async () =>
    root.render(
      <PhotoCard row={{ key: "k", name: "Pier.jpg", size: 1_572_864 }} onOpen={() => {}} />,
    ),
  );
  // Nothing may be fetched before the tile is near. The size is 1,572,864 / 1,048,576 = 1.5.
  expect([drawn, place.textContent]).toEqual([0, "Loading preview…Pier.jpg1.5 MB"]);
  await act(async () => see(true));
  const picture = place.querySelector("img")!;
  expect(picture.src).toContain("picture%201");
  // The tile is still near after the error, so a count of 1 shows that a failed picture is not
  // asked for again.
  await act(async () => picture.dispatchEvent(new Event("error")));
  expect([drawn, place.textContent]).toEqual([1, "Preview unavailablePier.jpg1.5 MB"]);
});
