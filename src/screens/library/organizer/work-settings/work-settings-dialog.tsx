// Where the user works, and what others are told while he is away. The mail section also asks
// for his signature here. The server keeps these settings.

import { useEffect, useState } from "react";
import type { WorkSettings } from "../../../../core/model/organizer";
import { sameValue } from "../../../../core/model/same-value";
import { DialogForm } from "../../../editors/dialogs/dialog-form";
import { useDialogWork } from "../../../editors/dialogs/dialog-work";
import { CheckField } from "../../../editors/dialogs/form-fields";
import { CloseButton } from "../../../editors/dialogs/modal";
import { zezavavRequest } from "../../../zezavav-request";
import { OutOfOffice } from "./out-of-office";
import { Signature } from "./signature";
import {
  changesOf,
  formOf,
  othersIn,
  settingsOf,
  type WorkSettingsForm,
} from "./work-settings-form";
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

const needsServer = "Connect to your updated Tamwick server to manage these settings.";

const changedMeanwhile =
  "These settings were changed on another device. What you changed here is kept. Look through it, and save again.";

export function WorkSettingsDialog(props: WorkSettingsDialogProps) {
  const { mail = false, autoImages = false, changeImages, onClose, onSaved } = props;
  const work = useDialogWork();
  const [settings, setSettings] = useState<WorkSettings>();
  const [given, setGiven] = useState<WorkSettingsForm>();
  const [changes, setChanges] = useState<Partial<WorkSettingsForm>>({});
  const form = given && { ...given, ...changes };
  const [problem, setProblem] = useState("");

  useEffect(() => {
    let isOpen = true;
    zezavavRequest("workSettings").then(
      (settings) => {
        if (isOpen) show(settings);
      },
      () => {
        if (isOpen) setProblem(needsServer);
      },
    );
    return () => void (isOpen = false);
  }, []);

  function show(settings: WorkSettings) {
    setSettings(settings);
    setGiven(formOf(settings, Date.now()));
  }

  function change(latest: Partial<WorkSettingsForm>) {
    if (!form) return;
    work.forgetRefusal();
    setChanges(changesOf({ ...form, ...latest }, given));
  }

  async function save() {
    if (!form || !settings) return;
    const isSaved = await work.run(async () => {
      try {
        await zezavavRequest("saveWorkSettings", settingsOf(form, settings.revision, mail));
      } catch (failure) {
        const latest = await zezavavRequest("workSettings").catch(() => settings);
        if (sameValue(latest.revision, settings.revision)) throw failure;
        show(latest);
        throw new Error(changedMeanwhile, { cause: failure });
      }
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
      isUnsaved={!sameValue(form, given)}
      staysWhileBusy
      actions={
        form && (
          <>
            <CloseButton disabled={work.isBusy} />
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
          <WorkLocation form={form} others={othersIn(settings)} onChange={change} />
          <OutOfOffice form={form} onChange={change} />
          {mail && <Signature form={form} onChange={change} run={work.run} />}
        </>
      )}
    </DialogForm>
  );
}
