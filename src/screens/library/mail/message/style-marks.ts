/**
 * The marks between selectors and declarations. Comments and quoted texts may hold some, too: each
 * is one match. What does not end goes on to the last letter.
 */
export const styleMarks =
  /\/\*[^]*?(?:\*\/|$)|"(?:[^"\\\n]|\\[^])*"?|'(?:[^'\\\n]|\\[^])*'?|\\[^]|[{};]/g;
