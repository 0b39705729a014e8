// Size, place and description of a picture. One without a size keeps having none until
// somebody sets it.

import { useState } from "react";
import { longestDescription, longestSide } from "../../../../documents/model/node-rules";
import type { ImageAttributes } from "../../../../documents/model/rich-document";
import { FormDialog, type Refusal } from "../../dialogs/form-dialog";
import {
  CheckField,
  ChoiceField,
  NumberField,
  TextField,
  type Choices,
} from "../../dialogs/form-fields";
import { setAttributes } from "../edits/set-attributes";
import type { OpenDocument } from "../open-document";
import { plainLine } from "../schema/plain-text";
import { selectionFormat } from "../selection/selection-format";
import { applyFromDialog, closeDialog } from "./apply-from-dialog";

type Alignment = "left" | "center" | "right";

const alignments: Choices<Alignment> = [
  ["left", "Left"],
  ["center", "Center"],
  ["right", "Right"],
];

type PicturePropertiesDialogProps = {
  picture: ImageAttributes;
  /**
   * The source is left out of the type, so this dialog can't replace the picture itself.
   */
  onApply: (attrs: Omit<ImageAttributes, "src">) => Refusal;
  onClose: () => void;
};

function PicturePropertiesDialog(props: PicturePropertiesDialogProps) {
  const { picture, onApply, onClose } = props;
  // Worked out from the props, not from what is typed, so the proportions stay those of the start
  // and rounding doesn't add up over several edits.
  const start = sizeOf(picture);
  const [chosen, setChosen] = useState<Size>(); // a picture without a size keeps its own
  const size = chosen ?? start;
  const [isKept, setKept] = useState(true); // the proportions of the start
  const [alt, setAlt] = useState(picture.alt ?? "");
  // An empty alignment counts as left as well. Applying always passes an alignment on, so a
  // picture without one gets "left".
  const [textAlign, setTextAlign] = useState((picture.textAlign || "left") as Alignment);

  // Sets one side and, if proportions are kept, the other to match. Starting from 320 by 180, a
  // width of 400 gives 400 * 180 / 320 = 225 for the height, rounded to hundredths of a pixel.
  function resize(side: keyof Size, pixels: number) {
    const other = side === "width" ? "height" : "width";
    // A side that is zero, negative or NaN is stored as typed, but the other side stays. Otherwise
    // a half-typed number would spoil both.
    const follows = isKept && pixels > 0;
    const matching = Math.round(((pixels * start[other]) / start[side]) * 100) / 100;
    // The first edit fills both sides from the shown size, so `chosen` is either undefined or
    // complete.
    setChosen({ ...size, [side]: pixels, ...(follows ? { [other]: matching } : {}) });
  }

  function apply() {
    const isSide = (pixels: number) => pixels > 0 && pixels <= longestSide;
    // The size is checked only if somebody changed it, so a description can be applied to a
    // picture whatever its size. NaN fails both comparisons and is refused too.
    if (chosen && !(isSide(chosen.width) && isSide(chosen.height)))
      return "Use dimensions between 1 and 8,000 pixels.";
    // Spreading an undefined `chosen` adds nothing, so the attributes then have no width or height
    // and the size shown in the fields isn't written.
    return onApply({ ...chosen, alt: plainLine(alt), textAlign });
  }

  return (
    <FormDialog
      title="Picture size and description"
      action="Apply"
      onApply={apply}
      onClose={onClose}
    >
      <div className="field-grid">
        {(["width", "height"] as const).map((side) => (
          <NumberField
            key={side}
            caption={side === "width" ? "Width (pixels)" : "Height (pixels)"}
            min={1}
            max={longestSide}
            required={false} // the dialog has a sentence of its own for that
            value={size[side]}
            onChange={(pixels) => resize(side, pixels)}
          />
        ))}
      </div>
      <CheckField caption="Keep original proportions" value={isKept} onChange={setKept} />
      <ChoiceField
        caption="Alignment"
        choices={alignments}
        value={textAlign}
        onChange={setTextAlign}
      />
      <TextField
        caption="Picture description"
        lines={3}
        maxLength={longestDescription}
        value={alt}
        onChange={setAlt}
      />
      <p className="field-hint">
        The picture fits within the document’s available width when printed.
      </p>
    </FormDialog>
  );
}

type Size = { width: number; height: number }; // pixels

/**
 * These numbers fill a side that is missing or zero, such as when the picture isn't loaded and has
 * no size of its own to offer. Neither side can be zero, which `resize` relies on when it divides
 * by one.
 */
function sizeOf({ width, height }: ImageAttributes): Size {
  return { width: width || 320, height: height || 180 };
}

/**
 * Where the document sets no size, the one that the picture has on the page: keeping other
 * proportions than its own would distort it.
 */
function withOwnSize(picture: ImageAttributes, shown: Node | null): ImageAttributes {
  if (!(shown instanceof HTMLImageElement)) return picture;
  const { naturalWidth, naturalHeight } = shown;
  if (!naturalWidth || !naturalHeight) return picture; // it is not loaded
  const { width, height } = picture;
  // Scale of the side that is set, or 1 if neither is. For an 800 by 600 picture with only a width
  // of 400 it is 0.5, so the height becomes 300; with no side set the result is 800 by 600. Sides
  // that are set are kept, even if both are and don't match the picture's proportions.
  const scale = (width || 0) / naturalWidth || (height || 0) / naturalHeight || 1;
  return {
    ...picture,
    width: width || naturalWidth * scale,
    height: height || naturalHeight * scale,
  };
}

/** For the selected picture. */
export function openPictureProperties(document: OpenDocument): void {
  const { editor } = document;
  // The picture's position, taken on opening. It finds the shown image now and is used again on
  // applying, with the state of that moment, so it must still point to the picture then.
  const { from } = editor.state.selection;
  const { picture } = selectionFormat(editor.state);
  // Without a selected picture no dialog opens.
  if (!picture) return;
  document.showDialog(
    <PicturePropertiesDialog
      picture={withOwnSize(picture.attrs as ImageAttributes, editor.view.nodeDOM(from))}
      onApply={(attrs) =>
        applyFromDialog(document, () =>
          editor.view.dispatch(setAttributes(editor.state.tr, from, attrs)),
        )
      }
      onClose={() => closeDialog(document)}
    />,
  );
}
