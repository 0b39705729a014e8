import path from "node:path";
import { build } from "esbuild";
import { expect, test } from "vitest";
import { scratchFolder } from "../../../core/files/testing/scratch-folder";
import type { WorkbookModel } from "../../../workbook/model/workbook-model";
import { workbookLines } from "../testing/workbook-lines";
import { spreadsheetThread } from "./convert-in-thread";

async function bundled(name: "program" | "hostile"): Promise<string> {
  const program = path.join(scratchFolder(), `${name}.mjs`);
  await build({
    entryPoints: [path.join(import.meta.dirname, "conversion-program.ts")],
    outfile: program,
    bundle: true,
    platform: "node",
    format: "esm",
    logLevel: "warning",
    plugins: [
      {
        name: "hostile files",
        setup({ onResolve, onLoad }) {
          if (name !== "hostile") return;
          onResolve({ filter: /spreadsheet-formats$/ }, () => ({
            path: "hostile",
            namespace: "test",
          }));
          onLoad({ filter: /hostile/, namespace: "test" }, () => ({ contents: hostileReader }));
        },
      },
    ],
  });
  return program;
}

const hostileReader = `export const needsCodePages = () => false;
export function readSpreadsheetFormat(bytes, extension) {
  const found = [];
  for (;;) if (extension === "fills the memory") found.push(new Array(1000).fill(Math.random()));
}`;

/** A busy computer may need longer to load the program than people wait for a file. */
const patient = { longestRead: 120_000 }; // ms

const page = Buffer.from("<table><tr><td>5<td>five</table>");

test("opens and writes workbooks in a thread of its own", async () => {
  const thread = spreadsheetThread(await bundled("program"), patient);
  const { readSpreadsheetFormat, writeSpreadsheetFormat } = thread;
  const { model, editable, reason } = await readSpreadsheetFormat(page, "html");
  expect(workbookLines(model as WorkbookModel)).toEqual(["Sheet1!A1 5", 'Sheet1!B1 "five"']);
  expect({ editable, reason }).toMatchObject({ editable: true, reason: /^Converted HTML copy\./ });
  const written = await writeSpreadsheetFormat(model, "prn", {});
  expect(Buffer.from(written).toString()).toBe("5  five\r\n");

  // Refusals keep their sentences.
  await expect(writeSpreadsheetFormat(model, "prn", { sheetIndex: 1 })).rejects.toThrow(
    "Choose a worksheet.",
  );
  await expect(readSpreadsheetFormat(Buffer.from("<p>"), "html")).rejects.toThrow(
    "This web page has no table. The original file is unchanged.",
  );
});

test.each([
  ["keeps its formula", "1+1", ["One!A1 2 =1+1"]],
  ["loses it", "Unknown", ["One!A1 2 =Unknown", "One!A1 2"]],
])("a workbook that %s can be looked at beforehand", async (_, formula, lines) => {
  const { readSpreadsheetFormat } = spreadsheetThread(await bundled("program"), patient);
  const looks: WorkbookModel[] = [];
  const file = Buffer.from(`<Workbook xmlns="urn:schemas-microsoft-com:office:spreadsheet"
    xmlns:ss="urn:schemas-microsoft-com:office:spreadsheet"><Worksheet ss:Name="One"><Table><Row>
    <Cell ss:Formula="=${formula}"><Data ss:Type="Number">2</Data></Cell>
    </Row></Table></Worksheet></Workbook>`);
  const { model } = await readSpreadsheetFormat(file, "xml", {
    cells: () => {},
    model: (look) => void looks.push(look as WorkbookModel),
  });
  expect(looks.flatMap(workbookLines)).toEqual(lines);
  expect(looks.at(-1)).toBe(model);
});

test.each(["fills the memory", "never ends"])("a file that %s is refused", async (extension) => {
  const { readSpreadsheetFormat } = spreadsheetThread(await bundled("hostile"), {
    longestRead: 3_000,
  });
  await expect(readSpreadsheetFormat(page, extension)).rejects.toThrow(
    "This workbook is too complex to open here. The original file is unchanged.",
  );
});
