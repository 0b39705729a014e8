import { expect, test } from "vitest";
import { xlsbDouble, xlsbRecord, xlsbRecords, xlsbWideString } from "./xlsb-records";

test.each([
  [0, 0, "0000"],
  [127, 127, "7f7f"],
  [128, 128, "80018001"],
  [16_383, 200, "ff7fc801"],
  [357, 2 ** 14, "e502808001"],
])("record %i of %i bytes has the header %s", (id, length, header) => {
  const record = xlsbRecord(id, Buffer.alloc(length, 7));
  expect(record.subarray(0, record.length - length).toString("hex")).toBe(header);
  const [first, second, ...more] = [...xlsbRecords(Buffer.concat([record, record]))];
  expect([first!.id, first!.payload, second!.raw]).toEqual([id, Buffer.alloc(length, 7), record]);
  expect(more).toEqual([]);
});

test.each([
  ["8080", "Invalid XLSB record identifier."],
  ["80", "Invalid XLSB record identifier."],
  ["05ffffffff00", "Invalid XLSB record length."],
  ["05", "Invalid XLSB record length."],
  ["050301", "Truncated XLSB record."],
])("a part of the bytes %s is damaged", (bytes, sentence) => {
  expect(() => [...xlsbRecords(Buffer.from(bytes, "hex"))]).toThrow(sentence);
});

test("the limits hold exactly", () => {
  const empty = (count: number) => xlsbRecords(Buffer.alloc(2 * count));
  expect([...empty(100_000)]).toHaveLength(100_000);
  expect(() => [...empty(100_001)]).toThrow("Too many XLSB records.");
  expect(xlsbWideString("a".repeat(255), { maximum: 255 })).toHaveLength(514);
  expect(() => xlsbWideString("a".repeat(256), { maximum: 255 })).toThrow("supported length");
  expect(xlsbDouble(-0)).toEqual(Buffer.alloc(8));
  expect(() => xlsbDouble(2 ** -1023)).toThrow("XLSB cannot represent subnormal numeric values.");
});
