// Where a formula reads nothing but numbers. Texts in those cells are left out or lead to an
// error, also where people take them for amounts.

import { nodesOf } from "../../formula/tree-nodes";
import { type Argument, isPlainReference } from "../../formula/types";
import { aggregateFunction } from "./aggregate-functions";
import { worksheetStatisticsFunction } from "./statistics-functions";

type CallNode = Extract<Argument, { kind: "call" }>;

type NumberReferences = {
  added: Argument[]; // by functions that leave texts out
  operands: Argument[]; // of operators that fail with a text
};

export function numberReferences(root: Argument): NumberReferences {
  const added: Argument[] = [];
  const operands: Argument[] = [];
  for (const node of nodesOf(root)) {
    if (node.kind === "call") added.push(...numberArguments(node));
    else if (node.kind === "unary") operands.push(node.value);
    else if (node.kind === "binary" && /[-+*/^]/.test(node.operator))
      operands.push(node.left, node.right);
  }
  return { added: added.filter(isPlainReference), operands: operands.filter(isPlainReference) };
}

const numberFunctions = new Set([
  ...aggregateFunction.keys(),
  ...worksheetStatisticsFunction.keys(),
  ...["NPV", "IRR"],
]);
for (const name of ["COUNTA", "COUNTBLANK"]) numberFunctions.delete(name);

/** Where the conditions begin among the arguments of a function, and where its numbers stand. */
const conditionalFunctions = new Map<string, { conditions: number; numbers?: number }>([
  ["COUNTIF", { conditions: 0 }],
  ["COUNTIFS", { conditions: 0 }],
  ["SUMIF", { conditions: 0, numbers: 2 }],
  ["AVERAGEIF", { conditions: 0, numbers: 2 }],
  ["SUMIFS", { conditions: 1, numbers: 0 }],
  ["AVERAGEIFS", { conditions: 1, numbers: 0 }],
]);

function numberArguments({ name, args }: CallNode): readonly Argument[] {
  if (numberFunctions.has(name)) return args;
  if (name === "SUBTOTAL") return countsTexts(args[0]) ? [] : args.slice(1);
  const { conditions, numbers } = conditionalFunctions.get(name) ?? {};
  if (conditions === undefined) return [];
  // Only numbers are above or below a limit.
  const compared = args.filter(
    (_, at) => at >= conditions && (at - conditions) % 2 === 0 && isLimit(args[at + 1]),
  );
  return numbers === undefined ? compared : [...compared, args[numbers] ?? args[0]!];
}

/** SUBTOTAL as COUNTA. */
function countsTexts(kind: Argument | undefined): boolean {
  return kind?.kind === "number" && kind.value % 100 === 3;
}

/** Such as ">5", or "<"&B1. */
function isLimit(condition: Argument | undefined): boolean {
  let node = condition;
  while (node?.kind === "binary") node = node.left;
  return node?.kind === "string" && /^[<>](?!>)/.test(node.value);
}
