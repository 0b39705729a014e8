import { writeFileSync } from "node:fs";
import path from "node:path";
import { scratchFolder } from "../../files/testing/scratch-folder";
import { DocumentStore } from "../document-store";
import { fakeFormats } from "./fake-formats";

/** A store with its own folders, and what tests do with it. */
export function openedStore(folder = scratchFolder()) {
  const workspace = path.join(folder, "workspace");
  const start = () => new DocumentStore(path.join(folder, "data"), workspace, fakeFormats);
  const store = start();
  return {
    folder,
    store,
    /** As after a crash: nothing in memory is left. */
    restart: start,
    /** Puts a file into the workspace. */
    file(name: string, content: string | Uint8Array): string {
      const file = path.join(workspace, name);
      writeFileSync(file, content);
      return file;
    },
  };
}
