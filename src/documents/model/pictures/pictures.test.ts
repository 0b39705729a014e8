import sharp from "sharp";
import { describe, expect, test } from "vitest";
import { noisePng, pngHeader, pngOf, smallJpeg, type PngChunk } from "../../testing/pictures";
import { decodeBase64, encodeBase64 } from "./base64";
import { validateNativeRaster } from "./native-raster";
import { pictureInfo } from "./picture-info";
import { rasterContainer } from "./raster-container";

const container = "Choose a readable PNG or JPEG image with a complete supported container.";
const bounds = "Choose a readable PNG or JPEG image up to 32 megapixels.";

const data = (length: number) => new Uint8Array(length).fill(1);
const pixels: PngChunk = ["IDAT", data(9)];
const colors = (count: number): PngChunk => ["PLTE", data(count * 3)];
const end: PngChunk = ["IEND", data(0)];
const palette = (depth: number) => pngHeader(1, 1, [depth, 3, 0]);
const rgb = pngHeader(1, 1);
const grey = pngHeader(1, 1, [8, 0, 0]);

describe("PNG", () => {
  test.each<[string, PngChunk[]]>([
    ["a plain picture", [rgb, pixels, end]],
    ["pixels in several chunks", [rgb, ["tEXt", data(3)], pixels, pixels, ["tIME", data(7)], end]],
    ["a palette of four colours", [palette(2), colors(4), pixels, end]],
    ["a suggested palette", [rgb, colors(200), pixels, end]],
  ])("accepts %s", (_, chunks) => {
    expect(rasterContainer(pngOf(...chunks))).toEqual({ width: 1, height: 1, type: "png" });
  });

  test.each<[string, PngChunk[]]>([
    ["no end", [rgb, pixels]],
    ["no pixels", [rgb, end]],
    ["empty pixels", [rgb, ["IDAT", data(0)], end]],
    ["data in the end", [rgb, pixels, ["IEND", data(1)]]],
    ["text between pixels", [rgb, pixels, ["tEXt", data(3)], pixels, end]],
    ["an unknown critical chunk", [rgb, ["ABCD", data(1)], pixels, end]],
    ["a second header", [rgb, rgb, pixels, end]],
    ["a missing palette", [palette(2), pixels, end]],
    ["a late palette", [rgb, pixels, colors(1), end]],
    ["a palette of five colours in two bits", [palette(2), colors(5), pixels, end]],
    ["a palette of greys", [grey, colors(1), pixels, end]],
    ["sixteen bits of palette", [palette(16), colors(1), pixels, end]],
    ["unknown interlacing", [pngHeader(1, 1, [8, 2, 2]), pixels, end]],
  ])("refuses %s", (_, chunks) => {
    expect(() => rasterContainer(pngOf(...chunks))).toThrow(container);
  });

  test("refuses a byte after the end and a byte changed anywhere", () => {
    const png = pngOf(rgb, ["tEXt", data(3)], pixels, end);
    expect(() => rasterContainer(Uint8Array.of(...png, 0))).toThrow(container);
    for (let i = 0; i < png.length; i += 1)
      expect(() => rasterContainer(png.with(i, png[i] ^ 0x40))).toThrow("Choose a readable PNG");
  });

  test("refuses a size before it looks any further", () => {
    const huge = pngOf(pngHeader(6_000, 6_000, [99, 99, 99]));
    expect(() => rasterContainer(huge)).toThrow(bounds);
    expect(() => rasterContainer(pngOf(pngHeader(0, 1)))).toThrow(bounds);
  });
});

describe("JPEG", () => {
  const frame = [0xff, 0xc0, 0, 11, 8, 0, 2, 0, 3, 1, 7, 0x11, 0]; // 3 × 2 pixels, component 7
  const scan = [0xff, 0xda, 0, 8, 1, 7, 0, 0, 63, 0];
  const eoi = [0xff, 0xd9];
  const jpeg = (...parts: number[][]) => Uint8Array.from([0xff, 0xd8, ...parts.flat()]);

  test("accepts stuffed bytes, restart markers, fill bytes and bytes after the end", () => {
    const pixels = [1, 0xff, 0, 2, 0xff, 0xd0, 3, 0xff, 0xff, 0xff];
    const bytes = jpeg([0xff, 0xfe, 0, 2], frame, scan, pixels, eoi, [1, 2]);
    expect(rasterContainer(bytes)).toEqual({ width: 3, height: 2, type: "jpg" });
  });

  test.each<[string, Uint8Array, string]>([
    ["no scan", jpeg(frame, eoi), container],
    ["two frames", jpeg(frame, frame, scan, eoi), container],
    ["a scan before its frame", jpeg(scan, frame, eoi), container],
    ["a scan of another component", jpeg(frame, scan.with(5, 8), eoi), container],
    ["an end in the middle of the data", jpeg(frame, scan, [1, 2, 3]), container],
    ["a segment beyond the end", jpeg(frame, [0xff, 0xe0, 9, 9]), container],
    ["a height that comes later", jpeg(frame.with(6, 0), scan, eoi), bounds],
  ])("refuses %s", (_, bytes, sentence) => {
    expect(() => rasterContainer(bytes)).toThrow(sentence);
  });

  test("agrees with a real encoder, progressive pictures included", async () => {
    const noise = sharp(noisePng(70, 50));
    for (const progressive of [true, false]) {
      const bytes = await noise.clone().jpeg({ progressive }).toBuffer();
      expect(rasterContainer(bytes)).toEqual({ width: 70, height: 50, type: "jpg" });
    }
  });
});

test("refuses other bytes, and too many", () => {
  expect(() => rasterContainer(data(0))).toThrow(container);
  expect(() => rasterContainer("PNG")).toThrow("within the supported size limit.");
  expect(() => rasterContainer(data(11), { maxBytes: 10 })).toThrow("the supported size limit.");
  expect(() => pictureInfo(data(2 * 1024 * 1024 + 1))).toThrow("picture up to 2 MiB.");
  expect(() => pictureInfo(noisePng(3_000, 3_000).subarray(0, 99))).toThrow("up to 8 megapixels.");
});

test("a document's picture keeps its bytes", () => {
  const bytes = decodeBase64(smallJpeg.slice(smallJpeg.indexOf(",") + 1));
  expect(pictureInfo(bytes)).toEqual({ width: 8, height: 8, type: "jpg", src: smallJpeg });
  for (const length of [0, 1, 2, 3, 4]) {
    const random = crypto.getRandomValues(new Uint8Array(length));
    expect(encodeBase64(random)).toBe(Buffer.from(random).toString("base64"));
    expect(decodeBase64(encodeBase64(random))).toEqual(random);
  }
});

test("a picture to be stored must also decode, to a size within the limits", async () => {
  const png = pngOf(rgb, pixels, end);
  const check = (size?: { width: number; height: number }) =>
    validateNativeRaster(png, { maxDimension: 10 }, async () => size);
  await expect(check({ width: 2, height: 3 })).resolves.toEqual({ width: 2, height: 3 });
  await expect(check()).rejects.toThrow("This image could not be decoded.");
  await expect(check({ width: 11, height: 1 })).rejects.toThrow("exceeds the supported dimensions");
});
