// The fields for texts. A browser would lay out a letter with thousands of accents for minutes, so
// they show and take it with few.

import {
  type ComponentProps,
  type InputEvent,
  type RefObject,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
} from "react";
import { showableText } from "../../core/model/text/strangers-text";
import { WrongWordMarks } from "../wrong-words/mark-wrong-words";

type Field = "input" | "textarea";
type FieldProps<Kind extends Field> = ComponentProps<Kind> & { value: string };

/**
 * All fields of several lines are made here: the browser would copy their texts into its own
 * profile, in the clear, a second after each change, and keep them there.
 */
export function TextArea({ value, ref, ...props }: FieldProps<"textarea">) {
  const field = useRef<HTMLTextAreaElement>(null);
  useImperativeHandle(ref, () => field.current!);
  useMarks(field, value);

  // React writes each new value there, too, and the browser would undo letter by letter.
  useLayoutEffect(() => {
    Object.defineProperty(field.current, "defaultValue", { value: "", writable: true });
  }, []);

  return <textarea {...props} {...useShowable(value)} ref={field} autoComplete="off" />;
}

/** A field of one line, for texts that others may have written. */
export function TextLine({ value, ref, ...props }: FieldProps<"input">) {
  const field = useRef<HTMLInputElement>(null);
  useImperativeHandle(ref, () => field.current!);
  useMarks(field, value);
  return <input {...props} {...useShowable(value)} ref={field} />;
}

/** Below wrong words. */
function useMarks(field: RefObject<HTMLElement | null>, value: string) {
  const marks = useRef<WrongWordMarks>(null);
  useEffect(() => {
    const own = (marks.current = new WrongWordMarks(field.current!));
    return () => own.end();
  }, [field]);
  useEffect(() => marks.current!.checkSoon(), [value]);
}

function useShowable(value: string) {
  return { value: useMemo(() => showableText(value), [value]), onBeforeInput: takeShowable };
}

/** Once the browser has begun to lay it out, nothing can stop it. */
function takeShowable(event: InputEvent<HTMLElement>) {
  const showable = showableText(event.data);
  if (showable === event.data) return;
  event.preventDefault();
  document.execCommand("insertText", false, showable);
}
