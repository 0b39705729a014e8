import { wholeBody } from "../../core/services/whole-body";

const largest = 12 * 1024 * 1024; // bytes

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
    throw new Error(errorText(value) ?? "The library request failed.");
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
