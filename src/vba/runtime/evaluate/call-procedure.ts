// Calls of procedures: a new frame, its parameters, the body, and the result.

import type { Argument } from "../../language/syntax-tree";
import { declare } from "../control/declare";
import { runFrame } from "../control/run-frame";
import { functionName, procedureFrame } from "../frame";
import type { ProcedureReference } from "../references";
import type { SessionState, VbaFrame } from "../session-state";
import { VbaError, vbaLimitError } from "../values/failures";
import type { VbaValue } from "../values/vba-value";
import { orderedArguments } from "./ordered-arguments";
import { bindParameters, type CallEnd } from "./parameters";
import { declareVariable } from "./variables";

const deepestCall = 32;

export function callProcedure(
  session: SessionState,
  callee: ProcedureReference,
  args: readonly Argument[],
  caller: VbaFrame,
): VbaValue {
  if (session.calls >= deepestCall) throw vbaLimitError("VBA call-depth limit reached.");
  const frame = procedureFrame(callee.module, callee.procedure);
  const end: CallEnd = { copyBack: [], release: [] };
  let result: VbaValue;
  session.calls++;
  if (session.lifecycleEnabled) session.activeFrames.add(frame);
  try {
    result = runProcedure(session, callee, args, caller, frame, end);
  } finally {
    for (const release of end.release.reverse()) release();
    session.calls--;
    session.activeFrames.delete(frame);
  }
  if (session.lifecycleEnabled) session.lifecycle.collect([result]);
  return result;
}

function runProcedure(
  session: SessionState,
  { procedure, contract }: ProcedureReference,
  args: readonly Argument[],
  caller: VbaFrame,
  frame: VbaFrame,
  end: CallEnd,
): VbaValue {
  const { params } = procedure;
  const variadic = params.at(-1)?.paramArray ?? false;
  const names = (contract ?? procedure).params.map(({ name }) => name);
  const order = orderedArguments(args, names, { variadic });
  if (order.length > params.length && !variadic) throw new VbaError(450);
  const resultName = functionName(frame);
  const result =
    resultName === undefined
      ? undefined
      : declareVariable(session, frame.locals, {
          name: resultName,
          kind: procedure.returnKind ?? undefined,
        });
  bindParameters(session, params, order, caller, frame, end);
  declare(session, procedure, frame);
  runFrame(session, procedure.program, frame);
  for (const copy of end.copyBack) copy();
  return result?.peek();
}
