// Every place where a module declares a type.

import { statementsIn } from "../tree-walk";
import type { DeclaredItem, RedimItem, VbaParsedModule } from "../syntax-tree";

type Item = (DeclaredItem | RedimItem) & { kind?: string | undefined };

/** What Dim, Static, Const and ReDim declare in the bodies of procedures, at any depth. */
export function* localItems({ procedures }: VbaParsedModule): Generator<{
  item: Item;
  constant: boolean;
}> {
  for (const { body } of procedures)
    for (const statement of statementsIn(body))
      if (statement.type === "dim")
        for (const item of statement.items) yield { item, constant: statement.constant };
      else if (statement.type === "redim")
        for (const item of statement.items) yield { item, constant: false };
}

/** Gives every declared type of the module another name. */
export function rewriteKinds(module: VbaParsedModule, rename: (kind: string) => string): void {
  const rewrite = (place: { kind?: string | undefined }) => {
    if (place.kind !== undefined) place.kind = rename(place.kind);
  };
  for (const { items } of module.globals) items.forEach(rewrite);
  for (const { fields } of module.records) fields.forEach(rewrite);
  for (const { item } of localItems(module)) rewrite(item);
  for (const procedure of module.procedures) {
    procedure.params.forEach(rewrite);
    if (procedure.returnKind !== null) procedure.returnKind = rename(procedure.returnKind);
  }
}
