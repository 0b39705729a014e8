// A task of the list that is kept as a file in the workspace.

export type Task = {
  id: string;
  title: string;
  done: boolean;
  archived: boolean;
  /** Raised with each write, so that an edit of an older state is noticed. */
  revision: number;
  /** Milliseconds since 1970. */
  updated: number;
};

/** Without an id it is a new task. What is left out stays as it was. */
export type TaskEdit = { id?: string; revision?: number; title?: string; done?: boolean };
