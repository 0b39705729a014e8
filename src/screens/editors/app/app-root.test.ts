import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import { accessibilityFaults } from "../../../testing/accessibility-faults";
import type { FakeTamwick } from "../../testing/fake-tamwick";
import { screensInBrowser, type Screens } from "../../testing/screens-in-browser";

let screens: Screens;
let page: Page;

beforeAll(async () => {
  screens = await screensInBrowser();
});

afterEach(() => page?.close());
afterAll(() => screens?.close());

/** Runs in the page, with the main process's fake. */
function inPage<Result>(work: (tamwick: FakeTamwick) => Result) {
  return page.evaluate(`(${work})(window.tamwick)`) as Promise<Awaited<Result>>;
}

const button = (name: string) => page.getByRole("button", { name, exact: true });
const textArea = () => page.getByRole("textbox", { name: "Plain text document" });
const textLines = () => textArea().locator(".cm-line").allTextContents();
const focusedName = () =>
  page.evaluate(
    () => document.activeElement?.getAttribute("aria-label") ?? document.activeElement?.textContent,
  );

/** What an accessibility checker finds, and what sticks out of the window. */
async function faults() {
  const found = await accessibilityFaults(page);
  const sticksOut = await page.evaluate(() => document.documentElement.scrollWidth > innerWidth);
  return sticksOut ? [...found, "wider than the window"] : found;
}

const visits: [screen: string, visit: () => Promise<unknown>][] = [
  ["home", async () => {}],
  [
    "home with drafts and messages",
    () =>
      inPage((tamwick) =>
        tamwick.sendStatus({
          recovery: Array.from({ length: 50 }, (_, id) => ({
            id: `${id}`,
            name: `Letter ${id}.txt`,
            updated: 0,
          })),
          pdfImporting: true,
        }),
      ),
  ],
  ["spreadsheets", () => button("Spreadsheets").click()],
  [
    "templates",
    async () => {
      await inPage((tamwick) =>
        tamwick.answer({
          templates: () => ({
            warnings: 1,
            entries: [
              {
                id: "1",
                name: "Budget",
                description: "By month",
                kind: "workbook",
                source: "built-in",
              },
              { id: "2", name: "Mine", description: "", kind: "text", source: "personal" },
            ],
          }),
        }),
      );
      await button("Templates").click();
      await page.getByRole("button", { name: "Budget" }).waitFor();
    },
  ],
  [
    "files",
    async () => {
      await inPage((tamwick) => {
        const row = { directory: false, size: 1, selection: "", managed: false };
        const items = [
          { ...row, id: "1", name: "A.txt", path: "A.txt", supported: true, reason: "" },
          { ...row, id: "2", name: "con", path: null, supported: false, reason: "Unsupported." },
        ];
        const page = { path: "", total: 2, offset: 0, next: null, snapshot: "" };
        tamwick.answer({ workspaceList: () => ({ ...page, items }) });
      });
      await button("Files").click();
      await button("Actions for A.txt").click();
      await button("Move").click();
      await button("Cancel").click();
      await button("A.txt").waitFor();
    },
  ],
  ["mail", () => button("Mail").click()],
  [
    "mail settings",
    async () => {
      await inPage((tamwick) => tamwick.answer({ workSettings: () => ({ location: "Office" }) }));
      await button("Mail").click();
      await button("Mail settings").click();
      await button("Clear location").click();
      await page.getByRole("radio", { name: "Home" }).check();
    },
  ],
  ["text editor", () => button("Open").click()],
  [
    "save as template",
    async () => {
      await button("Open").click();
      await button("Save as template").click();
    },
  ],
  [
    "version history",
    async () => {
      await button("Open").click();
      await button("Version history").click();
      await button("Open separate copy").waitFor();
    },
  ],
  ["feedback", () => button("Tip / feedback").click()],
  [
    "connection",
    async () => {
      await inPage((tamwick) => {
        const { connection } = tamwick.status;
        tamwick.sendStatus({ connection: { ...connection, paired: true } });
      });
      await button("Settings & connection").click();
      await button("Add folder or file").click();
    },
  ],
  [
    "full screen",
    async () => {
      await button("Open").click();
      await page.keyboard.press("F11");
      await button("Show Toolbar").click();
    },
  ],
];

test.each(visits)("%s can be read and used by everyone", async (_, visit) => {
  page = await screens.open({ width: 1380, height: 920 });
  await visit();
  expect(await faults()).toEqual([]);
  // The smallest window at twice the zoom.
  await page.setViewportSize({ width: 480, height: 340 });
  expect(await faults()).toEqual([]);
});

test("thousands of drafts are listed, and only those near are drawn", async () => {
  page = await screens.open({ width: 1380, height: 920 });
  await inPage((tamwick) => {
    const draft = (_: unknown, id: number) => ({
      id: `${id}`,
      name: `Letter ${id}.txt`,
      updated: 0,
    });
    tamwick.sendStatus({ recovery: Array.from({ length: 5_000 }, draft) });
  });
  const drafts = page.getByRole("listitem");
  await expect.poll(() => drafts.count()).toBeGreaterThan(20);
  expect(await drafts.count()).toBeLessThan(100);
  await button("Browse files").scrollIntoViewIfNeeded();
  await page.getByRole("button", { name: "Letter 4999.txt" }).waitFor();
});

test.each([
  [
    "a double click",
    async () => {
      const { x, y } = (await button("Letters").boundingBox())!;
      await page.mouse.move(x + 9, y + 9);
      await page.mouse.down();
      await page.mouse.up();
      await button("A.txt").waitFor();
      await page.mouse.down({ clickCount: 2 });
      await page.mouse.up({ clickCount: 2 });
    },
  ],
  [
    "Enter held down",
    async () => {
      await button("Letters").focus();
      await page.keyboard.down("Enter");
      await expect.poll(focusedName).toBe("A.txt");
      await page.keyboard.down("Enter"); // repeats
      await page.keyboard.up("Enter");
    },
  ],
])("%s opens a folder, and no file that comes into its place", async (_, open) => {
  page = await screens.open({ width: 960, height: 680 });
  await inPage((tamwick) => {
    const row = { id: "1", size: 1, selection: "", managed: false, supported: true, reason: "" };
    const folder = { ...row, name: "Letters", path: "Letters", directory: true };
    const file = { ...row, id: "2", name: "A.txt", path: "Letters/A.txt", directory: false };
    tamwick.answer({
      workspaceList: ({ path }) => ({
        ...{ path: path ?? "", total: 1, offset: 0, next: null, snapshot: "" },
        items: [path ? file : folder],
      }),
    });
  });
  await button("Files").click();
  await open();
  const opened = () =>
    inPage(({ requests }) => requests.filter(({ command }) => command === "openWorkspace").length);
  expect(await opened()).toBe(0);

  await button("A.txt").dblclick();
  await expect.poll(opened).toBe(1);
});

test("the server's files take no place from the buttons of an empty folder above them", async () => {
  page = await screens.open({ width: 960, height: 680 });
  await inPage((tamwick) => {
    const { connection } = tamwick.status;
    tamwick.sendStatus({ connection: { ...connection, paired: true, libraryAccess: true } });
    const nothing = { path: "", items: [], total: 0, offset: 0, next: null, snapshot: "" };
    const content = { rows: [], folders: [], more: false, nextOffset: 0 };
    tamwick.answer({ workspaceList: () => nothing, contentBrowse: () => content });
  });
  await button("Files").first().click();
  await button("Browse your server files").click();
  const local = await button("Previous files").boundingBox();
  const server = await page.getByRole("region", { name: "Server files" }).boundingBox();
  expect(local!.y + local!.height).toBeLessThanOrEqual(server!.y);
});

test("the second click of a double click is not for what the first one uncovers", async () => {
  page = await screens.open({ width: 960, height: 680 });
  await button("Spreadsheets").click();
  await button("New spreadsheet").first().dblclick();
  await page.getByRole("grid").waitFor();
  await button("Row Height…").dblclick();
  expect(await focusedName()).toBe("Row height in points");
  await button("Cancel").dblclick();
  expect(await page.locator("[data-cell][aria-selected=true]").getAttribute("data-cell")).toBe(
    "A1",
  );
  await button("Documents").click();
  await button("New document").click();
  await button("File").click();
  await button("Print…").dblclick();
  const made = await inPage(({ requests }) => requests.map(({ command }) => command));
  expect(made.filter((command) => ["new", "save", "print"].includes(command))).toEqual([
    "new",
    "new",
    "print",
  ]);
});

test("a dialog holds the keyboard and gives it back", async () => {
  page = await screens.open({ width: 960, height: 680 });
  await button("Settings & connection").focus();
  await page.keyboard.press("Enter");
  const dialog = page.getByRole("dialog", { name: "Connection & offline sync" });
  await dialog.waitFor();
  for (let i = 0; i < 30; i += 1) {
    await page.keyboard.press("Tab");
    expect(await page.evaluate(() => document.activeElement!.closest("#root"))).toBeNull();
  }
  await page.keyboard.press("Control+n");
  expect(await inPage((tamwick) => tamwick.requests.some(({ command }) => command === "new"))).toBe(
    false,
  );

  await dialog.getByRole("textbox").first().press("Escape");
  await dialog.waitFor({ state: "detached" });
  expect(await focusedName()).toBe("Settings & connection");
});

test("F6 leads round the window and back into the text", async () => {
  page = await screens.open({ width: 960, height: 680 });
  await button("New document").click();
  await page.getByRole("textbox", { name: "Document content" }).waitFor();
  await page.keyboard.type("One");
  await button("Review").click();
  await button("Comments and changes").click();
  const places: (string | null | undefined)[] = [];
  for (let i = 0; i < 6; i += 1) {
    await page.keyboard.press("F6");
    places.push(await focusedName());
  }
  expect(places).toEqual([
    "Close review panel",
    "Status",
    "Documents",
    "Untitled.docx •",
    "Review",
    "Document content",
  ]);
  await page.keyboard.type(" two");
  expect(await page.getByRole("textbox", { name: "Document content" }).textContent()).toBe(
    "One two",
  );
  await page.keyboard.press("Shift+F6");
  expect(await focusedName()).toBe("Review");
});

test("F6 leads to the charts of a worksheet, which the Tab key passes by", async () => {
  page = await screens.open({ width: 960, height: 680 });
  await button("Spreadsheets").click();
  await button("New spreadsheet").first().click();
  await page.getByRole("grid").waitFor();
  await button("Insert").click();
  await button("Chart").click();
  await page.getByLabel("Source range").fill("A1:B2");
  await page.keyboard.press("Enter");
  await page.getByText("Tables, charts & summaries").waitFor();
  await page.getByRole("grid").focus();
  await page.keyboard.press("F6");
  expect(await focusedName()).toBe("Tables, charts & summaries");
  await page.keyboard.press("Shift+F6");
  expect(await focusedName()).toBe("Sheet1 spreadsheet");
});

test("where a file closes, the home panel shows and the keyboard is on the next tab", async () => {
  page = await screens.open({ width: 960, height: 680 });
  for (const kind of ["document", "spreadsheet"] as const) {
    await button(kind === "document" ? "Documents" : "Spreadsheets").click();
    await button(`New ${kind}`).first().click();
    await page
      .getByRole(kind === "document" ? "textbox" : "grid")
      .first()
      .waitFor();
  }
  await page.keyboard.press("F6"); // to the tabs of its worksheets, but one writes in cells
  await page.keyboard.press("Control+o");
  await textArea().waitFor();
  await page.keyboard.type("x");
  await button("Close Notes.txt").press("Enter");
  await inPage((tamwick) =>
    tamwick.answer({ save: () => new Promise((cancel) => setTimeout(cancel, 300, null)) }),
  );
  await page.keyboard.press("Enter");
  for (const disabled of [true, false])
    await page.getByRole("button", { name: "Save file", disabled }).waitFor();
  await expect.poll(focusedName).toBe("Save file"); // once more
  await button("No, don’t save").press("Enter");
  await expect.poll(focusedName).toBe("Untitled.xlsx");
  await page.getByText("Your workspace").waitFor();
  await page.keyboard.press("Enter");
  await expect.poll(focusedName).toBe("Sheet1 spreadsheet");
  await button("Close Untitled.docx").press("Enter"); // it isn't in front
  await expect.poll(focusedName).toBe("Sheet1 spreadsheet");
  await button("Close Untitled.xlsx").press("Enter");
  await expect.poll(focusedName).toBe("Spreadsheets");
});

test("Escape leaves full screen from every editor, but first what is begun there", async () => {
  page = await screens.open({ width: 960, height: 680 });
  const left = () =>
    inPage(({ requests }) => requests.filter(({ command }) => command === "fullscreen").length);
  await button("New document").first().click();
  await page.getByRole("textbox", { name: "Document content" }).click();
  await inPage((tamwick) => tamwick.sendStatus({ fullScreen: true }));
  await page.keyboard.press("Control+f");
  await page.keyboard.press("Escape");
  expect(await left()).toBe(0);
  await page.keyboard.press("Escape");
  expect(await left()).toBe(1);

  await inPage((tamwick) => tamwick.sendStatus({ fullScreen: false }));
  await button("Spreadsheets").click();
  await button("New spreadsheet").first().click();
  await page.getByRole("grid").waitFor();
  await inPage((tamwick) => tamwick.sendStatus({ fullScreen: true }));
  await page.keyboard.type("x");
  await page.keyboard.press("Escape");
  expect(await left()).toBe(1);
  await page.keyboard.press("Escape");
  expect(await left()).toBe(2);
});

test("a message that comes while a dialog covers the window shows in the dialog", async () => {
  page = await screens.open({ width: 960, height: 680 });
  await button("Open").click();
  await button("Save as template").click();
  await inPage((tamwick) =>
    tamwick.answer({
      saveTemplate: () => Promise.reject(new Error("The personal template library is full.")),
    }),
  );
  await page.getByLabel("Template name").press("Enter");
  const alert = page.getByRole("dialog").getByRole("alert");
  await alert.waitFor();
  expect(await alert.textContent()).toBe("The personal template library is full.");
  expect(await page.getByLabel("Template name").inputValue()).toBe("Notes");
});

test("a message moves nothing that somebody may be about to click", async () => {
  page = await screens.open({ width: 960, height: 680 });
  await button("Open").click();
  const place = () => page.getByRole("toolbar", { name: "Plain text tools" }).boundingBox();
  const before = await place();
  await inPage((tamwick) =>
    tamwick.answer({ save: () => Promise.reject(new Error("The disk is full.")) }),
  );
  await button("Save current file").click();
  await page.getByRole("alert").waitFor();
  expect(await place()).toEqual(before);
});

test("a text is written, saved and closed by keyboard, and keeps its line ends", async () => {
  page = await screens.open({ width: 960, height: 680 });
  await page.keyboard.press("Control+o");
  await textArea().waitFor();
  await page.keyboard.press("End");
  await page.keyboard.type(" More.");
  await page.keyboard.press("Tab");
  await page.keyboard.press("Enter");
  await page.keyboard.press("Control+s");
  await page.getByText("Saved on this computer").waitFor();
  const texts = await inPage((tamwick) =>
    [...tamwick.files.values()].map(({ model }) => (model.kind === "text" ? model.text : "")),
  );
  expect(texts).toEqual(["A line. More.\t\r\n\r\nAnother line.\r\n"]);

  // The save has moved neither the caret nor the history of edits.
  await page.keyboard.type("x");
  expect(await textLines()).toEqual(["A line. More.\t", "x", "Another line.", ""]);
  await page.keyboard.press("Control+z");
  await page.keyboard.press("Control+z");
  expect(await textLines()).toEqual(["A line. More.\t", "Another line.", ""]);

  // What is typed after a change of tabs goes on in the text that is shown.
  await page.keyboard.press("Control+o");
  await button("Close Notes.txt").nth(1).waitFor();
  await page.getByTitle("Notes.txt").getByText("•").click();
  await page.keyboard.type("!");
  expect(await textLines()).toEqual(["A line. More.\t!", "Another line.", ""]);

  // Nor does a click beside the text take the keyboard away.
  await button("Save current file").click();
  await button("Close Notes.txt").last().click();
  await page.keyboard.type("?");
  expect(await textLines()).toEqual(["A line. More.\t!?", "Another line.", ""]);

  await button("Close Notes.txt").focus();
  await page.keyboard.press("Enter");
  await button("No, don’t save").focus();
  await page.keyboard.press("Enter");
  await textArea().waitFor({ state: "detached" });
  expect(await inPage((tamwick) => tamwick.files.size)).toBe(0);
});

test("undo changes what has the keyboard, and nothing else", async () => {
  page = await screens.open({ width: 960, height: 680 });
  const tabs = page.getByRole("navigation", { name: "Open files" }).getByTitle("Notes.txt");
  const texts = () =>
    page.evaluate(() =>
      [...document.querySelectorAll(".text-editor .cm-line:first-child")].map(
        ({ textContent }) => textContent[0],
      ),
    );
  for (const letter of ["1", "2"]) {
    await page.keyboard.press("Control+o");
    await expect.poll(texts).toHaveLength(Number(letter));
    await page.keyboard.type(letter);
  }
  await tabs.first().click();
  await page.keyboard.press("Control+z");
  await page.keyboard.press("Control+z");
  expect(await texts()).toEqual(["A", "2"]);
  await page.keyboard.press("Control+y");
  await tabs.last().click();
  await page.keyboard.press("Control+z");
  expect(await texts()).toEqual(["1", "A"]);

  await button("Documents").click();
  await button("New document").click();
  const content = page.getByRole("textbox", { name: "Document content" });
  await content.waitFor();
  await page.keyboard.type("Words");
  await page.keyboard.press("Control+f");
  await page.keyboard.type("W");
  await page.keyboard.press("Control+z");
  await page.keyboard.press("Control+z");
  expect(await content.textContent()).toBe("Words");

  // As after a button that is gone once it was pressed.
  await page.keyboard.press("Escape");
  await page.evaluate(() => (document.activeElement as HTMLElement).blur());
  await page.keyboard.press("Control+z");
  await expect.poll(() => content.textContent()).toBe("");
});

test("undo on a button leaves the keyboard there, and doesn't bring it into the cells", async () => {
  page = await screens.open({ width: 960, height: 680 });
  await button("Spreadsheets").click();
  await button("New spreadsheet").first().click();
  await page.locator("[data-cell=A1]").click();
  await page.keyboard.type("ab\n");
  await button("Bold").focus();
  for (let time = 0; time < 4; time += 1) await page.keyboard.press("Control+z");
  expect(await button("Bold").evaluate((it) => it === document.activeElement)).toBe(true);
});

test("until a new file stands there, no key writes into the one in front", async () => {
  page = await screens.open({ width: 960, height: 680 });
  await page.keyboard.press("Control+o");
  await textArea().waitFor();
  const before = await textLines();
  const failure = "The file could not be made.";
  await page.evaluate(`tamwick.answer({ new: () => new Promise((_, reject) => {
    refuse = () => reject(new Error("${failure}"));
  }) })`);
  await page.keyboard.press("Control+n");
  await page.keyboard.type("Dear");
  expect(await textLines()).toEqual(before);

  await page.evaluate("refuse()");
  await page.getByText(failure).waitFor();
  await page.keyboard.type("x");
  expect((await textLines())[0]).toContain("x");
});

test("the first document takes keys from the moment on that its name shows", async () => {
  page = await screens.open({ width: 960, height: 680 });
  await button("New document").first().click();
  await page.getByRole("heading", { name: "Untitled.docx" }).waitFor();
  await page.keyboard.type("Dear");
  expect(await page.locator(".document-content").textContent()).toBe("Dear");
});

test("after a dialog the keyboard is in the worksheet, also once another file was in front", async () => {
  page = await screens.open({ width: 960, height: 680 });
  await inPage((tamwick) =>
    tamwick.answer({ vbaInspect: () => ({ entries: [] }), vbaCancel: () => true }),
  );
  await page.keyboard.press("Control+o");
  await button("Spreadsheets").click();
  await button("New spreadsheet").first().click();
  await button("Developer").click();
  await button("Macros").press("Enter");
  await page.getByRole("dialog").press("Escape");
  await expect.poll(focusedName).toBe("Sheet1 spreadsheet");

  await button("Review").click();
  await button("New note").click();
  await page.getByRole("dialog").press("Escape");
  await page.getByTitle("Documents/Notes.txt").click();
  await page.getByTitle("Untitled.xlsx").click();
  await expect.poll(focusedName).toBe("Sheet1 spreadsheet");

  await page.keyboard.type("Half a wor");
  for (const name of ["Save as template", "Settings & connection"]) {
    await button(name).click();
    await page.getByRole("dialog").press("Escape");
    await expect.poll(focusedName).toBe("Sheet1 spreadsheet");
  }
});

test("a document that loaded behind another file has the keyboard when it shows", async () => {
  page = await screens.open({ width: 960, height: 680 });
  await inPage(async (tamwick) => {
    for (const kind of ["document", "text"] as const) {
      const session = await tamwick.request("new", { kind });
      tamwick.handOver({ kind: "documents", session });
      await new Promise(requestAnimationFrame);
    }
  });
  await page.locator(".document-content").waitFor({ state: "attached" });
  await textArea().waitFor();
  await page.locator(".file-tab.document > :first-child").click();
  await expect.poll(focusedName).toBe("Document content");
});

test("the file in front takes the clicks, not those behind it", async () => {
  page = await screens.open({ width: 960, height: 680 });
  await page.keyboard.press("Control+o");
  await textArea().waitFor();
  await page.keyboard.press("Control+o");
  await button("Close Notes.txt").nth(1).waitFor();
  await page.locator(".editor-panel:not([hidden]) .cm-content").click();
});
