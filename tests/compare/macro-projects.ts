// Macro projects in other programs, and theirs here. LibreOffice finds the same modules in
// an edited copy, and olefile every stream; what LibreOffice writes can be read and edited.

import { macroProjectBytes } from "../../src/core/office/macros/macro-project";
import { readOfficeArchive } from "../../src/core/office/zip/read-archive";
import { textContent } from "../../src/core/office/xml/xml-tree";
import { parseOfficeXml } from "../../src/core/office/office-xml";
import { readVbaBinary } from "../../src/vba/project/storage/read-project";
import { writeVbaProjectCopy } from "../../src/vba/project/storage/write-project";
import { makeMacroFile, makeVbaProject } from "../../src/vba/testing/macro-project";
import { check } from "./lib/check";
import { convertedByLibreOffice, inPython } from "./lib/other-programs";

const hello = (text: string) => `Public Sub Hello()\r\n    MsgBox "${text}"\r\nEnd Sub`;

const project = makeVbaProject([
  { name: "ThisWorkbook", type: "document", source: "" },
  { name: "Sheet1", type: "document", source: hello("Sheet") },
  { name: "Sheet2", type: "document", source: "" },
  { name: "Main", source: hello("Hello") },
  { name: "Gone", source: hello("Gone") },
]);
const edited = writeVbaProjectCopy(makeMacroFile("xlsm", project), "xlsm", [
  { operation: "add", name: "Fresh", source: hello("Grüße") },
  { operation: "remove", name: "Gone" },
  { name: "Main", source: `Attribute VB_Name = "Main"\r\n${hello("Bye")}` },
]);

// ── Ours there ───────────────────────────────────────────────────────────────

/** The macros that LibreOffice has taken over from a file, by the name of their module. */
function modulesInLibreOffice(file: Uint8Array): Record<string, string> {
  const copy = readOfficeArchive(convertedByLibreOffice(file, "xlsm", "ods"), {
    allowMacros: true,
  });
  const modules = [...copy].filter(([part]) => /^Basic\/VBAProject\/(?!script-lb)/.test(part));
  return Object.fromEntries(
    modules.map(([part, bytes]) => {
      const text = textContent(parseOfficeXml(withoutDoctype(bytes)).root);
      return [/([^/]*)\.xml$/.exec(part)![1], /MsgBox "(.*)"/.exec(text)?.[1] ?? ""];
    }),
  );
}

const withoutDoctype = (xml: Uint8Array) =>
  Buffer.from(xml)
    .toString()
    .replace(/<!DOCTYPE.*?>/, "");

check("LibreOffice finds the edited modules", modulesInLibreOffice(edited), {
  Fresh: "Grüße",
  Main: "Bye",
  Sheet1: "Sheet",
  Sheet2: "",
  ThisWorkbook: "",
});

const list = `
file = olefile.OleFileIO(path, raise_defects=olefile.DEFECT_POTENTIAL)
print(json.dumps(["/".join(name) for name in file.listdir()]))`;
const streams = inPython(list, macroProjectBytes(edited, "xlsm"), "bin");
check(
  "olefile finds every stream and no fault",
  (JSON.parse(streams.printed) as string[]).sort(),
  ["PROJECT", "PROJECTwm"].concat(
    ["Fresh", "Main", "Sheet1", "Sheet2", "ThisWorkbook", "_VBA_PROJECT", "dir"].map(
      (name) => `VBA/${name}`,
    ),
  ),
);

// ── Theirs here ──────────────────────────────────────────────────────────────

const theirs = convertedByLibreOffice(edited, "xlsm", "xlsm:Calc MS Excel 2007 VBA XML");
const source = `Attribute VB_Name = "Main"\r\n${hello("Again")}`;
const again = writeVbaProjectCopy(theirs, "xlsm", [{ name: "Main", source }]);
check(
  "What LibreOffice writes can be edited",
  readVbaBinary(macroProjectBytes(again, "xlsm")).modules.map(({ name, source }) => [
    name,
    /MsgBox "(.*)"/.exec(source)?.[1] ?? "",
  ]),
  [
    ["Fresh", "Grüße"],
    ["Main", "Again"],
    ["ThisWorkbook", ""],
    ["Sheet1", "Sheet"],
    ["Sheet2", ""],
  ],
);
