import type { Editor } from "@tiptap/core";
import type { Picture } from "../../../../core/bridge/commands";
import { zezavavRequest } from "../../../zezavav-request";
import type { OpenDocument } from "../open-document";
import { insertBlock } from "./insert-block";

/** Asks for a picture and puts it where the selection is by then. */
export async function insertPicture({ editor }: OpenDocument): Promise<void> {
  const picture = await zezavavRequest("picture");
  if (picture) await placePicture(editor, picture);
}

/** Where the selection is once the picture has proved to be one. */
export async function placePicture(editor: Editor, { src, width, height }: Picture) {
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
