// A program of its own: the thread in which all macro work happens. It knows neither files
// nor the network. Whatever fails here is answered with a sentence; only running out of
// memory and being stopped are seen from outside.

import { parentPort } from "node:worker_threads";
import { writeVbaProjectCopy } from "../storage/write-project";
import { inspectProject } from "./inspect-project";
import type { VbaRunAnswer, VbaRunMessage, VbaWorkerReply, VbaWorkerRequest } from "./messages";
import { projectOf } from "./project-of-request";
import { ProjectRuns } from "./project-runs";

const longestSentence = 2000; // UTF-16 units

const port = parentPort!;
const answer = (reply: VbaWorkerReply) => port.postMessage(reply);

/** The project that is kept here, between its runs. */
let kept: ProjectRuns | undefined;

port.on("message", (message: VbaWorkerRequest | VbaRunMessage) => {
  const token = "token" in message ? message.token : undefined;
  answer({ hasBegun: true });
  try {
    if ("token" in message) answer({ token, ok: true, value: runKept(message) });
    else begin(message);
  } catch (error) {
    kept?.close();
    const sentence = (error as Error).message || "Macro failed.";
    answer({ token, ok: false, error: sentence.slice(0, longestSentence) });
  }
});

function begin(request: VbaWorkerRequest): void {
  const project = projectOf(request);
  const runs = () => new ProjectRuns(project, "archive" in request && request.keepsSheets);
  switch (request.operation) {
    case "inspect":
      return answer({ ok: true, value: inspectProject(project, request) });
    case "rewrite": {
      const { archive, extension, changes } = request;
      return answer({ ok: true, value: writeVbaProjectCopy(archive, extension, changes) });
    }
    case "run":
      return answer({ ok: true, value: runs().run(request) });
    case "session":
      kept = runs();
      return;
    default:
      throw new Error("Unsupported macro operation.");
  }
}

function runKept(message: VbaRunMessage): VbaRunAnswer {
  if (!kept) throw new Error("Unsupported project operation.");
  return kept.run(message);
}
