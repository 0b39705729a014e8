// Random series of keys in a text, compared with what a plain field of the browser makes of them.
// The keys are real ones, 5 ms apart, and the window stands still for moments in between. Prints
// the series that differ.
//
// Left out is what the browser does oddly: in its own fields, Ctrl+← stops at the beginning of a
// line, and ↑ and ↓ keep to an old column after a deletion, until a letter is typed. About one
// series in ten still differs: from a selection that ends between two rows of a line, its ↑ and ↓ take
// the column of the second row.

import { execFileSync } from "node:child_process";
import { writeFileSync } from "node:fs";
import path from "node:path";
import { provideDisplay } from "../../src/shell/testing/display";
import { openApplication, scratchFolder } from "../../src/testing/open-application";
import { randomNumbers } from "../../src/testing/random-numbers";
import { needProgram } from "../bench/lib/needs";

const words = "The quick brown fox jumps over the lazy dog and runs. ";
const text = `first\n\nthird line\n  indented\n\n\n${words.repeat(6)}\nshort\n${words.repeat(3)}`;
const moves = ["Home", "End", "Up", "Down", "Left", "Right", "ctrl+Up", "ctrl+Down"];
const steps = [
  ...moves,
  ...moves.map((key) => `shift+${key}`),
  ...["ctrl+Home", "ctrl+End", "a", "b", "space"],
  ...["BackSpace a", "Delete b", "Return a"],
];
const [seed = "1", count = "50"] = process.argv.slice(2);

needProgram("xdotool", "xdotool");
const display = await provideDisplay();
const profile = scratchFolder();
const file = path.join(profile, "text.txt");
writeFileSync(file, text);
const { page, end } = await openApplication(profile, "--tamwick-open", file);
const editor = page.getByRole("textbox", { name: "Plain text document" });
await editor.waitFor();
await page.addStyleTag({ content: ".cm-content, #plain { font-family: monospace !important }" });
await page.evaluate(addPlainField);
const field = page.locator("#plain");

const random = randomNumbers(Number(seed));
let differing = 0;
for (let series = 0; series < Number(count); series += 1) {
  const keys = Array.from({ length: 25 }, () => steps[Math.floor(random() * steps.length)]!);
  const start = Math.floor(random() * 20);
  const results: string[] = [];
  for (const place of [editor, field]) {
    await page.evaluate((isShown) => {
      document.getElementById("plain")!.hidden = !isShown;
    }, place === field);
    await place.focus();
    await page.keyboard.press("Control+a");
    await page.keyboard.insertText(text);
    await page.keyboard.press("Control+Home");
    for (let line = 0; line < start; line += 1) await page.keyboard.press("ArrowDown");
    await page.evaluate(standStillNowAndThen);
    press([...keys.flatMap((step) => step.split(" ")), "x"]);
    await page.waitForTimeout(300);
    results.push(
      place === field
        ? await field.inputValue()
        : (await editor.locator(".cm-line").allTextContents()).join("\n"),
    );
  }
  if (results[0] === results[1]) continue;
  differing += 1;
  console.log(`From row ${start}: ${keys.join(" ")}`);
}
console.log(`${differing} of ${count} series differ`);
await end();
display.end();
process.exit();

function press(keys: string[]) {
  execFileSync("xdotool", ["key", "--delay", "5", ...keys]);
}

/** For 60 ms, every 100 ms, a few times. */
function standStillNowAndThen() {
  for (let after = 20; after < 600; after += 100)
    setTimeout(() => {
      for (const until = performance.now() + 60; performance.now() < until;);
    }, after);
}

/** It lies above the editor, with rows of the same width. */
function addPlainField() {
  const line = document.querySelector(".cm-line")!;
  const { left, width } = line.getBoundingClientRect();
  const { top, height } = document.querySelector(".cm-scroller")!.getBoundingClientRect();
  const { fontSize, lineHeight, wordBreak, overflowWrap } = getComputedStyle(line);
  const field = document.createElement("textarea");
  field.id = "plain";
  field.hidden = true;
  const place = `position: fixed; left: ${left}px; top: ${top}px; width: ${width}px; height: ${height}px`;
  const look = `max-width: none; margin: 0; border: 0; padding: 0; scrollbar-width: none`;
  field.style = `${place}; ${look}; z-index: 9`;
  Object.assign(field.style, { fontSize, lineHeight, wordBreak, overflowWrap });
  document.body.append(field);
}
