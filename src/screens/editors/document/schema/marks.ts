// Simple formatting. Any of it may meet any other on the same text.

import { Mark } from "@tiptap/core";
import { Code as ToolkitCode } from "@tiptap/extension-code";
import { Link as ToolkitLink } from "@tiptap/extension-link";
import { Strike as ToolkitStrike } from "@tiptap/extension-strike";
import { isDocumentLink } from "../../../../documents/model/mark-rules";
import { plainText } from "./plain-text";

/** Comments and tracked changes must find hold on program text too. */
export const Code = ToolkitCode.extend({ excludes: "code" });

export const Strike = ToolkitStrike.extend({
  // Ctrl+Shift+S is "Save as" here.
  addKeyboardShortcuts: () => ({}),
});

/** Text of a link that a document may not hold is read as plain text. */
export const Link = ToolkitLink.extend({
  addAttributes: () => ({ href: { default: null, parseHTML: address } }),
  parseHTML: () => [{ tag: "a[href]", getAttrs: (link) => isDocumentLink(address(link)) && null }],
}).configure({
  openOnClick: false,
  autolink: false,
  linkOnPaste: false,
  HTMLAttributes: { target: null, rel: "noopener noreferrer" },
  isAllowedUri: isDocumentLink,
  shouldAutoLink: () => false,
});

function address(link: HTMLElement): string {
  return plainText(link.getAttribute("href")!).replace(/[\t\n\r]/g, "");
}

export const Superscript = Mark.create({
  name: "superscript",
  parseHTML: () => [{ tag: "sup" }],
  renderHTML: () => ["sup", 0],
});

export const Subscript = Mark.create({
  name: "subscript",
  parseHTML: () => [{ tag: "sub" }],
  renderHTML: () => ["sub", 0],
});
