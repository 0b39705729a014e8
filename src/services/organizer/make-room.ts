// A full cache still takes what only this computer has: for its sake, mail that the server
// can give again goes first.

import type { MailMessage, MailSummary } from "../../core/model/mail";
import { cacheText } from "./cache-text";
import type { OrganizerCache } from "./organizer-cache";

const largestCache = 24 * 1024 * 1024; // bytes of its text
const firstPage = 200; // summaries

/** The cache, if need be with less mail, and its text. */
export function fittingText(cache: OrganizerCache): { kept: OrganizerCache; text: Buffer } {
  const text = cacheText(cache);
  const excess = text.length - largestCache;
  if (excess <= 0) return { kept: cache, text };

  const kept = withLessMail(cache, excess);
  const shorter = cacheText(kept);
  if (shorter.length > largestCache)
    throw new Error(
      "The protected organizer cache is full. Remove old cached mail before adding more.",
    );
  return { kept, text: shorter };
}

/** Bodies first, then summaries behind the first page of each folder. */
function withLessMail(cache: OrganizerCache, excess: number): OrganizerCache {
  const messages = new Map<string, MailMessage>(cache.mail.messages);
  for (const [id, message] of messages) {
    if (excess <= 0) break;
    excess -= sizeOf(message);
    messages.delete(id);
  }

  const folders = new Map<string, readonly MailSummary[]>(cache.mail.folders);
  // Nobody can give again what the server no longer lists.
  const gone = cache.mail.folderList?.filter(({ cached }) => cached).map(({ folder }) => folder);
  for (const [folder, rows] of folders) {
    if (excess <= 0) break;
    if (rows.length <= firstPage || gone?.includes(folder)) continue;
    for (const row of rows.slice(firstPage)) excess -= sizeOf(row);
    folders.set(folder, rows.slice(0, firstPage));
  }
  return { ...cache, mail: { ...cache.mail, messages, folders } };
}

function sizeOf(record: object): number {
  return Buffer.byteLength(JSON.stringify(record));
}
