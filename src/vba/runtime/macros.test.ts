/*
 * Runs whole VBA projects from a folder of samples and compares the messages they show with the
 * ones recorded beside them. The projects are read once, when the module loads, and serve two
 * tests. The first runs each project in this thread. The second bundles a small program, runs all
 * projects in a worker with a limited stack, adds a generated project with very deep nesting, and
 * expects the same messages.
 */
import { readdirSync, readFileSync } from "node:fs";
import path from "node:path";
import { Worker } from "node:worker_threads";
import { build } from "esbuild";
import { expect, test } from "vitest";
import { scratchFolder } from "../../testing/open-application";
import type { VbaProject } from "../host";
import { readVbaProjectSources } from "../project/source/source-files";
import { createVbaSession } from "./session";

// Macros as people write them. Each folder holds the modules of a project, and what its
// Main shows.
const folder = path.join(import.meta.dirname, "../testing/macros");

const projects = readdirSync(folder).map((name) => {
  // The recorded messages lie in the same folder as the modules and must not be read as source.
  const files = readdirSync(path.join(folder, name)).filter((file) => file !== "messages.txt");
  const modules = readVbaProjectSources(files.map((file) => path.join(folder, name, file)));
  const messages = readFileSync(path.join(folder, name, "messages.txt"), "utf8");
  // One line for each message, so a message in a sample can't contain a line break itself. Blank
  // lines at the end don't count.
  return { name, project: { modules }, expected: messages.trimEnd().split("\n") };
});

const context = { locale: "en-US" };
const model = { kind: "text", text: "" } as const;

function mainOf({ modules }: VbaProject): string {
  // Main must start a line, with or without Public. A project without one fails here, before
  // anything runs.
  return `${modules.find(({ source }) => /^\s*(Public )?Sub Main/m.test(source!))!.name}.Main`;
}

test.each(projects)("$name", ({ project, expected }) => {
  const { messages } = createVbaSession(project).run(mainOf(project), model, { context });
  expect(messages.map(({ text }) => text)).toEqual(expected);
});

test("they run in a thread with a small stack, and so does the deepest code", async () => {
  const program = path.join(scratchFolder(), "macros.mjs");
  // The program for the worker, as source text. It sends back only the texts of the messages, in
  // the order of the projects. Its import of "./session" is resolved from this folder by
  // `resolveDir` below.
  const contents = `
    import { parentPort, workerData } from "node:worker_threads";
    import { createVbaSession } from "./session";
    parentPort!.postMessage(workerData.map(({ project, main, context, model }) =>
      createVbaSession(project).run(main, model, { context }).messages.map(({ text }) => text)));`;
  await build({
    stdin: { contents, resolveDir: import.meta.dirname, loader: "ts" },
    outfile: program,
    bundle: true,
    platform: "node",
    format: "esm",
  });
  // Each call of Dive only adds zeros to the result of the next, so the 1 from the innermost call
  // comes out unchanged.
  const all = [...projects, { project: deepest, expected: ["1"] }];
  // Worker data is copied into the thread, so it has to be plain data. The entry point is worked
  // out here for that reason as well.
  const workerData = all.map(({ project }) => ({ project, main: mainOf(project), context, model }));
  const thread = new Worker(program, { workerData, resourceLimits: { stackSizeMb: 4 } });
  const shown = await new Promise((resolve, reject) => {
    // An uncaught failure in the worker, such as an exhausted stack, arrives as an error event and
    // fails the test.
    thread.once("message", resolve);
    thread.once("error", reject);
  });
  expect(shown).toEqual(all.map(({ expected }) => expected));
});

/** 31 calls in each other, each inside 60 statements and 30 brackets. */
const deepest: VbaProject = {
  modules: [
    {
      name: "Deep",
      type: "standard",
      source: `
        Sub Main()
          Debug.Print Dive(30)
        End Sub
        Function Dive(n)
          ${"If True Then\n".repeat(60)}
          If n = 0 Then Dive = 1 Else Dive = ${"(0 + ".repeat(30)}Dive(n - 1)${")".repeat(30)}
          ${"End If\n".repeat(60)}
        End Function`,
    },
  ],
};
