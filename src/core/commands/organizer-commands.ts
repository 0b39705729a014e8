// Calendar, contacts, tasks and mail. The organizer does the work; here stand the
// dialogs for attachments, and what keeps one account's files out of another's mail.

import path from "node:path";
import type { Zezavav } from "../app/zezavav";
import type { OrganizerCommands } from "../bridge/commands";
import { readRegularFile } from "../files/read-regular-file";
import type { MailDraftEdit, MailDraftView } from "../model/mail";
import { isMailId } from "../model/mail-id";
import { safeName } from "../model/text/safe-name";
import type { StagedAttachment } from "../services/organizer";
import { wholeBody } from "../services/whole-body";
import type { LibraryRequest } from "../services/workspace";
import { chooseFiles, examineFile } from "./chosen-files";
import { chooseTarget } from "./choose-target";
import type { Handlers } from "./handlers";

const mostAttachments = 5;
const mostDrafts = 4;
const largestAttachments = 10 * 1024 * 1024; // bytes, all of a message together
const largestReplaced = 20 * 1024 * 1024; // bytes

export const organizerCommands: Handlers<OrganizerCommands> = {
  organizerView: ({ services }, { kind }) => services.organizer.view(kind),
  calendarDeletePreview: ({ services }, { options }) =>
    services.organizer.previewCalendarDelete(options),
  calendarDeleteConfirm: ({ services }, { token }) =>
    services.organizer.confirmCalendarDelete(token),
  organizerSave: ({ services }, { kind, value, shown, remove, account }) =>
    services.organizer.save(kind, value, { remove: remove === true, shown, account }),
  organizerKeepForm: ({ services }, { kind, account, form }) =>
    services.organizer.keepForm(kind, account, form),
  organizerKeptForm: ({ services }, { kind }) => services.organizer.keptForm(kind),
  organizerSync: ({ services }) => services.organizer.sync(),
  organizerResolve: ({ services }, { operationId, choice }) =>
    services.organizer.resolve(operationId, choice),
  deleteProviderTask: ({ services }, { id }) => services.organizer.deleteProviderTask(id),

  workSettings: (zezavav) => askWorkSettings(zezavav, {}),
  saveWorkSettings: (zezavav, settings) =>
    askWorkSettings(zezavav, { method: "PUT", body: settings }),

  mailView: ({ services }, { folder }) => services.organizer.mailView(folder),
  mailRefresh: ({ services }, { folder, automatic }) =>
    services.organizer.refreshMail(folder, { automatic: automatic === true }),
  mailMore: ({ services }, { folder }) => services.organizer.refreshMail(folder, { more: true }),
  mailMessage: ({ services }, { id }) => services.organizer.message(id),
  moveMail: ({ services }, { id, folder }) => services.organizer.moveMail(id, folder),
  mailImages: ({ services }, { id }) => services.mailImages.open(id),
  mailImagePreference: ({ services }, { enabled }) =>
    services.organizer.setImagePreference(enabled),

  async mailDraft(zezavav, { value, queue }) {
    const ids = attachmentIds(value);
    if (zezavav.mailDraftJobs >= mostDrafts)
      throw new Error("Wait for the current draft to finish saving. Your edits remain open.");
    zezavav.mailDraftJobs += 1;
    try {
      return await saveDraft(zezavav, value, ids, queue === true);
    } finally {
      zezavav.mailDraftJobs -= 1;
    }
  },

  async mailAttachments(zezavav) {
    const { attachments, organizer } = zezavav.services;
    const context = organizer.context();
    const chosen = await chooseFiles(zezavav, "Attach files");
    if (!chosen) return [];
    organizer.requireContext(context);
    if (chosen.length > mostAttachments) throw new Error("Choose up to five attachments.");
    let room = largestAttachments;
    const files = chosen.map((file) => {
      const expected = examineFile(file, room, "Choose regular files totaling up to 10 MiB.");
      room -= expected.size;
      return { name: path.basename(file), bytes: readRegularFile(file, { expected }) };
    });
    organizer.requireContext(context);
    return attachments.stage(files, context);
  },

  mailAttachmentRelease(zezavav, { ids }) {
    const { attachments, organizer } = zezavav.services;
    attachments.release(ids, organizer.context());
    return true;
  },

  async mailAttachmentSave(zezavav, { id, attachment, name }) {
    if (!isMailId(id) || !isMailId(attachment)) throw new Error("Invalid attachment.");
    const { connection } = zezavav.services;
    const { generation } = connection;
    const answer = await connection.libraryRequest(
      `/api/native/zezavav/emails/${id}/attachments/${attachment}`,
    );
    const bytes = await attachmentBytes(answer);
    const proposed = safeName(String(name ?? "Attachment"), {
      replacement: "_",
      longest: 180,
      otherwise: "Attachment",
    });
    const target = await chooseTarget(zezavav, {
      title: "Save scanned attachment",
      path: path.join(zezavav.store.workspace, "Downloads", proposed),
    });
    if (!target) return null;
    if (connection.generation !== generation)
      throw new Error("The connected account changed. Download the attachment again.");
    return zezavav.store.commitCopy(target, bytes, { maxPreviousBytes: largestReplaced });
  },
};

async function askWorkSettings(zezavav: Zezavav, options: LibraryRequest) {
  const account = await zezavav.services.organizer.account();
  return (await account.json("/mail/work-settings", options)) as Record<string, unknown>;
}

function attachmentIds(draft: MailDraftEdit | undefined): string[] {
  const attachments = draft?.attachments ?? [];
  const isValid =
    Array.isArray(attachments) &&
    attachments.length <= mostAttachments &&
    attachments.every((attachment) => isMailId(attachment?.id));
  if (!isValid) throw new Error("Choose up to five valid attachments.");
  return attachments.map(({ id }) => id);
}

/** Each file is either staged, or was saved with the same draft before. */
async function saveDraft(
  zezavav: Zezavav,
  value: MailDraftEdit,
  ids: string[],
  queue: boolean,
): Promise<MailDraftView> {
  const { attachments, organizer } = zezavav.services;
  const context = organizer.context();
  const staged = ids.map((id) => attachments.get(id, context));
  const { cache, context: own } = await organizer.account(value.account);
  const { drafts } = cache.mail;
  const saved = drafts.find((draft) => draft.id === value.id)?.attachments;
  const files = ids.map((id, index): StagedAttachment => {
    const file = staged[index] ?? saved?.find((attachment) => attachment.id === id);
    if (!file) throw new Error("Choose the missing attachment again.");
    return file;
  });
  const draft = await organizer.draft(
    { ...value, account: own.key, attachments: files },
    { queue },
  );
  for (const id of ids) attachments.delete(id, context);
  return draft;
}

async function attachmentBytes(answer: Response): Promise<Uint8Array> {
  if (!answer.ok) {
    await answer.body?.cancel();
    throw new Error("This attachment is unavailable or did not pass the server scan.");
  }
  return wholeBody(answer, {
    largest: largestAttachments,
    tooLarge: "The attachment exceeds 10 MiB.",
    endsWhenSilent: true,
  });
}
