// Turns what the system and the encryption say about a failed connection into a sentence
// for the user: what is wrong, and who can do something about it.

const unreachable = "Your server can’t be reached. Check that it is on and that you are online.";
const untrusted =
  "This computer doesn’t trust your server’s certificate. Install one from a known authority on the server.";

const sentences = new Map([
  ["ENOTFOUND", "Your server’s name can’t be found. Check its address and that you are online."],
  ["EAI_AGAIN", "Your server’s name can’t be found. Check its address and that you are online."],
  ["ECONNREFUSED", "Your server doesn’t answer at this address. Check that it is running."],
  ["EHOSTUNREACH", unreachable],
  ["ENETUNREACH", unreachable],
  ["ENETDOWN", unreachable],
  ["EADDRNOTAVAIL", unreachable],
  ["ETIMEDOUT", unreachable],
  [
    "CERT_HAS_EXPIRED",
    "Your server’s certificate has expired. Check this computer’s clock, or renew the certificate.",
  ],
  ["CERT_NOT_YET_VALID", "Your server’s certificate isn’t valid yet. Check this computer’s clock."],
  ["ERR_TLS_CERT_ALTNAME_INVALID", "Your server’s certificate is for another address."],
  ["DEPTH_ZERO_SELF_SIGNED_CERT", untrusted],
  ["SELF_SIGNED_CERT_IN_CHAIN", untrusted],
  ["UNABLE_TO_GET_ISSUER_CERT", untrusted],
  ["UNABLE_TO_GET_ISSUER_CERT_LOCALLY", untrusted],
  ["UNABLE_TO_VERIFY_LEAF_SIGNATURE", untrusted],
  ["EPROTO", "What answers at this address isn’t an HTTPS server."],
]);

/** Failures with a sentence of their own come back as they are. */
export function explainedConnection(error: unknown): unknown {
  const { code = "" } = error as NodeJS.ErrnoException;
  if (!code) return error;
  const sentence = sentences.get(code) ?? "The connection to your server broke off.";
  return Object.assign(new Error(sentence, { cause: error }), { code });
}
