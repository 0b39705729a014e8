// A good call of every worksheet function, and the same with something else in each place
// of an argument: ranges, blank cells, texts, errors and calculations with whole ranges.

import type { TypedCells } from "../../../src/calculation/testing/small-workbook";

/** Numbers in A, errors in B, texts in C, all kinds in D, single values in E and F. */
export const oddCells: TypedCells = {
  ...{ A1: 3, A2: 1, A3: 2 },
  ...{ B1: 1, B2: "=NA()", B3: 3 },
  ...{ C1: "x", C2: "5", C3: '=""' },
  ...{ D1: 4, D2: true, D3: "x" },
  ...{ E1: true, E2: "5", E3: '=""' },
  F1: { value: 45292, type: "number", format: { numberFormat: "date" } },
};

const oddArguments = [
  ...["Odd!A1:A3", "Odd!A3:A1", "Odd!A2:A2", "Odd!B1:B3", "Odd!C1:C3", "Odd!D1:D4"],
  ...["Odd!Z9", "Odd!E1", "Odd!E2", "Odd!E3", "Odd!F1", "Odd!B2", "TRUE", '"x"', '""', ""],
  ...["Odd!A1:A3*2", "-Odd!D1:D4", "IFERROR(Odd!B1:B3,0)", "ROW(Odd!A1:A3)", "ISBLANK(Odd!D1:D4)"],
  ...["Odd!A1:A3=1", 'IF(Odd!A1:A3>1,Odd!A1:A3,"")', "Nowhere!A1:A3", "NoName", "1/0"],
];

const goodCalls = `
SUM(Odd!A1:A3,2) AVERAGE(Odd!A1:A3,2) MIN(Odd!A1:A3,2) MAX(Odd!A1:A3,2) COUNT(Odd!A1:A3,2)
COUNTA(Odd!A1:A3,2) COUNTBLANK(Odd!D1:D4) PRODUCT(Odd!A1:A3,2) SUMPRODUCT(Odd!A1:A3,Odd!A1:A3)
COUNTIF(Odd!A1:A3,2) COUNTIFS(Odd!A1:A3,2,Odd!A1:A3,2) SUMIF(Odd!A1:A3,2,Odd!A1:A3)
SUMIFS(Odd!A1:A3,Odd!A1:A3,2) AVERAGEIF(Odd!A1:A3,2,Odd!A1:A3) AVERAGEIFS(Odd!A1:A3,Odd!A1:A3,2)
IF(TRUE,2,3) IFS(TRUE,2,FALSE,3) IFERROR(2,3) IFNA(2,3) AND(TRUE,1) OR(FALSE,1) NOT(TRUE)
CHOOSE(2,5,6) SWITCH(2,1,5,2,6,7) TRUE() FALSE() NA()
ROUND(2.55,1) ROUNDUP(2.55,1) ROUNDDOWN(2.55,1) TRUNC(2.55,1) ABS(-2) MOD(7,3) POWER(2,3) SQRT(4)
INT(2.5) CEILING(2.5,1) FLOOR(2.5,1) SIGN(-2) EVEN(3) ODD(2) EXP(1) LN(2) LOG(8,2) LOG10(100) PI()
SIN(1) COS(1) TAN(1) RADIANS(90) DEGREES(1) GCD(12,18) LCM(4,6) FACT(4) COMBIN(5,2)
CONCAT("a",Odd!A1:A3) CONCATENATE("a",2) TEXTJOIN("-",TRUE,Odd!A1:A3,2) LEFT("abc",2) RIGHT("abc",2)
MID("abcd",2,2) LEN("abc") TRIM("a") UPPER("a") LOWER("A") PROPER("ab") CLEAN("a") EXACT("a","b")
FIND("b","abc",1) SEARCH("b","abc",1) SUBSTITUTE("abab","a","x",2) REPLACE("abcd",2,1,"x") REPT("a",3)
TEXT(2.5,"0.00") VALUE("5") DATE(2024,5,6) YEAR(45292) MONTH(45292) DAY(45292)
VLOOKUP(2,Odd!A1:A3,1,FALSE) HLOOKUP(3,Odd!A1:D2,2,FALSE) XLOOKUP(2,Odd!A1:A3,Odd!C1:C3,"none",0,1)
INDEX(Odd!A1:B3,2,1) MATCH(2,Odd!A1:A3,0) XMATCH(2,Odd!A1:A3,0,1) OFFSET(Odd!A1,1,0,1,1)
ADDRESS(2,3,1,TRUE) ROW(Odd!A2) COLUMN(Odd!B2) ROWS(Odd!A1:A3) COLUMNS(Odd!A1:B3)
ISFORMULA(Odd!B2) FORMULATEXT(Odd!B2) ISBLANK(Odd!A1) ISNUMBER(2) ISTEXT("a") ISLOGICAL(TRUE)
ISNONTEXT(2) ISREF(Odd!A1) ISERROR(2) ISERR(2) ISNA(2) ERROR.TYPE(1/0) TYPE(2) N(2)
SUBTOTAL(9,Odd!A1:A3) MEDIAN(Odd!A1:A3,2) STDEV(Odd!A1:A3,2) STDEV.S(Odd!A1:A3,2) STDEV.P(Odd!A1:A3,2)
VAR(Odd!A1:A3,2) VAR.S(Odd!A1:A3,2) VAR.P(Odd!A1:A3,2) LARGE(Odd!A1:A3,2) SMALL(Odd!A1:A3,2)
RANK.EQ(2,Odd!A1:A3,1) CORREL(Odd!A1:A3,Odd!A1:A3) SLOPE(Odd!A1:A3,Odd!A1:A3)
INTERCEPT(Odd!A1:A3,Odd!A1:A3) PMT(0.1,10,1000,0,0) PV(0.1,10,100,0,0) FV(0.1,10,100,0,0)
NPER(0.1,-200,1000,0,0) IPMT(0.1,2,10,1000,0,0) PPMT(0.1,2,10,1000,0,0) CUMIPMT(0.1,10,1000,1,2,0)
CUMPRINC(0.1,10,1000,1,2,0) RATE(10,-200,1000,0,0,0.1) NPV(0.1,Odd!A1:A3,2) IRR(Odd!A1:A3,0.1)
MIRR(Odd!A1:A3,0.1,0.1) SLN(1000,100,5) SYD(1000,100,5,2) DDB(1000,100,5,2,2)`
  .trim()
  .split(/\s+/);

/** Each call with each of the odd arguments in each of its places. */
export const oddCalls: string[] = goodCalls.flatMap((call) => {
  const name = call.slice(0, call.indexOf("("));
  const args = call.slice(name.length + 1, -1).split(",");
  if (args[0] === "") return [call];
  return args.flatMap((_, place) =>
    oddArguments
      .filter((odd) => odd !== "" || args.length > 1)
      .map((odd) => `${name}(${args.with(place, odd).join(",")})`),
  );
});
