import type { Shell } from "../../shell/shell";

/** Secrets are kept only where the operating system can seal them. Asked before every use. */
export async function requireKeyring({ credentials }: Pick<Shell, "credentials">): Promise<void> {
  if (!(await credentials.isAvailable()))
    throw new Error(
      "Unlock a supported operating-system credential store before pairing. Offline editing remains available.",
    );
}
