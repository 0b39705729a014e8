import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { fakeShell } from "../testing/fake-shell";
import { dialogs } from "./dialogs";

// A program in zenity's place that notes its options and answers as the test says.
let folder: string;
const window = fakeShell("").openWindow({ title: "", width: 1, height: 1, colour: "" });

beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), "dialogs-"));
  vi.stubEnv("PATH", `${folder}${path.delimiter}${process.env.PATH}`);
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

function answer(output: string, code: number, complaint = "") {
  writeFileSync(path.join(folder, "output"), output);
  writeFileSync(path.join(folder, "complaint"), complaint);
  standIn("zenity", `printf '%s\\0' "$@" > options; cat complaint >&2; cat output; exit ${code}`);
}

function standIn(name: string, script: string) {
  const program = path.join(folder, name);
  writeFileSync(program, `#!/bin/sh\ncd "${folder}"; ${script}`);
  chmodSync(program, 0o755);
}

const options = () => readFileSync(path.join(folder, "options"), "utf8").split("\0");

const question = {
  title: "Keep your changes",
  message: "Save changes to R&D <new>_1\\t.txt?",
  buttons: ["Save", "No, don’t save", "Cancel"],
  window,
};

test.each([
  ["Save\n", 1, 0], // a printed label counts, whatever the code
  ["No, don’t save\n", 1, 1],
  ["", 0, 0],
  ["", 1, 2],
])("understands the answer %j with code %i", async (output, code, button) => {
  answer(output, code);
  expect(await dialogs.ask(question)).toBe(button);
  expect(options()).toContain("--text=Save changes to R&D <new>_1\\t.txt?");
  expect(options()).toContain("--no-markup");
});

test.each([
  ["", 255, "This option is not available."],
  ["", 1, "Gtk-WARNING **: cannot open display: :0"],
  ["Perhaps\n", 0, ""],
])("takes a failure (%j, code %i, %j) for no answer", async (output, code, complaint) => {
  answer(output, code, complaint);
  await expect(dialogs.ask(question)).rejects.toThrow("could not be shown");
  expect(window).toMatchObject({ ignoresInput: false });
});

test("can be taken away", async () => {
  standIn("zenity", "touch standing; exec sleep 60");
  const chosen = dialogs.chooseFiles({ title: "Open", window });
  await expect.poll(() => existsSync(path.join(folder, "standing"))).toBe(true);
  dialogs.closeAll();
  await expect(chosen).rejects.toThrow("could not be shown");
  expect(window).toMatchObject({ ignoresInput: false });
});

test("chooses files with any name", async () => {
  const names = ["/a/line\nbreak.txt", "/b/x|y.txt", "/c.TXT"];
  answer(`${names.join("//")}\n`, 0);
  const filters = [{ name: "Text", extensions: ["txt"] }];
  expect(await dialogs.chooseFiles({ title: "Open", several: true, filters })).toEqual(names);
  expect(options()).toContain("--file-filter=Text | *.[tT][xX][tT]");
  answer("", 1);
  expect(await dialogs.chooseFiles({ title: "Open" })).toBeUndefined();
});

test("begins where the user last chose", async () => {
  const open = { title: "Open a letter", folder };
  answer(`${tmpdir()}/letter.txt\n`, 0);
  await dialogs.chooseFiles(open);
  expect(options()).toContain(`--filename=${folder}/`);
  await dialogs.chooseFiles(open);
  expect(options()).toContain(`--filename=${tmpdir()}/`);
});

test("proposes a target in the nearest folder that exists", async () => {
  answer("/chosen.txt\n", 0);
  const missing = path.join(folder, "Documents", "Letters", "A.txt");
  expect(await dialogs.chooseTarget({ title: "Save", path: missing })).toBe("/chosen.txt");
  expect(options()).toContain(`--filename=${path.join(folder, "A.txt")}`);
});
