import { accessSync, constants } from "node:fs";

/** Fails where this user may not add, rename and remove entries in a folder. */
export function assertMayChange(folder: string): void {
  accessSync(folder, constants.W_OK | constants.X_OK);
}

export function mayChange(folder: string): boolean {
  try {
    assertMayChange(folder);
    return true;
  } catch (error) {
    if (isForbidden(error)) return false;
    throw error;
  }
}

/** Whether the system has refused something on the disk to this user. */
export function isForbidden(error: unknown): boolean {
  const { syscall, code = "" } = error as NodeJS.ErrnoException;
  return syscall !== undefined && ["EACCES", "EPERM"].includes(code);
}
