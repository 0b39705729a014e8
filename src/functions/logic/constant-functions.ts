// TRUE, FALSE and NA, which take no arguments.

import { failWith } from "../../formula/values/worksheet-errors";
import { functionFamily } from "../function-family";

const constants = new Map([
  ["TRUE", { takes: 0, value: () => true }],
  ["FALSE", { takes: 0, value: () => false }],
  ["NA", { takes: 0, value: () => failWith("#N/A") }],
]);

export const constantFunction = functionFamily(constants, ({ value }) => value());
