import { expect, test } from "vitest";
import { compareNumeric, numericBinary, type NumericOperator, numericUnary } from "./arithmetic";
import { coerceNumeric, numericLiteral } from "./conversions";
import { numericText } from "./number-text";
import { isVbaNull, isVbaNumeric, VBA_NULL, type VbaValue } from "./vba-value";

const of = (kind: string) => (value: VbaValue) => coerceNumeric(kind, value);
const [byte, int, long, longlong] = [of("byte"), of("integer"), of("long"), of("longlong")];
const [single, double, money, decimal] = [
  of("single"),
  of("double"),
  of("currency"),
  of("decimal"),
];
const date = of("date");

/** Kind and text, such as `long 3`, or the number of the error. */
function outcome(compute: () => VbaValue): unknown {
  try {
    const value = compute();
    if (isVbaNull(value)) return "null";
    return isVbaNumeric(value) ? `${value.kind} ${numericText(value)}` : value;
  } catch (error) {
    return (error as { number?: number }).number;
  }
}

const binary: [VbaValue, NumericOperator, VbaValue, unknown, unknown?][] = [
  [int(7), "\\", int(2), "long 3"],
  [int(-7), "\\", int(2), "long -3"], // towards zero
  [int(-7), "mod", int(2), "long -1"], // the sign of the dividend
  [int(-4), "mod", int(2), "long 0"], // and no negative zero
  [2.5, "\\", int(1), "long 2"], // halves go to the even number first
  [3.5, "\\", int(1), "long 4"],
  [int(5), "mod", int(0), 11],
  [long(-2147483648), "\\", int(-1), 6],
  [true, "and", true, true],
  [true, "and", int(1), "long 1"],
  [int(5), "imp", int(3), "long -5"],
  [longlong("4294967296"), "or", int(1), "longlong 4294967297"],
  [int(32767), "+", int(1), 6, "long 32768"], // the last column is for Variants
  [long(2147483647), "+", int(1), 6, "double 2147483648"],
  [byte(200), "+", byte(100), 6, "integer 300"],
  [byte(1), "-", byte(2), 6, "integer -1"],
  [date(2958465), "+", int(1), 6, "double 2958466"],
  [longlong("9223372036854775807"), "+", int(1), 6, 6],
  [undefined, "+", int(1), "integer 1"],
  ["1", "+", int(2), "double 3"],
  [int(10), "/", int(4), "double 2.5"],
  [single(10), "/", int(4), "single 2.5"],
  [single(1), "/", long(4), "double 0.25"],
  [int(0), "/", int(0), 11],
  [int(2), "^", 0.5, "double 1.4142135623731"],
  [int(-8), "^", 1 / 3, 6],
  [date(45000), "+", int(1), "date 45001"],
  [date(45000), "-", date(44000), "double 1000"],
  [money("0.0001"), "*", money("0.5"), "currency 0"],
  [money("1.5"), "*", int(3), "currency 4.5"],
  [money("1.5"), "*", 3, "double 4.5"],
  [decimal("0.1"), "+", decimal("0.2"), "decimal 0.3"],
  [decimal(1), "/", decimal(3), "decimal 0.3333333333333333333333333333"],
  [decimal(100), "/", int(3), "decimal 33.333333333333333333333333333"],
  [decimal("79228162514264337593543950335"), "+", int(1), 6],
  [VBA_NULL, "and", false, false],
  [VBA_NULL, "and", int(0), "long 0"],
  [VBA_NULL, "or", true, true],
  [false, "imp", VBA_NULL, true],
  [true, "imp", VBA_NULL, "null"],
  [VBA_NULL, "xor", true, "null"],
];

test.each(binary)("%o %s %o is %j", (left, operator, right, result, widened = result) => {
  expect(outcome(() => numericBinary(operator, left, right))).toBe(result);
  expect(outcome(() => numericBinary(operator, left, right, { promote: true }))).toBe(widened);
});

test.each<["-" | "+" | "not", VbaValue, unknown]>([
  ["not", int(0), "long -1"],
  ["not", true, false],
  ["-", int(-32768), 6],
  ["-", true, "integer 1"],
  ["-", byte(3), "integer -3"],
  ["-", int(0), "integer 0"],
  ["-", double(0), "double 0"],
  ["-", money("-922337203685477.5808"), 6],
  ["+", "12", "double 12"],
])("%s %o is %j", (operator, value, result) => {
  expect(outcome(() => numericUnary(operator, value))).toBe(result);
});

test.each<[VbaValue, VbaValue, unknown]>([
  [money("19.99"), 19.99, 0], // a price is the same however it is kept
  [money("19.99"), "19.99", 0],
  [money("1"), double(1e300), -1], // no money is that much
  [0.1, "0.1", 0],
  [double(0.1 + 0.2), double(0.3), 1],
  [decimal(0.1), 0.1, 0],
  [longlong("9007199254740993"), double(9007199254740992), 1], // beyond what floats tell apart
  [true, int(-1), 0],
  ["x", int(1), 13],
  [VBA_NULL, int(1), 94],
])("%o beside %o: %j", (left, right, order) => {
  expect(outcome(() => compareNumeric(left, right))).toBe(order);
});

test.each<[string, VbaValue, unknown]>([
  ["integer", 2.5, "integer 2"],
  ["integer", 3.5, "integer 4"],
  ["integer", -2.5, "integer -2"],
  ["integer", "2.50000000000000000001", "integer 3"], // nearer to 3 than any float can say
  ["integer", true, "integer -1"],
  ["byte", -0.4, "byte 0"],
  ["byte", 255.5, 6],
  ["long", "2147483647.5", 6],
  ["long", "1e400", 6],
  ["long", "1,000", 13],
  ["long", "", 13],
  ["currency", "0.00015", "currency 0.0002"],
  ["currency", "0.00005", "currency 0"],
  ["decimal", 0.1, "decimal 0.1"],
  ["decimal", single(0.1), "decimal 0.1"],
  ["decimal", 123456789012345680000, "decimal 123456789012346000000"],
  ["decimal", 1e300, 6],
  ["date", "x", 13],
  ["single", 1e39, 6],
])("as %s, %o is %j", (kind, value, result) => {
  expect(outcome(() => coerceNumeric(kind, value))).toBe(result);
});

test.each<[string, string | undefined, unknown]>([
  ["&HFFFF", undefined, "integer -1"],
  ["&HFFFF", "long", "long 65535"],
  ["&H10000", undefined, "long 65536"],
  ["&HFFFFFFFF", undefined, "long -1"],
  ["&H100000000", undefined, 6],
  ["&o177777", undefined, "integer -1"],
  ["32768", undefined, "long 32768"],
  ["2147483648", undefined, "double 2147483648"],
  ["1.0", undefined, "double 1"],
  ["40000", "integer", 6],
  ["1.00005", "currency", "currency 1"],
])("the literal %s (%s) is %j", (raw, kind, result) => {
  expect(outcome(() => numericLiteral(raw, kind))).toBe(result);
});

test.each<[VbaValue, string]>([
  [double(1 / 3), "0.333333333333333"],
  [single(1 / 3), "0.3333333"],
  [double(1e15), "1E+15"],
  [double(123456789012345), "123456789012345"],
  [double(0.0001), "0.0001"],
  [double(0.00001), "1E-05"],
  [double(1.5e-100), "1.5E-100"],
  [double(-1234.5), "-1234.5"],
  [money("1000"), "1000"],
  [money("-0.0001"), "-0.0001"],
  [decimal("-1.250"), "-1.25"],
  [decimal("0.005"), "0.005"],
])("%o is written %s", (value, written) => {
  expect(isVbaNumeric(value) && numericText(value)).toBe(written);
});
