import { useId } from "react";
import { TextField } from "../../../editors/dialogs/form-fields";
import { TimeField } from "../time-field";
import type { WorkSettingsPart } from "./work-settings-form";

const longestReply = 2_000;

export function OutOfOffice({ form, onChange }: WorkSettingsPart) {
  const { isAway, start, end, reply } = form;
  const hint = useId();
  return (
    <div className="out-of-office">
      <label className="switch">
        <input
          type="checkbox"
          role="switch"
          aria-label="Out of office"
          aria-describedby={hint}
          checked={isAway}
          onChange={({ target }) => onChange({ isAway: target.checked })}
        />
        Out of office
      </label>
      <p className="field-hint" id={hint}>
        Send automatic email replies while you’re away.
      </p>
      {isAway && (
        <>
          <div className="field-grid">
            <TimeField
              caption="Starts"
              value={start}
              onChange={(start) => onChange({ start })}
              required
            />
            <TimeField
              caption="Ends"
              value={end}
              min={start}
              onChange={(end) => onChange({ end })}
              required
            />
          </div>
          <TextField
            caption="Automatic reply"
            lines={3}
            maxLength={longestReply}
            required
            value={reply}
            onChange={(reply) => onChange({ reply })}
          />
        </>
      )}
    </div>
  );
}
