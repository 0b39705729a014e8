// Why a control of the ribbon did nothing. The sentence stands beside it, until something
// else is selected.

import { useState, type ReactNode } from "react";
import { failureMessage } from "../../../failure-message";
import { useOpenWorkbook, useWorkbook } from "../use-workbook";

export function useControlProblem(): [problem: ReactNode, show: (failure?: unknown) => void] {
  const workbook = useOpenWorkbook();
  const selection = useWorkbook(({ selection }) => selection);
  const [problem, setProblem] = useState<{ sentence: string; selection: string }>();

  function show(failure?: unknown) {
    setProblem(
      failure ? { sentence: failureMessage(failure), selection: workbook.selection } : undefined,
    );
  }

  if (problem?.selection !== selection) return [null, show];
  return [
    <p key="problem" className="control-problem" role="alert" ref={scrollIntoView}>
      {problem.sentence}
    </p>,
    show,
  ];
}

function scrollIntoView(line: HTMLElement | null) {
  line?.scrollIntoView?.({ inline: "nearest", block: "nearest" });
}
