// The marks that record changes and anchor comments. They come from the document
// and from the review alone: no HTML creates them, and text typed behind them
// doesn't take them.

import { Mark } from "@tiptap/core";
import { hidden } from "./hidden-attribute";

const changeAttributes = () => ({
  id: hidden(),
  author: hidden("User"),
  date: hidden(),
});

export const Insertion = Mark.create({
  name: "insertion",
  excludes: "insertion deletion",
  inclusive: false,
  addAttributes: changeAttributes,
  renderHTML: () => ["ins", { class: "review-insertion" }, 0],
});

export const Deletion = Mark.create({
  name: "deletion",
  excludes: "deletion insertion",
  inclusive: false,
  addAttributes: changeAttributes,
  renderHTML: () => ["del", { class: "review-deletion" }, 0],
});

/** Several comments may cover the same text. */
export const Comment = Mark.create({
  name: "comment",
  excludes: "",
  inclusive: false,
  addAttributes: () => ({ id: hidden() }),
  renderHTML: () => ["span", { class: "review-comment" }, 0],
});
