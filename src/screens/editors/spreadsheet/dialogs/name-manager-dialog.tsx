// Lists, defines, renames and removes the names of a workbook. It stays open for the next.

import { Trash2 } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { sameValue } from "../../../../core/model/same-value";
import { translateNamedFormula } from "../../../../formula/names/named-references";
import {
  defineWorkbookName,
  deleteWorkbookName,
  type NameRequest,
} from "../../../../workbook/edits/names/defined-names";
import { renameWorkbookName } from "../../../../workbook/edits/names/rename-name";
import type { WorkbookModel } from "../../../../workbook/model/workbook-model";
import type { WorkbookName } from "../../../../workbook/model/workbook-name";
import { nameScope } from "../../../../workbook/names/find-name";
import { IconButton } from "../../../look/icon-button";
import { DialogForm } from "../../dialogs/dialog-form";
import { useDialogWork } from "../../dialogs/dialog-work";
import { ChoiceField, TextField } from "../../dialogs/form-fields";
import { CloseButton } from "../../dialogs/modal";
import type { OpenWorkbook } from "../open-workbook";
import { useOpenWorkbook, useWorkbook } from "../use-workbook";

/** `originalName` is there while an existing name is edited. */
type NameEntry = Required<NameRequest> & { originalName?: string };

type NameManagerDialogProps = {
  /** The latest. */
  model: WorkbookModel;
  /** The active worksheet. */
  sheetName: string;
  /** The selection. */
  range: string;
  activeCell: string;
  onApply: (entry: NameEntry) => Promise<void>;
  onRemove: (name: string, scope: string) => Promise<void>;
  onClose: () => void;
};

type NameDraft = Omit<NameEntry, "origin">;

export function NameManagerDialog(props: NameManagerDialogProps) {
  const { model, sheetName, range, activeCell, onApply, onRemove, onClose } = props;
  const newName: NameDraft = { name: "", scope: "", sheet: sheetName, ref: range, comment: "" };
  const work = useDialogWork();
  const [draft, setDraft] = useState(newName);
  const [kept, setKept] = useState(draft); // as it was loaded or defined
  const [startCount, setStartCount] = useState(0);
  const { name, originalName, scope, sheet, ref, comment } = draft;
  const isComplete = name.trim() !== "" && ref.trim() !== "";
  const edit = (changes: Partial<NameDraft>) => setDraft({ ...draft, ...changes });
  const names = (model.namedRanges ?? []).filter(isListed);
  const sheets = model.sheets.map(({ name }) => [name, name] as const);

  function load(draft: NameDraft) {
    setDraft(draft);
    setKept(draft);
    work.forgetRefusal();
  }

  function startNew() {
    load(newName);
    setStartCount(startCount + 1);
  }

  async function define() {
    if (!isComplete) return;
    const entry = { ...draft, name: name.trim(), ref: ref.trim(), origin: activeCell };
    if (await work.run(() => onApply(entry))) load({ ...draft, originalName: entry.name });
  }

  async function remove(entry: WorkbookName) {
    const isLoaded = originalName === entry.name && scope === nameScope(entry);
    if ((await work.run(() => onRemove(entry.name, nameScope(entry)))) && isLoaded) startNew();
  }

  return (
    <DialogForm
      title="Name Manager"
      wide
      work={work}
      onSubmit={() => void define()}
      onClose={onClose}
      isUnsaved={!sameValue(draft, kept)}
      actions={
        <>
          <button type="button" disabled={work.isBusy} onClick={startNew}>
            New name
          </button>
          <CloseButton>Close</CloseButton>
          <button type="submit" className="primary" disabled={work.isBusy || !isComplete}>
            {originalName === undefined ? "Define name" : "Update name"}
          </button>
        </>
      }
    >
      <p>
        {`Name a cell, range, constant or calculation, then use the name in worksheet formulas. Use $ to keep a row or column fixed. Formula references below are shown from ${activeCell}.`}
      </p>
      <div className="name-manager">
        <ul className="entry-list">
          {names.length === 0 && <li className="no-names">This workbook has no names.</li>}
          {names.map((entry) => (
            <NameItem
              key={`${nameScope(entry)}!${entry.name}`}
              entry={entry}
              origin={activeCell}
              isLoaded={originalName === entry.name && scope === nameScope(entry)}
              onLoad={load}
              onRemove={() => void remove(entry)}
            />
          ))}
        </ul>
        <div className="field-column">
          <TextField
            key={startCount}
            caption="Name"
            label="Defined name"
            isCode
            autoFocus
            maxLength={255}
            placeholder="Sales"
            value={name}
            onChange={(name) => edit({ name })}
          />
          <div className="field-grid">
            <ChoiceField
              caption="Scope"
              label="Name scope"
              choices={[["", "Workbook"], ...sheets]}
              disabled={originalName !== undefined}
              value={scope}
              onChange={(scope) => edit({ scope })}
            />
            <ChoiceField
              caption="Worksheet"
              label="Name worksheet"
              choices={sheets}
              value={sheet}
              onChange={(sheet) => edit({ sheet })}
            />
          </div>
          <TextField
            caption="Refers to"
            label="Name refers to"
            isCode
            placeholder="A1:B20 or =0.08"
            value={ref}
            onChange={(ref) => edit({ ref })}
          />
          <TextField
            caption="Comment"
            label="Name comment"
            lines={2}
            maxLength={255}
            value={comment}
            onChange={(comment) => edit({ comment })}
          />
        </div>
      </div>
    </DialogForm>
  );
}

function isListed({ hidden, binaryDeleted }: WorkbookName): boolean {
  return !hidden && !binaryDeleted;
}

type NameItemProps = {
  entry: WorkbookName;
  /** Relative references are shown as seen from this cell. */
  origin: string;
  isLoaded: boolean;
  onLoad: (draft: NameDraft) => void;
  onRemove: () => void;
};

function NameItem({ entry, origin, isLoaded, onLoad, onRemove }: NameItemProps) {
  const { name, sheet, comment = "" } = entry;
  const scope = nameScope(entry);
  const ref = entry.formula ? translateNamedFormula(entry.formula, origin) : entry.ref!;
  const meaning = `${scope || "Workbook"} · ${entry.formula ? ref : `${sheet}!${ref}`}`;
  const item = useRef<HTMLLIElement>(null);

  // A new name comes last, where a long list may hide it.
  useEffect(() => {
    if (isLoaded) item.current!.scrollIntoView?.({ block: "nearest" });
  }, [isLoaded]);

  return (
    <li className="name-item" ref={item}>
      <button
        type="button"
        className="quiet"
        title={`${name} · ${meaning}`}
        aria-current={isLoaded ? "true" : undefined}
        onClick={() => onLoad({ name, originalName: name, scope, sheet, ref, comment })}
      >
        <strong>{name}</strong>
        <span>{meaning}</span>
        {comment && <span>{comment}</span>}
      </button>
      <IconButton label={`Remove name ${name}`} icon={Trash2} onClick={onRemove} />
    </li>
  );
}

export function openNameManager(workbook: OpenWorkbook) {
  workbook.showDialog(() => <NameManager />);
}

function NameManager() {
  const workbook = useOpenWorkbook();
  const model = useWorkbook(({ model }) => model);
  return (
    <NameManagerDialog
      model={model}
      sheetName={workbook.sheet.name}
      range={workbook.selection}
      activeCell={workbook.activeCell}
      onApply={(entry) => workbook.applyEdit((model) => defineName(model, entry))}
      onRemove={(name, scope) =>
        workbook.applyEdit((model) => deleteWorkbookName(model, name, scope))
      }
      onClose={() => workbook.showDialog(null)}
    />
  );
}

function defineName(model: WorkbookModel, { originalName, ...request }: NameEntry): WorkbookModel {
  const { name, scope } = request;
  const isRenamed = originalName !== undefined && originalName !== name;
  return defineWorkbookName(
    isRenamed ? renameWorkbookName(model, { name: originalName, scope, newName: name }) : model,
    request,
  );
}
