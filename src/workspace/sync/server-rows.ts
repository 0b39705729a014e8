// What the server tells about its files and folders. Ids have 1 to 128 letters,
// digits, "_" and "-".

export type ServerFileRow = {
  id: string;
  revision: number;
  /** As the list that it comes from has it: below the server, or below the workspace. */
  path: string;
  /** In bytes. Some rows come without. */
  size?: number;
};

export type FolderRow = {
  /** Stays while the folder is renamed or moved. */
  id: string;
  /** Below the server. */
  path: string;
  /** `null` at the top of the server's files. */
  parentId: string | null;
  empty: boolean;
};

/**
 * The move of a folder with all below it. The server knows a repeated one again by its
 * `operationId`, so after an interruption it is sent once more, byte for byte. Paths lie
 * below the server, as they are before the move.
 */
export type FolderMoveRequest = {
  version: 2;
  operationId: string;
  /** By the server's clock, in milliseconds since 1970. */
  issuedAt: number;
  source: string;
  destination: string;
  folderId: string;
  sourceParentId: string | null;
  destinationParentId: string | null;
  folders: Omit<FolderRow, "empty">[];
  files: Omit<ServerFileRow, "size">[];
};
