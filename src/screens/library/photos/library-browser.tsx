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
  // Folders of another account are nobody's business.
  if (kind === "files") return <ServerFiles key={props.connectionGeneration} {...props} />;
  return <PhotoLibrary serverAvailable={serverAvailable} {...props} />;
}
