// What makes a workbook of another program read-only: features that a save into its
// package could not carry over. Each is named once, in the order in which it was met.

export type ImportIssues = Set<string>;

export function importReason(issues: ReadonlySet<string>): string {
  if (issues.size === 0) return "";
  const features = [...issues].join("; ");
  return `This workbook contains ${features}. It stays read-only so those features remain intact.`;
}
