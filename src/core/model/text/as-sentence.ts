/** For a message that another sentence follows. */
export function asSentence(message: string): string {
  return message.replace(/[^.!?]$/, "$&.");
}
