// A project that is ready to run: its modules with their programs, its Types, and the
// macros that a user may start.

import type { VbaHostBinding } from "../host";
import type { InterfaceMap } from "../language/declarations/interfaces";
import type { VbaRecordDefinition } from "../language/record-definition";
import type { Declaration, VbaParsedModule, VbaProcedure } from "../language/syntax-tree";
import type { NameLayout } from "./binding";
import type { VbaProgram } from "./program";

export type VbaCompiledProcedure = VbaProcedure & {
  readonly program: VbaProgram;
  /** Its Dim and Static statements, at any depth. */
  readonly variables: readonly Declaration[];
  readonly layout: NameLayout;
};

export type VbaCompiledModule = Omit<VbaParsedModule, "procedures"> & {
  readonly procedures: readonly VbaCompiledProcedure[];
  /** Runs the module's declarations. */
  readonly program: VbaProgram;
  readonly layout: NameLayout;
  readonly interfaceMaps: ReadonlyMap<string, InterfaceMap<VbaCompiledProcedure>>;
  readonly hostBinding?: VbaHostBinding | undefined;
};

type VbaEntry = {
  readonly id: string; // module, point and procedure
  readonly module: string;
  readonly name: string;
};

export type VbaCompiledProject = {
  readonly modules: readonly VbaCompiledModule[];
  readonly recordTypes: ReadonlyMap<string, VbaRecordDefinition>;
  readonly entries: readonly VbaEntry[];
  readonly sourceOnly: true;
};
