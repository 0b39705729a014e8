// Sessions that know the Office objects of every kind of file.

import type { VbaProject, VbaSession } from "../host";
import { vbaOfficeModel } from "../models/office-model";
import { openSession, type SessionOptions } from "./open-session";

export function createVbaSession(project: VbaProject, options?: SessionOptions): VbaSession {
  return openSession(project, vbaOfficeModel, options);
}
