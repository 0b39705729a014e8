// What macros are told about members that the objects of a document don't have.

import { vbaFailure } from "../../runtime/values/failures";

/** `yet` is for objects that will have more members one day. */
export function refusalOf(object: string, yet = "") {
  return (member: string, access: "read" | "write"): Error =>
    vbaFailure(
      `Word ${object}.`,
      member,
      access === "read" ? ` is not implemented${yet}.` : " cannot be assigned in Tamwick yet.",
    );
}
