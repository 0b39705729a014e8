// A picture from the user's disk, ready to stand in a document.

import type { Zezavav } from "../app/zezavav";
import type { Picture } from "../bridge/commands";
import { readRegularFile } from "../files/read-regular-file";
import { chooseFile, examineFile } from "./chosen-files";

const limits = { maxBytes: 2 * 1024 * 1024, maxDimension: 8_000, maxPixels: 8_000_000 };

/** Nothing when the user cancelled. */
export async function choosePicture(zezavav: Zezavav): Promise<Picture | null> {
  const { pictureInfo, validateNativeRaster } = zezavav.services.pictureTools;
  const file = await chooseFile(zezavav, "Insert a local picture", {
    name: "Pictures",
    extensions: ["png", "jpg", "jpeg"],
  });
  if (!file) return null;
  const { maxBytes } = limits;
  const expected = examineFile(file, maxBytes, "Choose a regular PNG or JPEG picture up to 2 MiB.");
  const bytes = readRegularFile(file, { maxBytes, expected });
  const picture = pictureInfo(bytes);
  await validateNativeRaster(bytes, limits);
  // Other programs show a document's photos without the turn that their camera noted.
  const upright = await zezavav.shell.pictures.upright(bytes, maxBytes);
  return upright ? pictureInfo(upright) : picture;
}
