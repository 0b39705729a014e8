// How the text of a document looks on the editing page and on paper, where browsers have
// a style of their own that word processors don't share.

import { documentFontFamily } from "./font-family";

const headings = ":is(h1,h2,h3,h4,h5,h6)";

/** Of text that names no size itself, in points, from level 1. */
export const headingSizes = [24, 19.5, 16, 14, 12, 11];
export const codeFont = "Courier New";
export const codeSize = 10; // points
export const widestPicture = 600; // pixels
export const contentsIndent = 14; // points for each level of a table of contents

/** For the blocks inside the elements that `selector` matches. */
export function blockSizesCss(selector = ""): string {
  return [
    ...headingSizes.map((size, index) => `${selector} h${index + 1}{font-size:${size}pt}`),
    `${selector} pre{font-size:${codeSize}pt}`,
  ].join("\n");
}

/** For the text inside the elements that `selector` matches. */
export function documentTextCss(selector: string): string {
  return [
    `${selector}{tab-size:36pt;font-feature-settings:normal;font-optical-sizing:none;letter-spacing:normal}`,
    `${selector} ${headings}{font-weight:bold;letter-spacing:normal;white-space:pre-wrap;text-wrap:wrap}`,
    `${selector} :is(strong,b){font-weight:bold}`,
    `${selector} :is(code,pre){font-family:${documentFontFamily(codeFont)}}`,
    `${selector} pre{margin:0 0 6pt}`,
    `${selector} hr{margin:8pt 0;border:0;border-top:1px solid #9caaba}`,
    `${selector} th{font-weight:inherit}`,
    `${selector} li::before{line-height:normal}`,
    documentPictureCss(selector),
  ].join("\n");
}

/** Other programs don't turn the photos of a document either. */
export function documentPictureCss(selector: string): string {
  return `${selector} img{image-orientation:none}`;
}
