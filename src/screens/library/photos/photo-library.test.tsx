// @vitest-environment jsdom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test, vi } from "vitest";
import type { ContentPage } from "../../../core/model/content";
import { button, dialog } from "../../testing/dialog-controls";
import { fakeTamwick } from "../../testing/fake-tamwick";
import { PhotoLibrary } from "./photo-library";

test("a photo stays in sight when the list that was asked for before is here", async () => {
  const rows = [{ key: "pier", name: "Pier.jpg", size: 1 }];
  const page = { rows, folders: [], more: false, nextOffset: 1 };
  const tamwick = fakeTamwick({ photosLocal: () => page });
  Object.assign(window, { tamwick });
  // Neither class exists in jsdom, and the components create both. As these never call back, no
  // tile counts as near and no thumbnail is asked for.
  for (const name of ["IntersectionObserver", "ResizeObserver"])
    vi.stubGlobal(
      name,
      class {
        observe() {}
        disconnect() {}
      },
    );
  const place = document.body.appendChild(document.createElement("div"));
  const root = createRoot(place);
  onTestFinished(async () => {
    await act(async () => root.unmount());
    // The body is shared by the tests of this file, so the element is taken out again, but only
    // after React has unmounted what is in it.
    place.remove();
  });
  await act(async () =>
    root.render(
      <PhotoLibrary serverAvailable={false} connectionGeneration={1} report={() => {}} />,
    ),
  );

  let answer!: (page: ContentPage) => void;
  // The second request stays pending, because its promise hands `resolve` to `answer` instead of
  // calling it. The photo can thus be opened between the refresh and its result.
  tamwick.answer({ photosLocal: () => new Promise((resolve) => (answer = resolve)) });
  await act(async () => button("Refresh photos").click());
  await act(async () => button("Open Pier.jpg").click());
  // The new list is empty, so the grid loses the photo. The viewer must go on showing it from the
  // rows that it was opened with.
  await act(async () => answer({ ...page, rows: [] }));
  expect(dialog()!.textContent).toContain("Pier.jpg");
});
