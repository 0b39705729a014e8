// Keeps the browser's own behaviour out of the application's windows: its shortcuts,
// its menus, links and dropped files that would replace the page. The function is sent
// to every frame as text and runs apart from the page's scripts, so it may use nothing
// from outside itself. It acts after the page has had its turn.

/** What it reports whenever it changes, as JSON. */
export type Report = {
  /** The browser has made the window full screen. */
  isFullScreen: boolean;
  /** The window is as large as the screen, for whatever reason. */
  fillsScreen: boolean;
};

/** What frames report: a PDF that it stands, or a pressed key; a letter where a menu is wanted. */
export type FrameReport = "stands" | Key | Point;
export type Point = { x: number; y: number };

export const reportTo = "tamwickReport";

export const keepBrowserOutScript = () => `(${keepBrowserOut})("${reportTo}");`;

type Key = {
  key: string;
  code: string;
  ctrlKey: boolean;
  metaKey: boolean;
  altKey: boolean;
  shiftKey: boolean;
};
type PageEvent = Key & {
  button: number;
  clientX: number;
  clientY: number;
  target: { closest?(selector: string): unknown; isContentEditable?: boolean } | null;
  dataTransfer?: { types: string[]; dropEffect: string };
  hashChange: boolean;
  cancelable: boolean;
  preventDefault(): void;
  stopImmediatePropagation(): void;
};
type TextElement = { contains(other: PageEvent["target"]): boolean };
type PageWindow = Record<string, unknown> & {
  top: unknown;
  navigation?: { addEventListener(type: string, listener: (event: PageEvent) => void): void };
  addEventListener(type: string, listener: (event: PageEvent) => void, capture?: unknown): void;
  matchMedia(query: string): { matches: boolean };
  getSelection(): { isCollapsed: boolean } | null;
  outerWidth: number;
  outerHeight: number;
  screen: { width: number; height: number };
  location: { href: string; ancestorOrigins: ArrayLike<string> };
  document: { readyState: string };
};

function keepBrowserOut(reportTo: string) {
  const page = globalThis as unknown as PageWindow;
  // In some frames it is there only when the page is.
  const report = (text: string) => (page[reportTo] as (text: string) => void)(text);

  /**
   * For the browser, keyboards of other scripts have the Latin letters in their usual places,
   * also where they have a sign, as the Hebrew one has an apostrophe for W.
   */
  function nameOf({ key, code, ctrlKey, altKey }: Key) {
    const isAltGr = ctrlKey && altKey;
    const isLetterKey = code.startsWith("Key") && !/^[a-z]$/i.test(key);
    return isLetterKey && !isAltGr ? code.slice(3) : key;
  }

  const isReload = (event: Key) =>
    event.key === "F5" || ((event.ctrlKey || event.metaKey) && /^r$/i.test(nameOf(event)));

  /** Editing, selecting and zooming are the page's own; all else here is the browser's. */
  function isBrowserShortcut(event: Key) {
    const { ctrlKey, metaKey, altKey, shiftKey } = event;
    const key = nameOf(event);
    if (key === "F10") return !shiftKey; // with Shift it asks for the menu of a text
    if (/^(F1|F3|F6|F7|F11|F12|Browser.*)$/.test(key)) return true;
    if (altKey && !ctrlKey) return /^(ArrowLeft|ArrowRight|Home|[a-z])$/i.test(key);
    if (key === "Escape") return shiftKey;
    if (!ctrlKey && !metaKey) return false;
    if (shiftKey && /^([a-uw-y]|Delete|Tab)$/i.test(key)) return true;
    return /^([bdefghjklmnopqrstuw]|[1-9]|F4|Tab|PageUp|PageDown)$/i.test(key);
  }

  page.addEventListener(
    "keydown",
    (event) => {
      if (!isReload(event)) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    true,
  );
  page.addEventListener("keydown", (event) => {
    if (isBrowserShortcut(event)) event.preventDefault();
  });
  // The window's page hears no key that is pressed in a PDF, so its shortcuts are passed on.
  // The browser would take those for the zoom, and enlarge the whole window.
  const viewer = Array.from(page.location.ancestorOrigins);
  if (viewer.some((origin) => origin.startsWith("chrome-extension:"))) {
    // Before that it may still be moved to another process, which loses the keyboard.
    const tellThatItStands = () => report(JSON.stringify("stands"));
    if (page.document.readyState !== "complete") page.addEventListener("load", tellThatItStands);
    else if (page.location.href !== "about:blank") tellThatItStands();
    page.addEventListener("keydown", (event) => {
      const { key, code, ctrlKey, metaKey, altKey, shiftKey } = event;
      if (!ctrlKey && !metaKey && key !== "Escape") return;
      if (/^[-+=0]$/.test(key)) event.preventDefault();
      report(JSON.stringify({ key, code, ctrlKey, metaKey, altKey, shiftKey }));
    });
  }
  page.addEventListener("contextmenu", (event) => {
    event.preventDefault();
    // Only the frame itself knows what is selected there, and only the page has a menu for it.
    if (page.top !== page && page.getSelection()?.isCollapsed === false)
      report(JSON.stringify({ x: event.clientX, y: event.clientY }));
  });

  // On Linux a click with the wheel pastes what was selected last, in any program, to wherever
  // the keyboard is. It may do so only in the text that is clicked.
  let wheelClick: { text: TextElement | null } | undefined;
  page.addEventListener(
    "pointerup",
    ({ button, target }) => {
      const text = target?.closest?.("input, textarea, [contenteditable]") as TextElement | null;
      wheelClick = button === 1 ? { text } : undefined;
      setTimeout(() => (wheelClick = undefined)); // the paste comes at once, or never
    },
    true,
  );
  page.addEventListener(
    "paste",
    (event) => {
      if (!wheelClick || wheelClick.text?.contains(event.target)) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    true,
  );

  // Links lead nowhere by themselves, whichever way they are clicked.
  for (const type of ["click", "auxclick"])
    page.addEventListener(type, (event) => {
      const link = event.target?.closest?.("a[href], area[href]") as { hash: string } | null;
      const staysHere = event.button === 0 && !event.ctrlKey && !event.metaKey && !event.shiftKey;
      if (link && !(staysHere && link.hash)) event.preventDefault();
    });
  page.navigation?.addEventListener("navigate", (event) => {
    if (event.cancelable && !event.hashChange) event.preventDefault();
  });

  for (const type of ["dragover", "drop"])
    page.addEventListener(type, (event) => {
      const dragged = event.dataTransfer!;
      // Text may still be dragged within a text field.
      const isText = !dragged.types.includes("Files") && !dragged.types.includes("text/uri-list");
      const isField =
        event.target?.isContentEditable || event.target?.closest?.("input, textarea") != null;
      if (isText && isField) return;
      event.preventDefault();
      dragged.dropEffect = "none";
    });

  if (page.top !== page) return;
  // Makes the browser ask before it closes the window; the main process answers.
  page.addEventListener("beforeunload", (event) => event.preventDefault());
  const fullScreen = page.matchMedia("(display-mode: fullscreen)");
  let last = "";
  // The page learns its own new size first, and that of its window a moment later.
  page.addEventListener("resize", () => void setTimeout(tellChange, 100));

  function tellChange() {
    const { outerWidth, outerHeight, screen } = page;
    const now = JSON.stringify({
      isFullScreen: fullScreen.matches,
      fillsScreen: outerWidth >= screen.width && outerHeight >= screen.height,
    });
    if (now !== last) report((last = now));
  }
}
