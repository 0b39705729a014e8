// The main process names its pictures, media and pages by private addresses.
// The browser loads those of the page's own host by their path alone.

const ownHost = "tamwick://zezavav";

/** What `src`, `href` and `fetch` understand. Other addresses stay as they are. */
export function loadableAddress(address: string): string {
  return address.startsWith(`${ownHost}/`) ? address.slice(ownHost.length) : address;
}
