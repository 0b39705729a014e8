// Edits the sync rules: one action for the whole workspace, others for chosen
// folders and files. Each edit gives the complete new list; nothing is kept here.

import { useRef } from "react";
import { flushSync } from "react-dom";
import type { SyncRule } from "../../../../core/model/connection-view";

type SyncFolderChoicesProps = {
  value: SyncRule[];
  disabled: boolean;
  onChange: (rules: SyncRule[]) => void;
};

const mostRules = 64;

const modes: Record<SyncRule["mode"], string> = {
  "two-way": "Sync both ways",
  off: "Keep on this computer",
  move: "Move to server",
};

export function SyncFolderChoices({ value, disabled, onChange }: SyncFolderChoicesProps) {
  const addButton = useRef<HTMLButtonElement>(null);
  const rules: SyncRule[] = value.length > 0 ? value : [{ path: "", mode: "two-way" }];
  // A further rule without a path is one whose path is still to be typed.
  const defaultAt = rules.findIndex((rule) => rule.path === "");
  const defaultMode = rules[defaultAt]?.mode ?? "two-way";
  const hasEmptyLine = rules.some((rule, i) => i !== defaultAt && !rule.path.trim());

  const give = (rules: SyncRule[]) => onChange(rules.map((rule) => ({ ...rule })));
  const change = (at: number, changes: Partial<SyncRule>) =>
    give(rules.map((rule, i) => (i === at ? { ...rule, ...changes } : rule)));

  /** The keyboard goes on at the next line, or below the last one. */
  function remove(at: number) {
    flushSync(() => give(rules.filter((_, i) => i !== at)));
    if (document.activeElement === document.body) addButton.current!.focus();
  }

  return (
    <fieldset className="sync-choices" disabled={disabled}>
      <legend>Choose what to sync</legend>
      <label>
        Workspace default
        <ModeChoice
          name="Workspace default sync action"
          value={defaultMode}
          onChange={(mode) =>
            give([{ path: "", mode }, ...rules.filter((_, i) => i !== defaultAt)])
          }
        />
      </label>
      <p className="field-hint">
        Add a folder or file below to give it a different action. Paths start inside your Tamwick
        folder, such as Documents/Projects. More specific paths take priority.
      </p>
      {rules.map(
        ({ path, mode }, i) =>
          i !== defaultAt && (
            <div className="sync-rule" key={i}>
              <label>
                Folder or file
                <input
                  aria-label={`Sync path ${i}`}
                  placeholder="Documents/Projects"
                  autoFocus={!path} // a new line
                  value={path}
                  onChange={(event) => change(i, { path: event.target.value })}
                />
              </label>
              <label>
                Action
                <ModeChoice
                  name={`Sync action ${i}`}
                  value={mode}
                  onChange={(mode) => change(i, { mode })}
                />
              </label>
              <button type="button" aria-label={`Remove sync rule ${i}`} onClick={() => remove(i)}>
                Remove
              </button>
            </div>
          ),
      )}
      <div>
        <button
          type="button"
          ref={addButton}
          disabled={disabled || rules.length >= mostRules || hasEmptyLine}
          onClick={() => give([...rules, { path: "", mode: "two-way" }])}
        >
          Add folder or file
        </button>
      </div>
      {rules.some((rule) => rule.mode === "move") && (
        <p className="field-hint">
          Move to server removes local files only after their server copies are verified. Use Sync
          both ways to keep local copies for offline access.
        </p>
      )}
      <p className="field-hint">Changes take effect when you save connection settings.</p>
    </fieldset>
  );
}

type ModeChoiceProps = {
  name: string;
  value: SyncRule["mode"];
  onChange: (mode: SyncRule["mode"]) => void;
};

function ModeChoice({ name, value, onChange }: ModeChoiceProps) {
  return (
    <select
      aria-label={name}
      value={value}
      onChange={(event) => onChange(event.target.value as SyncRule["mode"])}
    >
      {Object.entries(modes).map(([mode, label]) => (
        <option key={mode} value={mode}>
          {label}
        </option>
      ))}
    </select>
  );
}
