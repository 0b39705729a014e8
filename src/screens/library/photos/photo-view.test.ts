/*
 * Checks the room that drawnPhoto gives one 4000 × 3000 photo. A 1000 × 600 area leaves 976 × 576
 * inside its border, so the height decides: 576 / 3000 = 0.192, hence 768 × 576.
 */
import { expect, test } from "vitest";
import { drawnPhoto } from "./photo-view";

const photo = { width: 4000, height: 3000 };
const area = { width: 1000, height: 600 };

test.each([
  ["before the area is measured", { area: undefined, rotation: 0, zoom: 1 }, 420, 315],
  ["to fit the area", { area, rotation: 0, zoom: 1 }, 768, 576],
  ["turned, to fit again", { area, rotation: 90, zoom: 1 }, 432, 576],
  ["twice as large", { area, rotation: 180, zoom: 2 }, 1536, 1152],
  [
    "never larger than it is",
    { area: { width: 9000, height: 9000 }, rotation: 0, zoom: 1 },
    4000,
    3000,
  ],
])("a photo is drawn %s", (_, view, width, height) => {
  const { stage } = drawnPhoto(photo, view);
  expect([Math.round(stage.width), Math.round(stage.height)]).toEqual([width, height]);
});
