// What sync can't settle by itself, entry by entry, and what it did lately.

import type { SyncStatus } from "../../../../core/model/connection-view";
import { dateAndTime } from "../../../date-and-time";

const mostIssues = 50;

export function SyncReport({ issues = [], news = [] }: SyncStatus) {
  const more = issues.length - mostIssues;
  return (
    <>
      {issues.length > 0 && (
        <section className="sync-report attention" aria-label="Files that need attention">
          <ul>
            {issues.slice(0, mostIssues).map(({ path, error }) => (
              <li key={path}>
                <b>{path}</b> {error}
              </li>
            ))}
          </ul>
          {more > 0 && <p>And {more} more.</p>}
        </section>
      )}
      {news.length > 0 && (
        <section className="sync-report" aria-label="What sync did lately">
          <ul>
            {news.map(({ time, message }) => (
              <li key={time}>
                <small>{dateAndTime.format(time)}</small> {message}
              </li>
            ))}
          </ul>
        </section>
      )}
    </>
  );
}
