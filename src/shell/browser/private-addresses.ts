// Browsers load pages of well-known schemes only. So each private address travels as
// an https address of a name that exists nowhere, and every request for it is
// answered here. Only this folder knows these names.

const ending = "tamwick.invalid";

/**
 * Pages with a handler of their own live in a space of their own, so that they share
 * neither addresses nor stored values with others. The application's space has no name.
 */
export type Space = string;

/** `tamwick://zezavav/index.html` as the browser loads it. */
export function toLoadable(address: string, space: Space = ""): string {
  const [, host, rest] = /^tamwick:\/\/([a-z0-9-]+)(?=[/?#]|$)(.*)$/s.exec(address) ?? [];
  if (!host) throw new Error(`This is not a private address: ${address}`);
  return `https://${host}.${space && `${space}.`}${ending}${rest.startsWith("/") ? "" : "/"}${rest}`;
}

/** The way back. `undefined` for any address that is none of ours. */
export function toPrivate(address: string): { address: string; space: Space } | undefined {
  const ours = /^https:\/\/([a-z0-9-]+)\.(?:([a-z0-9-]+)\.)?tamwick\.invalid(\/.*)$/s.exec(address);
  return ours ? { address: `tamwick://${ours[1]}${ours[3]}`, space: ours[2] ?? "" } : undefined;
}

/** Makes the private addresses in a header, such as a policy, mean what they say. */
export function translateHeader(value: string, space: Space): string {
  return value.replace(/tamwick:\/\/[a-z0-9-]+/g, (origin) =>
    toLoadable(origin, space).slice(0, -1),
  );
}
