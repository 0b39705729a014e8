// TRUE, FALSE and NA, which take no arguments.

import type { FunctionFamily } from "../formula/types";
import { failWith } from "./worksheet-errors";

export const constantFunction: FunctionFamily = (_, name, args) => {
  if (name !== "TRUE" && name !== "FALSE" && name !== "NA") return { handled: false };
  if (args.length > 0) failWith("#VALUE!");
  return { handled: true, value: name === "NA" ? failWith("#N/A") : name === "TRUE" };
};
