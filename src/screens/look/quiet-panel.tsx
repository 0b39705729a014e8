// A calm place with one sentence: nothing is here, not yet, or not now.

import type { LucideIcon } from "lucide-react";
import type { ReactNode } from "react";

export function QuietPanel({ icon: Icon, children }: { icon?: LucideIcon; children: ReactNode }) {
  return (
    <div className="quiet-panel" role="status">
      {Icon && <Icon aria-hidden="true" />}
      <p>{children}</p>
    </div>
  );
}
