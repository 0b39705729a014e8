// The dialog in which a comment is written. A refusal shows in it and leaves the text.

import {
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  useSyncExternalStore,
  type FormEvent,
  type KeyboardEvent,
} from "react";
import { numberLanguage } from "../../../../core/model/user-language";
import type { CommentBody, DocumentComment } from "../../../../documents/model/review-state";
import {
  commentBody,
  commentBodyText,
  validateCommentBody,
} from "../../../../documents/review/comment-body";
import { failureMessage } from "../../../failure-message";
import { shortcutKey } from "../../../shortcut-key";
import { markWrongWords } from "../../../wrong-words/mark-wrong-words";
import { confirmWithEnter } from "../../dialogs/confirm-with-enter";
import { CloseButton, Modal } from "../../dialogs/modal";
import { useUnfinished } from "../../dialogs/use-unfinished";
import type { CommentValue } from "./comment-actions";
import { commentBodyOf, createCommentEditor } from "./comment-editor";
import "./comment-editor-dialog.css";
import { CommentLinkControls, openLink, type OpenLink } from "./comment-link-controls";
import { CommentToolbar } from "./comment-toolbar";

type CommentEditorDialogProps = {
  /** The comment that is edited. */
  comment?: DocumentComment;
  /** The comment answers another one. */
  reply?: boolean;
  onClose: () => void;
  /** Told what is being written. Null when it is nothing new. */
  onWrite: (value: CommentValue | null) => void;
  /** Throws a sentence for the user when the comment can't be kept. */
  onApply: (value: CommentValue) => void;
};

const emptyBody: CommentBody = { type: "doc", content: [{ type: "paragraph" }] };
const count = new Intl.NumberFormat(numberLanguage);

export function CommentEditorDialog(props: CommentEditorDialogProps) {
  const { comment, onClose, onWrite, onApply } = props;
  const isReply = props.reply || comment?.parentId !== undefined;
  const [problem, setProblem] = useState("");
  const [link, setLink] = useState<OpenLink>();
  const [editor] = useState(() =>
    createCommentEditor({
      body: comment ? commentBody(comment) : emptyBody,
      label: isReply ? "Reply text" : "Comment text",
      refused: setProblem,
    }),
  );
  const { doc } = useSyncExternalStore(
    (listener) => {
      editor.on("transaction", listener);
      return () => void editor.off("transaction", listener);
    },
    () => editor.state,
  );
  const [firstDoc] = useState(doc);
  const value = useMemo(() => {
    const body = commentBodyOf(doc);
    return { body, text: commentBodyText(body) };
  }, [doc]);
  const { body, text } = value;
  const isUnsaved = useUnfinished(text.trim() === "" || doc.eq(firstDoc) ? null : value, onWrite);

  useEffect(() => markWrongWords(editor.view.dom), [editor]);

  const place = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    editor.mount(place.current!);
    editor.view.focus();
    // An edit that applies leaves the refusal of an earlier one behind.
    const clearProblem = () => setProblem("");
    editor.on("update", clearProblem);
    return () => {
      editor.off("update", clearProblem);
      editor.unmount();
    };
  }, [editor]);

  function attempt(work: () => void) {
    try {
      setProblem("");
      work();
    } catch (failure) {
      setProblem(failureMessage(failure));
    }
  }

  const showLink = () => attempt(() => setLink(openLink(editor)));

  function submit(event: FormEvent) {
    event.preventDefault();
    attempt(() => {
      if (link) throw new Error("Apply or cancel the link change first.");
      onApply({ body: validateCommentBody(body), text });
    });
  }

  function handleKey(event: KeyboardEvent) {
    if (shortcutKey(event) !== "k" || !(event.ctrlKey || event.metaKey)) return;
    event.preventDefault();
    event.stopPropagation();
    if (!link) showLink();
  }

  return (
    <Modal title={titleOf(props)} onClose={onClose} isUnsaved={isUnsaved}>
      <form
        className="zezavav-form comment-form"
        onSubmit={submit}
        onKeyDownCapture={confirmWithEnter}
        onKeyDown={handleKey}
      >
        <CommentToolbar
          editor={editor}
          isLinkOpen={link !== undefined}
          onLink={showLink}
          report={setProblem}
        />
        {link && (
          <CommentLinkControls
            editor={editor}
            link={link}
            report={setProblem}
            onClose={() => setLink(undefined)}
          />
        )}
        <div ref={place} />
        <p className="comment-count">{count.format(text.length)} / 10,000 characters</p>
        {problem && (
          <p className="field-error" role="alert">
            {problem}
          </p>
        )}
        <div className="dialog-actions">
          <CloseButton />
          <button type="submit" className="primary" disabled={!!link || text.trim() === ""}>
            Apply comment
          </button>
        </div>
      </form>
    </Modal>
  );
}

function titleOf({ comment, reply }: CommentEditorDialogProps): string {
  if (comment) return comment.parentId === undefined ? "Edit comment" : "Edit reply";
  return reply ? "Reply to comment" : "New comment";
}
