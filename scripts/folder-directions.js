// A lint rule: which folder may import which. A file's place shows what it may
// know, so an import against these directions is an error.

import path from "node:path";

const source = path.resolve(import.meta.dirname, "../src");

/** Formula text, the functions it calls, and the calculator: each knows only those before it. */
const calculator = ["formula", "functions", "calculation"];

const screens = [
  "core/model",
  "core/bridge",
  "documents/model",
  "documents/tables",
  "documents/review",
  "workbook",
  ...calculator,
  "print/runtime",
];

/** Each folder with what it may import besides itself. The longest matching name counts. */
const mayImport = {
  "core/model": [],
  "core/bridge": ["core/model"],
  "core/bridge/main": ["core/bridge", "core/model", "shell"],
  "core/bridge/page": ["core/bridge", "core/model", "shell"],
  "core/office": ["core/model", "core/files"],
  "core/office/compound": [],
  core: ["shell"],
  shell: ["core/files/make-folder", "core/model/user-language"],
  documents: ["core"],
  formula: ["core/model", "workbook/model"],
  functions: ["core/model", "formula", "workbook/model", "workbook/formats"],
  calculation: [
    "core/model",
    "formula",
    "functions",
    "workbook/model",
    "workbook/names",
    "workbook/rules",
  ],
  "workbook/model": ["core/model"],
  "workbook/formats": ["core/model", "workbook/model"],
  "workbook/rules": ["core/model", "workbook/model", "formula"],
  "workbook/names": ["core/model", "workbook/model", "formula", "functions"],
  workbook: ["core", ...calculator],
  conversions: ["core", "documents", "workbook", ...calculator, "print/page"],
  print: ["core", "shell", "documents", "workbook", ...calculator],
  services: ["core", "shell", "documents", "workbook", "workspace/connection", "workspace/turns"],
  workspace: ["core"],
  vba: ["core", "documents", "workbook", ...calculator],
  screens,
  "screens/library": ["screens", ...screens, "vba/project-rules"],
  "testing/server": [],
};

/** Whole applications are put together here, so these know everything. */
const knowsEverything = /^(main|application)\b|\.test\.tsx?$|^testing\/(?!server\/)|\/testing\//;

const isBelow = (file, folder) => file === folder || file.startsWith(`${folder}/`);

function isAllowed(from, to) {
  const folder = Object.keys(mayImport)
    .filter((name) => isBelow(from, name))
    .sort((a, b) => b.length - a.length)[0];
  if (!folder) return false;
  return [folder, ...mayImport[folder]].some((name) => isBelow(to, name));
}

export const folderDirections = {
  meta: { type: "problem", schema: [], messages: { wrong: "{{from}} may not import {{to}}." } },
  create(context) {
    const file = path.relative(source, context.filename).replaceAll("\\", "/");
    if (file.startsWith("..") || knowsEverything.test(file)) return {};

    function check(node) {
      const name = node.source?.value;
      if (typeof name !== "string" || !name.startsWith(".")) return;
      const target = path.resolve(path.dirname(context.filename), name);
      const to = path.relative(source, target).replaceAll("\\", "/");
      if (!to.startsWith("..") && !isAllowed(file, to))
        context.report({ node, messageId: "wrong", data: { from: file, to } });
    }

    return {
      ImportDeclaration: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
      ImportExpression: check,
    };
  },
};
