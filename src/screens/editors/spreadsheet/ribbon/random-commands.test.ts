import fc from "fast-check";
import { expect, test, vi } from "vitest";
import { sampleWorkbook } from "../../../../workbook/testing/sample-workbook";
import { validateWorkbook } from "../../../../workbook/validate-workbook";
import type { SpreadsheetEditorProps } from "../../editor-props";
import { operate } from "../../ribbon/testing/operate";
import { OpenWorkbook } from "../open-workbook";
import { ribbonTabs } from "./controls";

const { File: _, ...editing } = ribbonTabs;
const controls = Object.values(editing)
  .flat()
  .flatMap((group) => (typeof group === "function" ? [] : group.controls.flat()))
  .filter((control) => typeof control !== "function")
  .filter(({ button }) => button !== "Full Screen");

const step = fc.record({
  control: fc.constantFrom(...controls),
  choice: fc.integer({ min: 0, max: 99 }).map((hundredths) => hundredths / 100),
  sheetIndex: fc.nat(3),
  selection: fc.constantFrom("A1", "B2", "A1:C4", "C5:A2", "B2:B3", "F1:G1", "A2:A30", "E9:H9"),
});

test("whatever is clicked leaves a workbook that can be saved, and can be undone", async () => {
  await fc.assert(
    fc.asyncProperty(fc.array(step, { maxLength: 50, size: "max" }), async (steps) => {
      const request = async (_: string, { model }: { model: never }) => validateWorkbook(model);
      vi.stubGlobal("window", { tamwick: { request } });
      const model = sampleWorkbook();
      const workbook = new OpenWorkbook({
        session: { id: "a", model, editable: true, imported: false },
        onChange: () => {},
        onUnfinished: () => {},
        report: () => {},
      } as unknown as SpreadsheetEditorProps);
      for (const { control, choice, sheetIndex, selection } of steps) {
        const last = workbook.model.sheets.length - 1;
        workbook.goTo({ sheetIndex: Math.min(sheetIndex, last), selection });
        workbook.goTo({ activeCell: selection.split(":").at(-1)! });
        await operate(control, workbook, choice);
        await workbook.flush();
      }
      validateWorkbook(workbook.model);
      while (workbook.canUndo) await workbook.undo();
      expect(workbook.model).toBe(model);
    }),
    { numRuns: 50 },
  );
});
