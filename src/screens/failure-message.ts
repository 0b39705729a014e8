/** The sentence for the user that a failure carries. */
export function failureMessage(failure: unknown): string {
  const message = failure instanceof Error ? failure.message : "";
  return message || "The action could not be completed.";
}
