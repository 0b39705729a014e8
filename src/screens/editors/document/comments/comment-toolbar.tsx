// The formatting of a comment's text. Its buttons leave the keyboard in the text.

import type { ChainedCommands, Editor } from "@tiptap/core";
import type { EditorState } from "@tiptap/pm/state";
import {
  Bold,
  Italic,
  Link,
  List,
  ListIndentDecrease,
  ListIndentIncrease,
  ListOrdered,
  Strikethrough,
  Underline,
  Unlink,
  type LucideIcon,
} from "lucide-react";
import { useState } from "react";
import { isListStart } from "../../../../documents/review/comment-structure";
import { IconButton } from "../../../look/icon-button";
import { keepKeyboardOutsideFields } from "../../keep-keyboard";
import { NumberInput } from "../../dialogs/number-input";
import { RibbonColor, RibbonList } from "../../ribbon/ribbon-fields";

type CommentToolbarProps = {
  editor: Editor;
  /** While it is open, lists and links stay as they are. */
  isLinkOpen: boolean;
  onLink: () => void;
  /** Takes the sentence of a refusal, or an empty one. */
  report: (sentence: string) => void;
};

const formats: [mark: string, text: string, icon: LucideIcon][] = [
  ["bold", "Bold", Bold],
  ["italic", "Italic", Italic],
  ["underline", "Underline", Underline],
  ["strike", "Strikethrough", Strikethrough],
];

const sizes = [8, 9, 10, 11, 12, 14, 16, 18, 24, 36, 48, 72].map((size) => `${size}pt`);

export function CommentToolbar({ editor, isLinkOpen, onLink, report }: CommentToolbarProps) {
  const { color, fontSize = "" } = editor.getAttributes("textStyle");
  const start = numberedList(editor.state)?.node.attrs.start ?? 1;

  function run(edit: (chain: ChainedCommands) => ChainedCommands) {
    editor.view.focus();
    edit(editor.chain()).run();
  }

  function removeLink() {
    run((chain) => chain.extendMarkRange("link").unsetMark("link"));
    report("");
  }

  const sizeOptions = sizes.includes(fontSize) || !fontSize ? sizes : [fontSize, ...sizes];
  return (
    <div
      className="comment-toolbar"
      role="toolbar"
      aria-label="Comment formatting"
      onPointerDown={keepKeyboardOutsideFields}
    >
      {formats.map(([mark, text, icon]) => (
        <IconButton
          key={mark}
          label={`Comment ${text}`}
          title={text}
          icon={icon}
          aria-pressed={editor.isActive(mark)}
          onClick={() => run((chain) => chain.toggleMark(mark))}
        />
      ))}
      <hr />
      <IconButton
        label="Comment bullet list"
        title="Bullets"
        icon={List}
        aria-pressed={editor.isActive("bulletList")}
        disabled={isLinkOpen}
        onClick={() => run((chain) => chain.toggleBulletList())}
      />
      <IconButton
        label="Comment numbered list"
        title="Numbering"
        icon={ListOrdered}
        aria-pressed={editor.isActive("orderedList")}
        disabled={isLinkOpen}
        onClick={() => run((chain) => chain.toggleOrderedList())}
      />
      <IconButton
        label="Indent comment list"
        title="Indent list"
        icon={ListIndentIncrease}
        disabled={isLinkOpen || !editor.can().sinkListItem("listItem")}
        onClick={() => run((chain) => chain.sinkListItem("listItem"))}
      />
      <IconButton
        label="Outdent comment list"
        title="Outdent list"
        icon={ListIndentDecrease}
        disabled={isLinkOpen || !editor.can().liftListItem("listItem")}
        onClick={() => run((chain) => chain.liftListItem("listItem"))}
      />
      <hr />
      <IconButton
        label="Comment link"
        title="Link…"
        icon={Link}
        aria-pressed={editor.isActive("link")}
        disabled={isLinkOpen}
        onClick={onLink}
      />
      <IconButton
        label="Remove comment link"
        title="Remove link"
        icon={Unlink}
        disabled={isLinkOpen || !editor.isActive("link")}
        onClick={removeLink}
      />
      <hr />
      <RibbonList
        label="Comment font size"
        value={fontSize}
        options={[
          { value: "", text: "Default" },
          ...sizeOptions.map((size) => ({ value: size, text: size.replace("pt", "") })),
        ]}
        onChoose={(size) =>
          run((chain) => (size ? chain.setFontSize(size) : chain.unsetFontSize()))
        }
      />
      <RibbonColor
        label="Comment text color"
        caption="Text"
        colors="text"
        value={color || "#17233b"}
        onChoose={(chosen) =>
          run((chain) => chain.setMark("textStyle", { colorAutomatic: false, color: chosen }))
        }
      />
      {editor.isActive("orderedList") && (
        <NumberingStart
          start={start}
          disabled={isLinkOpen}
          onChange={(number) => {
            const isValid = isListStart(number);
            if (isValid) setListStart(editor, number);
            report(isValid ? "" : "Comment numbering starts at 1–9,999.");
          }}
        />
      )}
    </div>
  );
}

type NumberingStartProps = {
  start: number;
  disabled: boolean;
  onChange: (start: number) => void;
};

function NumberingStart({ start, disabled, onChange }: NumberingStartProps) {
  // What is being typed may not be a number yet.
  const [typed, setTyped] = useState<number>();
  return (
    <label className="comment-list-start">
      Start
      <NumberInput
        aria-label="Comment numbering start"
        min={1}
        max={9999}
        step={1}
        disabled={disabled}
        value={typed ?? start}
        onChange={(number) => {
          setTyped(number);
          onChange(number);
        }}
        onBlur={() => setTyped(undefined)}
      />
    </label>
  );
}

/** The innermost one around the cursor. */
function numberedList({ selection: { $from } }: EditorState) {
  for (let depth = $from.depth; depth > 0; depth -= 1) {
    const node = $from.node(depth);
    if (node.type.name === "orderedList") return { node, pos: $from.before(depth) };
  }
  return undefined;
}

function setListStart({ state, view }: Editor, start: number): void {
  const list = numberedList(state);
  if (list) view.dispatch(state.tr.setNodeAttribute(list.pos, "start", start));
}
