// Screens load when they are first shown. A test file that ended meanwhile would fail.

import { afterAll, vi } from "vitest";

afterAll(() => vi.dynamicImportSettled());
