import { expect, test } from "vitest";
import { calculated, smallWorkbook } from "../../calculation/testing/small-workbook";
import { createWorksheetEngine } from "../../calculation/worksheet-engine";

test.each([
  ['TRIM("  a   b  ")', "a b"],
  ['TRIM(" a\tb\u00a0 ")', "a\tb\u00a0"],
  ['CLEAN("a\n\u0085b\u00a0")', "ab\u00a0"],
  ['LEN("😀")', 2],
  ["LEN(1/3)", 17],
  ['LEFT("😀b")', "😀"],
  ['MID("😀b",1,1)', "\ud83d"],
  ['LEFT("abc",)', ""], // an empty argument is 0
  ['LEFT("abc",0.9)', ""],
  ['LEFT("abc",-0.5)', "#VALUE!"],
  ['LEFT("abc","2")', "ab"],
  ['RIGHT("abc",0)', ""],
  ['RIGHT("abc",5)', "abc"],
  ['MID("abc",1.9,2)', "ab"],
  ['MID("abc",4,1)', ""],
  ['MID("abc",0.5,1)', "#VALUE!"],
  ['REPLACE("abc",5,1,"x")', "abcx"],
  ['REPLACE("abcdef",2,3,"")', "aef"],
  [`REPLACE(A1,1,0,"x")`, "#VALUE!"], // one character more than a cell may hold
  ['SUBSTITUTE("aaa","a","b")', "bbb"],
  ['SUBSTITUTE("aaa","a","b",1.9)', "baa"],
  ['SUBSTITUTE("aaa","a","b",3)', "aab"],
  ['SUBSTITUTE("aaa","a","b",4)', "aaa"],
  ['SUBSTITUTE("aaa","a","b",0)', "#VALUE!"],
  ['SUBSTITUTE("aaa","a","b",)', "#VALUE!"],
  ['SUBSTITUTE("aaa","aa","b")', "ba"],
  ['SUBSTITUTE("abc","","x")', "abc"],
  ['SUBSTITUTE("abc","B","x")', "abc"],
  ['SUBSTITUTE(1.5,".",",")', "1,5"],
  ['SUBSTITUTE(A1,"x","xx")', "#VALUE!"],
  ['REPT("ab",2.9)', "abab"],
  ['REPT("x",0)', ""],
  ['REPT("x",-1)', "#VALUE!"],
  ['REPT("x",A3:A3)', "xxx"], // a range of one cell is that cell
  ['LEN(REPT("abc",10922))', 32_766],
  ['REPT("abc",10923)', "#VALUE!"],
  ['FIND("","")', 1],
  ['FIND("","abc",4)', 4],
  ['FIND("","abc",5)', "#VALUE!"],
  ['FIND("a","Banana",3)', 4],
  ['FIND("A","Banana")', "#VALUE!"],
  ['SEARCH("A","Banana")', 2],
  ['SEARCH("","abc",3)', 3],
  ['SEARCH("","abc",4)', "#VALUE!"],
  ['SEARCH("a","")', "#VALUE!"],
  ['SEARCH("*c","abc")', 1],
  ['SEARCH("b*","abc")', 2],
  ['SEARCH("b*d","abcbed")', 2],
  ['SEARCH("a?c","xabc")', 2],
  ['SEARCH("aab","aaab")', 2],
  ['SEARCH("~*","a*b")', 2],
  ['SEARCH("~","abc")', 1], // nothing is left to search for
  ['SEARCH("i","İ")', "#VALUE!"],
  ['SEARCH("ı","I")', "#VALUE!"],
  ['SEARCH("ß","SS")', "#VALUE!"],
  ['UPPER("straße ǆ ŉ ÿ")', "STRAßE Ǆ ŉ Ÿ"],
  ['LOWER("İSTANBUL ẞß")', "istanbul ẞß"],
  ['LOWER("ΟΔΟΣ")', "οδος"],
  ['PROPER("hello wORLD 2nd o\'neil éCOLE")', "Hello World 2Nd O'Neil École"],
  ["UPPER(A2)", "TRUE"],
  ['EXACT(1,"1")', true],
  ['EXACT("a","A")', false],
  ['LEFT("a",1/0,1)', "#VALUE!"], // the arguments are counted first
  ['MID("a",1/0,-1)', "#DIV/0!"],
])("%s is %j", (formula, expected) => {
  const cells = { A1: "x".repeat(32_767), A2: true, A3: 3 };
  expect(calculated(`=${formula}`, { Sheet1: cells })).toBe(expected);
});

test.each([
  ['SEARCH("b","abc")', 2 * 2], // two positions for a pattern of one character
  ['SEARCH("a*z","abc")', 3 * 4],
  ['SEARCH("**","abc")', 2], // found before anything is read
  ['FIND("b","abc")', 0],
])("%s costs %d for its positions", (formula, work) => {
  const { sheets } = smallWorkbook({ Sheet1: {} });
  const engine = createWorksheetEngine({ sheets }, "Sheet1");
  engine.evaluate(`=${formula}`, "A1");
  const forExpressions = 3; // the formula and its two arguments
  const forCall = 3;
  expect(engine.calculationBudget.work).toBe(forExpressions + forCall + work);
});
