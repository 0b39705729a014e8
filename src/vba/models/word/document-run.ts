// The document of one run, as far as the macro has changed it. The given model stays as it
// is: an edit replaces the paragraphs that it touches, and all others stay shared.

import { reviewDefaults } from "../../../documents/review/defaults";
import { isAnnotation } from "../../../documents/review/validate-review";
import type { DocumentLayout } from "../../../documents/model/layout";
import type { DocumentReview, FullReview } from "../../../documents/model/review-state";
import type { DocNode, RichDocument } from "../../../documents/model/rich-document";
import type { StoryParagraph } from "../../../documents/model/story";
import type { VbaHostOptions } from "../../host";
import { vbaFailure } from "../../runtime/values/failures";
import { OfficeRun } from "../office-run";
import { CommentPlaces } from "./comments/comment-places";
import { readStory, type Story, withParagraphs } from "./text/story";
import { TextUnits } from "./units/text-units";
import { type PlacedRange, wordObject, type WordObject } from "./word-object";

export class DocumentRun extends OfficeRun {
  #model: RichDocument;
  #story: Story | undefined;
  #isAnnotated: boolean | undefined;
  /** Every range that a macro may hold. Edits move them along with the text. */
  readonly ranges = new Set<PlacedRange>();
  readonly document = wordObject("document", {});
  readonly selection: WordObject<"wordSelection">;
  readonly units = new TextUnits(this);
  readonly comments = new CommentPlaces(this);

  constructor(
    model: RichDocument,
    { tick = () => {} }: VbaHostOptions,
    selection?: WordObject<"wordSelection">,
  ) {
    super("document", tick);
    this.#model = model;
    this.selection = selection ?? wordObject("wordSelection", { start: 0, end: 0 });
    this.ranges.add(this.selection);
  }

  get model(): RichDocument {
    return this.#model;
  }

  get story(): Story {
    return (this.#story ??= readStory(this.#model.doc, this.tick));
  }

  /** Of paragraphs that hold the same marks of review as before. */
  replaceParagraphs(first: number, count: number, paragraphs: readonly StoryParagraph[]): void {
    const story = withParagraphs(this.story, first, count, paragraphs);
    const content = story.paragraphs as StoryParagraph[];
    this.#model = { ...this.#model, doc: { ...this.#model.doc, content } };
    this.#story = story;
  }

  /** Takes in a document whose text is the same, but not its marks of review. */
  replaceAnnotations(doc: DocNode): void {
    this.#model = { ...this.#model, doc };
    this.#story = undefined;
    this.#isAnnotated = undefined;
  }

  changeLayout(layout: DocumentLayout): void {
    this.edited();
    this.#model = { ...this.#model, layout };
  }

  // --- Review ---------------------------------------------------------------------

  get review(): FullReview {
    const { review, doc } = this.#model;
    return reviewDefaults(review ?? (doc.attrs?.review as DocumentReview | undefined));
  }

  changeReview(review: FullReview): void {
    this.edited();
    const { doc } = this.#model;
    const isInText = doc.attrs?.review != null;
    this.#model = {
      ...this.#model,
      review,
      doc: isInText ? { ...doc, attrs: { ...doc.attrs, review } } : doc,
    };
  }

  /** Macros change no text under review, wherever the marks stand. */
  assertEditable(): void {
    if (this.review.enabled)
      throw vbaFailure("Macro editing with tracked changes is not supported yet.");
    this.#isAnnotated ??= this.story.paragraphs.some(({ content = [] }) =>
      content.some(({ marks = [] }) => marks.some(isAnnotation)),
    );
    if (this.#isAnnotated)
      throw vbaFailure("Macro editing ranges with review annotations is not supported yet.");
  }
}
