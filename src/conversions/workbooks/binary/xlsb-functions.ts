// The worksheet functions as binary workbooks number them, with the arguments that each
// takes. XLS and XLSB share the numbers up to 367; the higher ones only XLSB knows.

export type XlsbFunction = {
  /** None for newer functions, which files call by a defined name "_xlfn." + name. */
  id?: number;
  /** `null` where the number of arguments may differ. */
  arity: number | null;
  /** One letter for each argument: "v" for a value, "r" for a reference, "a" for an array. */
  required: string;
  /** Of arguments that may follow. */
  optional?: string;
  /** A group of arguments that may follow whole, up to `repeatMax` times. */
  repeat?: string;
  repeatMax?: number;
};

type Arguments = Omit<XlsbFunction, "id" | "arity">;

const signatures: [Arguments, string][] = [
  [{ required: "" }, "FALSE 35, NA 10, NOW 74, PI 19, TODAY 221, TRUE 34"],
  [{ required: "a" }, "COLUMNS 77, ISREF 105, N 131, ROWS 76"],
  [{ required: "r" }, "COUNTBLANK 347, FORMULATEXT, ISFORMULA"],
  [
    { required: "v" },
    "ABS 24, CLEAN 162, COS 16, DAY 67, DEGREES 343, ERROR.TYPE 261, EVEN 279, EXP 21, FACT 184, " +
      "INT 25, ISBLANK 129, ISERR 126, ISERROR 3, ISLOGICAL 198, ISNA 2, ISNONTEXT 190, " +
      "ISNUMBER 128, ISTEXT 127, LEN 32, LN 22, LOG10 23, LOWER 112, MONTH 68, NOT 38, ODD 298, " +
      "PROPER 114, RADIANS 342, SIGN 26, SIN 15, SQRT 20, TAN 17, TRIM 118, TYPE 86, UPPER 113, " +
      "VALUE 33, YEAR 69",
  ],
  [{ required: "av" }, "LARGE 325, SMALL 326"],
  [{ required: "rv" }, "COUNTIF 346"],
  [{ required: "va" }, "IFERROR 480, IFNA"],
  [
    { required: "vv" },
    "CEILING 288, COMBIN 276, CORREL 307, EXACT 117, FLOOR 285, INTERCEPT 311, MOD 39, POWER 337, " +
      "REPT 30, ROUND 27, ROUNDDOWN 213, ROUNDUP 212, SLOPE 315, TEXT 48",
  ],
  [{ required: "avv" }, "MIRR 61"],
  [{ required: "vvv" }, "DATE 65, MID 31, SLN 142"],
  [{ required: "vvvv" }, "REPLACE 119, SYD 143"],
  [{ required: "aaaaaa" }, "CUMIPMT 448, CUMPRINC 447"],
  [{ required: "", optional: "r" }, "COLUMN 9, ROW 8"],
  [{ required: "a", repeat: "a", repeatMax: 253 }, "CONCAT, STDEV.P, STDEV.S, VAR.P, VAR.S"],
  [
    { required: "a", repeat: "a", repeatMax: 254 },
    "AND 36, AVERAGE 5, COUNT 0, COUNTA 169, GCD 473, LCM 475, MAX 7, MEDIAN 227, MIN 6, OR 37, " +
      "PRODUCT 183, STDEV 12, SUM 4, VAR 46",
  ],
  [{ required: "a", optional: "v" }, "IRR 62"],
  [{ required: "v", repeat: "v", repeatMax: 254 }, "CONCATENATE 336, SUMPRODUCT 228"],
  [{ required: "v", optional: "v" }, "LEFT 115, LOG 109, RIGHT 116, TRUNC 197"],
  [{ required: "av", repeat: "v", repeatMax: 2 }, "INDEX 29"],
  [{ required: "rv", repeat: "rv", repeatMax: 126 }, "COUNTIFS 481"],
  [{ required: "rv", optional: "r" }, "AVERAGEIF 483, SUMIF 345"],
  [{ required: "va", repeat: "a", repeatMax: 253 }, "CHOOSE 100, NPV 11"],
  [{ required: "va", repeat: "va", repeatMax: 126 }, "IFS"],
  [{ required: "va", optional: "a" }, "IF 1, MATCH 64"],
  [{ required: "va", optional: "vv" }, "XMATCH"],
  [{ required: "vr", repeat: "r", repeatMax: 253 }, "SUBTOTAL 344"],
  [{ required: "vr", optional: "v" }, "RANK.EQ"],
  [{ required: "vv", optional: "v" }, "FIND 124, SEARCH 82"],
  [{ required: "vv", optional: "vvv" }, "ADDRESS 219"],
  [{ required: "ava", repeat: "a", repeatMax: 251 }, "TEXTJOIN"],
  [{ required: "rrv", repeat: "rv", repeatMax: 126 }, "AVERAGEIFS 484, SUMIFS 482"],
  [{ required: "rvv", optional: "vv" }, "OFFSET 78"],
  [{ required: "vaa", repeat: "a", repeatMax: 251 }, "SWITCH"],
  [{ required: "vaa", optional: "avv" }, "XLOOKUP"],
  [{ required: "vaa", optional: "v" }, "HLOOKUP 101, VLOOKUP 102"],
  [{ required: "vvv", repeat: "v", repeatMax: 2 }, "FV 57, NPER 58, PMT 59, PV 56"],
  [{ required: "vvv", repeat: "v", repeatMax: 3 }, "RATE 60"],
  [{ required: "vvv", optional: "v" }, "SUBSTITUTE 120"],
  [{ required: "vvvv", repeat: "v", repeatMax: 2 }, "IPMT 167, PPMT 168"],
  [{ required: "vvvv", optional: "v" }, "DDB 144"],
];

/** By name, upper-case and without "_xlfn.": every function that a formula may call. */
export const xlsbFunctions: ReadonlyMap<string, Readonly<XlsbFunction>> = new Map(
  signatures.flatMap(([takes, functions]) => {
    const mayDiffer = takes.optional !== undefined || takes.repeat !== undefined;
    const arity = mayDiffer ? null : takes.required.length;
    return functions.split(", ").map((entry) => {
      const [name, id] = entry.split(" ") as [string, string?];
      return [name, Object.freeze({ ...(id && { id: Number(id) }), arity, ...takes })] as const;
    });
  }),
);

/** The class letter of each argument of a call. */
export function argumentTypes(row: XlsbFunction, count: number): string {
  const { required, optional = "", repeat = "", repeatMax = 0 } = row;
  const extra = count - required.length;
  const most = optional ? optional.length : repeat.length * repeatMax;
  if (extra < 0 || extra > most || (repeat && extra % repeat.length > 0))
    throw new Error("Wrong number of XLSB function arguments.");
  return (
    required + (optional ? optional.slice(0, extra) : repeat.repeat(extra / repeat.length || 0))
  );
}
