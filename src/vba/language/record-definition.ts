// User-defined Types as the compiler hands them to the runtime.

export type VbaRecordField = {
  readonly name: string;
  readonly kind: string;
  /** Arrays only: lower and upper bound of each dimension, and none when it grows. */
  readonly bounds?: readonly (readonly [lower: number, upper: number])[];
  readonly fixedLength?: number; // of a text, in characters
  readonly autoNew: boolean;
};

export type VbaRecordDefinition = {
  readonly name: string;
  readonly displayName: string;
  readonly visibility: "public" | "private";
  readonly key: string; // "udt:", module, point and name, in lower case
  readonly moduleName: string;
  readonly fields: readonly VbaRecordField[];
  /** What one value costs: places for values, and characters of fixed texts. */
  readonly units: number;
  readonly characters: number;
  /** What Len answers; null when the size isn't fixed. */
  readonly fileBytes: number | null;
};

/** What values of these kinds take up, in bytes. */
export const byteSizes: ReadonlyMap<string, number> = new Map([
  ["byte", 1],
  ["boolean", 2],
  ["integer", 2],
  ["long", 4],
  ["longlong", 8],
  ["single", 4],
  ["double", 8],
  ["currency", 8],
  ["date", 8],
]);

/** Whether a declared kind is a user-defined Type. */
export function isRecordKind(kind: string | undefined): kind is string {
  return kind !== undefined && kind.startsWith("udt:");
}
