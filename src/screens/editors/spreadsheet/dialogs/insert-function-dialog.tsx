// Finds a function, helps to write its formula, and shows at once what it gives.

import { memo, useDeferredValue, useState } from "react";
import { longestFormula, safeZezavavFormula } from "../../../../functions/formula-policy";
import { zezavavFormulaNames } from "../../../../functions/families";
import type { WorksheetEngine } from "../../../../formula/types";
import { enterCellText } from "../../../../workbook/edits/cells/cell-input";
import { formatCellValue } from "../../../../workbook/formats/format-cell-value";
import type { CellValue } from "../../../../workbook/model/workbook-model";
import { FormDialog } from "../../dialogs/form-dialog";
import { TextField } from "../../dialogs/form-fields";
import type { OpenWorkbook } from "../open-workbook";

type InsertFunctionDialogProps = {
  /** The active cell. */
  address: string;
  /** For previews, each with a budget of its own. */
  engine: Pick<WorksheetEngine, "evaluate">;
  onInsert: (formula: string) => Promise<void>;
  onClose: () => void;
};

/** Functions whose arguments are easier to change than to find. */
const functionExamples = new Map([
  ["IF", '=IF(A1>0,"Yes","No")'],
  ["IFNA", '=IFNA(XMATCH("Item",A1:A10),0)'],
  ["IFERROR", "=IFERROR(A1/B1,0)"],
  ["XLOOKUP", '=XLOOKUP(D1,A1:A10,B1:B10,"Not found")'],
  ["XMATCH", "=XMATCH(D1,A1:A10)"],
  ["TEXTJOIN", '=TEXTJOIN(", ",TRUE,A1:A10)'],
  ["SUBSTITUTE", '=SUBSTITUTE(A1,"old","new")'],
  ["PMT", "=PMT(0.05/12,60,10000)"],
  ["DATE", "=DATE(2026,1,1)"],
  ["INDEX", "=INDEX(A1:B10,2,1)"],
  ["VLOOKUP", "=VLOOKUP(D1,A1:B10,2,FALSE)"],
]);

export function InsertFunctionDialog(props: InsertFunctionDialogProps) {
  const { address, engine, onInsert, onClose } = props;
  const [search, setSearch] = useState("");
  const [formula, setFormula] = useState("=SUM()");
  const names = zezavavFormulaNames.filter((name) => name.includes(search.toUpperCase()));

  function choose(name: string) {
    setFormula(functionExamples.get(name) ?? `=${name}()`);
  }

  function insert() {
    safeZezavavFormula(formula);
    return onInsert(formula);
  }

  return (
    <FormDialog
      title="Insert function"
      action={`Insert into ${address}`}
      onApply={insert}
      onClose={onClose}
    >
      <TextField
        caption="Find a function"
        isCode
        placeholder="Lookup, SUM, PMT…"
        value={search}
        onChange={setSearch}
      />
      <label>
        Function
        <select
          aria-label="Available functions"
          size={7}
          onChange={({ target }) => choose(target.value)}
          // Choosing the same one again starts over, but is no change.
          onClick={({ target }) => {
            if (target instanceof HTMLOptionElement) choose(target.value);
          }}
        >
          {names.map((name) => (
            <option key={name}>{name}</option>
          ))}
        </select>
      </label>
      <TextField
        caption="Formula"
        isCode
        maxLength={longestFormula}
        value={formula}
        onChange={setFormula}
      />
      <p className="function-result">
        {`Result in ${address}: `}
        <Result engine={engine} formula={useDeferredValue(formula)} address={address} />
      </p>
      <p className="field-hint">
        Use cell ranges, names, numbers or quoted text as arguments, separated by commas.
      </p>
    </FormDialog>
  );
}

type ResultProps = Pick<InsertFunctionDialogProps, "engine" | "address"> & { formula: string };

const Result = memo(function Result({ engine, formula, address }: ResultProps) {
  return <output>{triedOut()}</output>;

  /** What a cell refuses has no result here. */
  function triedOut(): string {
    try {
      safeZezavavFormula(formula);
    } catch (refused) {
      return (refused as Error).message;
    }
    return formatCellValue(engine.evaluate(formula, address) as CellValue | undefined);
  }
});

export function openInsertFunction(workbook: OpenWorkbook) {
  workbook.showDialog(() => (
    <InsertFunctionDialog
      address={workbook.activeCell}
      engine={{ evaluate: workbook.values.preview }}
      onInsert={(formula) =>
        workbook.submitEdit((model, { sheetIndex, activeCell }) =>
          enterCellText(model, sheetIndex, activeCell, formula),
        )
      }
      onClose={() => workbook.showDialog(null)}
    />
  ));
}
