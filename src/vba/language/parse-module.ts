// Reads a module's source into its syntax tree: the options, Types, Enums, variables and
// constants at its head, and its procedures.

import type { VbaModuleType } from "../host";
import { preprocessVba } from "./conditional";
import { readDeclaration, refuseTwoTypes } from "./declared-items";
import { defaultVbaMember } from "./default-member";
import { readExpression, readType } from "./expressions";
import { readEnum, readTypeBlock } from "./type-blocks";
import { readBlock } from "./statements";
import type {
  GlobalDeclaration,
  VbaEnumDeclaration,
  VbaParameter,
  VbaParsedModule,
  VbaProcedure,
  VbaTypeDeclaration,
  Visibility,
} from "./syntax-tree";
import { TokenReader } from "./token-reader";
import { vbaTokens } from "./tokens";

/**
 * What the caller knows about a module. The source is the raw text, with its Attribute lines and
 * conditional compilation still in it.
 */
type ModuleSource = {
  readonly name: string;
  readonly type: VbaModuleType;
  readonly source: string;
  readonly compilerConstants: Readonly<Record<string, number>>; // checked
  /** The modules of the project, in lower case. A type may name one of them. */
  readonly typeNamespaces: readonly string[];
};

/**
 * A module may hold exactly this many; the next one fails before it is read.
 */
const mostProcedures = 1_000;

/** What has been read of a module. */
type Draft = {
  /**
   * Lets the options be assigned while reading goes on, though they are readonly in the finished
   * module.
   */
  -readonly [Field in keyof VbaParsedModule]: VbaParsedModule[Field];
} & {
  /**
   * The mapping above frees the fields but leaves the lists' own types, so they are declared again
   * as arrays that can be pushed to.
   */
  procedures: VbaProcedure[];
  globals: GlobalDeclaration[];
  enums: VbaEnumDeclaration[];
  records: VbaTypeDeclaration[];
  implements: string[];
};

/**
 * Turns the whole source into tokens first, then reads one declaration, option or procedure per
 * round until the tokens end. The draft that collects them is itself returned as the module.
 */
export function parseVbaModule(module: ModuleSource): VbaParsedModule {
  const { name, type, source, compilerConstants, typeNamespaces } = module;
  const tokens = vbaTokens(preprocessVba(source, { compilerConstants }));
  const reader = new TokenReader(name, tokens, new Set(typeNamespaces));
  // What holds for a module that sets no options. The default member is looked up in the raw
  // source, since the loop below skips Attribute lines.
  const draft: Draft = {
    name,
    type,
    procedures: [],
    globals: [],
    enums: [],
    records: [],
    implements: [],
    explicit: false,
    compareText: false,
    optionBase: 0,
    defaultMember: defaultVbaMember(source),
  };
  // An object, so that the line Option Private Module can affect the procedures read after it.
  const options = { isPrivate: false };
  for (reader.skipEnds(); reader.current.t !== "eof"; reader.skipEnds())
    readDeclarationLine(reader, draft, options);
  return draft;
}

function readDeclarationLine(
  reader: TokenReader,
  draft: Draft,
  options: { isPrivate: boolean },
): void {
  // Has to come before the modifiers and names, or a remark would be read as the declaration of a
  // variable.
  if (reader.is("attribute") || reader.is("rem")) return reader.skipLine();
  if (reader.take("implements")) {
    if (draft.type !== "class") reader.fail("Implements requires a class module");
    draft.implements.push(readType(reader));
    return reader.ends();
  }
  if (reader.take("option")) {
    if (readOption(reader, draft)) options.isPrivate = true;
    return reader.ends();
  }
  // Each take consumes the word if it is there, so this finds at most one modifier. Without one,
  // written stays undefined, and the default depends on what is declared.
  const written = (["public", "private", "friend"] as const).find((word) => reader.take(word));
  readDeclared(reader, draft, written, options.isPrivate);
}

/** Whether the module keeps its macros to itself. */
function readOption(reader: TokenReader, draft: Draft): boolean {
  if (reader.take("explicit")) draft.explicit = true;
  else if (reader.take("compare")) {
    // take answers whether the word was there, so anything but Text must be Binary.
    draft.compareText = reader.take("text");
    if (!draft.compareText) reader.expect("binary");
  } else if (reader.take("base")) {
    // Looks at the token itself because its value is needed, and moves on only after the check.
    const { t, v } = reader.current;
    if (t !== "number" || (v !== 0 && v !== 1)) reader.fail("Option Base must be 0 or 1");
    draft.optionBase = v as 0 | 1;
    reader.position++;
  } else if (reader.take("private")) {
    reader.expect("module");
    return true;
  } else reader.fail("Unsupported Option");
  return false;
}

/**
 * Handles what may follow a modifier. Anything that begins with none of the known words is taken
 * for a list of variables, as in Public x As Long.
 */
function readDeclared(
  reader: TokenReader,
  draft: Draft,
  written: Visibility | undefined,
  isPrivate: boolean,
): void {
  const visibility = written ?? "public";
  // Where variables are seen from differs by keyword: Dim makes them private whatever modifier was
  // written, Const is private unless a modifier says otherwise, and a bare x As Long is public.
  const declare = (constant: boolean, seenFrom: Visibility) => {
    draft.globals.push({ ...readDeclaration(reader, constant), visibility: seenFrom });
    reader.ends();
  };
  if (reader.take("type")) draft.records.push(readTypeBlock(reader, draft, visibility));
  else if (reader.take("enum")) draft.enums.push(readEnum(reader, visibility));
  else if (reader.take("dim")) declare(false, "private");
  else if (reader.take("const")) declare(true, written ?? "private");
  else {
    const isStatic = reader.take("static");
    const word = (["sub", "function", "property"] as const).find((one) => reader.take(one));
    if (!word) {
      // Static has been consumed by now, so it can't be left to the variable list.
      if (isStatic) reader.fail("Static at module level requires a procedure");
      return declare(false, visibility);
    }
    if (draft.procedures.length >= mostProcedures) reader.fail("Too many VBA procedures");
    // What the module decides about macros. That it is a Sub without parameters is added once
    // readProcedure has read the head.
    const mayBeMacro = visibility === "public" && draft.type === "standard" && !isPrivate;
    const procedure = readProcedure(reader, draft.name, word, mayBeMacro);
    draft.procedures.push({ ...procedure, visibility, static: isStatic });
  }
}

// --- Procedures -----------------------------------------------------------------

function readProcedure(
  reader: TokenReader,
  module: string,
  word: "sub" | "function" | "property",
  mayBeMacro: boolean,
): Omit<VbaProcedure, "visibility" | "static"> {
  const propertyKind = word === "property" ? readPropertyKind(reader) : undefined;
  const { name, kind: nameKind } = reader.typedName();
  const params = reader.take("(") ? readParameters(reader) : [];
  // Null when neither a character nor As names a kind.
  let returnKind = nameKind ?? null;
  if (reader.take("as")) {
    refuseTwoTypes(reader, nameKind);
    returnKind = readType(reader);
  }
  // Property Get gives a value like a Function; Let and Set don't, so Property Let P$ is refused.
  const gives = word === "function" || propertyKind === "get";
  if (nameKind && !gives)
    reader.fail("Only value-returning procedures can have a type-declaration character");
  reader.ends();
  // Blocks within the body consume their own End lines, so the End that stops this one is the
  // procedure's.
  const body = readBlock(reader, ["end"]);
  reader.expect("end");
  // The word must be the one the procedure began with: End Sub doesn't close a Function.
  reader.expect(word);
  reader.ends();
  // Callers see only two kinds. A Property Get is a function, a Let or Set a sub, and propertyKind
  // tells them from ordinary ones.
  return {
    name,
    kind: gives ? "function" : "sub",
    propertyKind,
    returnKind,
    params,
    body,
    module,
    entry: mayBeMacro && word === "sub" && params.length === 0,
  };
}

function readPropertyKind(reader: TokenReader) {
  const kind = (["get", "let", "set"] as const).find((word) => reader.take(word));
  // fail doesn't return, so the result is one of the three words.
  return kind ?? reader.fail("Expected Property Get, Let or Set");
}

function readParameters(reader: TokenReader): VbaParameter[] {
  if (reader.take(")")) return [];
  const params = [readParameter(reader)];
  while (reader.take(",")) params.push(readParameter(reader));
  reader.expect(")");
  // True for a ParamArray that isn't last, lacks its parentheses, has Optional or ByVal, or is of
  // another kind than Variant. No kind at all counts as Variant.
  const isMisplaced = ({ paramArray, optional, byValue, array, kind }: VbaParameter, at: number) =>
    paramArray &&
    (at < params.length - 1 || !array || optional || byValue || (kind ?? "variant") !== "variant");
  const hasArray = params.some(({ paramArray }) => paramArray);
  // The second half catches Optional on another parameter, as in (Optional x, ParamArray a()),
  // where the array itself is in order.
  if (params.some(isMisplaced) || (hasArray && params.some(({ optional }) => optional)))
    reader.fail("ParamArray must be the final Variant array, without Optional parameters");
  return params;
}

/**
 * The modifiers are taken in a fixed order: Optional, then ByVal or ByRef, then ParamArray.
 */
function readParameter(reader: TokenReader): VbaParameter {
  const optional = reader.take("optional");
  const byValue = reader.take("byval");
  // ByRef is the default, so the word is consumed and leaves no trace.
  if (!byValue) reader.take("byref");
  const paramArray = reader.take("paramarray");
  const { name, kind: nameKind } = reader.typedName();
  const array = reader.take("(");
  if (array) {
    // A parameter's parentheses are empty; bounds inside them fail here.
    reader.expect(")");
    if (byValue) reader.fail("Typed array parameters must use ByRef");
  }
  let kind = nameKind;
  if (reader.take("as")) {
    refuseTwoTypes(reader, nameKind);
    kind = readType(reader);
  }
  const fallback = reader.take("=") ? readExpression(reader) : undefined;
  // array and fallback are spread in only when present, so otherwise the keys are missing rather
  // than false or undefined.
  return {
    name,
    optional,
    byValue,
    paramArray,
    kind,
    ...(array && { array }),
    ...(fallback && { fallback }),
  };
}
