const spamNames = ["spam", "junk", "junk email", "junk e-mail"];

/** Connected accounts have names of their own for it. */
export function isSpamFolder(folder: unknown): boolean {
  if (folder === "spam") return true;
  const [, path] = /^provider:(.*)$/s.exec(String(folder)) ?? [];
  const name = path?.split(/[/\\]/).at(-1);
  return name !== undefined && spamNames.includes(name.toLowerCase());
}
