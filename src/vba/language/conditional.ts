// Conditional compilation: takes out of a module's source what #If leaves out. Each line
// that goes leaves an empty one, so that all others keep their numbers.

import { projectCompilerConstants } from "../project-rules";
import { vbaFailure } from "../runtime/values/failures";
import { numericNumber } from "../runtime/values/conversions";
import { ConditionReader, type ConditionValue, type EvaluationBudget } from "./conditions";
import { currentPlatform } from "./platform";
import { checkSourceSize, vbaTokens } from "./tokens";

/**
 * A platform or arch given here replaces what currentPlatform reports, even when it is given as
 * undefined, because the spread in preprocessVba copies the key.
 */
type PreprocessOptions = {
  readonly platform?: string | undefined;
  readonly arch?: string | undefined;
  readonly compilerConstants?: Readonly<Record<string, number>>;
};

/**
 * Counts directives in left-out branches as well; number 4,097 is refused.
 */
const mostDirectives = 4_096;
/**
 * The directive's first line counts, so at most 63 more may follow it.
 */
const mostDirectiveLines = 64;
const deepestCondition = 64;

/** One for each open #If. */
type Frame = {
  readonly parent: boolean; // the text around it counts
  matched: boolean; // one of its branches was taken
  /**
   * Can only be true while parent is true, so the innermost frame alone answers for the whole
   * stack.
   */
  active: boolean; // the current branch counts
  elseSeen: boolean;
};

/**
 * The text is all that follows the command word, continuation lines joined in; the line is the
 * first one, counted from 1.
 */
type Directive = { readonly command: string; readonly text: string; readonly line: number };

type Reading = {
  readonly constants: Map<string, ConditionValue>;
  readonly frames: Frame[];
  readonly budget: EvaluationBudget;
};

/**
 * The word must stand directly behind the #; a line with a space between them passes as ordinary
 * text.
 */
const directiveForm = /^\s*#(\w+)(.*)$/;

/**
 * Keys are lower case because define looks names up that way. With "win32" and "arm64" both win32
 * and win64 are true and mac is false; with "linux" all three are false.
 */
function builtInConstants({ platform, arch }: PreprocessOptions): Map<string, boolean> {
  const isWindows = platform === "win32";
  return new Map([
    ["vba6", true],
    ["vba7", true],
    ["win16", false],
    ["win32", isWindows],
    ["win64", isWindows && (arch === "x64" || arch === "arm64")],
    ["mac", platform === "darwin"],
    ["tamwick", true],
  ]);
}

/**
 * Goes through the lines once from top to bottom, so a #Const reaches only the directives below
 * it. The result has as many lines as the source, joined by plain line feeds.
 */
export function preprocessVba(source: string, options: PreprocessOptions = {}): string {
  checkSourceSize(source);
  const projectConstants = projectCompilerConstants(options.compilerConstants);
  // A source where no line starts with # comes back untouched, with its own line endings.
  if (!/^[^\S\n]*#/m.test(source)) return source;
  const builtIn = builtInConstants({ ...currentPlatform(), ...options });
  const reading: Reading = {
    constants: new Map<string, ConditionValue>([...builtIn, ...Object.entries(projectConstants)]),
    frames: [],
    budget: { steps: 0 },
  };
  const lines = source.split(/\r?\n/);
  const kept: string[] = [];
  let directives = 0;
  for (let at = 0; at < lines.length; at++) {
    const found = directiveForm.exec(lines[at]!);
    if (!found) kept.push(isActive(reading.frames) ? lines[at]! : "");
    else {
      const line = at + 1;
      if (++directives > mostDirectives) refuse(line, "Too many directives");
      const { text, used } = continued(lines, at, found[2]!);
      // Directives in left-out text are followed too; otherwise an inner #End If would close the
      // outer block.
      follow(reading, { command: found[1]!, text, line }, builtIn);
      // A directive over three lines leaves three empty ones, and the index then skips the two
      // that continued has already read.
      kept.push(...Array.from({ length: used }, () => ""));
      at += used - 1;
    }
  }
  if (reading.frames.length > 0) refuse(lines.length, "Missing #End If");
  return kept.join("\n");
}

/**
 * Also called by ConditionReader, so this module and conditions.ts import each other. That works
 * because neither uses the other's exports while loading, only inside functions.
 */
export function refuse(line: number, message: string, name = ""): never {
  throw vbaFailure(`Conditional compilation at line ${line}: ${message}${name}`);
}

function isActive(frames: readonly Frame[]): boolean {
  return frames.at(-1)?.active ?? true;
}

/** The directive's text, which goes on below an underscore at its end. */
function continued(lines: readonly string[], first: number, start: string) {
  let text = start;
  let used = 1;
  // With "#If A And _" above "B Then", the underscore becomes a space, the second line is appended
  // and used ends at 2.
  for (; /_\s*$/.test(text); used++) {
    const next = lines[first + used];
    if (next === undefined || used >= mostDirectiveLines)
      refuse(first + 1, "Invalid directive continuation");
    text = text.replace(/_\s*$/, " ") + next;
  }
  return { text, used };
}

const restForm = /^\s*(?:'.*)?$/;

function follow(
  reading: Reading,
  directive: Directive,
  builtIn: ReadonlyMap<string, boolean>,
): void {
  const { frames } = reading;
  const { command, text, line } = directive;
  const top = frames.at(-1);
  switch (command.toLowerCase()) {
    case "const":
      return define(reading, directive, builtIn);
    case "if": {
      const parent = isActive(frames);
      // Worked out before the nesting check, so a faulty condition is reported ahead of excessive
      // depth.
      const matched = holds(reading, directive);
      if (frames.length >= deepestCondition) refuse(line, "Conditional nesting limit reached");
      // A true condition inside left-out text gives matched true but active false.
      frames.push({ parent, matched, active: parent && matched, elseSeen: false });
      return;
    }
    case "elseif": {
      const isTrue = holds(reading, directive);
      if (!top || top.elseSeen) return refuse(line, "Unexpected #ElseIf");
      // Must come before matched is updated, or a true #ElseIf would see itself as an earlier
      // match and never become active.
      top.active = top.parent && !top.matched && isTrue;
      top.matched ||= isTrue;
      return;
    }
    case "else":
      if (!restForm.test(text)) refuse(line, "#Else must be on its own line");
      if (!top || top.elseSeen) return refuse(line, "Unexpected #Else");
      // The new values are all computed before any is assigned, so active still sees the old
      // matched.
      Object.assign(top, { elseSeen: true, active: top.parent && !top.matched, matched: true });
      return;
    case "end":
      // Takes "#End If" with an optional apostrophe comment. "#EndIf" reads as one command word
      // and ends in the default case.
      if (!/^\s+if\s*(?:'.*)?$/i.test(text) || !top) refuse(line, "Unexpected #End If");
      frames.pop();
      return;
    default:
      refuse(line, "Unsupported directive #", command);
  }
}

function define(
  { constants, frames, budget }: Reading,
  { text, line }: Directive,
  builtIn: ReadonlyMap<string, boolean>,
): void {
  const found = /^\s+([a-z_]\w*)\s*=(.*\S.*)$/i.exec(text);
  if (!found) return refuse(line, "Expected #Const name = expression");
  const name = found[1]!.toLowerCase();
  // Checked before activity, so a built-in name is refused in left-out branches too.
  if (builtIn.has(name)) refuse(line, "Cannot redefine built-in compiler constant ", name);
  // A left-out #Const is not evaluated, so names undefined there do no harm.
  if (!isActive(frames)) return;
  const reader = new ConditionReader(vbaTokens(found[2]!), constants, line, budget);
  constants.set(name, reader.value());
}

/** Conditions are worked out in branches that are left out, too. Unknown names are Empty. */
function holds({ constants, budget }: Reading, { text, line }: Directive): boolean {
  const tokens = vbaTokens(text);
  // Without an "end" token this is -1, then becomes undefined, and the directive is refused below.
  const end = tokens.findIndex(({ t }) => t === "end");
  const then = tokens[end - 1];
  const isWhole = tokens.slice(end).every(({ t }) => t === "end" || t === "eof");
  if (then?.t !== "name" || then.v !== "then" || !isWhole)
    return refuse(line, "Expected #If expression Then");
  // Only Then is cut out; the closing tokens stay, so the reader has a last token to rest on.
  const expression = [...tokens.slice(0, end - 1), ...tokens.slice(end)];
  const reader = new ConditionReader(expression, constants, line, budget, true);
  return numericNumber(reader.value()) !== 0;
}
