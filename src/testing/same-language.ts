// Tests write numbers and dates as people do in America, whatever the system's language is. Programs
// that they start are not told of it.

import { vi } from "vitest";

vi.stubEnv("LC_ALL", "en_US.UTF-8");
await import("../core/model/user-language"); // it looks only once
vi.unstubAllEnvs();
