import type { StatusError } from "../../core/model/fail";
import { wholeBody } from "../../core/services/whole-body";

const largest = 12 * 1024 * 1024; // bytes

/** An answer that says no. A proxy on the way can say it, too, but not in the server's words. */
export type LibraryRefusal = StatusError & { isServersWord?: true };

/**
 * Reads an answer of the libraries. Every refusal carries its `status`, also one that a proxy
 * on the way explains with a web page. What broke off before it was whole has none.
 */
export async function mediaJson(answer: Response): Promise<unknown> {
  const { ok, status } = answer;
  try {
    const bytes = await wholeBody(answer, {
      largest,
      tooLarge: "The library response exceeds the supported size.",
      endsWhenSilent: true,
    });
    const value = parsed(bytes, status);
    if (ok) return value;
    const words = errorText(value);
    if (words === undefined) throw new Error("The library request failed.");
    throw Object.assign(new Error(words), { isServersWord: true });
  } catch (error) {
    throw ok ? error : Object.assign(error as Error, { status });
  }
}

function parsed(bytes: Buffer, status: number): unknown {
  try {
    return JSON.parse(bytes.toString());
  } catch (cause) {
    const message = "The server returned an invalid library response.";
    throw Object.assign(new Error(message, { cause }), { status });
  }
}

function errorText(value: unknown): string | undefined {
  const { error } = (value ?? {}) as { error?: unknown };
  return typeof error === "string" && !Array.isArray(value) ? error : undefined;
}
