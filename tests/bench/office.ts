// Reading a package of 2,000 parts beside `unzip -t`, parsing a part of 8 MiB beside
// Python's ElementTree, and how soon hostile files are refused. Everything here runs
// on the main thread, so each time is also how long it stands still.

import { spawnSync } from "node:child_process";
import { randomBytes } from "node:crypto";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { NS } from "../../src/core/office/office-xml";
import { makeZip } from "../../src/core/office/testing/make-zip";
import { parseLargeXml } from "../../src/core/office/xml/bounded-xml";
import { packXml } from "../../src/core/office/xml/write-xml";
import { readOfficeArchive } from "../../src/core/office/zip/read-archive";
import { writeOfficeArchive } from "../../src/core/office/zip/write-archive";
import { milliseconds, printFigure } from "./lib/figures";
import { amount } from "../lib/trial";

const mebibyte = amount(1024 * 1024, 1024);
const scratch = mkdtempSync(path.join(tmpdir(), "tamwick-bench-"));
try {
  readManyParts();
  parseLongText();
  writePictures();
  refuseHostileFiles();
} finally {
  rmSync(scratch, { recursive: true });
}

function readManyParts() {
  const parts = Array.from({ length: amount(2000) }, (_, n) => [
    `word/part${n}.xml`,
    Buffer.from(paragraphs(n, 41)),
  ]) as [string, Uint8Array][];
  const size = parts.reduce((total, [, bytes]) => total + bytes.length, 0) / mebibyte;
  const archive = writeOfficeArchive(new Map(parts));
  const file = path.join(scratch, "package.zip");
  writeFileSync(file, archive);
  printFigure(`read 2,000 parts, ${size.toFixed()} MiB unpacked, beside unzip -t`, {
    time: milliseconds(readOfficeArchive, () => archive),
    comparison: milliseconds(
      () => run("unzip", "-tq", file),
      () => undefined,
    ),
    mark: 1,
  });
}

function parseLongText() {
  const text = `<w:document xmlns:w="${NS.word}"><w:body>${paragraphs(0, amount(23_700))}</w:body></w:document>`;
  const bytes = Buffer.from(text);
  const file = path.join(scratch, "document.xml");
  writeFileSync(file, bytes);
  const script = `
import sys, time, xml.etree.ElementTree as tree
data = open(sys.argv[1], "rb").read()
times = []
for _ in range(9):
    start = time.perf_counter(); tree.fromstring(data); times.append(time.perf_counter() - start)
print(sorted(times)[4] * 1000)`;
  const document = parseLargeXml(bytes, "Text");
  printFigure(`parse ${(bytes.length / mebibyte).toFixed(1)} MiB of XML beside ElementTree`, {
    time: milliseconds(
      (input) => parseLargeXml(input, "Text"),
      () => bytes,
      9,
    ),
    comparison: Number(run("python3", "-c", script, file)),
    mark: 3,
  });
  const writing = milliseconds(packXml, () => document, 9);
  console.log(`write it again: ${writing.toFixed()} ms`);
}

/** As when one word changes in a document full of photos. */
function writePictures() {
  const files = new Map(Array.from({ length: 9 }, (_, n) => [`${n}.jpg`, randomBytes(mebibyte)]));
  files.set("document.xml", Buffer.from(paragraphs(0, 2_000)));
  for (const [name, bytes] of files) writeFileSync(path.join(scratch, name), bytes);
  printFigure("write a package of 9 MiB of pictures beside zip", {
    time: milliseconds(writeOfficeArchive, () => files, 9),
    comparison: milliseconds(
      () => run("zip", "-qFSj", path.join(scratch, "a.zip"), ...pathsOf(files)),
      () => rmSync(path.join(scratch, "a.zip"), { force: true }),
      9,
    ),
    mark: 1,
  });
}

function pathsOf(files: Map<string, unknown>): string[] {
  return Array.from(files.keys(), (name) => path.join(scratch, name));
}

function refuseHostileFiles() {
  const bomb = Buffer.alloc(8 * mebibyte);
  const hostile: [string, () => unknown][] = [
    ["parts that unpack to more than they state", readBroken({ data: bomb, size: 10 })],
    ["parts that state too much", readBroken({ size: 0x7fffffff })],
    ["8 MiB of open tags", parse("<a>".repeat(2.7 * mebibyte))],
    ["8 MiB of attributes", parse(`<a${' b="" c=""'.repeat(0.8 * mebibyte)}`)],
    ["8 MiB of empty elements", parse(`<a>${"<b/>".repeat(2 * mebibyte)}`)],
  ];
  for (const [name, open] of hostile) {
    const time = milliseconds(mustFail, () => open, 5);
    console.log(`refuse ${name}: ${time.toFixed(1)} ms`);
  }
}

function readBroken(entry: { data?: Uint8Array; size: number }) {
  const archive = makeZip(Array.from({ length: 100 }, (_, n) => ({ name: `${n}`, ...entry })));
  return () => readOfficeArchive(archive);
}

function parse(text: string) {
  const bytes = Buffer.from(text);
  return () => parseLargeXml(bytes, "Text");
}

function mustFail(open: () => unknown) {
  try {
    open();
  } catch {
    return;
  }
  throw new Error("A hostile file was read.");
}

/** Eight nodes each. */
function paragraphs(seed: number, count: number): string {
  return Array.from({ length: count }, (_, n) => {
    const words = `Words &amp; numbers ${(n + seed) * 7919} `.repeat(8);
    return (
      `<w:p w:rsidR="00${n}"><w:pPr><w:spacing w:after="120"/></w:pPr><w:r><w:rPr><w:b/></w:rPr>` +
      `<w:t xml:space="preserve">${words}</w:t></w:r></w:p>`
    );
  }).join("");
}

function run(program: string, ...args: string[]): string {
  const { status, stdout, error } = spawnSync(program, args, { encoding: "utf8" });
  if (status !== 0) throw error ?? new Error(`${program} failed.`);
  return stdout;
}
