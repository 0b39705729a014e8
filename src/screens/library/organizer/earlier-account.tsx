// Where words go whose account is no longer the current one: its pairing has ended while they were
// being written.

type EarlierAccountProps = {
  /** The keys of the account under which they were begun, and of the current one, once it is known. */
  begun: string;
  current: string;
};

export function EarlierAccount({ begun, current }: EarlierAccountProps) {
  if (!current || begun === current) return null;
  return (
    <p className="notice" role="status">
      The connected account changed. What you write here stays with your earlier one.{" "}
      {begun === "local"
        ? "It is shown while no server is paired."
        : "Once you have paired with its server again, you are asked about it."}
    </p>
  );
}
