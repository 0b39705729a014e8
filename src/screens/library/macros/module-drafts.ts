// The modules of a file's project while they are edited. The file keeps its own; the edits
// are saved as a copy.

import {
  declaredModuleNames,
  mostModules,
  validateStandardModuleName,
  type VbaModuleChange,
  withModuleName,
} from "../../../vba/project-rules";

export type ModuleSource = { name: string; source: string };

/** What may be edited, by the names of modules. */
export type SourceEditing = {
  modules: string[];
  /** May be renamed and removed; those that may be edited where it is absent. */
  manageableModules?: string[];
  canManageStandardModules: boolean;
  reason: string;
};

export type VbaModuleDraft = ModuleSource & {
  key: string;
  originalName?: string; // absent for an added module
  editable: boolean;
  manageable: boolean;
};

export function vbaModuleDrafts(
  modules: readonly ModuleSource[],
  { modules: editable, manageableModules = editable }: SourceEditing,
): VbaModuleDraft[] {
  return modules.map(({ name, source }) => ({
    key: name,
    originalName: name,
    name,
    source,
    editable: editable.includes(name),
    manageable: manageableModules.includes(name),
  }));
}

/** Adds a module behind the others. */
export function addVbaModuleDraft(
  originals: readonly ModuleSource[],
  drafts: readonly VbaModuleDraft[],
  name: string,
): VbaModuleDraft[] {
  assertFreeName(drafts, name);
  if (originals.some((original) => isSameName(original.name, name)))
    throw new Error(
      "Choose a new VBA module name. Restore an original module with Reset source changes.",
    );
  if (drafts.length >= mostModules) throw new Error("Use up to 128 VBA modules.");
  const key = freeKey(drafts);
  const source = newModule(name).replaceAll("\n", "\r\n");
  return [...drafts, { key, name, source, editable: true, manageable: true }];
}

function freeKey(drafts: readonly VbaModuleDraft[]): string {
  for (let number = 1; ; number++) {
    const key = `__tamwick_new_${number}`;
    if (!drafts.some((draft) => draft.key === key)) return key;
  }
}

/** Its text tells the name, too, and has to agree. */
export function renameVbaModuleDraft(
  drafts: readonly VbaModuleDraft[],
  key: string,
  name: string,
): VbaModuleDraft[] {
  const others = drafts.filter((draft) => draft.key !== key);
  assertFreeName(others, name);
  const renamed = drafts.find((draft) => draft.key === key);
  if (!renamed?.manageable) throw new Error("Only writable standard modules can be renamed.");
  const declared = declaredModuleNames(renamed.source);
  if (declared.length !== 1 || declared[0] !== renamed.name)
    throw new Error("Restore the module’s name attribute before renaming.");
  const source = withModuleName(renamed.source, name);
  return drafts.map((draft) => (draft === renamed ? { ...renamed, name, source } : draft));
}

export function removeVbaModuleDraft(
  drafts: readonly VbaModuleDraft[],
  key: string,
): VbaModuleDraft[] {
  if (!drafts.find((draft) => draft.key === key)?.manageable)
    throw new Error("Only writable standard modules can be removed.");
  return drafts.filter((draft) => draft.key !== key);
}

function assertFreeName(drafts: readonly VbaModuleDraft[], name: string): void {
  validateStandardModuleName(name);
  if (drafts.some((draft) => isSameName(draft.name, name)))
    throw new Error("Choose a unique VBA module name.");
}

function isSameName(one: string, other: string): boolean {
  return one.toLowerCase() === other.toLowerCase();
}

/** What makes the drafts of the original modules. */
export function vbaModuleChanges(
  originals: readonly ModuleSource[],
  drafts: readonly VbaModuleDraft[],
): VbaModuleChange[] {
  const edits = originals.flatMap(({ name, source }): VbaModuleChange[] => {
    const draft = drafts.find(({ originalName }) => originalName === name);
    if (!draft) return [{ operation: "remove", name }];
    if (draft.name !== name)
      return [{ operation: "rename", name, newName: draft.name, source: draft.source }];
    return draft.source === source ? [] : [{ name, source: draft.source }];
  });
  const added = drafts.filter(({ originalName }) => originalName === undefined);
  return [
    ...edits,
    ...added.map(({ name, source }) => ({ operation: "add" as const, name, source })),
  ];
}

/** What stands in a macro that nobody has written yet. */
export const newModuleTemplate = `Option Explicit

Public Sub MyMacro()
    ' Add your macro here.
End Sub
`;

const newModule = (name: string) => `Attribute VB_Name = "${name}"\n${newModuleTemplate}`;
