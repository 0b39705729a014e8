// Compiles the modules of a project into programs, and finds the macros in them. A project
// that the interpreter wouldn't run as a whole is refused with one sentence.

import { utf8Length } from "../../core/model/text/text-length";
import { compileVbaHostBindings } from "../host-bindings";
import type { VbaProject } from "../host";
import { constants } from "../language/declarations/constants";
import { compileVbaEnums } from "../language/declarations/enums";
import { compileVbaInterfaces } from "../language/declarations/interfaces";
import { compileVbaRecordTypes } from "../language/declarations/record-types";
import { parseVbaModule } from "../language/parse-module";
import type { VbaParsedModule, VbaProcedure } from "../language/syntax-tree";
import { statementsIn } from "../language/tree-walk";
import { largestProject, mostModules, projectCompilerConstants } from "../project-rules";
import { checkDeclarations, checkProcedures } from "./check-declarations";
import type {
  VbaCompiledModule,
  VbaCompiledProcedure,
  VbaCompiledProject,
} from "./compiled-project";
import { vbaProgram } from "./control/vba-program";
import { moduleLayout, procedureLayout } from "./evaluate/place-names";
import { officeKinds } from "./objects/office-kinds";
import { vbaFailure } from "./values/failures";

export function compileVbaProject(project: VbaProject): VbaCompiledProject {
  checkSize(project);
  const parsed = parseModules(project);
  const { constant } = compileVbaEnums(parsed, constants);
  const officeTypes = [...officeKinds.keys()];
  const recordTypes = compileVbaRecordTypes(parsed, { constant, officeTypes });
  const compiled = parsed.map((module, at) => {
    const name = module.name.toLowerCase();
    if (parsed.findIndex((other) => other.name.toLowerCase() === name) < at)
      throw vbaFailure("Duplicate VBA module.");
    return compiledModule(module);
  });
  for (const module of compiled) checkDeclarations(module, compiled);
  const interfaces = compileVbaInterfaces(compiled, { constant, objectTypes: officeTypes });
  const bindings = compileVbaHostBindings(project, parsed);
  const modules = compiled.map((module): VbaCompiledModule => ({
    ...module,
    interfaceMaps: interfaces.get(module)!,
    hostBinding: bindings.get(module.name.toLowerCase()),
  }));
  return { modules, recordTypes, entries: entriesOf(modules), sourceOnly: true };
}

function checkSize({ modules }: VbaProject): void {
  const isWithin =
    Array.isArray(modules) &&
    modules.length <= mostModules &&
    modules.reduce((size, { source = "" }) => size + utf8Length(source), 0) <= largestProject;
  if (!isWithin) throw vbaFailure("Invalid or oversized VBA project.");
}

function parseModules({ modules, compilerConstants: given }: VbaProject): VbaParsedModule[] {
  const compilerConstants = projectCompilerConstants(given);
  const typeNamespaces = modules.map(({ name }) => name.toLowerCase());
  return modules.map(({ name, type, source = "" }) =>
    parseVbaModule({ name, type, source, compilerConstants, typeNamespaces }),
  );
}

type DraftModule = Omit<VbaCompiledModule, "interfaceMaps" | "hostBinding">;

function compiledModule(module: VbaParsedModule): DraftModule {
  const program = vbaProgram(module.globals);
  checkProcedures(module);
  return {
    ...module,
    procedures: module.procedures.map(compiledProcedure),
    program,
    layout: moduleLayout(module.globals),
  };
}

function compiledProcedure(procedure: VbaProcedure): VbaCompiledProcedure {
  const kind = procedure.propertyKind ? "property" : procedure.kind;
  return {
    ...procedure,
    program: vbaProgram(procedure.body, kind),
    variables: [...statementsIn(procedure.body)]
      .filter((statement) => statement.type === "dim")
      .filter(({ constant }) => !constant),
    layout: procedureLayout(procedure),
  };
}

function entriesOf(modules: readonly VbaCompiledModule[]) {
  return modules.flatMap(({ name: module, procedures }) =>
    procedures
      .filter(({ entry }) => entry)
      .map(({ name }) => ({ id: `${module}.${name}`, module, name })),
  );
}
