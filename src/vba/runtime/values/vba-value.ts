// Every value a macro can hold. Empty, Boolean and String are the language's own
// undefined, boolean and string; a plain number is a Double that came out of a cell or
// out of an internal result. All other values carry a tag that tells their kind.
// Arrays and records are copied when they are assigned, objects are shared.

import type { VbaOfficeObject } from "../../host";
import type { VbaArray } from "../objects/vba-array";
import type { VbaCollection } from "../objects/vba-collection";
import type { VbaDictionary } from "../objects/vba-dictionary";
import type { VbaInstance } from "../objects/vba-instance";
import type { VbaRecord } from "../objects/vba-record";
import type { VbaErrorValue } from "./error-values";
import type { VbaNumericValue } from "./numbers";

export type VbaNull = { readonly tag: "null" };
type VbaNothing = { readonly tag: "nothing" };

/** What Set assigns and Is compares. */
export type VbaObject = VbaNothing | VbaOfficeObject | VbaInstance | VbaCollection | VbaDictionary;

export type VbaValue =
  | undefined // Empty
  | boolean
  | string
  | number
  | VbaNumericValue
  | VbaNull
  | VbaErrorValue
  | VbaArray
  | VbaRecord
  | VbaObject;

export const VBA_NULL: VbaNull = Object.freeze({ tag: "null" });
export const VBA_NOTHING: VbaNothing = Object.freeze({ tag: "nothing" });

type TaggedValue = Extract<VbaValue, { readonly tag: string }>;

type Tagged<Tag> = Extract<TaggedValue, { readonly tag: Tag }>;

/** A test for the values that carry the tag. */
function tagged<Tag extends TaggedValue["tag"]>(tag: Tag) {
  return (value: unknown): value is Tagged<Tag> =>
    typeof value === "object" && value !== null && (value as TaggedValue).tag === tag;
}

export function isVbaNumeric(value: unknown): value is VbaNumericValue {
  return typeof value === "object" && value !== null && (value as TaggedValue).tag === "number";
}

export const isVbaNull = (value: unknown): value is VbaNull => value === VBA_NULL;
export const isVbaNothing = (value: unknown): value is VbaNothing => value === VBA_NOTHING;
export const isVbaErrorValue = tagged("error");
export const isVbaArray = tagged("array");
export const isVbaRecord = tagged("record");
export const isVbaCollection = tagged("collection");
export const isVbaDictionary = tagged("dictionary");
export const isVbaInstance = tagged("instance");
export const isOfficeObject = tagged("office");

/** Objects, arrays and records may hold other values. Numbers, texts and the like don't. */
export function isHolder(value: unknown): boolean {
  if (typeof value !== "object" || value === null) return false;
  const { tag } = value as { tag?: string };
  return tag !== "number" && tag !== "null" && tag !== "error";
}

const objectTags = new Set<unknown>(["nothing", "office", "instance", "collection", "dictionary"]);

export function isObjectValue(value: unknown): value is VbaObject {
  return typeof value === "object" && value !== null && objectTags.has((value as TaggedValue).tag);
}
