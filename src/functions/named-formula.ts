// Decides which formulas a defined name may have. A name is used in many cells, so
// references must say which sheet they mean, and unless the caller allows more, must
// be fixed with "$".

import { areaText } from "../formula/cell-area";
import { dataRange } from "../formula/cell-address";
import { safeZezavavFormula } from "./formula-policy";
import { quotedEnd, sheetQualifier, skipSpace } from "../formula/formula-scanner";
import { errorLiteral, numberLiteral, operatorBindings } from "../formula/formula-tokens";
import { identifierSource, reservedWorkbookName } from "../formula/identifiers";
import { namedCellReference, type NamedCellReference } from "../formula/names/named-references";

const mostTokens = 4_096;
const deepestNesting = 64;

type NamedFormulaOptions = {
  allowRelative?: boolean;
  /** Asked for every plain name; a text it gives takes the name's place. */
  qualifyName?: (name: string) => string | undefined;
};

/** Gives the accepted formula with its "=", or throws a sentence that says why it is refused. */
export function namedFormula(text: unknown, options: NamedFormulaOptions = {}): string {
  if (typeof text !== "string" || !text.startsWith("="))
    throw new Error("Start a named constant or formula with =.");
  const formula = safeZezavavFormula(text);
  const { tokens, qualified } = readTokens(formula, options);
  checkSyntax(tokens);
  if (qualified.length === 0) return `=${formula}`;

  let output = "";
  let copied = 0;
  for (const { start, end, replacement } of qualified) {
    output += formula.slice(copied, start) + replacement;
    copied = end;
  }
  return `=${safeZezavavFormula(output + formula.slice(copied))}`;
}

/** Any operand, a function's name, or an operator or punctuation mark as it is written. */
type Token = "value" | "function" | (string & {});

type QualifiedName = { start: number; end: number; replacement: string };

const identifier = new RegExp(identifierSource, "uy");
const mark = /<=|>=|<>|[+\-*/^&=<>%,()]/y;

function readTokens(formula: string, { allowRelative, qualifyName }: NamedFormulaOptions) {
  const tokens: Token[] = [];
  const qualified: QualifiedName[] = [];
  let at = skipSpace(formula, 0);

  const textAt = (pattern: RegExp, start: number) => {
    pattern.lastIndex = start;
    return pattern.exec(formula)?.[0];
  };

  /** The end of the operand that starts here, if one does. */
  function valueEnd(): number | undefined {
    if (formula[at] === '"') {
      const end = quotedEnd(formula, at);
      if (!end) throw new Error("Unclosed named-formula string.");
      return end;
    }
    const sheet = sheetQualifier(formula, at);
    const unqualified = sheet?.sheet ? sheet.end : at;
    const errorValue = textAt(errorLiteral, unqualified);
    if (errorValue) return unqualified + errorValue.length;
    const reference = namedCellReference(formula, at);
    if (reference) {
      checkReference(reference, allowRelative);
      return at + reference.length;
    }
    const sheetName = sheet?.sheet ? textAt(identifier, sheet.end) : undefined;
    if (sheet && sheetName && !reservedWorkbookName(sheetName)) return sheet.end + sheetName.length;
    const digits = textAt(numberLiteral, at);
    if (digits && !Number.isFinite(Number(digits)))
      throw new Error("Invalid named-formula number.");
    return digits ? at + digits.length : undefined;
  }

  while (at < formula.length) {
    const end = valueEnd();
    const name = end ? undefined : textAt(identifier, at);
    if (end) {
      tokens.push("value");
      at = end;
    } else if (name) {
      const start = at;
      at += name.length;
      const isFunction = formula[skipSpace(formula, at)] === "(";
      tokens.push(isFunction ? "function" : "value");
      if (!isFunction && !/^(?:TRUE|FALSE)$/i.test(name)) {
        if (reservedWorkbookName(name)) throw fixedReferenceError();
        const replacement = qualifyName?.(name);
        if (replacement) qualified.push({ start, end: at, replacement });
      }
    } else {
      const operator = textAt(mark, at);
      if (!operator) throw new Error("Unsupported named-formula syntax.");
      at += operator.length;
      if (tokens.push(operator) > mostTokens)
        throw new Error("Named formula exceeds the token limit.");
    }
    at = skipSpace(formula, at);
  }
  return { tokens, qualified };
}

function checkReference(
  { relative, worksheetRelative, first, last }: Omit<NamedCellReference, "start">,
  allowRelative: boolean | undefined,
): void {
  if ((relative || worksheetRelative) && !allowRelative) throw fixedReferenceError();
  if (!relative && last) dataRange(areaText({ start: first, end: last }));
}

function fixedReferenceError() {
  return new Error(
    "Cell references in named formulas require fully qualified absolute references, such as Sales!$A$1.",
  );
}

const bindings: ReadonlyMap<Token | undefined, number> = operatorBindings;
const signBinding = 6; // takes one operand with its "%" marks

/** All tokens must make one expression. */
function checkSyntax(tokens: readonly Token[]): void {
  let at = 0;
  let depth = 0;

  function expression(binding: number) {
    if (++depth > deepestNesting) throw new Error("Named formula nesting exceeds 64 levels.");
    operand();
    while (tokens[at] === "%") at++;
    for (let next = bindings.get(tokens[at]); next && next >= binding;) {
      at++;
      expression(next + 1);
      next = bindings.get(tokens[at]);
    }
    depth--;
  }

  function operand() {
    const token = tokens[at++];
    if (token === "+" || token === "-") expression(signBinding);
    else if (token === "(") {
      expression(1);
      if (tokens[at++] !== ")") throw new Error("Missing named-formula parenthesis.");
    } else if (token === "function") callArguments();
    else if (token !== "value") throw new Error("Expected a named-formula value.");
  }

  function callArguments() {
    at++; // its "(" made the name a function
    if (tokens[at] === ")") at++;
    else
      for (let next: Token | undefined = ","; next !== ")"; next = tokens[at++]) {
        if (next !== ",") throw new Error("Missing function parenthesis.");
        if (tokens[at] !== "," && tokens[at] !== ")") expression(1);
      }
  }

  expression(1);
  if (at < tokens.length) throw new Error("Unexpected named-formula text.");
}
