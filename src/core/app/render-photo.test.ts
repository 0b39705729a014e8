import sharp from "sharp";
import { expect, test } from "vitest";
import { pictures } from "../../shell/pictures";
import { renderPhoto } from "./render-photo";

const photo = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: "#135" } })
    .jpeg()
    .toBuffer();

test.each([
  ["twice too wide", [200, 60], [100, 30]],
  ["too high", [3, 400], [1, 100]], // never less than one pixel
  ["small enough", [40, 30], [40, 30]],
])("a photo that is %s fits", async (_, [width, height], size) => {
  const { bytes, size: original } = await renderPhoto(pictures, await photo(width, height), 100);
  expect(original).toEqual({ width, height });
  const rendered = await sharp(bytes).metadata();
  expect([rendered.format, rendered.width, rendered.height]).toEqual(["png", ...size]);
});

test("what is no photo is refused", async () => {
  await expect(renderPhoto(pictures, Buffer.from("words"))).rejects.toThrow(/could not be decoded/);
});
