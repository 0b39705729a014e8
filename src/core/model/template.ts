import type { DocumentKind } from "./document-model";

/** One choice of the template gallery. */
export type TemplateEntry = {
  /** Those beginning "file:" are Office templates, those beginning "personal:" the user's own. */
  id: string;
  name: string;
  description: string;
  kind: DocumentKind;
  source: "built-in" | "personal";
};

export type TemplateList = {
  entries: TemplateEntry[];
  /** How many of the user's templates could not be read. */
  warnings: number;
};
