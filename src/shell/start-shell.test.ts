import { spawnSync } from "node:child_process";
import { randomBytes } from "node:crypto";
import { createSocket } from "node:dgram";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { languagesOfBrowsers } from "../core/model/user-language";
import type { AppWindow, Shell } from "./shell";
import { startShell } from "./start-shell";
import { startDisplay, type Display } from "./testing/display";

// Of a user who reads English, lives in Vienna and calculates in Zurich. It is read once, as the program
// is loaded.
vi.hoisted(() => {
  vi.resetModules();
  vi.stubEnv("LC_TIME", "de_AT.UTF-8");
  vi.stubEnv("LC_NUMERIC", "de_CH.UTF-8");
});

const pages = new Map([
  [
    "tamwick://zezavav/index.html",
    `<title>Page</title><script src="/page.js"></script>
     <a href="https://example.com/">A link</a>
     <iframe src="/frame.html"></iframe><iframe sandbox srcdoc="<p>A letter"></iframe>`,
  ],
  [
    "tamwick://zezavav/frame.html",
    `<script>parent.postMessage(typeof tamwickWayOut + typeof channel, "*")</script>`,
  ],
  [
    "tamwick://zezavav/page.js",
    `onmessage = ({ data }) => channel.send("seen", { frame: data });
     channel.on("text", (text) => channel.send("seen", { text }));
     channel.on("run", (script) => eval(script));
     channel.send("seen", { isSecureContext });`,
  ],
]);

/** Begins where the page asks, and never ends. */
function film(range = "") {
  askedRanges.push(range);
  const start = Number(/^bytes=(\d+)-/.exec(range)?.[1]);
  async function* frames() {
    for (let byte = start; ; byte += 1024) yield new Uint8Array(1024).fill((byte / 1024) % 256);
  }
  const headers = { "Content-Range": `bytes ${start}-99999999/100000000` };
  return { status: 206, headers, body: frames() };
}

const eventually = (check: () => void) => vi.waitFor(check, 30_000);

let display: Display;
let folder: string;
let shell: Shell;
let window: AppWindow;
const seen: unknown[] = [];
const askedRanges: string[] = [];
const closeRequest = vi.fn();

beforeAll(async () => {
  display = await startDisplay("1600x1000"); // window managers would move and frame what is measured
  folder = mkdtempSync(path.join(tmpdir(), "shell-"));
  const started = await startShell({ applicationName: "", dataDirectory: folder, handover: null });
  if (started === "second") throw new Error("The folder is new, so nobody can hold it.");
  shell = started;
  shell.answerAddresses(async ({ address, headers }) => {
    if (address.endsWith("/film")) return film(headers.get("range"));
    return {
      status: pages.has(address) ? 200 : 404,
      headers: { "content-type": address.endsWith(".js") ? "text/javascript" : "text/html" },
      body: pages.get(address) ?? "Not found",
    };
  });
  shell.messages.onMessage("seen", (value) => void seen.push(value));
  window = shell.openWindow({
    title: "A window",
    width: 800,
    height: 600,
    colour: "#fff",
    script: "globalThis.channel = pageChannel;",
  });
  window.onCloseRequest(closeRequest);
  await window.load("tamwick://zezavav/index.html");
});

afterAll(async () => {
  await shell?.quit();
  display?.end();
  rmSync(folder, { recursive: true, force: true });
});

afterAll(() => void vi.unstubAllEnvs());

const run = (script: string) => window.send("run", script);

/** As the system does when its memory is full. */
function killPages(profile: string) {
  const found = spawnSync("pgrep", ["-f", `type=renderer.*${profile}`], { encoding: "utf8" });
  const pages = found.stdout.split("\n").filter(Boolean);
  expect(pages).not.toEqual([]);
  // One of a window that was closed before may have ended by now.
  spawnSync("kill", ["-9", ...pages]);
}

test("a signal that comes twice at once asks once for the end", () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const asked = vi.fn(() => void vi.setSystemTime(Date.now() + 3_000)); // the last drafts take time
  shell.onEndRequest(asked);
  process.emit("SIGHUP");
  process.emit("SIGHUP");
  expect(asked).toHaveBeenCalledTimes(1);
  vi.setSystemTime(Date.now() + 1_000);
  process.emit("SIGHUP");
  expect(asked).toHaveBeenCalledTimes(2);
});

test("gives the channel to the page alone, and loads nothing from outside", async () => {
  await eventually(() => expect(seen).toContainEqual({ frame: "undefinedundefined" }));
  expect(seen).toContainEqual({ isSecureContext: true });
  run(`fetch("https://example.com/").then(() => "loaded", () => "refused")
    .then((outcome) => channel.send("seen", { outcome }))`);
  run(
    `document.querySelector("a").click(); location = "https://example.com/"; open("/index.html")`,
  );
  await eventually(() => expect(seen).toContainEqual({ outcome: "refused" }));
  seen.length = 0;
  window.send("text", "still here");
  await eventually(() => expect(seen).toEqual([{ text: "still here" }]));
  expect(closeRequest).not.toHaveBeenCalled();
});

test.runIf(process.platform === "linux")("nobody can call once the window has its page", () => {
  const { stdout } = spawnSync("ss", ["-Hltnp"], { encoding: "utf8" });
  expect(stdout).not.toContain(`pid=${process.pid},`);
});

test("gives a page no way around its private addresses, and no rights", async () => {
  const outside = createSocket("udp4").bind(0, "127.0.0.1");
  onTestFinished(() => void outside.close());
  await once(outside, "listening");
  const heard = vi.fn();
  outside.on("message", heard);

  seen.length = 0;
  run(`(async () => {
    const urls = "stun:127.0.0.1:${outside.address().port}";
    const call = new RTCPeerConnection({ iceServers: [{ urls }] });
    call.createDataChannel("out");
    await call.setLocalDescription();
    while (call.iceGatheringState !== "complete") await new Promise((go) => setTimeout(go, 50));
    const names = ["camera", "geolocation", "clipboard-read", "background-sync", "payment-handler"];
    const rights = await Promise.all(names.map((name) => navigator.permissions.query({ name })));
    channel.send("seen", rights.map(({ state }) => state));
  })()`);
  await eventually(() => expect(seen).toEqual([Array(5).fill("denied")]));
  expect(heard).not.toHaveBeenCalled();
});

test("the mouse wheel pastes only into a text that is clicked", async () => {
  seen.length = 0;
  run(`const field = document.body.appendChild(document.createElement("textarea"));
    const options = { bubbles: true, cancelable: true };
    for (const [clicked, writing] of [[document.body, field], [field, document.body], [field, field]]) {
      clicked.dispatchEvent(new PointerEvent("pointerup", { ...options, button: 1 }));
      channel.send("seen", writing.dispatchEvent(new ClipboardEvent("paste", options)));
    }`);
  await eventually(() => expect(seen).toEqual([false, false, true]));
});

test("Ctrl+W closes no window, also on a Hebrew keyboard, which has an apostrophe there", async () => {
  run(`const keys = ["w", "ς", "'"].map((key) =>
         new KeyboardEvent("keydown", { key, code: "KeyW", ctrlKey: true, cancelable: true }));
       channel.send("seen", { kept: keys.map((key) => !dispatchEvent(key)) });`);
  await eventually(() => expect(seen).toContainEqual({ kept: [true, true, true] }));
});

test("writes dates and numbers as the user's system does", async () => {
  run(
    `channel.send("seen", new Date(2026, 0, 31).toLocaleDateString("default", { month: "long" }))`,
  );
  run(`channel.send("seen", languageOfNumbers)`);
  await eventually(() => expect(seen).toEqual(expect.arrayContaining(["Jänner", "de-CH"])));
});

test("knows every language in which the main process may put texts in order", async () => {
  const languages = [...languagesOfBrowsers];
  seen.length = 0;
  run(`channel.send("seen", Intl.Collator.supportedLocalesOf(${JSON.stringify(languages)}))`);
  await eventually(() => expect(seen).toEqual([languages]));
});

test("carries long and broken texts whole, in their order", async () => {
  seen.length = 0;
  // An odd start puts the ends of slices and pieces into the middle of letters.
  const picture = randomBytes(2_000_000).toString("base64"); // can't be packed
  const texts = [`a${"😀".repeat(2_200_000)}\ud800`, "short", picture, "\udc00 alone"];
  for (const text of texts) window.send("text", text);
  await eventually(() => expect(seen).toHaveLength(4));
  expect(seen.map((message) => (message as { text: string }).text === texts.shift())).toEqual([
    true,
    true,
    true,
    true,
  ]);
});

test("answers requests, names their sender and passes failures on", async () => {
  shell.messages.onRequest("who", (value, { address, isTopFrame }) => [value, address, isTopFrame]);
  shell.messages.onRequest("fail", () => {
    throw new Error("No “luck”");
  });
  seen.length = 0;
  run(`channel.request("fail").catch((error) => channel.send("seen", error.message))`);
  await eventually(() => expect(seen).toEqual(["No “luck”"]));
  run(`channel.request("who", 7).then((answer) => channel.send("seen", answer))`);
  await eventually(() => expect(seen[1]).toEqual([7, "tamwick://zezavav/index.html", true]));
});

test("gives the first part of a long film, and says which part it is", async () => {
  seen.length = 0;
  run(`fetch("/film", { headers: { range: "bytes=5120-" } }).then(async (answer) => {
    const bytes = new Uint8Array(await answer.arrayBuffer());
    channel.send("seen", [answer.headers.get("content-range"), bytes.length, bytes[0], bytes[1024]]);
  })`);
  const length = 2 * 1024 * 1024;
  await eventually(() =>
    expect(seen).toEqual([[`bytes 5120-${5120 + length - 1}/100000000`, length, 5, 6]]),
  );
  // No more is asked of whoever holds the film.
  expect(askedRanges).toEqual([`bytes=5120-${5120 + length - 1}`]);
});

test.each([
  { size: { width: 500, height: 400 }, given: [500, 400] },
  { size: { width: 9000, height: 9000 }, given: "within the screen" },
])("gives another window its own place: $size", async ({ size, given }) => {
  const film = shell.openWindow({
    title: "A film",
    ...size,
    colour: "#000",
    // A page can be there before its window has a size, and isn't told when it gets one.
    script: `setInterval(() => {
      pageChannel.send("seen", [outerWidth, outerHeight]);
      const isWhole = outerWidth > 0 && screenX >= 0 && screenY >= 0 &&
        screenX + outerWidth <= screen.width && screenY + outerHeight <= screen.height;
      if (isWhole) pageChannel.send("seen", "within the screen");
    }, 50);`,
  });
  onTestFinished(() => film.close());
  seen.length = 0;
  await film.load("tamwick://zezavav/frame.html");
  await eventually(() => expect(seen).toContainEqual(given));
});

test("asks before the window closes, and comes back after a crash", async () => {
  const crashed = new Promise<void>((resolve) => window.onCrashed(resolve));
  killPages(folder);
  await crashed;
  await window.load("tamwick://zezavav/index.html");
  seen.length = 0;
  window.send("text", "again");
  await eventually(() => expect(seen).toContainEqual({ text: "again" }));

  run("close()");
  await eventually(() => expect(closeRequest).toHaveBeenCalledOnce());
  expect(window.isOpen).toBe(true);
});

test("prints a hidden page to PDF", async () => {
  const page = await shell.openPrintPage({
    width: 1040,
    height: 860,
    answerAddresses: async ({ address }) =>
      address === "tamwick://print/7/source.html"
        ? { status: 200, headers: { "content-type": "text/html" }, body: "<p>One<p>Two" }
        : "refused",
  });
  try {
    await page.load("tamwick://print/7/source.html");
    const paragraphs = `document.querySelectorAll("p")`;
    expect(await page.run(`Promise.resolve([...${paragraphs}].length)`)).toBe(2);
    await expect(page.run(`Promise.reject(new Error("Too long."))`)).rejects.toThrow(
      /^Too long\.$/,
    );
    await page.run(`${paragraphs}[1].style.breakBefore = "page"`);
    const pdf = await page.printToPdf({
      pageSize: { width: 8.5, height: 11 },
      landscape: true,
      margins: { top: 1, right: 1, bottom: 1, left: 1 },
      printBackground: true,
      displayHeaderFooter: false,
      headerTemplate: "",
      footerTemplate: "",
      generateTaggedPDF: true,
    });
    const text = Buffer.from(pdf).toString("latin1");
    expect(text).toMatch(/^%PDF-/);
    expect(text).toContain("/MediaBox [0 0 792 612]");
    expect(text).toContain("/Count 2");
  } finally {
    await page.close();
  }
});

test("a window that is closed while it prints is closed before the print ends", async () => {
  const preview = shell.openWindow({
    title: "A preview",
    width: 800,
    height: 600,
    colour: "#fff",
    script: `setInterval(() => pageChannel.send("seen", document.title), 50)`,
    answerAddresses: async ({ address }) => ({
      status: 200,
      headers: { "content-type": address.endsWith(".pdf") ? "application/pdf" : "text/html" },
      body: address.endsWith(".pdf") ? "%PDF-1.4" : `<iframe src="/letter.pdf"></iframe>`,
    }),
  });
  onTestFinished(() => preview.close());
  await preview.load("tamwick://print/7/preview.html");
  const isOpenAfterwards = preview.printPdf("A letter").then(
    () => preview.isOpen,
    () => preview.isOpen,
  );
  await eventually(() => expect(seen).toContain("A letter")); // the name for the printer
  await preview.close();
  expect(await isOpenAfterwards).toBe(false);
});

test.each([
  "/source.html", // as it begins to load
  "/late",
])("says so when the browser gives up a page to print that waits for %s", async (late) => {
  let isAsked = () => {};
  const asked = new Promise<void>((resolve) => (isAsked = resolve));
  const page = await shell.openPrintPage({
    width: 1040,
    height: 860,
    answerAddresses: async ({ address }) => {
      if (!address.endsWith(late))
        return { status: 200, headers: { "content-type": "text/html" }, body: `<img src="/late">` };
      isAsked();
      return new Promise<never>(() => {});
    },
  });
  onTestFinished(() => page.close());
  const works = [page.load("tamwick://print/7/source.html")];
  await asked;
  works.push(page.run("new Promise(() => {})") as Promise<void>);
  killPages(`${folder}.*-print-`);
  const reason = new Error("The browser has given up the page. It may need more memory.");
  expect(await Promise.allSettled(works)).toEqual(
    works.map(() => ({ status: "rejected", reason })),
  );
});
