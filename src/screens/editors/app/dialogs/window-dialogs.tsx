// The dialogs that belong to the window itself, each drawn while its flag is set.

import { useApp, useWindowState } from "../app-context";
import { onDemand } from "../on-demand";
import type { HostedScreens } from "../work-area/hosted-screens";
import { CloseQuestion } from "./close-question";
import { FeedbackDialog } from "./feedback-dialog";

const ConnectionDialog = onDemand(
  async () => (await import("../connection/connection-dialog")).ConnectionDialog,
);
const SaveAsTemplateDialog = onDemand(
  async () => (await import("./save-as-template-dialog")).SaveAsTemplateDialog,
);
const VersionHistoryDialog = onDemand(
  async () => (await import("./version-history-dialog")).VersionHistoryDialog,
);

export function WindowDialogs({ screens: { PhotoViewer } }: { screens: HostedScreens }) {
  const app = useApp();
  const status = useWindowState((state) => state.status!);
  const dialog = useWindowState((state) => state.dialog);
  const active = useWindowState((state) => state.files.find(({ id }) => id === state.active));
  const versionsOf = useWindowState((state) => state.versionsOf);
  const closing = useWindowState((state) => state.closing);
  const photo = useWindowState((state) => state.shellPhoto);
  const close = () => app.setDialog(null);
  return (
    <>
      {dialog === "connection" && (
        <ConnectionDialog state={status} onChange={app.refreshStatus} onClose={close} />
      )}
      {dialog === "feedback" && <FeedbackDialog onClose={close} />}
      {dialog === "template" && active && (
        <SaveAsTemplateDialog
          initial={active.name.replace(/\.[^.]*$/, "")}
          kind={active.kind}
          onClose={close}
          onSave={(name, target) => app.saveAsTemplate(name, target)}
        />
      )}
      {versionsOf && (
        <VersionHistoryDialog
          key={versionsOf.id}
          session={versionsOf}
          onOpen={app.show}
          onClose={() => app.showVersions(null)}
        />
      )}
      {closing && <CloseQuestion key={closing.id} {...closing} />}
      {photo && (
        <PhotoViewer
          rows={[photo]}
          initialKey={photo.key}
          onClose={() => app.closePhoto()}
          report={app.report}
        />
      )}
    </>
  );
}
