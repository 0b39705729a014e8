import sharp from "sharp";
import { expect, test } from "vitest";
import { pictures } from "./pictures";

const picture = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: "#369" } });
const halve = ({ width, height }: { width: number; height: number }) => ({
  width: width / 2,
  height: height / 2,
});

test("turns a camera's picture upright and scales it", async () => {
  const photo = await picture(60, 40).withMetadata({ orientation: 6 }).jpeg().toBuffer();
  expect(await pictures.size(photo)).toEqual({ width: 40, height: 60 });
  const small = await pictures.scale(photo, halve);
  expect(await sharp(small).metadata()).toMatchObject({ format: "png", width: 20, height: 30 });
});

test("draws only those photos anew whose pixels stand sideways", async () => {
  const photo = (orientation: number) =>
    picture(60, 40).withMetadata({ orientation }).jpeg().toBuffer();
  const turned = await pictures.upright(await photo(6), 10_000);
  expect(await sharp(turned).metadata()).toMatchObject({ format: "jpeg", width: 40, height: 60 });
  expect((await sharp(turned).metadata()).orientation).toBeUndefined();
  expect(await pictures.upright(await photo(1), 10_000)).toBeUndefined();
});

test("decodes neither damaged nor oversized pictures", async () => {
  // Noise, so that half of the file lacks half of the picture.
  const noise = Buffer.from(Array.from({ length: 90 * 90 * 3 }, (_, i) => (i * i * 7919) >> 5));
  const whole = await sharp(noise, { raw: { width: 90, height: 90, channels: 3 } })
    .png()
    .toBuffer();
  expect(await pictures.size(whole.subarray(0, whole.length / 2))).toBeUndefined();
  expect(await pictures.scale(Buffer.from("no picture"), halve)).toBeUndefined();
  expect(await pictures.size(whole, { pixels: 8_000 })).toBeUndefined();
  expect(await pictures.size(whole, { pixels: 8_100 })).toEqual({ width: 90, height: 90 });
});
