// One page of a folder, asked for anew whenever the place or the count of reloads changes.
// Only the answer to the latest question is shown.

import { useEffect, useState } from "react";
import { strangersLine } from "../../../core/model/text/strangers-text";
import type { WorkspaceEntry, WorkspaceListing } from "../../../core/model/workspace-files";
import type { FilesLocation } from "../../editors/app/work-area/hosted-screens";
import { failureMessage } from "../../failure-message";
import { zezavavRequest } from "../../zezavav-request";

const pageSize = 200;

export type Listing = {
  page: Pick<WorkspaceListing, "items" | "total" | "offset" | "next">;
  isLoading: boolean;
  /** Why there is no page. Empty when there is one. */
  failure: string;
};

const withPlainName = (entry: WorkspaceEntry) => ({ ...entry, name: strangersLine(entry.name) });

const emptyPage = { items: [], total: 0, offset: 0, next: null };

export function useListing({ folder, cursor }: FilesLocation, reloads: number): Listing {
  const question = JSON.stringify([folder, cursor, reloads]);
  const [answered, setAnswered] = useState({ question: "", failure: "" });
  const [page, setPage] = useState<WorkspaceListing>();

  useEffect(() => {
    let isLatest = true;
    const answer = (failure: string, page?: WorkspaceListing) => {
      if (!isLatest) return;
      setAnswered({ question, failure });
      if (page) setPage({ ...page, items: page.items.map(withPlainName) });
    };
    zezavavRequest("workspaceList", { path: folder, cursor, limit: pageSize }).then(
      (page) => answer("", page),
      (failure: unknown) => answer(failureMessage(failure)),
    );
    return () => void (isLatest = false);
  }, [question, folder, cursor]);

  const isLoading = answered.question !== question;
  return {
    page: page?.path === folder ? page : emptyPage,
    isLoading,
    failure: isLoading ? "" : answered.failure,
  };
}
