// Finds the addresses of a letter's remote pictures. Only tags are read, and no tree is built:
// letters can be large, and the main process has other things to do.

import { Tokenizer, TokenizerMode, type Token, type TokenHandler } from "parse5";
import {
  backgroundPictures,
  isPictureAddress,
  mostPictures,
} from "../../../core/model/mail-pictures";

/** What stands in these elements is text, also where it looks like tags. */
const textElements = new Map<string, Tokenizer["state"]>([
  ["title", TokenizerMode.RCDATA],
  ["textarea", TokenizerMode.RCDATA],
  ["style", TokenizerMode.RAWTEXT],
  ["xmp", TokenizerMode.RAWTEXT],
  ["iframe", TokenizerMode.RAWTEXT],
  ["noembed", TokenizerMode.RAWTEXT],
  ["noframes", TokenizerMode.RAWTEXT],
  ["script", TokenizerMode.SCRIPT_DATA],
  ["plaintext", TokenizerMode.PLAINTEXT],
]);

/** In the order of the text, each once. */
export function messageUrls(html: string | null | undefined): Set<string> {
  const found = new Set<string>();
  const nothing = () => {};
  const tags: TokenHandler = {
    onStartTag({ tagName, attrs }) {
      for (const address of picturesOf(tagName, attrs))
        if (address !== undefined && found.size < mostPictures) found.add(address);
      tokenizer.state = textElements.get(tagName) ?? tokenizer.state;
    },
    onEndTag: nothing,
    onComment: nothing,
    onDoctype: nothing,
    onCharacter: nothing,
    onNullCharacter: nothing,
    onWhitespaceCharacter: nothing,
    onEof: nothing,
  };
  const tokenizer = new Tokenizer({}, tags);
  tokenizer.write(html ?? "", true);
  return found;
}

function picturesOf(tagName: string, attributes: Token.Attribute[]): (string | undefined)[] {
  return attributes.flatMap(({ name, value }) => {
    if (name === "data-mail-images") return backgroundPictures(value);
    const isSource = tagName === "img" && name === "data-remote-src";
    return isSource && isPictureAddress(value) ? [value] : [];
  });
}
