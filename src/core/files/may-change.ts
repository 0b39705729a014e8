import { accessSync, constants } from "node:fs";

/** Whether this user may add, rename and remove entries in a folder. */
export function mayChange(folder: string): boolean {
  try {
    accessSync(folder, constants.W_OK | constants.X_OK);
    return true;
  } catch (error) {
    if (isForbidden(error)) return false;
    throw error;
  }
}

/** Whether the system has refused something to this user on the disk. */
export function isForbidden(error: unknown): boolean {
  const { syscall, code = "" } = error as NodeJS.ErrnoException;
  return syscall !== undefined && ["EACCES", "EPERM", "EROFS"].includes(code);
}
