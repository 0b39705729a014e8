// Makes macro projects, and files that carry one, as other programs write them: with a
// reference, compiled code in front of the source, and protection values.

import { compoundRoot, compoundStream } from "../../core/office/compound/compound-file";
import { writeCompound } from "../../core/office/compound/write-compound";
import { macroFormats, type MacroExtension } from "../../core/office/macros/macro-formats";
import { NS } from "../../core/office/office-xml";
import { contentTypes, packageOf, relationships } from "../../core/office/testing/package-of";
import { writeOfficeArchive } from "../../core/office/zip/write-archive";
import type { VbaModuleType } from "../host";
import { compressVba } from "../project/storage/compression";
import { kinds } from "../project/storage/directory";
import { record, utf16 } from "../project/storage/write-directory";

export type TestModule = {
  name: string;
  type?: VbaModuleType; // "standard" where missing
  source: string; // gets the usual attributes, unless it has some
  streamName?: string;
  readOnly?: boolean;
};

type ProjectOptions = {
  codepage?: number;
  encode?: (text: string) => Uint8Array;
  /** Of conditional compilation, as "Release = 2 : Debug = -1". */
  constants?: string;
  /** Flags, password and visibility. Without them, the project is open. */
  protection?: { CMG?: number[]; DPB?: number[]; GC?: number[] };
  /** More of the PROJECT stream's properties. */
  properties?: string;
};

const projectId = "{0A1B2C3D-0000-1111-2222-333344445555}";
const compiledCode = Buffer.from("compiled code of any length");
const itemWords = { standard: "Module", class: "Class", document: "Document", form: "BaseClass" };
const latin1 = (text: string) => Buffer.from(text, "latin1");

/** The bytes of a `vbaProject.bin`. */
export function makeVbaProject(modules: TestModule[], options: ProjectOptions = {}): Uint8Array {
  const { encode = latin1 } = options;
  const streams = modules.map(({ name, streamName = name, type, source }) => {
    const text = /^Attribute/i.test(source) ? source : attributes(name, type) + source;
    return compoundStream(streamName, Buffer.concat([compiledCode, compressVba(encode(text))]));
  });
  const vba = [
    ...streams,
    compoundStream("dir", compressVba(directory(modules, options))),
    compoundStream("_VBA_PROJECT", compiledCode),
    compoundStream("__SRP_0", compiledCode),
  ];
  return writeCompound(
    compoundRoot([
      { type: "storage", name: "VBA", entries: vba },
      compoundStream("PROJECT", encode(projectProperties(modules, options))),
      compoundStream("PROJECTwm", compiledCode),
    ]),
  );
}

function attributes(name: string, type: VbaModuleType = "standard"): string {
  const base =
    type === "standard" ? "" : 'Attribute VB_Base = "0{00020819-0000-0000-C000-000000000046}"\r\n';
  return `Attribute VB_Name = "${name}"\r\n${base}`;
}

function directory(modules: TestModule[], options: ProjectOptions): Buffer {
  const { codepage = 1252, encode = latin1, constants = "" } = options;
  const none = Buffer.alloc(0);
  const zero = Buffer.alloc(4);
  const modulesHeader = record(kinds.modules, u16(1));
  return Buffer.concat([
    record(0x01, u16(1, 0)),
    record(0x02, zero),
    record(0x14, zero),
    record(kinds.codepage, u16(codepage)),
    record(0x04, encode("VBAProject")),
    record(0x08, zero),
    record(kinds.version, zero),
    Buffer.alloc(2), // belongs to the version, whose size leaves it out
    record(kinds.constants, encode(constants)),
    record(kinds.constantsUnicode, utf16(constants)),
    record(0x0d, Buffer.concat([modulesHeader, zero])), // a reference that looks like modules
    record(kinds.modules, u16(modules.length)),
    record(kinds.projectCookie, u16(7)),
    ...modules.flatMap(({ name, streamName = name, type = "standard", readOnly }) => [
      record(kinds.name, encode(name)),
      record(kinds.nameUnicode, utf16(name)),
      record(kinds.streamName, encode(streamName)),
      record(kinds.streamNameUnicode, utf16(streamName)),
      record(kinds.description, none),
      record(kinds.descriptionUnicode, none),
      record(kinds.sourceOffset, u16(compiledCode.length, 0)),
      record(kinds.helpContext, zero),
      record(kinds.cookie, u16(7)),
      record(type === "standard" ? kinds.standard : kinds.notStandard, none),
      ...(readOnly ? [record(kinds.readOnly, none)] : []),
      record(kinds.moduleEnd, none),
    ]),
    record(kinds.end, none),
  ]);
}

function projectProperties(modules: TestModule[], options: ProjectOptions): string {
  const { protection: { CMG = [0, 0, 0, 0], DPB = [0], GC = [255] } = {}, properties } = options;
  const items = modules.map(({ name, type = "standard" }) => {
    const cookie = type === "document" ? "/&H00000000" : "";
    return `${itemWords[type]}=${name}${cookie}`;
  });
  return [
    `ID="${projectId}"`,
    ...items,
    'Name="VBAProject"',
    `CMG="${encrypted(CMG)}"`,
    `DPB="${encrypted(DPB)}"`,
    `GC="${encrypted(GC)}"`,
    ...(properties ? [properties] : []),
    "",
    "[Workspace]",
    ...modules.map(({ name }) => `${name}=0, 0, 0, 0, C`),
    "",
  ].join("\r\n");
}

/** In the form that `protectionData` reads. */
function encrypted(data: number[]): string {
  const seed = 0x94; // asks for two bytes that mean nothing
  const key = [...projectId].reduce((sum, character) => sum + character.charCodeAt(0), 0) & 0xff;
  const bytes = [seed, seed ^ 2, seed ^ key];
  let plain = key;
  for (const byte of [0, 0, data.length, 0, 0, 0, ...data]) {
    bytes.push(byte ^ ((bytes.at(-2)! + plain) & 0xff));
    plain = byte;
  }
  return Buffer.from(bytes).toString("hex").toUpperCase();
}

function u16(...values: number[]): Buffer {
  return Buffer.from(Uint16Array.from(values).buffer);
}

const projectType = "application/vnd.ms-office.vbaProject";

/**
 * A macro-enabled file around a project. A workbook has the worksheets "Data" and "Plan",
 * whose modules are Sheet1 and Sheet2. `parts` come in addition, or in place of its own.
 */
export function makeMacroFile(
  extension: MacroExtension,
  project: Uint8Array,
  parts: Record<string, string> = {},
): Uint8Array {
  const { mainPart, macroType, kind } = macroFormats[extension];
  const folder = mainPart.split("/")[0]!;
  const main = kind === "document" ? documentParts : workbookParts;
  return writeOfficeArchive(
    packageOf({
      "[Content_Types].xml": contentTypes({
        [mainPart]: macroType,
        [`${folder}/vbaProject.bin`]: projectType,
      }),
      "_rels/.rels": relationships({ rId1: ["officeDocument", mainPart] }),
      ...main,
      ...parts,
      [`${folder}/vbaProject.bin`]: project,
    }),
  );
}

/** Other programs look for the project by this type. */
const withProject = (relations: Record<string, [type: string, target: string]>) =>
  relationships({ ...relations, rId9: ["vbaProject", "vbaProject.bin"] }).replace(
    `${NS.relationship}/vbaProject`,
    "http://schemas.microsoft.com/office/2006/relationships/vbaProject",
  );

const documentParts = {
  "word/document.xml": `<w:document xmlns:w="${NS.word}"><w:body><w:p><w:r><w:t>Hello</w:t></w:r></w:p></w:body></w:document>`,
  "word/_rels/document.xml.rels": withProject({}),
};

const worksheet = (codeName: string) =>
  `<worksheet xmlns="${NS.sheet}"><sheetPr codeName="${codeName}"/><sheetData/></worksheet>`;

const workbookParts = {
  "xl/workbook.xml":
    `<workbook xmlns="${NS.sheet}" xmlns:r="${NS.relationship}"><workbookPr codeName="ThisWorkbook"/>` +
    `<sheets><sheet name="Data" sheetId="1" r:id="rId1"/><sheet name="Plan" sheetId="2" r:id="rId2"/></sheets></workbook>`,
  "xl/_rels/workbook.xml.rels": withProject({
    rId1: ["worksheet", "worksheets/sheet1.xml"],
    rId2: ["worksheet", "worksheets/sheet2.xml"],
  }),
  "xl/worksheets/sheet1.xml": worksheet("Sheet1"),
  "xl/worksheets/sheet2.xml": worksheet("Sheet2"),
};
