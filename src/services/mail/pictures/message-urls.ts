// Finds the addresses of a letter's remote pictures. Only tags are read, and no tree is built:
// letters can be large, and the main process has other things to do.

import { Tokenizer, type Token, type TokenHandler } from "parse5";
import { plainLetterHtml } from "../../../core/model/text/letter-html";
import {
  backgroundPictures,
  isPictureAddress,
  mostPictures,
} from "../../../core/model/mail-pictures";

/** In the order of the text, each once. */
export function messageUrls(html: string | null | undefined): Set<string> {
  const found = new Set<string>();
  const nothing = () => {};
  const tags: TokenHandler = {
    onStartTag({ tagName, attrs }) {
      for (const address of picturesOf(tagName, attrs))
        if (address !== undefined && found.size < mostPictures) found.add(address);
    },
    onEndTag: nothing,
    onComment: nothing,
    onDoctype: nothing,
    onCharacter: nothing,
    onNullCharacter: nothing,
    onWhitespaceCharacter: nothing,
    onEof: nothing,
  };
  new Tokenizer({}, tags).write(plainLetterHtml(html ?? ""), true);
  return found;
}

function picturesOf(tagName: string, attributes: Token.Attribute[]): (string | undefined)[] {
  return attributes.flatMap(({ name, value }) => {
    if (name === "data-mail-images") return backgroundPictures(value);
    const isSource = tagName === "img" && name === "data-remote-src";
    return isSource && isPictureAddress(value) ? [value] : [];
  });
}
