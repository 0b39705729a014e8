// What the folders of a mailbox are for. Connected accounts have names of their own for them.

const names = {
  spam: ["spam", "junk", "junk email", "junk e-mail"],
  sent: ["sent", "sent items", "sent mail", "sent messages"],
};

export function isSpamFolder(folder: unknown): boolean {
  return isFolder("spam", folder);
}

/** Its letters are the user's own. */
export function isSentFolder(folder: unknown): boolean {
  return isFolder("sent", folder);
}

function isFolder(kind: keyof typeof names, folder: unknown): boolean {
  if (folder === kind) return true;
  const [, path] = /^provider:(.*)$/s.exec(String(folder)) ?? [];
  const name = path?.split(/[/\\]/).at(-1);
  return name !== undefined && names[kind].includes(name.toLowerCase());
}
