// Colours, font, size and ligatures of text. What HTML says in another notation is
// brought into that of documents, and what they can't hold is left out.

import {
  BackgroundColor,
  Color,
  FontFamily,
  FontSize,
  TextStyle,
} from "@tiptap/extension-text-style";
import { documentFontFamily } from "../../../../documents/model/font-family";
import { isFontName } from "../../../../documents/model/layout";
import { ligatureCss, ligatureFromCss } from "../../../../documents/model/ligatures";
import type { TextStyleAttributes } from "../../../../documents/model/rich-document";
import { cssColor, cssFontName, cssFontSize } from "../entry/css-values";

type Read = (element: HTMLElement) => unknown;

/** One attribute writes the whole style: thousands of runs are drawn at once. */
const styleAttributes = () => ({
  color: hidden((element) => cssColor(element.style.color)),
  backgroundColor: hidden((element) => cssColor(element.style.backgroundColor)),
  fontFamily: { ...hidden(readFontFamily), rendered: true, renderHTML: styleHtml },
  fontSize: hidden((element) => cssFontSize(element.style.fontSize)),
  colorAutomatic: hidden(({ dataset }) =>
    dataset.colorAutomatic === undefined ? null : dataset.colorAutomatic === "true",
  ),
  ligatures: hidden((element) =>
    ligatureFromCss(element.style.getPropertyValue("font-variant-ligatures")),
  ),
});

function hidden(parseHTML: Read) {
  return { default: null, rendered: false, parseHTML };
}

function readFontFamily({ dataset, style }: HTMLElement) {
  const name = dataset.tamwickFontFamily ?? cssFontName(style.fontFamily);
  return name && isFontName(name) ? name : null;
}

function styleHtml(attrs: TextStyleAttributes): Record<string, string> {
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

/** The toolkit's commands `setColor`, `setFontSize` and so on, without its attributes. */
const commandsOf = { addGlobalAttributes: () => [] };

export const textStyle = [
  TextStyle.extend({
    addAttributes: styleAttributes,
    parseHTML() {
      const rules = this.parent?.() ?? [];
      return [...rules, { tag: "font", consuming: false }];
    },
  }),
  Color.extend(commandsOf),
  BackgroundColor.extend(commandsOf),
  FontFamily.extend(commandsOf),
  FontSize.extend(commandsOf),
];
