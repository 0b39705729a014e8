// The syntax tree of macros. Names are in lower case and without the character that
// declares their type. Statements know their line. The compilers write what they find
// out about a node into it, in the fields that are not read-only.

import type { VbaModuleType } from "../host";
import type { VbaNumericValue } from "../runtime/values/numbers";
import type { VbaValue } from "../runtime/values/vba-value";

// --- Expressions ----------------------------------------------------------------

/** Written in parentheses. An argument written so is handed over by value. */
type Parenthesized = { readonly parenthesized?: true };

type NumericNode = Parenthesized & {
  readonly type: "numeric";
  readonly raw: string; // as written, without the character behind it
  readonly kind?: string | undefined; // which that character names
  value?: VbaNumericValue; // once it was evaluated
};

export type NameNode = Parenthesized & {
  readonly type: "name";
  readonly name: string;
  readonly stringReturn: boolean; // written with a dollar sign
  place?: number; // of its cell in the procedure's frame
};

export type MemberNode = Parenthesized & {
  readonly type: "member";
  readonly target: Expression;
  readonly name: string;
  readonly stringReturn: boolean;
};

export type CallNode = Parenthesized & {
  readonly type: "call";
  readonly target: Expression;
  readonly args: readonly Argument[];
};

type UnaryOperator = "-" | "+" | "not";
export type ComparisonOperator = "=" | "<>" | "<" | ">" | "<=" | ">=";
export type BinaryOperator =
  | ComparisonOperator
  | ("+" | "-" | "*" | "/" | "^" | "\\" | "mod" | "&" | "like" | "is")
  | ("and" | "or" | "xor" | "eqv" | "imp");

export type UnaryNode = Parenthesized & {
  readonly type: "unary";
  readonly op: UnaryOperator;
  readonly value: Expression;
};

export type BinaryNode = Parenthesized & {
  readonly type: "binary";
  readonly op: BinaryOperator;
  readonly left: Expression;
  readonly right: Expression;
};

/** A text of the source; the runtime also wraps values that it has in hand. */
export type LiteralNode = Parenthesized & { readonly type: "literal"; readonly value: VbaValue };

type DateNode = Parenthesized & { readonly type: "date"; readonly raw: string };

/** The object of the innermost With block. */
type WithObjectNode = Parenthesized & { readonly type: "with" };

type NewNode = Parenthesized & { readonly type: "new"; readonly name: string };

export type TypeOfNode = Parenthesized & {
  readonly type: "typeOf";
  readonly value: Expression;
  readonly kind: string;
};

export type Expression =
  | NumericNode
  | NameNode
  | MemberNode
  | CallNode
  | UnaryNode
  | BinaryNode
  | LiteralNode
  | DateNode
  | WithObjectNode
  | NewNode
  | TypeOfNode;

type OmittedNode = { readonly type: "omitted" };

type NamedArgumentNode = {
  readonly type: "namedArgument";
  readonly name: string;
  readonly value: Expression;
};

export type Argument = Expression | OmittedNode | NamedArgumentNode;

// --- Declarations ---------------------------------------------------------------

export type Bound = { readonly lower?: Expression; readonly upper: Expression };

export type DeclaredItem = {
  readonly name: string;
  /** The declared type; later the kind of storage it means. */
  kind?: string | undefined;
  readonly bounds?: readonly Bound[]; // arrays only, and none when they grow
  readonly autoNew?: boolean;
  readonly value?: Expression; // constants only
  constantResolved?: boolean;
  resolvedConstantValue?: VbaValue;
};

export type Declaration = {
  readonly type: "dim";
  readonly constant: boolean;
  readonly static?: true;
  readonly items: readonly DeclaredItem[];
};

// --- Statements -----------------------------------------------------------------

export type CaseTest =
  | { readonly op: ComparisonOperator; readonly value: Expression }
  | { readonly op: "range"; readonly value: Expression; readonly end: Expression };

export type LoopCondition = { readonly mode: "while" | "until"; readonly value: Expression };

export type RedimItem = {
  readonly target: Expression;
  readonly bounds: readonly Bound[];
  kind?: string | undefined;
};

type Simple =
  | { readonly type: "label"; readonly name: string }
  | Declaration
  | { readonly type: "redim"; readonly preserve: boolean; readonly items: readonly RedimItem[] }
  | { readonly type: "erase"; readonly targets: readonly Expression[] }
  | { readonly type: "onError"; readonly mode: "next" | "off" | "label"; readonly label?: string }
  | {
      readonly type: "computedBranch";
      readonly value: Expression;
      readonly subroutine: boolean; // GoSub
      readonly labels: readonly string[];
    }
  | { readonly type: "goto"; readonly label: string }
  | { readonly type: "gosub"; readonly label: string }
  | { readonly type: "gosubReturn" }
  | {
      readonly type: "resume";
      readonly mode: "next" | "retry" | "label";
      readonly label?: string | null;
    }
  | { readonly type: "raise"; readonly value: Expression }
  | {
      readonly type: "exit";
      readonly target: "sub" | "function" | "property" | "for" | "do";
    }
  | { readonly type: "empty" }
  | {
      readonly type: "assign";
      readonly target: Expression;
      readonly value: Expression;
      readonly objectAssignment: boolean; // Set
    }
  | CallStatement;

export type CallStatement = {
  readonly type: "invoke";
  readonly target: Expression;
  readonly args: readonly Argument[];
  readonly explicitCall: boolean;
};

type Compound =
  | {
      readonly type: "select";
      readonly value: Expression;
      readonly branches: readonly { cases: readonly CaseTest[]; body: readonly Statement[] }[];
      readonly otherwise: readonly Statement[];
    }
  | {
      readonly type: "if";
      readonly branches: readonly { condition: Expression; body: readonly Statement[] }[];
      readonly otherwise: readonly Statement[];
    }
  | ForNode
  | EachNode
  | {
      readonly type: "do";
      readonly before?: LoopCondition;
      readonly after?: LoopCondition;
      readonly body: readonly Statement[];
    }
  | { readonly type: "with"; readonly target: Expression; readonly body: readonly Statement[] };

export type ForNode = {
  readonly type: "for";
  readonly variable: string;
  readonly start: Expression;
  readonly end: Expression;
  readonly step: Expression;
  readonly body: readonly Statement[];
};

export type EachNode = {
  readonly type: "each";
  readonly variable: string;
  readonly source: Expression;
  readonly body: readonly Statement[];
};

export type Statement = (Simple | Compound) & { readonly line: number };

// --- Modules --------------------------------------------------------------------

export type Visibility = "public" | "private" | "friend";

export type VbaParameter = {
  readonly name: string;
  readonly optional: boolean;
  readonly byValue: boolean;
  readonly paramArray: boolean;
  kind?: string | undefined;
  readonly array?: true; // written with empty parentheses
  readonly fallback?: Expression;
};

export type VbaProcedure = {
  readonly name: string;
  readonly kind: "sub" | "function"; // a Property Get is a function
  readonly propertyKind?: "get" | "let" | "set" | undefined;
  returnKind: string | null;
  readonly params: readonly VbaParameter[];
  readonly body: readonly Statement[];
  readonly module: string;
  readonly visibility: Visibility;
  readonly static: boolean;
  readonly entry: boolean; // a macro that the user may run
};

export type VbaTypeField = {
  readonly name: string;
  readonly bounds?: readonly Bound[];
  readonly autoNew: boolean;
  kind: string;
  readonly length?: Expression; // fixed-length texts
};

export type VbaTypeDeclaration = {
  readonly name: string;
  readonly displayName: string;
  readonly fields: readonly VbaTypeField[];
  readonly visibility: "public" | "private";
};

export type VbaEnumMember = {
  readonly name: string;
  readonly value: Expression | null;
  readonly line: number;
  resolvedValue?: VbaNumericValue; // a Long
};

export type VbaEnumDeclaration = {
  readonly name: string;
  readonly visibility: "public" | "private";
  readonly members: readonly VbaEnumMember[];
};

export type GlobalDeclaration = Declaration & { readonly visibility: Visibility };

export type VbaParsedModule = {
  readonly name: string;
  readonly type: VbaModuleType;
  readonly procedures: readonly VbaProcedure[];
  readonly globals: readonly GlobalDeclaration[];
  readonly enums: readonly VbaEnumDeclaration[];
  readonly records: readonly VbaTypeDeclaration[];
  readonly implements: readonly string[];
  readonly explicit: boolean;
  readonly compareText: boolean;
  readonly optionBase: 0 | 1;
  readonly defaultMember: string | null;
};
