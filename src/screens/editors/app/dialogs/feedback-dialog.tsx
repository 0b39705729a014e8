import { Modal } from "../../dialogs/modal";
import { useApp } from "../app-context";
import { maker } from "../maker";

export function FeedbackDialog({ onClose }: { onClose: () => void }) {
  const app = useApp();
  return (
    <Modal title="Tip / feedback" onClose={onClose}>
      <p>Share a suggestion or support {maker.name}’s work.</p>
      <div className="dialog-actions">
        <button type="button" onClick={() => void app.ask("feedback")}>
          Write feedback
        </button>
        <button type="button" className="primary" onClick={() => void app.ask("website")}>
          Open {maker.website || `${maker.name}’s web site`}
        </button>
      </div>
    </Modal>
  );
}
