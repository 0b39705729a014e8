// Reads the patterns in which "*" stands for any run of characters, "?" for any one
// and "~" takes the next character literally.

export type WildcardToken = "any run" | "any one" | { literal: string };

/**
 * A "~" at the very end has nothing to escape: it is a character like others, or it is
 * dropped. One before a character that it does not escape is a character like others.
 */
export function wildcardTokens(
  characters: readonly string[],
  finalTilde: "literal" | "dropped",
  isEscaped: (character: string) => boolean = () => true,
): WildcardToken[] {
  const tokens: WildcardToken[] = [];
  for (let at = 0; at < characters.length; at++) {
    const character = characters[at]!;
    const next = characters[at + 1];
    if (character === "~" && next !== undefined && isEscaped(next)) {
      tokens.push({ literal: next });
      at++;
    } else if (character === "~" && next === undefined && finalTilde === "dropped") break;
    else if (character === "?") tokens.push("any one");
    else if (character !== "*") tokens.push({ literal: character });
    else if (tokens.at(-1) !== "any run") tokens.push("any run");
  }
  return tokens;
}

export function matchesOne(token: WildcardToken, character: string): boolean {
  return typeof token === "object" ? token.literal === character : token === "any one";
}
