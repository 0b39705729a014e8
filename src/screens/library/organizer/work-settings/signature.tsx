// What stands below each letter: a few words, and a small picture.

import { useRef } from "react";
import type { DialogWork, Refusal } from "../../../editors/dialogs/dialog-work";
import { TextField } from "../../../editors/dialogs/form-fields";
import type { WorkSettingsPart } from "./work-settings-form";

const longestSignature = 2_000;
const largestPicture = 70_000; // bytes
const pictureTypes = ["image/png", "image/jpeg"];

type SignatureProps = WorkSettingsPart & { run: DialogWork["run"] };

export function Signature({ form: { signature, image }, onChange, run }: SignatureProps) {
  const picker = useRef<HTMLInputElement>(null);

  async function take(file: File): Promise<Refusal> {
    if (!pictureTypes.includes(file.type) || file.size > largestPicture)
      return "Choose a PNG or JPEG under 70 KB.";
    try {
      onChange({ image: await dataAddress(file) });
    } catch {
      return "The image could not be opened.";
    }
  }

  return (
    <>
      <TextField
        caption="Email signature"
        lines={3}
        maxLength={longestSignature}
        value={signature}
        onChange={(signature) => onChange({ signature })}
      />
      <label>
        Signature image (optional)
        {/* The browser's own button is in the language of the user's system. */}
        <button type="button" onClick={() => picker.current!.click()}>
          Choose image…
        </button>
        <input
          ref={picker}
          type="file"
          hidden
          accept={pictureTypes.join(",")}
          onChange={({ target }) => {
            const file = target.files?.[0];
            if (file) void run(() => take(file));
            target.value = ""; // the same file may be chosen again
          }}
        />
      </label>
      {image && (
        <div className="signature-picture">
          <img src={image} alt="Signature preview" />
          <button type="button" onClick={() => onChange({ image: "" })}>
            Remove image
          </button>
        </div>
      )}
    </>
  );
}

function dataAddress(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error!);
    reader.readAsDataURL(file);
  });
}
