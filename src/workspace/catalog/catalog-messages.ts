// What the main process and the thread that lists folders say to each other.

import type { WorkspaceListing, WorkspaceListRequest } from "../../core/model/workspace-files";

export type CatalogStart = {
  workspace: string;
  /** Of the workspace folder, right before the thread starts. */
  rootIdentity: string;
};

export type CatalogRequest = { id: number; payload: WorkspaceListRequest };

export type CatalogReply =
  | { id: number; ok: true; value: WorkspaceListing }
  | { id: number; ok: false; error: string; code?: string | undefined };
