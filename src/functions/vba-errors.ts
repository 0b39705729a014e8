// The run-time errors of macros. The financial functions raise them too, also where
// no macro runs.

const anyOther = "Application-defined or object-defined error";

const descriptions = new Map([
  [3, "Return without GoSub"],
  [5, "Invalid procedure call or argument"],
  [6, "Overflow"],
  [9, "Subscript out of range"],
  [10, "This array is fixed or temporarily locked"],
  [11, "Division by zero"],
  [13, "Type mismatch"],
  [20, "Resume without error"],
  [91, "Object variable or With block variable not set"],
  [92, "For loop not initialized"],
  [93, "Invalid pattern string"],
  [94, "Invalid use of Null"],
  [424, "Object required"],
  [449, "Argument not optional"],
  [450, "Wrong number of arguments"],
  [1004, anyOther],
]);

export function vbaErrorDescription(number: number): string {
  return descriptions.get(number) ?? anyOther;
}

/** An error that a macro can trap. Its message is the description. */
export class VbaError extends Error {
  override readonly name = "VbaError";
  readonly helpfile: string;
  readonly helpcontext: number;

  constructor(
    readonly number: number,
    description = vbaErrorDescription(number),
    readonly source = "Tamwick VBA",
    help: { helpfile?: string; helpcontext?: number } = {},
  ) {
    super(description);
    this.helpfile = help.helpfile || "";
    this.helpcontext = help.helpcontext || 0;
  }
}
