// What an expression can name besides values: procedures, modules, Enum types and the
// like. They are called, or asked for a member; no variable ever holds one.

import type { OfficeEnumType, VbaConstantModule } from "../language/declarations/constants";
import type { VbaEnumDeclaration, VbaProcedure } from "../language/syntax-tree";
import type { VbaCompiledProcedure } from "./compiled-project";
import type { VbaFunctionModule } from "./library/function-modules";
import type { VbaCollection } from "./objects/vba-collection";
import type { VbaDictionary } from "./objects/vba-dictionary";
import type { VbaModule } from "./session-state";
import type { VbaValue } from "./values/vba-value";

export type ProcedureReference = {
  readonly tag: "reference";
  readonly kind: "procedure";
  readonly module: VbaModule; // the instance's own for a member of a class
  readonly procedure: VbaCompiledProcedure;
  /** The interface's declaration, when it was reached through one. Its names govern. */
  readonly contract?: VbaProcedure | undefined;
};

export type BuiltinReference = {
  readonly tag: "reference";
  readonly kind: "builtin";
  readonly name: string;
  readonly stringReturn: boolean; // written with a dollar sign
  readonly zeroBased?: true; // VBA.Array, which Option Base leaves alone
};

export type VbaReference =
  | ProcedureReference
  | BuiltinReference
  | ({ readonly tag: "reference" } & (
      | { readonly kind: "enumType"; readonly enumeration: VbaEnumDeclaration | OfficeEnumType }
      | { readonly kind: "module"; readonly module: VbaModule }
      | { readonly kind: "officeLibrary"; readonly library: "word" | "excel" }
      | { readonly kind: "vbaLibrary" }
      | { readonly kind: "vbaModule"; readonly module: VbaFunctionModule | VbaConstantModule }
      | { readonly kind: "err" | "debug" | "debugPrint" }
      | { readonly kind: "errMethod"; readonly name: "raise" | "clear" }
      | {
          readonly kind: "collectionMethod";
          readonly collection: VbaCollection;
          readonly name: string;
        }
      | {
          readonly kind: "dictionaryMethod";
          readonly dictionary: VbaDictionary;
          readonly name: string;
        }
    ));

/** What evaluating an expression gives. */
export type Evaluated = VbaValue | VbaReference;

export function isReference(value: Evaluated): value is VbaReference {
  return typeof value === "object" && value.tag === "reference";
}
