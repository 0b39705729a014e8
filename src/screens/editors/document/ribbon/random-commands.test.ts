// @vitest-environment jsdom
import type { ResolvedPos } from "@tiptap/pm/model";
import { TextSelection, type Selection } from "@tiptap/pm/state";
import { CellSelection, cellAround, inSameTable } from "@tiptap/pm/tables";
import fc from "fast-check";
import { expect, test } from "vitest";
import { validateRichDocument } from "../../../../documents/model/validate";
import { everything } from "../../../../documents/testing/documents";
import type { DocumentEditorProps } from "../../editor-props";
import { operate } from "../../ribbon/testing/operate";
import { OpenDocument } from "../open-document";
import { checkDocument, expectSame } from "../testing/check-edit";
import "../testing/no-layout";
import { ribbonTabs } from "./controls";

const controls = [ribbonTabs.Home, ribbonTabs.Insert, ribbonTabs.References, ribbonTabs.Review]
  .flat()
  .flatMap((group) => (typeof group === "function" ? [] : group.controls.flat()))
  .filter((control) => typeof control !== "function")
  .filter(({ button }) => button !== "Picture");

/** Floating-point numbers would nearly all be nearly 0. */
const part = fc.integer({ min: 0, max: 999 }).map((thousandths) => thousandths / 1000);
const model = { ...everything, review: { ...everything.review, enabled: false } };

/** Cells are selected as wholes when it begins and ends in one table. */
function between($from: ResolvedPos, $to: ResolvedPos): Selection {
  const [$first, $last] = [cellAround($from), cellAround($to)];
  return $first && $last && inSameTable($first, $last) && $first.pos !== $last.pos
    ? new CellSelection($first, $last)
    : TextSelection.between($from, $to);
}

test("whatever is clicked leaves a document that can be saved, and can be undone", async () => {
  const clicks = fc.array(fc.tuple(part, part, part, fc.constantFrom(...controls)), {
    maxLength: 25,
    size: "max",
  });
  await fc.assert(
    fc.asyncProperty(clicks, async (clicks) => {
      const props = {
        session: { id: "file", model, editable: true },
        onChange: () => {},
        onUnfinished: () => {},
        report: () => {},
      } as unknown as DocumentEditorProps;
      const document = new OpenDocument(props);
      const { editor } = document;
      editor.mount(globalThis.document.body.appendChild(globalThis.document.createElement("div")));
      for (const [start, length, choice, control] of clicks) {
        const { doc, tr } = editor.state;
        const at = (part: number) => doc.resolve(Math.floor(part * doc.content.size));
        editor.view.dispatch(
          tr.setSelection(between(at(start), at(Math.min(start + length / 5, 1)))),
        );
        await operate(control, document, choice);
        editor.state.doc.check();
        validateRichDocument(document.model);
      }
      await checkDocument(document.model, editor.schema);
      while (editor.commands.undo());
      // Tracking, display and author stay as they were chosen.
      const { comments } = model.review;
      expectSame(document.model, { ...model, review: { ...document.model.review, comments } });
      editor.destroy();
    }),
    { numRuns: 60 },
  );
  expect(controls.length).toBeGreaterThan(30);
});
