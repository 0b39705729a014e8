// Links in comments: HTTPS and email addresses, kept in the one form that the URL
// standard gives them, so that equal links are equal texts.

import { normalLink } from "../../core/model/parse-link";
import { isSafeLink, longestLink } from "../model/safe-link";

/** The normalised link, or a sentence that says what is wrong with it. */
export function commentLinkHref(value: unknown): string {
  if (!isLinkText(value)) throw new Error("Use an HTTPS or email link of up to 2,000 characters.");
  const href = normalLink(value);
  if (!href) throw new Error("Use a complete HTTPS or email link.");
  if (!isSafeLink(href) || href.length > longestLink)
    throw new Error("Use an HTTPS or email link without a username or password.");
  return href;
}

function isLinkText(value: unknown): value is string {
  return (
    typeof value === "string" &&
    value !== "" &&
    value.length <= longestLink &&
    value.trim() === value &&
    // Spaces and controls inside would vanish or change when the link is parsed.
    !/[\x00-\x1f\x7f\p{Surrogate}]/u.test(value)
  );
}
