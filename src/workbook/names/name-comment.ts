// Comments of names as file attributes, where control characters can't stand. Cell
// texts have an escape of their own.

// What follows may also become an underscore: a control character is written as an escape.
const escapeLike = /_(?=x[0-9a-f]{4}[_\u0000-\u001f])/gi;
const escape = /_x([0-9a-f]{4})_/gi;
const controlCharacter = /[\u0000-\u001f]/g;

export function encodeNameComment(comment: string): string {
  return comment.replace(escapeLike, "_x005F_").replace(controlCharacter, (character) => {
    const code = character.charCodeAt(0).toString(16).padStart(4, "0");
    return `_x${code}_`;
  });
}

/** Gives back exactly what was encoded, also where a comment looks like an escape. */
export function decodeNameComment(text: string): string {
  return text.replace(escape, (_, code: string) => String.fromCharCode(parseInt(code, 16)));
}
