// Where the user works, and what others are told while he is away. The mail section also asks
// for his signature here. The server keeps these settings.

import { useEffect, useState } from "react";
import type { WorkSettings } from "../../../../core/model/organizer";
import { DialogForm } from "../../../editors/dialogs/dialog-form";
import { useDialogWork } from "../../../editors/dialogs/dialog-work";
import { CheckField } from "../../../editors/dialogs/form-fields";
import { failureMessage } from "../../../failure-message";
import { zezavavRequest } from "../../../zezavav-request";
import { OutOfOffice } from "./out-of-office";
import { Signature } from "./signature";
import { formOf, settingsOf, type WorkSettingsForm } from "./work-settings-form";
import { WorkLocation } from "./work-location";
import "./work-settings.css";

type WorkSettingsDialogProps = {
  /** Asks for the settings of mail, too. */
  mail?: boolean;
  /** For mail: whether remote pictures are shown without being asked for. */
  autoImages?: boolean;
  changeImages?: (enabled: boolean) => void;
  onClose: () => void;
  onSaved?: () => void;
};

/** What to do; why the settings are not there follows it. */
const needsServer = "Connect to your updated Tamwick server to manage these settings.";

export function WorkSettingsDialog(props: WorkSettingsDialogProps) {
  const { mail = false, autoImages = false, changeImages, onClose, onSaved } = props;
  const work = useDialogWork();
  const [form, setForm] = useState<WorkSettingsForm>();
  const [settings, setSettings] = useState<WorkSettings>();
  const [problem, setProblem] = useState("");

  useEffect(() => {
    let isOpen = true;
    zezavavRequest("workSettings").then(
      (settings) => {
        if (!isOpen) return;
        setSettings(settings);
        setForm(formOf(settings, Date.now()));
      },
      (failure: unknown) => {
        if (isOpen) setProblem(`${needsServer} ${failureMessage(failure)}`);
      },
    );
    return () => void (isOpen = false);
  }, []);

  function change(changes: Partial<WorkSettingsForm>) {
    work.forgetRefusal();
    setForm((form) => form && { ...form, ...changes });
  }

  async function save() {
    if (!form || !settings) return;
    const isSaved = await work.run(async () => {
      await zezavavRequest("saveWorkSettings", settingsOf(form, settings.revision, mail));
    });
    if (!isSaved) return;
    onClose();
    onSaved?.();
  }

  return (
    <DialogForm
      title={mail ? "Mail settings" : "Work location and out of office"}
      work={work}
      problem={problem}
      onSubmit={() => void save()}
      onClose={onClose}
      actions={
        form && (
          <>
            <button type="button" onClick={onClose}>
              Cancel
            </button>
            <button type="submit" className="primary" disabled={work.isBusy}>
              Save settings
            </button>
          </>
        )
      }
    >
      {mail && (
        <CheckField
          caption="Show images automatically outside Spam"
          value={autoImages}
          onChange={(enabled) => changeImages?.(enabled)}
        />
      )}
      {!form && !problem && <p role="status">Loading settings…</p>}
      {form && (
        <>
          <WorkLocation form={form} others={settings?.serverLocations ?? []} onChange={change} />
          <OutOfOffice form={form} onChange={change} />
          {mail && <Signature form={form} onChange={change} run={work.run} />}
        </>
      )}
    </DialogForm>
  );
}
