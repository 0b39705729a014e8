// Decides, once for all runs, where the cell of each name stands. Reading a variable
// then takes no search.

import { partsOf, expressionsOf, statementsIn } from "../../language/tree-walk";
import type { Argument, Declaration, Statement, VbaProcedure } from "../../language/syntax-tree";
import { type NameLayout, noPlace, placeOf } from "../binding";

export function procedureLayout({ name, kind, params, body }: VbaProcedure): NameLayout {
  const layout: NameLayout = new Map();
  for (const parameter of params) placeOf(layout, parameter.name);
  if (kind === "function") placeOf(layout, name);
  for (const { fallback } of params) placeNames(layout, fallback);
  placeBody(layout, body);
  return layout;
}

export function moduleLayout(globals: readonly Declaration[]): NameLayout {
  const layout: NameLayout = new Map();
  for (const { items } of globals) for (const { name } of items) placeOf(layout, name);
  placeBody(layout, globals);
  return layout;
}

function placeBody(layout: NameLayout, body: readonly (Statement | Declaration)[]): void {
  for (const statement of statementsIn(body))
    for (const expression of expressionsOf(statement)) placeNames(layout, expression);
}

function placeNames(layout: NameLayout, node: Argument | undefined): void {
  if (!node) return;
  if (node.type === "name") node.place = node.name === "me" ? noPlace : placeOf(layout, node.name);
  for (const part of partsOf(node)) placeNames(layout, part);
}
