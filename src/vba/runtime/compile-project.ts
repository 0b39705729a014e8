// Compiles the modules of a project into programs, and finds the macros in them.

import { compileVbaHostBindings } from "../host-bindings";
import type { VbaProject } from "../host";
import { parseVbaModule } from "../language/parse-module";
import type { VbaParsedModule, VbaProcedure } from "../language/syntax-tree";
import { projectCompilerConstants } from "../project-rules";
import type {
  VbaCompiledModule,
  VbaCompiledProcedure,
  VbaCompiledProject,
} from "./compiled-project";
import { vbaProgram } from "./control/vba-program";
import { moduleLayout, procedureLayout } from "./evaluate/place-names";

/** So far without Enums, Types, interfaces and the checks of declarations. */
export function compileVbaProject(project: VbaProject): VbaCompiledProject {
  const compilerConstants = projectCompilerConstants(project.compilerConstants);
  const typeNamespaces = project.modules.map(({ name }) => name.toLowerCase());
  const parsed = project.modules.map(({ name, type, source = "" }) =>
    parseVbaModule({ name, type, source, compilerConstants, typeNamespaces }),
  );
  const bindings = compileVbaHostBindings(project, parsed);
  const modules = parsed.map((module) => ({
    ...compiledModule(module),
    hostBinding: bindings.get(module.name.toLowerCase()),
  }));
  const entries = modules.flatMap(({ name: module, procedures }) =>
    procedures
      .filter(({ entry }) => entry)
      .map(({ name }) => ({ id: `${module}.${name}`, module, name })),
  );
  return { modules, recordTypes: new Map(), entries, sourceOnly: true };
}

function compiledModule(module: VbaParsedModule): VbaCompiledModule {
  return {
    ...module,
    procedures: module.procedures.map(compiledProcedure),
    program: vbaProgram(module.globals),
    layout: moduleLayout(module.globals),
    interfaceMaps: new Map(),
  };
}

function compiledProcedure(procedure: VbaProcedure): VbaCompiledProcedure {
  const kind = procedure.propertyKind ? "property" : procedure.kind;
  return {
    ...procedure,
    program: vbaProgram(procedure.body, kind),
    layout: procedureLayout(procedure),
  };
}
