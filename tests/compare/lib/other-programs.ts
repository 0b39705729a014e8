// Runs the programs that our files are tried in. Each gets a folder of its own, which is
// gone afterwards.

import { spawnSync } from "node:child_process";
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { endWithout, isTrial } from "../../lib/trial";
import type { RowColumnOperation } from "../../../src/workbook/edits/rows-and-columns/insert-and-delete";

type Program = { names: string[]; test: string[]; install: string };

const libreOffice: Program = {
  names: ["soffice", "libreoffice"],
  test: ["--version"],
  install: "LibreOffice Writer (on Debian: libreoffice-writer-nogui)",
};

/** Other Pythons than the system's may lack its packages. */
const pythonNames = ["/usr/bin/python3", "python3", "python"];

/** What reads and writes the files of each extension. */
const pythonPrograms: Record<"docx" | "xlsx" | "bin", Program & { module: string }> = {
  docx: {
    module: "docx",
    names: pythonNames,
    test: ["-c", "import docx"],
    install: "Python with python-docx (on Debian: python3-docx)",
  },
  xlsx: {
    module: "openpyxl",
    names: pythonNames,
    test: ["-c", "import openpyxl"],
    install: "Python with openpyxl (on Debian: python3-openpyxl)",
  },
  bin: {
    module: "olefile",
    names: pythonNames,
    test: ["-c", "import olefile"],
    install: "Python with olefile (on Debian: python3-olefile)",
  },
};

function find({ names, test, install }: Program): string {
  const works = (name: string) => spawnSync(name, test, { stdio: "ignore" }).status === 0;
  return (!isTrial && names.find(works)) || endWithout(install);
}

function inFolder<Result>(run: (folder: string) => Result): Result {
  const folder = mkdtempSync(path.join(tmpdir(), "tamwick-compare-"));
  try {
    return run(folder);
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

const setting = (place: string, name: string, value: string) =>
  `<item oor:path="/org.openoffice.Office.${place}">` +
  `<prop oor:name="${name}" oor:op="fuse"><value>${value}</value></prop></item>`;

/** Formulas are calculated anew whoever wrote the file, and typed text stays as it was typed. */
const settings =
  '<?xml version="1.0" encoding="UTF-8"?>' +
  '<oor:items xmlns:oor="http://openoffice.org/2001/registry">' +
  setting("Calc/Formula/Load", "OOXMLRecalcMode", "0") +
  setting("Calc/Formula/Load", "ODFRecalcMode", "0") +
  setting("Calc/Input", "AutoInput", "false") +
  setting("Calc/Input", "ReplaceCellsWarning", "false") +
  setting("Writer/AutoFunction/Format/ByInput", "Enable", "false") +
  setting("Writer/AutoFunction/Completion", "Enable", "false") +
  "</oor:items>";

/** The option that has LibreOffice keep its settings there. */
function profileIn(folder: string): string {
  mkdirSync(path.join(folder, "profile/user"), { recursive: true });
  writeFileSync(path.join(folder, "profile/user/registrymodifications.xcu"), settings);
  return `-env:UserInstallation=file://${folder}/profile`;
}

/** What LibreOffice makes of a file. The target is its extension, with a filter if need be. */
export function convertedByLibreOffice(file: Uint8Array, from: string, to: string): Buffer {
  const program = find(libreOffice);
  return inFolder((folder) => {
    const source = path.join(folder, `file.${from}`);
    const output = path.join(folder, "output");
    writeFileSync(source, file);
    const profile = profileIn(folder);
    spawnSync(program, ["--headless", profile, "--convert-to", to, "--outdir", output, source]);
    return readFileSync(path.join(output, `file.${to.split(":")[0]}`));
  });
}

/**
 * What LibreOffice makes of many files of one kind, by their names. One that it can't convert
 * is missing. Where it gives up in the middle, it begins again behind that file.
 */
export function allConvertedByLibreOffice(
  files: ReadonlyMap<string, Uint8Array>,
  from: string,
  to: string,
): Map<string, Buffer> {
  const program = find(libreOffice);
  const [extension] = to.split(":");
  return inFolder((folder) => {
    const sources = [...files].map(([name, bytes]) => {
      const source = path.join(folder, `${name}.${from}`);
      writeFileSync(source, bytes);
      return source;
    });
    const profile = profileIn(folder);
    const output = path.join(folder, "output");
    const options = ["--headless", profile, "--convert-to", to, "--outdir", output];
    const converted = (name: string) => path.join(output, `${name}.${extension}`);
    const isConverted = (source: string) =>
      existsSync(converted(path.basename(source, `.${from}`)));
    for (let rest = sources; rest.length > 0;) {
      spawnSync(program, [...options, ...rest]);
      rest = rest.slice(Math.max(0, rest.findLastIndex(isConverted)) + 1);
    }
    return new Map(
      [...files.keys()].flatMap((name) => {
        const file = converted(name);
        return existsSync(file) ? [[name, readFileSync(file)] as const] : [];
      }),
    );
  });
}

const poppler: Program = {
  names: ["pdftoppm"],
  test: ["-v"],
  install: "pdftoppm (on Debian: poppler-utils)",
};

/** The first page of a PDF file as a PNG picture. */
export function firstPage(file: Uint8Array): Buffer {
  const program = find(poppler);
  return inFolder((folder) => {
    const source = path.join(folder, "file.pdf");
    const picture = path.join(folder, "page");
    writeFileSync(source, file);
    spawnSync(program, ["-r", "72", "-png", "-singlefile", source, picture]);
    return readFileSync(`${picture}.png`);
  });
}

/** A page in shades of grey: a byte for each dot, row by row. */
export type GreyPage = { width: number; height: number; dots: Buffer };

export function greyPages(file: Uint8Array, dotsPerInch = 50): GreyPage[] {
  const program = find(poppler);
  return inFolder((folder) => {
    const source = path.join(folder, "file.pdf");
    writeFileSync(source, file);
    spawnSync(program, ["-r", String(dotsPerInch), "-gray", source, path.join(folder, "page")]);
    const pages = readdirSync(folder).filter((name) => name.endsWith(".pgm"));
    return pages.sort().map((name) => {
      const picture = readFileSync(path.join(folder, name));
      const [header, width, height] = /^P5\s+(\d+)\s+(\d+)\s+\d+\s/.exec(
        picture.toString("latin1"),
      )!;
      const dots = picture.subarray(header.length);
      return { width: Number(width), height: Number(height), dots };
    });
  });
}

/** Runs a script on a file at `path`. Gives the file as it is then, and what was printed. */
export function inPython(
  script: string,
  file: Uint8Array = Buffer.alloc(0),
  extension: keyof typeof pythonPrograms = "docx",
) {
  const { module, ...python } = pythonPrograms[extension];
  const program = find(python);
  return inFolder((folder) => {
    const target = path.join(folder, `file.${extension}`);
    writeFileSync(target, file);
    const code = `import ${module}, json\npath = ${JSON.stringify(target)}\n${script}`;
    const { status, stdout, stderr } = spawnSync(program, ["-c", code], { encoding: "utf8" });
    if (status !== 0) throw new Error(stderr);
    return { file: readFileSync(target), printed: stdout };
  });
}

const unoPython: Program = {
  names: pythonNames,
  test: ["-c", "import uno"],
  install: "Python with the bridge to LibreOffice (on Debian: python3-uno)",
};

/** What the function Result of each Basic module gives in LibreOffice; null for one it can't read. */
export function basicResults(modules: readonly string[]): (string | null)[] {
  const [python, program] = [find(unoPython), find(libreOffice)];
  const script = path.resolve("tests/compare/lib/basic-results.py");
  return inFolder((folder) => {
    writeFileSync(path.join(folder, "modules.json"), JSON.stringify(modules));
    const { status, stdout, stderr } = spawnSync(python, [script, folder, program], {
      encoding: "utf8",
    });
    if (status !== 0) throw new Error(stderr);
    return JSON.parse(stdout) as (string | null)[];
  });
}

/** `from` and `to` are places such as "Data!A1:B2" and "More!C3". */
export type MovedCells = {
  file: Uint8Array;
  from: string;
  /** Of rows and columns of the same worksheet, while the cells wait. */
  changes: readonly RowColumnOperation[];
  to: string;
};

/** XLSX workbooks after LibreOffice moved cells in them, and calculated everything anew. */
export function movedByLibreOffice(moves: readonly MovedCells[]): Buffer[] {
  const [python, program] = [find(unoPython), find(libreOffice)];
  const script = path.resolve("tests/compare/lib/moved-cells.py");
  return inFolder((folder) => {
    moves.forEach(({ file }, at) => writeFileSync(path.join(folder, `${at}.xlsx`), file));
    const places = moves.map(({ from, changes, to }) => [from, changes, to]);
    writeFileSync(path.join(folder, "moves.json"), JSON.stringify(places));
    const { status, stderr } = spawnSync(python, [script, folder, program], { encoding: "utf8" });
    if (status !== 0) throw new Error(stderr);
    return moves.map((_, at) => readFileSync(path.join(folder, `moved-${at}.xlsx`)));
  });
}

/** Keys typed into a document over what is selected between two places, or at one of them. */
export type TypedKeys = { document: string; selected: TextPlace[]; keys: string[] };
export type TextPlace = [line: number, place: number];

/** The lines of DOCX documents after keys were typed into them in LibreOffice Writer. */
export const typedInWriter = (
  documents: Record<string, Uint8Array>,
  series: readonly TypedKeys[],
): string[][] => typedIn("writer", "docx", documents, series);

/** What is done in a workbook: cells selected ("@One!B2:B4"), commands (".uno:FillDown") and keys. */
export type WorkbookActions = { workbook: string; actions: string[][] };

/** The active cell, and each cell with its content, both with their worksheet: "One B2". */
export type TypedWorkbook = { at: string; cells: Record<string, TypedCell> };
type TypedCell = { formula?: string | undefined; value: string | number; text: string };

/** XLSX workbooks after each action, when the same was done in LibreOffice Calc. Null where that crashed. */
export const typedInCalc = (
  workbooks: Record<string, Uint8Array>,
  series: readonly WorkbookActions[],
): (TypedWorkbook[] | null)[] => typedIn("calc", "xlsx", workbooks, series);

function typedIn<Result>(
  name: string,
  extension: string,
  files: Record<string, Uint8Array>,
  series: readonly unknown[],
): Result[] {
  const [python, program] = [find(unoPython), find(libreOffice)];
  const script = path.resolve(`tests/compare/lib/typed-in-${name}.py`);
  return inFolder((folder) => {
    for (const [name, bytes] of Object.entries(files))
      writeFileSync(path.join(folder, `${name}.${extension}`), bytes);
    writeFileSync(path.join(folder, "series.json"), JSON.stringify(series));
    profileIn(folder);
    const { status, stdout, stderr } = spawnSync(python, [script, folder, program], {
      encoding: "utf8",
      maxBuffer: 1 << 28,
    });
    if (status !== 0) throw new Error(stderr);
    return JSON.parse(stdout) as Result[];
  });
}
