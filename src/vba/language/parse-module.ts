// Reads a module's source into its syntax tree.

import type { VbaModuleType } from "../host";
import { notBuilt } from "../runtime/not-built";
import type { Expression, Statement, VbaParsedModule, VbaProcedure } from "./syntax-tree";
import { type VbaToken, vbaTokens } from "./tokens";

export type ModuleSource = {
  readonly name: string;
  readonly type: VbaModuleType;
  readonly source: string;
  readonly compilerConstants: Readonly<Record<string, number>>; // checked
  /** The modules of the project, in lower case. A type may name one of them. */
  readonly typeNamespaces: readonly string[];
};

/** So far public Subs of calls like `Debug.Print 1 + 2`. */
export function parseVbaModule({ name, type, source }: ModuleSource): VbaParsedModule {
  const lines: VbaToken[][] = [[]];
  for (const token of vbaTokens(source))
    if (token.t === "end") lines.push([]);
    else if (token.t !== "eof") lines.at(-1)!.push(token);
  const procedures: VbaProcedure[] = [];
  let body: Statement[] = [];
  for (const line of lines) {
    const words = line.map(({ v }) => v);
    if (words[0] === "sub") {
      body = [];
      procedures.push(mainProcedure(name, String(words[1]), body));
    } else if (words[0] !== "end" && words.length > 0) body.push(callStatement(line));
  }
  return {
    name,
    type,
    procedures,
    globals: [],
    enums: [],
    records: [],
    implements: [],
    explicit: false,
    compareText: false,
    optionBase: 0,
    defaultMember: null,
  };
}

function mainProcedure(module: string, name: string, body: Statement[]): VbaProcedure {
  return {
    name,
    kind: "sub",
    returnKind: null,
    params: [],
    body,
    module,
    visibility: "public",
    static: false,
    entry: true,
  };
}

function callStatement(tokens: VbaToken[]): Statement {
  const [object, , member, ...rest] = tokens;
  const target: Expression = {
    type: "member",
    target: { type: "name", name: String(object?.v), stringReturn: false },
    name: String(member?.v),
    stringReturn: false,
  };
  const args = [sum(rest)];
  return { type: "invoke", target, args, explicitCall: false, line: object!.line };
}

function sum(tokens: VbaToken[]): Expression {
  const last = tokens.at(-1);
  if (last?.t !== "number") return notBuilt("This expression");
  const right: Expression = { type: "numeric", raw: last.raw! };
  if (tokens.length === 1) return right;
  if (tokens.at(-2)?.v !== "+") return notBuilt("This operator");
  return { type: "binary", op: "+", left: sum(tokens.slice(0, -2)), right };
}
