// The remote pictures of a letter. They are not loaded by the page: once the user wants to see
// them, the main process fetches each and gives it a private address.

import { loadableAddress } from "../../../../core/bridge/page/loadable-address";
import {
  backgroundPictures,
  isPictureAddress,
  mostPictures,
} from "../../../../core/model/mail-pictures";
import { mailDocument } from "./parse-mail-document";

/** From the remote address, as the letter has it, to the private one. */
export type ImageSources = Readonly<Record<string, string>>;

const privateAddress = /^tamwick:\/\/zezavav\/mail-image\/[0-9a-f-]{36}$/;

/** Where all of them are. */
export const imageRoute = () => `${location.origin}/mail-image/`;

/** What the browser loads in place of a remote address. */
export function loadableImage(sources: ImageSources, address: string): string | undefined {
  const source = Object.hasOwn(sources, address) ? sources[address]! : "";
  return privateAddress.test(source) ? location.origin + loadableAddress(source) : undefined;
}

export function remoteImageUrls(html: string): string[] {
  const fragment = mailDocument(html);
  const images = Array.from(fragment.querySelectorAll("img[data-remote-src]"), (image) =>
    image.getAttribute("data-remote-src"),
  );
  const addresses = [...images, ...mailImageSlots(fragment)].filter(isPictureAddress);
  return [...new Set(addresses)].slice(0, mostPictures);
}

/** The backgrounds that styles name by their position. */
export function mailImageSlots(fragment: DocumentFragment): (string | undefined)[] {
  const holder = fragment.querySelector("[data-mail-images]");
  return backgroundPictures(holder?.getAttribute("data-mail-images") ?? "[]");
}
