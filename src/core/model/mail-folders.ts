// The folders of mail: seven that every account has, and those that the server reports of
// connected accounts. Their ids and labels come from strangers.

import type { MailFolder } from "./mail";
import { readableRows, readableText } from "./server-rows";
import { isWellFormed } from "./text/unicode";

const standardMailFolders = [
  "inbox",
  "sent",
  "archive",
  "spam",
  "trash",
  "drafts",
  "outbox",
] as const;

const ofProvider = /^provider:./su;
const mostFolders = 2_000;
const longestName = 1_000; // in UTF-16 units, as a label or an id

/** Gives back the id of a folder that may exist. */
export function validateMailFolder(folder: unknown): string {
  const isStandard = (standardMailFolders as readonly unknown[]).includes(folder);
  if (isStandard || isProviderFolder(folder)) return folder as string;
  throw new Error("Invalid mail folder.");
}

/** The folders of connected accounts, as the server reports them. */
export function providerMailFolders(list: unknown): MailFolder[] {
  if (!Array.isArray(list) || list.length > mostFolders)
    throw new Error("The mail folder list exceeds the supported limit.");
  return readableRows(
    list,
    ({ folder, label, cached }) =>
      isProviderFolder(folder)
        ? { folder, label: labelFor(label, folder), ...(cached === true && { cached }) }
        : undefined,
    ({ folder }) => folder,
  );
}

/** A folder without one is known by its name on the server. */
function labelFor(label: unknown, folder: string): string {
  const shown = readableText(label, longestName).replace(/[\u0000-\u001f\u007f]+/g, " ");
  return shown.trim() ? shown : folder.slice("provider:".length);
}

/** A folder that the server no longer lists stays for as long as something of it is kept here. */
export function mergeMailFolders(
  previous: readonly MailFolder[] = [],
  incoming: readonly MailFolder[],
  kept: { has(folder: string): boolean },
): MailFolder[] {
  const listed = new Set(incoming.map(({ folder }) => folder));
  const gone = previous.filter(({ folder }) => !listed.has(folder) && kept.has(folder));
  const merged = [
    ...incoming.map(({ folder, label }) => ({ folder, label })),
    ...gone.map(({ folder, label }) => ({ folder, label, cached: true })),
  ];
  if (merged.length > mostFolders)
    throw new Error("The cached mail folder list exceeds the supported limit.");
  return merged;
}

/** All that people can choose from, beginning with the standard folders. */
export function mailFolderItems(list: readonly MailFolder[] = []): MailFolder[] {
  const { compare } = new Intl.Collator("en");
  const ofProviders = [...list].sort(
    (one, other) => compare(one.label, other.label) || compare(one.folder, other.folder),
  );
  return [...standardMailFolders.map((folder) => ({ folder, label: folder })), ...ofProviders];
}

function isProviderFolder(value: unknown): value is string {
  return isPrintable(value) && ofProvider.test(value);
}

function isPrintable(value: unknown): value is string {
  return (
    isWellFormed(value) &&
    value.length > 0 &&
    value.length <= longestName &&
    !/[\u0000-\u001f\u007f]/.test(value)
  );
}
