// What running macros costs: loops, containers and compiling. Nothing here is paid for by
// the run's budget alone, so each is measured beside something of its size.

import path from "node:path";
import { Worker } from "node:worker_threads";
import { parse } from "acorn";
import { build } from "esbuild";
import type { VbaSourceModule } from "../../src/vba/host";
import { compileVbaProject } from "../../src/vba/runtime/compile-project";
import { createVbaSession } from "../../src/vba/runtime/session";
import { printBeside, printFigure } from "./lib/figures";
import { amount } from "../lib/trial";

const mostSteps = 200_000;
const text = { kind: "text", text: "" } as const;

/** A macro's run in a session that is warm. */
function warmRun(body: string, modules: readonly VbaSourceModule[] = []): () => void {
  const source = `Sub Main()\n${body}\nEnd Sub`;
  const main: VbaSourceModule = { name: "Main", type: "standard", source };
  const session = createVbaSession({ modules: [main, ...modules] }, { maxSteps: mostSteps });
  const run = () => void session.run("Main.Main", text);
  for (let times = 0; times < amount(100); times++) run();
  return run;
}

// --- Loops ----------------------------------------------------------------------

const rounds = 28_500; // uses nearly 200,000 units
const sumLoop = `Dim i As Long, total As Long\nFor i = 1 To ${rounds}\ntotal = total + 1\nNext`;

function loopOverMap(): void {
  const variables = new Map<string, number>([
    ["i", 1],
    ["total", 0],
  ]);
  while (variables.get("i")! <= rounds) {
    variables.set("total", variables.get("total")! + 1);
    variables.set("i", variables.get("i")! + 1);
  }
}

for (let times = 0; times < amount(50); times++) loopOverMap();
const alone = warmRun(sumLoop);
printBeside("a loop that sums Longs, 200,000 units, beside a Map", 10, alone, loopOverMap);

const members = Array.from({ length: 200 }, (_, at) => `Member${at}`);
const neighbours = Array.from({ length: 127 }, (_, at): VbaSourceModule => ({
  name: `Module${at}`,
  type: "standard",
  source: `Private Enum List${at}\n${members.join("\n")}\nEnd Enum`,
}));
printBeside(
  "the same among 127 modules with 200 Enum members each",
  1.2,
  warmRun(sumLoop, neighbours),
  alone,
);

const calls = (length: number) =>
  warmRun("For i = 1 To 1000\nPass\nNext", [
    {
      name: "Callee",
      type: "standard",
      source: `Sub Pass()\nExit Sub\n${"x = x + 1\n".repeat(length)}End Sub`,
    },
  ]);
printBeside("calls of 5,000 lines that return at once, beside 5 lines", 2, calls(5_000), calls(5));

// --- Containers -----------------------------------------------------------------

const readElement = (size: number) =>
  warmRun(
    `Dim d As New Dictionary\nReDim a(1 To ${size})\na(5) = 1\nd("a") = a\n` +
      'For i = 1 To 5000\nx = d("a")(5)\nNext',
  );
printBeside(
  "one element of an array of 20,000 in a Dictionary, read 5,000 times, beside one of 10",
  2,
  readElement(20_000),
  readElement(10),
);

const growArray = (size: number) =>
  warmRun(`Dim a() As Long\nFor i = 0 To ${size}\nReDim Preserve a(i)\na(i) = i\nNext`);
const fillCollection = (size: number) =>
  warmRun(
    `Dim c As New Collection\nFor i = 1 To ${size}\nc.Add i, "k" & i\nNext\n` +
      `For i = 1 To ${size}\nx = c("k" & i)\nNext`,
  );
for (const [scenario, run] of [
  ["an array that grows one by one to 8,000", growArray],
  ["a Collection of 8,000, filled and read by key", fillCollection],
] as const)
  printBeside(`${scenario}, beside half as many`, 2.5, run(8_000), run(4_000));

const growRecords = (size: number) =>
  warmRun(
    `Dim people() As Person\nFor i = 1 To ${size}\nReDim Preserve people(1 To i)\n` +
      "people(i).Age = i\nNext",
    [
      {
        name: "Types",
        type: "standard",
        source: "Type Person\nName As String\nAge As Long\nEnd Type",
      },
    ],
  );
printBeside(
  "an array of a Type that grows one by one to 4,000, beside half as many",
  2.5,
  growRecords(4_000),
  growRecords(2_000),
);

/** Every instruction looks whether an instance was let go. */
const besideInstance = (size: number) =>
  warmRun(
    `Dim n As New Node, a(${size})\na(1) = 1\nn.Value = 1\nFor i = 1 To 2000\nx = x + 1\nNext`,
    [
      {
        name: "Node",
        type: "class",
        source: "Public Value\nPrivate Sub Class_Terminate()\nEnd Sub",
      },
    ],
  );
printBeside(
  "a loop in a project with Class_Terminate: an array of 20,000 numbers, beside one of 10",
  2,
  besideInstance(19_999),
  besideInstance(10),
);

// --- Compiling ------------------------------------------------------------------

const lines = 9_000; // of ten tokens
const statements = Array.from({ length: lines }, (_, at) => `a${at % 50} = b + c(${at}) * 2`);
const procedures = Array.from(
  { length: 90 },
  (_, at) => `Sub P${at}()\n${statements.slice(at * 100, at * 100 + 100).join("\n")}\nEnd Sub`,
);
const script = Array.from(
  { length: 90 },
  (_, at) => `function P${at}() {\n${statements.slice(at * 100, at * 100 + 100).join(";\n")}\n}`,
).join("\n");
const large = { name: "Large", type: "standard", source: procedures.join("\n") } as const;
printBeside(
  "compiling a module of 90,000 tokens, beside acorn",
  5,
  () => compileVbaProject({ modules: [large] }),
  () => parse(script, { ecmaVersion: 2023 }),
);

// --- A thread of its own --------------------------------------------------------

async function threadTime(program: string): Promise<number> {
  const start = performance.now();
  const worker = new Worker(program);
  await new Promise((resolve) => worker.once("message", resolve));
  const time = performance.now() - start;
  await worker.terminate();
  return time;
}

async function bundled(name: string, contents: string): Promise<string> {
  const outfile = path.resolve("build/tests/bench", name);
  const resolveDir = path.resolve("src/vba/runtime");
  const options = { bundle: true, platform: "node", format: "esm", logLevel: "warning" } as const;
  await build({ ...options, stdin: { contents, resolveDir, loader: "ts" }, outfile, minify: true });
  return outfile;
}

async function bestThread(program: string): Promise<number> {
  const times: number[] = [];
  for (let run = 0; run < amount(15); run++) times.push(await threadTime(program));
  return Math.min(...times);
}

const empty = await bundled(
  "empty-thread.mjs",
  'import { parentPort } from "node:worker_threads"; parentPort!.postMessage(1);',
);
const showing = await bundled(
  "macro-thread.mjs",
  `import { parentPort } from "node:worker_threads";
   import { officeHost } from "../models/office-host";
   import { textObjects } from "../models/text-objects";
   import { openSession } from "./open-session";
   const source = "Sub Main()\\nMsgBox 1\\nEnd Sub";
   const project = { modules: [{ name: "M", type: "standard", source }] };
   const session = openSession(project, (...file) => officeHost(textObjects(...file)));
   parentPort!.postMessage(session.run("M.Main", { kind: "text", text: "" }).messages);`,
);
printFigure("a new thread loads the runtime and shows one message", {
  time: await bestThread(showing),
  comparison: await bestThread(empty),
  mark: 2,
});
