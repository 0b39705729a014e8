// Writes the properties of Word elements. Word wants them in an order of its own, so
// that of the caller doesn't count.

import { wordOrder } from "../../../core/office/xml/word-order";
import { word, type Attributes } from "./markup";

type Owner = keyof typeof wordOrder;

/** Each as its attributes, or as a finished element. */
export type Properties<Name extends Owner> = {
  [Property in (typeof wordOrder)[Name][number]]?: Attributes | string | undefined;
};

/** The element that holds the properties, or nothing when there are none. */
export function properties<Name extends Owner>(
  owner: Name,
  values: Properties<Name>,
  attributes?: Attributes,
): string {
  const content = ordered(owner, values);
  return content === "" ? "" : word(owner, attributes, content);
}

/** The properties alone. */
export function ordered<Name extends Owner>(owner: Name, values: Properties<Name>): string {
  const place = (name: string) => (wordOrder[owner] as string[]).indexOf(name);
  return Object.entries<Attributes | string | undefined>(values)
    .sort(([one], [other]) => place(one) - place(other))
    .map(([name, value]) => (typeof value === "object" ? word(prefixed(name), value) : value))
    .join("");
}

/** Word has added one of the properties later, in a namespace of its own. */
const prefixed = (name: string) => (name === "ligatures" ? "w14:ligatures" : name);

/** A property that can be switched off where a style has it on. */
export function onOff(value: boolean | null | undefined): Attributes | undefined {
  if (value == null) return undefined;
  return value ? {} : { val: 0 };
}

export const twips = (points: number) => Math.round(points * 20);
