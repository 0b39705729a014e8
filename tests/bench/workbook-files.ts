// Saving and opening a workbook of 5 × 20,000 plain cells, beside openpyxl.

import { spawnSync } from "node:child_process";
import { readWorkbook } from "../../src/workbook/files/own/read-workbook";
import { writeWorkbook } from "../../src/workbook/files/own/write-workbook";
import { largeWorkbook } from "../../src/workbook/testing/sample-workbook";
import { milliseconds, printFigure } from "./lib/figures";
import { needProgram } from "./lib/needs";

needProgram("Python with openpyxl", "python3");
const runs = 5;
const model = largeWorkbook(5, 20_000);
const file = writeWorkbook(model);

/** Writes the same cells, and reads them back. */
const script = `
import io, json, openpyxl, time
writing, reading = [], []
for _ in range(${runs}):
    start = time.perf_counter()
    book = openpyxl.Workbook()
    book.remove(book.active)
    for number in range(5):
        sheet = book.create_sheet(f"Sheet{number + 1}")
        for row in range(0, 20000, 10):
            sheet.append([at / 8 if at % 2 else f"Text {number} {at}" for at in range(row, row + 10)])
    file = io.BytesIO()
    book.save(file)
    written = time.perf_counter()
    openpyxl.load_workbook(file)
    writing.append((written - start) * 1000)
    reading.append((time.perf_counter() - written) * 1000)
print(json.dumps([sorted(times)[${runs >> 1}] for times in [writing, reading]]))`;
const { stdout } = spawnSync("/usr/bin/python3", ["-c", script], { encoding: "utf8" });
const [writing, reading] = JSON.parse(stdout) as [number, number];

printFigure("write 100,000 cells, beside openpyxl", {
  time: milliseconds(
    (copy) => writeWorkbook(copy),
    () => structuredClone(model),
    runs,
  ),
  comparison: writing,
  mark: 1,
});
printFigure("read them, beside openpyxl", {
  time: milliseconds(
    (bytes) => readWorkbook(bytes),
    () => file,
    runs,
  ),
  comparison: reading,
  mark: 1,
});
