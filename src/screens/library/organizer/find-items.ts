// Finds items by any of their fields, while the user types.

import type { OrganizerItem, OrganizerKind } from "../../../core/model/organizer";
import { labelOf, lineIn } from "./organizer-items";

/** Nobody sees these, and nobody looks for them. */
const hiddenFields = new Set(["id", "series_id", "updated_at", "photo", "avatar", "color"]);

const texts = new WeakMap<OrganizerItem, string>();

export function findItems(items: readonly OrganizerItem[], search: string): OrganizerItem[] {
  const wanted = search.toLowerCase();
  return items.filter((item) => !wanted || searchedText(item).includes(wanted));
}

/** In lower case. Worked out once for each item, not for each key. */
function searchedText(item: OrganizerItem): string {
  let text = texts.get(item);
  if (text === undefined) {
    text = "";
    for (const field in item) if (!hiddenFields.has(field)) text += `${textsIn(item[field])}\n`;
    text = text.toLowerCase();
    texts.set(item, text);
  }
  return text;
}

function textsIn(value: unknown): string {
  if (typeof value === "string") return value;
  return value && typeof value === "object" ? Object.values(value).map(textsIn).join("\n") : "";
}

const { compare } = new Intl.Collator();

export function sortItems(kind: OrganizerKind, items: readonly OrganizerItem[]): OrganizerItem[] {
  const isCalendar = kind === "calendar";
  const inOrder = isCalendar ? (a: string, b: string) => Number(a > b) - Number(a < b) : compare;
  return items
    .map((item) => ({ item, by: isCalendar ? lineIn(item, "start_time") : labelOf(item) }))
    .sort((one, other) => inOrder(one.by, other.by))
    .map(({ item }) => item);
}
