// What sync can't settle by itself, entry by entry.

import type { SyncStatus } from "../../../../core/model/connection-view";

const mostIssues = 50;

export function SyncReport({ issues = [] }: SyncStatus) {
  if (issues.length === 0) return null;
  const more = issues.length - mostIssues;
  return (
    <section className="sync-report" aria-label="Files that need attention">
      <ul>
        {issues.slice(0, mostIssues).map(({ path, error }) => (
          <li key={path}>
            <b>{path}</b> {error}
          </li>
        ))}
      </ul>
      {more > 0 && <p>And {more} more.</p>}
    </section>
  );
}
