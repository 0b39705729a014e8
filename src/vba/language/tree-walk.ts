// Walks through syntax trees: the statements of a body at every depth, and the
// expressions in them.

import type { Argument, Bound, CaseTest, Declaration, Expression, Statement } from "./syntax-tree";

type Body = readonly (Statement | Declaration)[];

/** The bodies nested in a statement, in the order of the source. */
function nestedBodies(statement: Statement | Declaration): readonly Body[] {
  switch (statement.type) {
    case "if":
    case "select":
      return [...statement.branches.map(({ body }) => body), statement.otherwise];
    case "for":
    case "each":
    case "do":
    case "with":
      return [statement.body];
    default:
      return [];
  }
}

/** Every statement of a body, each before the ones inside it. */
export function* statementsIn(body: Body): Generator<Statement | Declaration> {
  for (const statement of body) {
    yield statement;
    for (const nested of nestedBodies(statement)) yield* statementsIn(nested);
  }
}

/** The expressions that stand in the statement itself, not in a nested body. */
export function expressionsOf(
  statement: Statement | Declaration,
): readonly (Argument | undefined)[] {
  switch (statement.type) {
    case "dim":
      return statement.items.flatMap(({ bounds, value }) => [...boundExpressions(bounds), value]);
    case "redim":
      return statement.items.flatMap(({ target, bounds }) => [target, ...boundExpressions(bounds)]);
    case "erase":
      return statement.targets;
    case "computedBranch":
    case "raise":
      return [statement.value];
    case "select":
      return [statement.value, ...statement.branches.flatMap(({ cases }) => cases.flatMap(tested))];
    case "if":
      return statement.branches.map(({ condition }) => condition);
    case "for":
      return [statement.start, statement.end, statement.step];
    case "each":
      return [statement.source];
    case "do":
      return [statement.before?.value, statement.after?.value];
    case "with":
      return [statement.target];
    case "assign":
      return [statement.target, statement.value];
    case "invoke":
      return [statement.target, ...statement.args];
    default:
      return [];
  }
}

function boundExpressions(bounds: readonly Bound[] = []) {
  return bounds.flatMap(({ lower, upper }) => [lower, upper]);
}

function tested(test: CaseTest): readonly Expression[] {
  return test.op === "range" ? [test.value, test.end] : [test.value];
}

/** The expressions directly inside an expression or argument. */
export function partsOf(node: Argument): readonly Argument[] {
  switch (node.type) {
    case "member":
      return [node.target];
    case "call":
      return [node.target, ...node.args];
    case "unary":
    case "typeOf":
    case "namedArgument":
      return [node.value];
    case "binary":
      return [node.left, node.right];
    default:
      return [];
  }
}
