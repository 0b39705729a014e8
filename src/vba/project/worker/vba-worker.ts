// A program of its own: the thread in which all macro work happens. It knows neither files
// nor the network. Whatever fails here is answered with a sentence; only running out of
// memory and being stopped are seen from outside.

import { parentPort, workerData } from "node:worker_threads";
import { writeVbaProjectCopy } from "../storage/write-project";
import { inspectProject } from "./inspect-project";
import type { VbaRunMessage, VbaWorkerReply, VbaWorkerRequest } from "./messages";
import { projectOf } from "./project-of-request";
import { ProjectRuns } from "./project-runs";

const longestSentence = 2000; // UTF-16 units

const port = parentPort!;
const answer = (reply: VbaWorkerReply) => port.postMessage(reply);

try {
  begin(workerData as VbaWorkerRequest);
} catch (error) {
  refuse(error);
}

function begin(request: VbaWorkerRequest): void {
  const project = projectOf(request);
  switch (request.operation) {
    case "inspect":
      return answer({ ok: true, value: inspectProject(project, request) });
    case "rewrite": {
      const { archive, extension, changes } = request;
      return answer({ ok: true, value: writeVbaProjectCopy(archive, extension, changes) });
    }
    case "run":
      return answer({ ok: true, value: runsOf(request, project).run(request) });
    case "session":
      return serve(runsOf(request, project));
    default:
      throw new Error("Unsupported macro operation.");
  }
}

function runsOf(request: VbaWorkerRequest, project: ReturnType<typeof projectOf>): ProjectRuns {
  return new ProjectRuns(project, "archive" in request && request.keepsSheets);
}

/** Answers one run after the other, until somebody stops the thread. */
function serve(runs: ProjectRuns): void {
  port.on("message", (message: Partial<VbaRunMessage>) => {
    const { operation, token } = message;
    try {
      if (operation !== "run" || typeof token !== "string")
        throw new Error("Unsupported project operation.");
      answer({ token, ok: true, value: runs.run(message as VbaRunMessage) });
    } catch (error) {
      runs.close();
      refuse(error, token);
    }
  });
  answer({ ready: true });
}

function refuse(error: unknown, token?: string): void {
  const sentence = (error as Error).message || "Macro failed.";
  answer({ token, ok: false, error: sentence.slice(0, longestSentence) });
}
