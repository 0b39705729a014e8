// MATCH, which tells where in a list a value stands, counted from 1.

import { failWith } from "../../formula/values/worksheet-errors";
import { plainNumber, singleValue } from "../../formula/values/worksheet-values";
import { singleFunction } from "../function-family";
import { type LineOrder, lookupList, lookupPlace, unsortedList } from "./line-lookup";

export const matchFunction = singleFunction("MATCH", [2, 3], (engine, args) => {
  const [keyArgument, listArgument, typeArgument] = args;
  const key = singleValue(engine.evalArg(keyArgument));
  const type = typeArgument === undefined ? 1 : plainNumber(engine.evalArg(typeArgument));
  const order = lineOrder(type);
  const line = (order === "none" ? unsortedList : lookupList)(engine, listArgument!);
  const place = lookupPlace(key, line, order, engine);
  return place === undefined ? failWith("#N/A") : place + 1;
});

function lineOrder(type: number): LineOrder {
  if (!Number.isFinite(type)) failWith("#VALUE!");
  if (type === 0) return "none";
  return type > 0 ? "ascending" : "descending";
}
