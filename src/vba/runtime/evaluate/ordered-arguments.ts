// Arguments at the places of their parameters, whether they are named or counted.

import type { Argument, Expression } from "../../language/syntax-tree";
import { VbaError } from "../values/failures";

/** Omitted arguments leave their place empty. */
export type OrderedArguments = (Expression | undefined)[];

/** `names` of the parameters, unless the callee takes none; `variadic` with a ParamArray. */
export function orderedArguments(
  args: readonly Argument[],
  names: readonly string[] | undefined,
  { variadic = false } = {},
): OrderedArguments {
  const isNamed = args.some(({ type }) => type === "namedArgument");
  if (!isNamed) return args.map((arg) => given(arg));
  if (variadic || !names)
    throw new VbaError(446, "Named arguments are not available for this procedure.");
  return placed(args, names);
}

function given(arg: Argument): Expression | undefined {
  if (arg.type === "omitted") return undefined;
  return arg.type === "namedArgument" ? arg.value : arg;
}

function placed(args: readonly Argument[], names: readonly string[]): OrderedArguments {
  const order: OrderedArguments = [];
  const filled = new Set<number>();
  let named = false;
  args.forEach((arg, at) => {
    if (arg.type === "namedArgument") named = true;
    else if (named) throw new VbaError(5, "Positional arguments must precede named arguments.");
    const place = arg.type === "namedArgument" ? names.indexOf(arg.name) : at;
    if (place < 0)
      throw new VbaError(448, `Named argument not found: ${(arg as { name: string }).name}`);
    if (filled.has(place)) throw new VbaError(450, "Argument supplied more than once.");
    filled.add(place);
    order[place] = given(arg);
  });
  return Array.from(order);
}
