// The whole document of a letter's frame. Its own policy admits no script and no address but
// those of pictures that the main process serves.

import { calmEffects } from "./calm-effects";
import { imageRoute, type ImageSources } from "./remote-images";
import { sanitizeMailHtml } from "./sanitize-mail-html";

const policy = () =>
  [
    "default-src 'none'",
    `img-src data: ${imageRoute()}`,
    "style-src 'unsafe-inline'",
    "script-src 'none'",
    "form-action 'none'",
    "base-uri 'none'",
  ].join("; ");

/**
 * All windows are drawn by one process, which some effects would keep busy for good. What is
 * important in the first layer counts before everything but the elements' own styles. What an
 * animation brings to sight is there at once.
 */
const calmStyle = `
  @layer calm {
    *, *::before, *::after {
      ${Object.entries(calmEffects)
        .map(([name, value]) => `${name}: ${value} !important;`)
        .join(" ")}
    }
  }`;

const everyStyle = `
  html, body { margin: 0; padding: 0; color: #17243a; background: #fff; }
  [hidden] { display: none !important; }
  img { max-width: 100%; height: auto; }`;

/** For letters that the server has written anew. */
const nativeStyle = `${everyStyle}
  body { font: 14px/1.5 Arial, sans-serif; }
  a, p, li, blockquote { overflow-wrap: anywhere; }
  pre { white-space: pre-wrap; overflow-wrap: anywhere; }
  .mail-image-placeholder { display: inline-block; color: #64748b; font-size: 12px; }`;

const usualStyle = `${everyStyle}
  *, *::before, *::after { box-sizing: border-box; }
  body { font: 14px/1.5 system-ui, sans-serif; overflow-wrap: break-word; }
  table { max-width: 100%; }
  td, th { overflow-wrap: break-word; }
  pre { white-space: pre-wrap; }
  .mail-image-placeholder { display: inline-block; padding: 2px 6px; border-radius: 4px; color: #64748b; background: #f1f5f9; font-size: 12px; }
  .mail-image-placeholder:empty { display: none; }`;

const frameStyle = `
  html, body { overflow: hidden !important; overscroll-behavior-x: none; touch-action: pan-x pan-y pinch-zoom; }
  body { display: flow-root; }`;

/** `style` comes last in the head. */
export function mailFrameDocument(html: string, sources: ImageSources, style = ""): string {
  const { fragment, native } = sanitizeMailHtml(html, sources);
  const route = imageRoute();
  for (const image of fragment.querySelectorAll("img[src]")) {
    if (!image.getAttribute("src")!.startsWith(route)) continue;
    image.setAttribute("loading", "lazy");
    image.setAttribute("decoding", "async");
  }
  const body = fragment.ownerDocument.createElement("body");
  body.append(fragment);
  return [
    '<!doctype html><html tabindex="0"><head><meta charset="utf-8">', // keys can scroll it
    `<meta http-equiv="Content-Security-Policy" content="${policy()}">`,
    '<meta name="viewport" content="width=device-width, initial-scale=1">',
    `<style>${calmStyle}</style>`,
    `<style>${native ? nativeStyle : usualStyle}</style><style>${frameStyle}</style>`,
    `${style && `<style>${style}</style>`}</head>${body.outerHTML}</html>`,
  ].join("");
}
