// Clients name the server folder that they sync with, by its id and its path. Once it isn't
// there any more, whatever they wanted to change would land in the wrong place.

import { Breach, isId, pathHeader, Refusal, type ServerRequest } from "./requests";
import type { Routes } from "./server-core";
import type { StoredFiles } from "./stored-files";

export function withinRoot(stored: StoredFiles, routes: Routes): Routes {
  const checked = Object.entries(routes).map(([name, answer]) => {
    const route = (request: ServerRequest) => {
      expectRoot(request, stored);
      return answer(request);
    };
    return [name, route];
  });
  return Object.fromEntries(checked);
}

function expectRoot(request: ServerRequest, stored: StoredFiles): void {
  const id = request.headers["x-tamwick-sync-root-id"];
  const path = pathHeader(request, "x-tamwick-sync-root-path");
  if (id === undefined && path === undefined) return;
  if (!isId(id) || !path) throw new Breach("The synced folder is named by its id and its path.");
  // Lists are read all the same: they tell clients what has happened.
  if (request.method !== "GET" && stored.folder(id)?.path !== path)
    throw new Refusal(412, "The synced folder has moved on the server.");
}
