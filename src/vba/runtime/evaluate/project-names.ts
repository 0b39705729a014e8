// What the modules of a project declare, by name, so that nobody has to search them.

import type { GlobalDeclaration, VbaEnumDeclaration } from "../../language/syntax-tree";
import type {
  VbaCompiledModule,
  VbaCompiledProcedure,
  VbaCompiledProject,
} from "../compiled-project";
import type { VbaNumericValue } from "../values/numbers";
import type { Meaning } from "./meaning";

type DeclaredEnum = {
  readonly module: VbaCompiledModule;
  readonly enumeration: VbaEnumDeclaration;
};

export type DeclaredMember = {
  readonly module: VbaCompiledModule;
  readonly visible: boolean; // from other modules
  readonly value: VbaNumericValue;
};

type DeclaredVariable = {
  readonly kind: string | undefined;
  readonly isArray: boolean;
  readonly visibility: GlobalDeclaration["visibility"];
};

type ModuleNames = {
  readonly variables: ReadonlyMap<string, DeclaredVariable>;
  readonly procedures: ReadonlyMap<string, readonly VbaCompiledProcedure[]>;
  /** What names without a cell turned out to mean in this module. */
  readonly meanings: Map<string, Meaning>;
};

export type ProjectNames = {
  readonly modules: ReadonlyMap<VbaCompiledModule, ModuleNames>;
  readonly enums: ReadonlyMap<string, readonly DeclaredEnum[]>;
  readonly members: ReadonlyMap<string, readonly DeclaredMember[]>;
  /** Of the standard modules, which all others see. */
  readonly publicVariables: ReadonlyMap<string, readonly VbaCompiledModule[]>;
  readonly publicProcedures: ReadonlyMap<
    string,
    readonly { module: VbaCompiledModule; procedure: VbaCompiledProcedure }[]
  >;
};

export function projectNames({ modules }: Pick<VbaCompiledProject, "modules">): ProjectNames {
  const enums = modules.flatMap((module) =>
    module.enums.map((enumeration) => ({ module, enumeration })),
  );
  const standard = modules.filter(({ type }) => type === "standard");
  return {
    modules: new Map(modules.map((module) => [module, moduleNames(module)])),
    enums: grouped(enums, ({ enumeration }) => enumeration.name),
    members: declaredMembers(enums),
    publicVariables: grouped(
      standard.flatMap((module) =>
        module.globals
          .filter(({ visibility }) => visibility === "public")
          .flatMap(({ items }) => items.map(({ name }) => ({ name, module }))),
      ),
      ({ name }) => name,
      ({ module }) => module,
    ),
    publicProcedures: grouped(
      standard.flatMap((module) =>
        module.procedures.filter(isPublicMember).map((procedure) => ({ module, procedure })),
      ),
      ({ procedure }) => procedure.name,
    ),
  };
}

/** What a bare name finds: a Sub, a Function or a Property Get. */
export function isReadable({ propertyKind }: VbaCompiledProcedure): boolean {
  return propertyKind === undefined || propertyKind === "get";
}

function isPublicMember(procedure: VbaCompiledProcedure): boolean {
  return procedure.visibility === "public" && isReadable(procedure);
}

function moduleNames({ globals, procedures }: VbaCompiledModule): ModuleNames {
  const variables = new Map<string, DeclaredVariable>();
  for (const { items, visibility } of globals)
    for (const { name, kind, bounds } of items)
      variables.set(name, { kind, visibility, isArray: bounds !== undefined });
  return { variables, procedures: grouped(procedures, ({ name }) => name), meanings: new Map() };
}

function declaredMembers(enums: readonly DeclaredEnum[]) {
  const members = new Map<string, DeclaredMember[]>();
  for (const { module, enumeration } of enums)
    for (const { name, resolvedValue } of enumeration.members)
      add(members, name, {
        module,
        visible: enumeration.visibility === "public",
        value: resolvedValue!,
      });
  return members;
}

function grouped<Item, Value = Item>(
  items: readonly Item[],
  name: (item: Item) => string,
  value: (item: Item) => Value = (item) => item as unknown as Value,
): Map<string, Value[]> {
  const groups = new Map<string, Value[]>();
  for (const item of items) add(groups, name(item), value(item));
  return groups;
}

function add<Item>(groups: Map<string, Item[]>, name: string, item: Item): void {
  const group = groups.get(name);
  if (group) group.push(item);
  else groups.set(name, [item]);
}
