// The dialog in which macros are run on the open file, and their source is edited.

import { useEffect, useLayoutEffect, useRef, useSyncExternalStore, type ReactNode } from "react";
import { ChoiceField, TextField } from "../../editors/dialogs/form-fields";
import { Modal } from "../../editors/dialogs/modal";
import { PlainText } from "../../editors/text/plain-text";
import { FileMacros, type SourceKind } from "./file-macros";
import "./macros-panel.css";

export { FileMacros };

type MacrosPanelProps = {
  macros: FileMacros;
  /** Without focus when another file shows now. */
  onClose: (restoreFocus?: boolean) => void;
};

export function MacrosPanel({ macros, onClose }: MacrosPanelProps) {
  const { kind, isBusy, isWriting } = useMacros(macros);
  const content = useRef<HTMLDivElement>(null);
  useKeyboard(content, isBusy);

  useEffect(() => {
    macros.open();
    return () => macros.close();
  }, [macros]);

  return (
    <Modal
      title="Macros"
      onClose={onClose}
      isUnsaved={false}
      keep={macros.keepTyped}
      isBusy={isWriting}
    >
      <div className="zezavav-form wide macros-panel" ref={content}>
        <p>
          Run a macro on this open file. Unsupported commands stop execution and leave your work
          unchanged. Embedded macros never run automatically.
        </p>
        <p className="field-hint">
          Project variables stay until you reset the project, change its source or close the file.
          Stopping or failing a run also resets them.
        </p>
        <ChoiceField
          caption="Macro source"
          value={kind}
          choices={sources.filter(([name]) => name !== "embedded" || macros.hasProject)}
          disabled={isBusy}
          onChange={(chosen) => macros.chooseKind(chosen)}
        />
        {kind === "embedded" && <ProjectModules macros={macros} />}
        {kind === "project" && <LocalModules macros={macros} />}
        <Source macros={macros} />
        <SourceActions macros={macros} onClose={onClose} />
        <Entries macros={macros} />
        <Outcome macros={macros} />
        <Actions macros={macros} onClose={onClose} />
      </div>
    </Modal>
  );
}

const sources: readonly (readonly [SourceKind, string])[] = [
  ["embedded", "This file’s VBA project"],
  ["custom", "Tamwick macro source"],
  ["project", "Local VBA project sources"],
];

type Part = { macros: FileMacros };
type ClosingPart = Part & Pick<MacrosPanelProps, "onClose">;

const useMacros = (macros: FileMacros) =>
  useSyncExternalStore(macros.subscribe, () => macros.state);

/**
 * While something is done, most controls are disabled, and the form for a name comes and
 * goes. Afterwards the keyboard is where it was, or where it is of use.
 */
function useKeyboard(content: React.RefObject<HTMLDivElement | null>, isBusy: boolean) {
  const before = useRef<Element>(null);
  useLayoutEffect(() => {
    if (isBusy) before.current = document.activeElement;
  }, [isBusy]);

  useEffect(() => {
    if (isBusy) return;
    const known = before.current;
    before.current = null;
    const panel = content.current!;
    const active = document.activeElement!;
    const isLost = active === document.body || active.matches(":disabled");
    if (!isLost && (panel.contains(active) || !known)) return;
    const place = panel.contains(known) ? known : panel.querySelector("[data-first]:enabled");
    ((place ?? panel.querySelector(".cm-content")) as HTMLElement).focus();
  });
}

// --- Sources ------------------------------------------------------------------------

function ProjectModules({ macros }: Part) {
  const { drafts, draft = "", editing, constants, isBusy } = useMacros(macros);
  const isManageable = !isBusy && macros.selectedDraft?.manageable === true;
  const definitions = Object.entries(constants).map(([name, value]) => `${name} = ${value}`);
  return (
    <>
      <ChoiceField
        caption="Module"
        value={draft}
        choices={drafts.map(({ key, name }) => [key, name])}
        disabled={isBusy}
        onChange={(key) => macros.chooseDraft(key)}
      />
      <div className="macro-buttons">
        <Button
          enabled={!isBusy && editing.canManageStandardModules}
          onClick={() => macros.openNameForm("add")}
        >
          New standard module…
        </Button>
        <Button enabled={isManageable} onClick={() => macros.openNameForm("rename")}>
          Rename module…
        </Button>
        <Button enabled={isManageable} onClick={() => macros.removeModule()}>
          Remove module from copy
        </Button>
        <Button enabled={!isBusy && macros.changes.length > 0} onClick={() => macros.resetSource()}>
          Reset source changes
        </Button>
      </div>
      <NameForm macros={macros} />
      {definitions.length > 0 && <p>Project compiler arguments: {definitions.join(" : ")}</p>}
      <p className="field-hint">
        {editing.reason ||
          "Edit source in a separate VBA copy. Standard modules can also be created, renamed and removed; class and document module names and attributes stay unchanged. Save the copy before running its changed macros."}
      </p>
    </>
  );
}

function NameForm({ macros }: Part) {
  const { nameForm, isBusy } = useMacros(macros);
  if (!nameForm) return null;
  const { kind, name } = nameForm;
  return (
    <form
      className="macro-name"
      onSubmit={(event) => {
        event.preventDefault();
        if (name && !isBusy) macros.applyName();
      }}
    >
      <TextField
        caption={kind === "add" ? "New module name" : "Rename module to"}
        label="Module name"
        value={name}
        disabled={isBusy}
        autoFocus
        isCode
        onChange={(typed) => macros.typeName(typed)}
      />
      <button type="submit" disabled={isBusy || !name}>
        {kind === "add" ? "Create module" : "Apply module name"}
      </button>
      <Button enabled={!isBusy} onClick={() => macros.closeNameForm()}>
        Cancel module name
      </Button>
    </form>
  );
}

function LocalModules({ macros }: Part) {
  const { compilerArguments, modules, module = "", isBusy } = useMacros(macros);
  return (
    <>
      <TextField
        caption="Compiler arguments"
        value={compilerArguments}
        disabled={isBusy}
        placeholder="Release = 2 : DebugMode = -1"
        isCode
        onChange={(typed) => macros.editArguments(typed)}
      />
      <div className="macro-buttons">
        <Button enabled={!isBusy} onClick={() => void macros.importProject()}>
          Open .bas/.cls files…
        </Button>
      </div>
      <ChoiceField
        caption="Project module"
        value={module}
        choices={modules.map(({ name, type }) => [name, `${name} (${type})`])}
        disabled={isBusy}
        onChange={(name) => macros.chooseModule(name)}
      />
    </>
  );
}

function Source({ macros }: Part) {
  const { kind, draft, module, isBusy } = useMacros(macros);
  const isEditable = {
    embedded: macros.selectedDraft?.editable === true,
    project: macros.selectedModule !== undefined,
    custom: true,
  }[kind];
  return (
    <div className="macro-source">
      VBA source
      <PlainText
        key={{ embedded: draft, project: module, custom: "" }[kind]} // each has a history of its own
        label="VBA source"
        text={macros.source}
        isReadOnly={isBusy || !isEditable}
        onChange={(text) => macros.edit(text)}
      />
    </div>
  );
}

function SourceActions({ macros, onClose }: ClosingPart) {
  const { kind, isBusy } = useMacros(macros);
  const hasSource = kind !== "project" || macros.selectedModule !== undefined;
  const saveCopy = async () => {
    if (await macros.saveCopy()) onClose(false);
  };
  return (
    <div className="macro-buttons">
      {kind === "embedded" && (
        <Button enabled={!isBusy && macros.changes.length > 0} onClick={() => void saveCopy()}>
          Save VBA changes as copy…
        </Button>
      )}
      {kind === "custom" && (
        <>
          <Button enabled={!isBusy} onClick={() => void macros.importSource()}>
            Open .bas…
          </Button>
          <Button enabled={!isBusy} onClick={() => void macros.exportSource()}>
            Save .bas…
          </Button>
        </>
      )}
      {kind === "project" && (
        <Button enabled={!isBusy && hasSource} onClick={() => void macros.exportSource()}>
          Save selected module…
        </Button>
      )}
      <Button enabled={!isBusy && hasSource} onClick={() => void macros.check()}>
        Check macros
      </Button>
    </div>
  );
}

// --- Runs ---------------------------------------------------------------------------

/** Enter runs the chosen macro. */
function Entries({ macros }: Part) {
  const { entries, entry = "", isBusy } = useMacros(macros);
  const none = entries.length === 0;
  return (
    <label>
      Macro
      <select
        aria-label="Macro"
        data-first
        value={entry}
        disabled={isBusy || none}
        onChange={({ target }) => macros.chooseEntry(target.value)}
        onKeyDown={(event) => {
          if (event.key !== "Enter" || event.repeat || !canRun(macros)) return;
          event.preventDefault();
          void macros.run();
        }}
      >
        {none && <option value="">No runnable macros</option>}
        {entries.map(({ id, module, name }) => (
          <option key={id} value={id}>
            {`${module}.${name}`}
          </option>
        ))}
      </select>
    </label>
  );
}

function canRun({ state, changes }: FileMacros): boolean {
  const isAsSaved = state.kind !== "embedded" || changes.length === 0;
  return !state.isBusy && state.entry !== undefined && isAsSaved;
}

/** What has just happened comes into sight. */
function Outcome({ macros }: Part) {
  const { error, status, messages } = useMacros(macros);
  const place = useRef<HTMLDivElement>(null);
  useEffect(() => {
    void place.current!.scrollIntoView?.({ block: "nearest" });
  }, [error, status, messages]);
  return (
    <div className="macro-outcome" ref={place}>
      {error && (
        <p className="field-error" role="alert">
          {error}
        </p>
      )}
      {status && <p role="status">{status}</p>}
      {messages.map(({ title, text }, at) => (
        <blockquote key={at}>
          {title && <strong>{title}</strong>}
          {text}
        </blockquote>
      ))}
    </div>
  );
}

function Actions({ macros, onClose }: ClosingPart) {
  const { isBusy, isWriting, messages } = useMacros(macros);
  const close = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    // Whoever presses Enter now has read the message, and doesn't mean another run.
    if (messages.length > 0) close.current!.focus({ preventScroll: true });
  }, [messages]);
  return (
    <div className="dialog-actions">
      <button type="button" disabled={isWriting} onClick={() => onClose()} ref={close}>
        Close
      </button>
      <Button enabled={!isBusy} onClick={() => void macros.resetProject()}>
        Reset project
      </Button>
      {isBusy ? (
        <Button enabled={!isWriting} onClick={() => void macros.stop()}>
          Stop macro
        </Button>
      ) : (
        <button
          type="button"
          className="primary"
          disabled={!canRun(macros)}
          onClick={() => void macros.run()}
        >
          Run
        </button>
      )}
    </div>
  );
}

// --- Small parts --------------------------------------------------------------------

type ButtonProps = { enabled: boolean; onClick: () => void; children: ReactNode };

function Button({ enabled, onClick, children }: ButtonProps) {
  return (
    <button type="button" disabled={!enabled} onClick={onClick}>
      {children}
    </button>
  );
}
