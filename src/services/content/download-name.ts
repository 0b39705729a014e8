import { safeName } from "../../core/model/text/safe-name";

/** A name that every system takes, whatever the server calls the file. */
export function safeDownloadName(name: string): string {
  return safeName(name.replace(/[. ]+$/, ""), {
    replacement: "_",
    longest: 180,
    otherwise: "Download",
  });
}
