// The day that pages show as today. A window may stay open for weeks.

import { useEffect, useState } from "react";

/** When today began, in milliseconds since 1970. */
export const today = (): number => new Date().setHours(0, 0, 0, 0);

/** The same, for a part that is drawn again soon after another day has begun. */
export function useToday(): number {
  const [shown, setShown] = useState(today);
  useEffect(() => {
    const timer = setInterval(() => setShown(today), 30_000);
    return () => clearInterval(timer);
  }, []);
  return shown;
}
