// The Attribute lines of a module's source. They tell what no statement can: its name,
// the default member, which variables have events. Each belongs to the module, or to the
// procedure or variable that it names, and edits must leave it there.

import type { VbaModuleType } from "../../host";
import { attributeTexts, declaredModuleNames } from "../../project-rules";

type AttributeBinding = {
  line: string;
  owner?: string; // the lower-cased name of the procedure or variable
  kind?: string; // such as "sub", "property get" or "variable"
};

const name = String.raw`[\p{L}_][\p{L}\p{N}_]*`;
const attribute = new RegExp(String.raw`^[ \t]*Attribute[ \t]+(${name})[ \t]*([.=])`, "iu");
const procedureStart = new RegExp(
  String.raw`^[ \t]*(?:(?:Public|Private|Friend|Static)[ \t]+)*` +
    String.raw`(Sub|Function|Property[ \t]+(?:Get|Let|Set))[ \t]+(${name})[$%!#@&]?(?=[ \t(]|$)`,
  "iu",
);
const procedureEnd = /^[ \t]*End[ \t]+(?:Sub|Function|Property)\b/i;
const endOnFirstLine = /:[ \t]*End[ \t]+(?:Sub|Function|Property)[ \t]*(?:'.*)?$/i;
const variables = /^[ \t]*(?:(?:Public|Private|Global|Dim|Const)[ \t]+)+(.*)/i;
const variable = new RegExp(String.raw`^\s*(?:WithEvents\s+)?(${name})`, "iu");

/** Every Attribute line with what it belongs to. Fails for one that stands elsewhere. */
export function vbaSourceAttributeBindings(source: string): AttributeBinding[] {
  const bindings: AttributeBinding[] = [];
  let procedure: { owner: string; kind: string } | undefined;
  let statement = ""; // the last one that isn't an attribute
  for (const line of source.split(/\r?\n/)) {
    const [, named, sign] = attribute.exec(line) ?? [];
    if (named) {
      const owner = sign === "." ? named.toLowerCase() : undefined;
      if (owner && !procedure && declaredVariables(statement).includes(owner))
        bindings.push({ line, owner, kind: "variable" });
      else if (owner === procedure?.owner) bindings.push({ line, ...procedure });
      else
        throw new Error(
          "VBA source attributes must stay attached to their original module or procedure.",
        );
      continue;
    }
    const [, kind, started] = procedureStart.exec(line) ?? [];
    if (started && !endOnFirstLine.test(line))
      procedure = {
        owner: started.toLowerCase(),
        kind: kind!.toLowerCase().replace(/[ \t]+/, " "),
      };
    else if (started || procedureEnd.test(line)) procedure = undefined;
    if (line.trim()) statement = / _$/.test(statement) ? statement.slice(0, -1) + line : line;
  }
  return bindings;
}

/** The lower-cased names in a line such as "Public WithEvents App As Application, Count As Long". */
function declaredVariables(statement: string): string[] {
  const [, list = ""] = variables.exec(statement) ?? [];
  const plain = list.replace(/"[^"]*"|\([^()]*\)|'.*/g, "");
  return plain.split(",").map((each) => variable.exec(each)?.[1]!.toLowerCase() ?? "");
}

export function attributeLines(source: string): string[] {
  return source.split(/\r?\n/).filter((line) => /^[ \t]*Attribute\b/i.test(line));
}

/** Fails for projects whose classes and documents would lose what they are. */
export function assertSourceIdentities(
  modules: readonly { name: string; type: VbaModuleType; source: string }[],
): void {
  for (const { source } of modules) vbaSourceAttributeBindings(source);
  for (const { name, type, source } of modules) {
    if (type !== "class" && type !== "document") continue;
    const names = declaredModuleNames(source);
    const bases = attributeTexts(source, "VB_Base");
    const isNamed = names.length === 1 && names[0]!.toLowerCase() === name.toLowerCase();
    if (!isNamed || bases.length !== 1 || !bases[0]!.trim())
      throw new Error(
        "The embedded class or document source identity is incomplete. The original stays unchanged.",
      );
  }
}
