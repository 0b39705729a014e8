// @vitest-environment jsdom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test, vi } from "vitest";
import type { CommandName } from "../../../core/bridge/commands";
import type { DocumentModel } from "../../../core/model/document-model";
import type { DocumentView } from "../../../core/model/document-session";
import { alertText, button, dialog, fieldValue, fill } from "../../testing/dialog-controls";
import { fakeTamwick } from "../../testing/fake-tamwick";
import { FileMacros, MacrosPanel } from "./macros-panel";

const source = 'Attribute VB_Name = "Main"\r\nSub Go()\r\nEnd Sub\r\n';
const macro = { changed: 1, messages: [{ title: "Sums", text: "12" }] };
const before: DocumentModel = { kind: "text", text: "before" };
const after: DocumentModel = { kind: "text", text: "after" };

/** The panel of a file that has one module, with one macro. */
async function openPanel({ macrosPreserved = true, typed = undefined as unknown } = {}) {
  const session = { id: "file", macrosPreserved, model: before } as DocumentView;
  const tamwick = fakeTamwick({
    vbaInspect: ({ mode }) => ({
      entries: [{ id: "Main.go", module: "Main", name: "go" }],
      typed,
      ...(mode === "embedded" && {
        modules: [{ name: "Main", source }],
        sourceEditing: { modules: ["Main"], canManageStandardModules: true, reason: "" },
      }),
    }),
    vbaKeepTyped: () => {},
    vbaRun: () => ({ ...macro, token: "result", steps: 1 }),
    vbaApply: () => ({ ...session, model: after, macro }),
    vbaCancel: () => true,
    vbaProjectSaveCopy: () => ({ ...session, id: "copy" }),
  });
  Object.assign(window, { tamwick });
  const editor = {
    session: () => session,
    model: vi.fn(() => before),
    context: () => ({ activeCell: "A1" }),
    handOver: vi.fn(async () => before),
    apply: vi.fn(),
    showCopy: vi.fn(),
    markUnsaved: vi.fn(),
  };
  const macros = new FileMacros(editor);
  const onClose = vi.fn();
  const root = createRoot(document.body.appendChild(document.createElement("div")));
  const draw = (isOpen: boolean) =>
    act(async () => root.render(isOpen && <MacrosPanel macros={macros} onClose={onClose} />));
  onTestFinished(async () => {
    await act(async () => root.unmount());
    document.body.replaceChildren();
  });
  await draw(true);
  return {
    tamwick,
    editor,
    onClose,
    close: () => draw(false),
    reopen: () => draw(true),
    press: (name: string) => act(async () => button(name).click()),
    asked: (command: CommandName) =>
      tamwick.requests.filter((each) => each.command === command).map(({ payload }) => payload),
    text: () => dialog()!.textContent,
  };
}

/** An answer that comes when the test says so. */
function answerLater() {
  let resolve!: (value: unknown) => void;
  const promise = new Promise<never>((given) => (resolve = given as typeof resolve));
  return { promise, resolve };
}

test("a macro runs on the file as it stands, and its result comes back", async () => {
  const { press, asked, editor, text } = await openPanel();
  expect(text()).toContain("1 runnable macro found.");
  await press("Run");
  expect(editor.handOver).toHaveBeenCalled();
  expect(asked("vbaRun")).toEqual([
    {
      id: "file",
      mode: "embedded",
      entry: "Main.go",
      retainProject: true,
      context: { activeCell: "A1" },
    },
  ]);
  expect(asked("draft")).toEqual([]);
  expect(editor.apply).toHaveBeenCalledWith(after, macro);
  expect(text()).toContain("Macro completed. Use Undo to reverse its changes.Sums12");
});

test("the keyboard answers a message of a macro, and doesn't run it again", async () => {
  const { press, close, reopen } = await openPanel();
  await press("Run");
  expect(document.activeElement).toBe(button("Close"));
  await close();
  await reopen();
  expect(document.activeElement).toHaveProperty("ariaLabel", "Macro");
});

test("nothing is applied to a file that was edited meanwhile", async () => {
  const { press, asked, editor } = await openPanel();
  editor.model.mockReturnValueOnce(before).mockReturnValueOnce(after);
  await press("Run");
  expect(alertText()).toBe(
    "The file changed during the macro. Run it again when editing has finished.",
  );
  expect([asked("vbaApply"), asked("vbaCancel").length]).toEqual([[], 1]);
});

test.each(["stopped", "closed"])("a run that is %s changes nothing", async (how) => {
  const { press, tamwick, asked, close } = await openPanel();
  const run = answerLater();
  tamwick.answer({ vbaRun: () => run.promise });
  await press("Run");
  await (how === "stopped" ? press("Stop macro") : close());
  expect(asked("vbaCancel")).toHaveLength(1);
  await act(async () => run.resolve({ token: "late" }));
  expect(asked("vbaApply")).toEqual([]);
});

test("a macro that can't be stopped says why", async () => {
  const { press, tamwick } = await openPanel();
  const run = answerLater();
  const fail = () => {
    throw new Error("The tab is gone.");
  };
  tamwick.answer({ vbaRun: () => run.promise, vbaCancel: fail });
  await press("Run");
  await press("Stop macro");
  expect(alertText()).toBe("The tab is gone.");
});

test("a result that is already in the file reaches the editor of a closed panel", async () => {
  const { press, tamwick, editor, close } = await openPanel();
  const applied = answerLater();
  tamwick.answer({ vbaApply: () => applied.promise });
  await press("Run");
  // It would replace what is typed in the file meanwhile.
  expect([button("Close"), button("Stop macro")].every(({ disabled }) => disabled)).toBe(true);
  await close();
  await act(async () => applied.resolve({ model: after, macro }));
  expect(editor.apply).toHaveBeenCalledWith(after, macro);
});

test("what was typed is still there when the panel opens again", async () => {
  const { asked, close, reopen, press } = await openPanel();
  const shown = fieldValue("VBA source") as string;
  await fill({ "VBA source": shown.replace("Sub Go()\n", "Sub Go()\nBeep\n") });
  expect(button("Run").disabled).toBe(true);
  await close();
  await reopen();
  expect(fieldValue("VBA source")).toContain("Beep");
  const edited = source.replace("Sub Go()\r\n", "Sub Go()\r\nBeep\r\n");
  expect(asked("vbaInspect").at(-1)).toMatchObject({ changes: [{ name: "Main", source: edited }] });
  await fill({ "VBA source": shown });
  expect(button("Save VBA changes as copy…").disabled).toBe(true);
  await press("Check macros");
  expect(button("Run").disabled).toBe(false);
});

test.each([true, false])(
  "what was typed outlives the application, also where the file has macros: %s",
  async (macrosPreserved) => {
    const { asked, close } = await openPanel({ macrosPreserved });
    await fill({ "VBA source": "Sub Mine()\nEnd Sub" });
    const isKept = ({ typed }: Record<string, unknown>) => typed !== null;
    const { typed } = await vi.waitUntil(() => asked("vbaKeepTyped").find(isKept), 30_000);
    await close();
    await openPanel({ macrosPreserved, typed });
    expect(fieldValue("VBA source")).toBe("Sub Mine()\nEnd Sub");
    expect(button("Run").disabled).toBe(true);
  },
);

test("local modules come back as they were edited, and mark a new file as unsaved", async () => {
  const { tamwick, asked, close, press, editor } = await openPanel();
  const module = { name: "Timer", type: "class", source: "Dim a" } as const;
  tamwick.answer({ vbaProjectImport: () => ({ modules: [module] }) });
  await fill({ "Macro source": "project" });
  await press("Open .bas/.cls files…");
  expect(editor.markUnsaved).not.toHaveBeenCalled();
  await fill({ "VBA source": "Dim b" });
  expect(editor.markUnsaved).toHaveBeenCalled();
  const { typed } = await vi.waitUntil(() => asked("vbaKeepTyped")[0], 30_000);
  await close();
  await openPanel({ typed });
  await fill({ "Macro source": "project" });
  expect(fieldValue("VBA source")).toBe("Dim b");
});

test("edits come back as they were, also where others have changed the project since", async () => {
  const originals = [{ name: "Main", source: "' earlier" }];
  const drafts = [{ ...originals[0], key: "Main", originalName: "Main", source: "' mine" }];
  const project = { originals, drafts, draft: "Main" };
  const { asked, press } = await openPanel({ typed: { custom: "", project } });
  expect(fieldValue("VBA source")).toBe("' mine");
  await press("Save VBA changes as copy…");
  expect(asked("vbaProjectSaveCopy")).toMatchObject([
    { changes: [{ name: "Main", source: "' mine" }] },
  ]);
});

test("a copy with other modules opens as a file of its own", async () => {
  const { asked, press, editor, onClose, close, reopen } = await openPanel();
  await press("New standard module…");
  await fill({ "Module name": "Second" });
  await press("Create module");
  await press("Save VBA changes as copy…");
  expect(asked("vbaProjectSaveCopy")).toMatchObject([
    { model: before, changes: [{ operation: "add", name: "Second" }] },
  ]);
  expect(editor.showCopy).toHaveBeenCalledWith(expect.objectContaining({ id: "copy" }));
  expect(onClose).toHaveBeenCalledWith(false);
  await close();
  await reopen();
  expect(button("Run").disabled).toBe(false); // the file itself has its macros as before
});

test("a project of local files is checked with its compiler arguments", async () => {
  const { asked, press, tamwick } = await openPanel({ macrosPreserved: false });
  const modules = [{ name: "Main", type: "standard" as const, source }];
  tamwick.answer({ vbaProjectImport: () => ({ modules }) });
  const inspections = () => asked("vbaInspect").length;
  const count = inspections();
  await fill({ "Macro source": "project" });
  expect([inspections(), button("Check macros").disabled]).toEqual([count, true]);
  await fill({ "Compiler arguments": "Release = 2 : Win32 = 1" });
  await press("Open .bas/.cls files…");
  expect(alertText()).toContain("reserved");
  await fill({ "Compiler arguments": "Release = 2" });
  await press("Check macros");
  expect(asked("vbaInspect").at(-1)).toEqual({
    id: "file",
    mode: "project",
    modules,
    compilerConstants: { release: 2 },
  });
});
