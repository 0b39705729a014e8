// A process of its own that saves over a text file and halts in the middle: the
// old file is moved aside and the new one not yet in its place. It waits there to
// be killed.

import { existsSync } from "node:fs";
import { atEachStep } from "../../files/testing/file-faults";
import { DocumentStore } from "../document-store";
import { fakeFormats } from "./fake-formats";

const [data, workspace, target] = process.argv.slice(2) as [string, string, string];
const store = new DocumentStore(data, workspace, fakeFormats);
const { id } = await store.open(target);

function haltHere() {
  process.stdout.write(id);
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0);
}

await atEachStep(
  (_, call) => {
    if (call === "linkSync" && !existsSync(target)) haltHere();
  },
  () => store.save(id, { kind: "text", text: "new" }),
);
