// Whether a macro gives a name that nothing declares a value, and so means a variable by it.

import type { Argument, Expression, VbaProcedure } from "../../language/syntax-tree";
import { assigns, expressionsOf, partsOf, statementsIn } from "../../language/tree-walk";
import type { ProjectNames } from "./project-names";

type Call = { target: Expression; args: readonly Argument[] };

/** Whether the procedure does so itself, or a procedure that it hands the variable to. */
export function givesValue(
  project: ProjectNames,
  procedure: VbaProcedure,
  name: string,
  asked: Set<VbaProcedure> = new Set(),
): boolean {
  if (assigns(procedure.body, name)) return true;
  asked.add(procedure);
  for (const { target, args } of callsIn(procedure)) {
    const given = args.findIndex((arg) => isHandedOver(arg, name));
    if (given < 0) continue;
    for (const callee of proceduresNamed(project, target)) {
      const parameter = parameterOf(callee, args[given]!, given);
      const isNew = parameter && !parameter.byValue && !asked.has(callee);
      if (isNew && givesValue(project, callee, parameter.name, asked)) return true;
    }
  }
  return false;
}

function* callsIn({ body }: VbaProcedure): Generator<Call> {
  for (const statement of statementsIn(body)) {
    if (statement.type === "invoke") yield statement;
    for (const expression of expressionsOf(statement)) yield* callsWithin(expression);
  }
}

function* callsWithin(node: Argument | undefined): Generator<Call> {
  if (!node) return;
  if (node.type === "call") yield node;
  for (const part of partsOf(node)) yield* callsWithin(part);
}

/** In parentheses it would be a copy. */
function isHandedOver(arg: Argument, name: string): boolean {
  const node = arg.type === "namedArgument" ? arg.value : arg;
  return node.type === "name" && node.name === name && !node.parenthesized;
}

/** Those of all modules: which one it is may depend on the object. */
function proceduresNamed({ modules }: ProjectNames, target: Expression): readonly VbaProcedure[] {
  if (target.type !== "name" && target.type !== "member") return [];
  return [...modules.values()].flatMap(({ procedures }) => procedures.get(target.name) ?? []);
}

function parameterOf({ params }: VbaProcedure, arg: Argument, at: number) {
  return arg.type === "namedArgument" ? params.find(({ name }) => name === arg.name) : params[at];
}
