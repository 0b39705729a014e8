// Photos, of this computer and of the user's server, or the files of that server.

import type { ContentQuestion } from "./use-content";
import type { Report } from "../../look/window-notice";
import { PhotoLibrary } from "./photo-library";
import { ServerFiles } from "./server-files";

type LibraryBrowserProps = Pick<ContentQuestion, "kind" | "connectionGeneration"> & {
  serverAvailable?: boolean;
  report: Report;
};

export function LibraryBrowser({ kind, serverAvailable = false, ...props }: LibraryBrowserProps) {
  const Browser = kind === "files" ? ServerFiles : PhotoLibrary;
  return <Browser serverAvailable={serverAvailable} {...props} />;
}
