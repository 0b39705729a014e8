// Stands above a file that was opened while Recovery holds more of it, as after a crash:
// whoever goes on with the older text would have to put the two together by hand.

import type { DocumentView } from "../../../../core/model/document-session";
import { dateAndTime } from "../../../date-and-time";
import { useApp, useWindowState } from "../app-context";

export function NewerDraft({ session }: { session: DocumentView }) {
  const app = useApp();
  const recovery = useWindowState((state) => state.status!.recovery);
  const draft = recovery.find(({ id }) => id === session.newerDraft);
  if (!draft) return null;
  return (
    <p className="reason newer-draft" role="status">
      <span>
        Your changes of {dateAndTime.format(draft.updated)} were not saved and are not shown here.
      </span>
      <button type="button" onClick={() => void app.recoverNewer(session.id)}>
        Recover unsaved work
      </button>
    </p>
  );
}
