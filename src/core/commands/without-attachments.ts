// A link in a document may write a mail, but not choose a file of this computer for it:
// some mail programs would attach one without a word.

export function withoutAttachments(address: string): string {
  const [, recipients, query] = /^(mailto:[^?]*)\?(.*)$/is.exec(address) ?? [];
  if (!recipients || !query) return address;
  const fields = query.split("&").filter((field) => !isAttachment(field));
  return fields.length > 0 ? `${recipients}?${fields.join("&")}` : recipients;
}

/** Programs read names in any letter case, and some know `attachment` or `amp;attach`, too. */
function isAttachment(field: string): boolean {
  const [name = ""] = field.split("=");
  try {
    return /attach/i.test(decodeURIComponent(name));
  } catch {
    return true; // No program can say what this is.
  }
}
