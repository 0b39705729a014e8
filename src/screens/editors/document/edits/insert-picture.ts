import { zezavavRequest } from "../../../zezavav-request";
import type { OpenDocument } from "../open-document";
import { insertBlock } from "./insert-block";

/** Asks for a picture and puts it where the selection is by then. */
export async function insertPicture({ editor }: OpenDocument): Promise<void> {
  const picture = await zezavavRequest("picture");
  if (!picture) return;
  const { src, width, height } = picture;
  await decode(src);
  if (!editor.isDestroyed) insertBlock(editor, "image", { src, width, height });
}

async function decode(src: string) {
  const image = new Image();
  image.src = src;
  try {
    await image.decode();
  } catch {
    throw new Error("This picture cannot be decoded.");
  }
}
