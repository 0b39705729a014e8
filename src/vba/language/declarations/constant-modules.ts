// The constant modules of the VBA library.

import { definedValues } from "./enum-definitions";

/**
 * The name is the lower-case key for lookups and displayName keeps the capitals. For a number,
 * kind tells constants.ts which VBA type to coerce the value to.
 */
type ConstantMember = {
  readonly name: string;
  readonly displayName: string;
  readonly kind: "long" | "integer" | "string";
  readonly value: number | string;
};

export type VbaConstantModule = {
  readonly name: string;
  readonly displayName: string;
  readonly members: readonly ConstantMember[];
};

/**
 * Kept out of the number lists, since definedValues splits at spaces and turns what follows a name
 * into a number. Line ends are the same on every platform: vbNewLine is the same pair as vbCrLf.
 */
const texts = {
  vbNullString: "",
  vbNullChar: "\0",
  vbCrLf: "\r\n",
  vbNewLine: "\r\n",
  vbCr: "\r",
  vbLf: "\n",
  vbBack: "\b",
  vbFormFeed: "\f",
  vbTab: "\t",
  vbVerticalTab: "\v",
};

const letters = "ABCDEFGHIJKLMNOPQRSTUVWXYZ".split("");
/**
 * Writes a run in the list format: counted("vbKeyF", 16, 112, 1) goes from "vbKeyF1 112" to
 * "vbKeyF16 127". The names start at from, the values at first.
 */
const counted = (prefix: string, count: number, first: number, from = 0) =>
  Array.from({ length: count }, (_, at) => `${prefix}${from + at} ${first + at}`).join(", ");

/**
 * The pieces carry no comma at their ends because the join adds it. A doubled or missing separator
 * would spoil a name or value in definedValues. The letters run from vbKeyA 65 to vbKeyZ 90.
 */
const keys = [
  "vbKeyLButton 1, vbKeyRButton 2, vbKeyCancel 3, vbKeyMButton 4, vbKeyBack 8, vbKeyTab 9",
  "vbKeyClear 12, vbKeyReturn 13, vbKeyShift 16, vbKeyControl 17, vbKeyMenu 18, vbKeyPause 19",
  "vbKeyCapital 20, vbKeyEscape 27, vbKeySpace 32, vbKeyPageUp 33, vbKeyPageDown 34, vbKeyEnd 35",
  "vbKeyHome 36, vbKeyLeft 37, vbKeyUp 38, vbKeyRight 39, vbKeyDown 40, vbKeySelect 41",
  "vbKeyPrint 42, vbKeyExecute 43, vbKeySnapshot 44, vbKeyInsert 45, vbKeyDelete 46, vbKeyHelp 47",
  "vbKeyNumlock 144",
  letters.map((letter, at) => `vbKey${letter} ${65 + at}`).join(", "),
  counted("vbKey", 10, 48),
  counted("vbKeyNumpad", 10, 96),
  "vbKeyMultiply 106, vbKeyAdd 107, vbKeySeparator 108, vbKeySubtract 109, vbKeyDecimal 110",
  "vbKeyDivide 111",
  counted("vbKeyF", 16, 112, 1),
].join(", ");

/**
 * Red fills the lowest byte, green the next and blue the third: vbYellow is 255 + 65280 = 65535.
 */
const colours =
  "vbBlack 0, vbRed 255, vbGreen 65280, vbYellow 65535, vbBlue 16711680, vbMagenta 16711935, " +
  "vbCyan 16776960, vbWhite 16777215";

/** With their places among the colours of the system. */
const systemColours =
  "vbScrollBars 0, vbZezavav 1, vbActiveTitleBar 2, vbInactiveTitleBar 3, vbMenuBar 4, " +
  "vbWindowBackground 5, vbWindowFrame 6, vbMenuText 7, vbWindowText 8, vbTitleBarText 9, " +
  "vbActiveBorder 10, vbInactiveBorder 11, vbApplicationWorkspace 12, vbHighlight 13, " +
  "vbHighlightText 14, vbButtonFace 15, vbButtonShadow 16, vbGrayText 17, vbButtonText 18, " +
  "vbInactiveCaptionText 19, vb3DHighlight 20, vb3DFace 15, vbMsgBox 23, vbMsgBoxText 24, " +
  "vb3DShadow 16, vb3DDKShadow 21, vb3DLight 22, vbInfoText 23, vbInfoBackground 24";

/**
 * Adds first to every value, which lets the system colours be listed by their small places: 24
 * becomes -2147483648 + 24 = -2147483624.
 */
function numbers(list: string, kind: "long" | "integer", first = 0): ConstantMember[] {
  return definedValues(list).map(([displayName, value]) => ({
    name: displayName.toLowerCase(),
    displayName,
    kind,
    value: first + value,
  }));
}

function constantModule(displayName: string, members: ConstantMember[]): VbaConstantModule {
  return { name: displayName.toLowerCase(), displayName, members };
}

/**
 * constants.ts spreads these members last into its map, so a name used here replaces an equal one
 * from the Enums. The offset of the system colours sets the highest bit of a signed 32-bit number.
 */
export const vbaConstantModules: readonly VbaConstantModule[] = [
  constantModule("Constants", [
    ...numbers("vbObjectError -2147221504", "long"),
    ...Object.entries(texts).map(([displayName, value]) => ({
      name: displayName.toLowerCase(),
      displayName,
      kind: "string" as const,
      value,
    })),
  ]),
  constantModule("KeyCodeConstants", numbers(keys, "integer")),
  constantModule("ColorConstants", numbers(colours, "long")),
  constantModule("SystemColorConstants", numbers(systemColours, "long", -0x8000_0000)),
];
