// The heading of an opened letter: what it is about, who sent it and when. The addresses are
// there for those who want them.

import type { MailMessage, MailSummary } from "../../../core/model/mail";
import { strangersText } from "../../../core/model/text/strangers-text";
import { timeText } from "./time-text";

const longestSubject = 2_000; // in UTF-16 units: twice what honest programs write

export function MailMessageHeader({ message }: { message: MailMessage | MailSummary }) {
  const sender = strangersText(message.from_address);
  const name = senderName(sender) || "Sender details";
  const time = timeText(message.created_at);
  const addresses = [
    ["From", sender.trim()],
    ["To", strangersText(message.to_address)],
    ["Cc", strangersText(message.cc_address)],
  ].filter(([, value]) => value);
  return (
    <header className="mail-header">
      <h2>{strangersText(message.subject).slice(0, longestSubject) || "(No subject)"}</h2>
      <details>
        <summary aria-label={`Message address details: ${name} ${time}`}>
          <bdi>{name}</bdi> {time && <time>{time}</time>}
        </summary>
        <dl>
          {addresses.map(([field, value]) => (
            <div key={field}>
              <dt>{field}</dt>
              <dd>
                <bdi>{value}</bdi>
              </dd>
            </div>
          ))}
        </dl>
      </details>
    </header>
  );
}

/** "Winter, Ada" <ada@example.com> is known by her name. */
function senderName(address: string): string {
  const sender = address.trim();
  const start = sender.endsWith(">") ? sender.lastIndexOf("<") : -1;
  if (start < 0) return sender;
  const name = sender.slice(0, start).trim().replace(/^"/, "").replace(/"$/, "").trim();
  return name || sender;
}
