// Colours, font, size and ligatures of text. What HTML says in another notation is
// brought into that of documents, and what they can't hold is left out.

import {
  BackgroundColor,
  Color,
  FontFamily,
  FontSize,
  TextStyle as ToolkitTextStyle,
} from "@tiptap/extension-text-style";
import { documentFontFamily } from "../../../../documents/model/font-family";
import { isFontName } from "../../../../documents/model/layout";
import { ligatureCss, ligatureFromCss } from "../../../../documents/model/ligatures";
import type { TextStyleAttributes } from "../../../../documents/model/rich-document";
import { cssColor, cssFontName, cssFontSize } from "./css-values";
import { hidden } from "./hidden-attribute";
import { plainText } from "./plain-text";

/** Pages say the same of thousands of texts, and it takes the browser long to read a style. */
const knownStyles = new Map<string, Readonly<TextStyleAttributes>>();
const mostKnown = 1_000;

/** Only what the element says itself. Its size may depend on that of the text around it. */
export function readTextStyle(
  element: HTMLElement,
  { fontSize: around }: TextStyleAttributes = {},
): Readonly<TextStyleAttributes> {
  const { tamwickFontFamily, colorAutomatic } = element.dataset;
  const css = element.getAttribute("style");
  const said = JSON.stringify([css, around, tamwickFontFamily, colorAutomatic]);
  const known = knownStyles.get(said);
  if (known) return known;
  if (knownStyles.size === mostKnown) knownStyles.clear();
  const style = workOutStyle(element, around);
  knownStyles.set(said, style);
  return style;
}

function workOutStyle({ style, dataset }: HTMLElement, around?: string | null) {
  const font = dataset.tamwickFontFamily ?? cssFontName(style.fontFamily);
  const isFont = font && isFontName(font) && plainText(font) === font;
  const read: TextStyleAttributes = {
    color: cssColor(style.color),
    backgroundColor: cssColor(style.backgroundColor),
    fontFamily: isFont ? font : null,
    fontSize: cssFontSize(style.fontSize, around ?? undefined),
    ligatures: ligatureFromCss(style.getPropertyValue("font-variant-ligatures")),
  };
  if (dataset.colorAutomatic) read.colorAutomatic = dataset.colorAutomatic === "true";
  return Object.fromEntries(Object.entries(read).filter(([, value]) => value != null));
}

export function textStyleHtml(attrs: TextStyleAttributes): Record<string, string> {
  const { color, backgroundColor, fontFamily, fontSize, ligatures } = attrs;
  const declarations = [
    color && `color:${color}`,
    backgroundColor && `background-color:${backgroundColor}`,
    fontFamily && `font-family:${documentFontFamily(fontFamily)}`,
    fontSize && `font-size:${fontSize}`,
    ligatures && `font-variant-ligatures:${ligatureCss(ligatures)}`,
  ];
  return {
    style: declarations.filter(Boolean).join(";"),
    ...(fontFamily ? { "data-tamwick-font-family": fontFamily } : {}),
    ...(attrs.colorAutomatic ? { "data-color-automatic": "true" } : {}),
  };
}

const TextStyle = ToolkitTextStyle.extend({
  addAttributes: () => ({
    // One attribute writes the whole style: thousands of runs are drawn at once.
    color: { ...hidden(), rendered: true, renderHTML: textStyleHtml },
    backgroundColor: hidden(),
    fontFamily: hidden(),
    fontSize: hidden(),
    colorAutomatic: hidden(),
    ligatures: hidden(),
  }),
  parseHTML: () => [
    {
      tag: "span",
      consuming: false,
      getAttrs(element) {
        const style = readTextStyle(element);
        return Object.keys(style).length > 0 && style;
      },
    },
  ],
});

/** The toolkit's commands `setColor`, `setFontSize` and so on, without its attributes. */
const commandsOnly = { addGlobalAttributes: () => [] };

export const textStyle = [
  TextStyle,
  Color.extend(commandsOnly),
  BackgroundColor.extend(commandsOnly),
  FontFamily.extend(commandsOnly),
  FontSize.extend(commandsOnly),
];
