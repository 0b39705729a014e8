// A ticket in the query of an address opens one title for a while. Here it stays as it is
// written there.

const written = /([?&])ticket=([^&]*)/;

export function ticketOf(path: string): string | undefined {
  return written.exec(path)?.[2];
}

/** The same address with this ticket. Everything else in it stays to the letter. */
export function withTicket(path: string, ticket: string): string {
  const own = `ticket=${ticket}`;
  if (written.test(path)) return path.replace(written, (_, before: string) => before + own);
  return `${path}${path.includes("?") ? "&" : "?"}${own}`;
}
