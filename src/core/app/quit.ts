// The end of the application. Whatever a service does on its way out, the others
// are closed and the application ends.

import type { Zezavav } from "./zezavav";

const longestWait = 5_000; // ms for each service

/** There is one end. Whoever wants it again waits for the same. */
export function quit(zezavav: Zezavav): Promise<void> {
  zezavav.closing = true;
  zezavav.end ??= closeServices(zezavav);
  return zezavav.end;
}

async function closeServices(zezavav: Zezavav): Promise<void> {
  zezavav.shell.endHandovers();
  const { services } = zezavav;
  services.pdfImport.cancel();
  await ended(() => services.printing.close());
  await ended(() => services.detachedVideo.close());
  await ended(() => services.media.close());
  await ended(() => services.attachments.clear());
  await ended(() => services.organizer.close());
  await ended(() => services.connection.close());
  await ended(() => services.workspaceFiles.close());
  await ended(() => services.vba.close());
  await zezavav.shell.quit();
}

/** Waits for the last work of a service, but not for good. Its failure stops nothing. */
async function ended(close: () => unknown): Promise<void> {
  let timer: NodeJS.Timeout | undefined;
  const tooLate = new Promise<never>((_, reject) => {
    timer = setTimeout(reject, longestWait, new Error("A service did not end in time."));
  });
  try {
    await Promise.race([close(), tooLate]);
  } catch (error) {
    console.error(error);
  } finally {
    clearTimeout(timer);
  }
}
