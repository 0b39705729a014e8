import { expect, test } from "vitest";
import { documentLayout } from "../../../../documents/model/layout";
import type { OpenDocument } from "../open-document";
import { effectiveZoom } from "./page-zoom";

test.each([
  { fullScreen: true, scrollWidth: 1256, zoom: 1.5 }, // (1256 − 32) / 816
  { fullScreen: true, scrollWidth: 1256, landscape: true, zoom: 1224 / 1056 },
  { fullScreen: true, scrollWidth: 5000, zoom: 3 },
  { fullScreen: true, scrollWidth: 0, zoom: 0.8 }, // not known yet
  { fullScreen: true, scrollWidth: 1256, fitWidth: false, zoom: 0.8 },
  { fullScreen: false, scrollWidth: 1256, zoom: 0.8 },
])("a page is drawn with %o", ({ fullScreen, scrollWidth, fitWidth = true, landscape, zoom }) => {
  const document = {
    editor: { state: { doc: { attrs: { pageLayout: documentLayout({ landscape }) } } } },
    props: { fullScreen },
    view: { zoom: 80, fitWidth, scrollWidth },
  };
  expect(effectiveZoom(document as unknown as OpenDocument)).toBeCloseTo(zoom);
});
