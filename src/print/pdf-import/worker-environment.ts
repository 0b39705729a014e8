// The environment of the program that reads a PDF: of the user's own it sees only what the
// system's limits need. Its folders are all within its temporary profile.

import path from "node:path";

export function pdfWorkerEnvironment(profile: string): NodeJS.ProcessEnv {
  const { env, platform } = process;
  const own = {
    HOME: profile,
    USERPROFILE: profile,
    TEMP: profile,
    TMP: profile,
    TMPDIR: profile,
    APPDATA: profile,
    LOCALAPPDATA: profile,
    LANG: "C.UTF-8",
  };
  return { ...own, ...(platform === "win32" ? ofWindows(env) : ofLinux(profile, env)) };
}

function ofWindows({ SystemRoot = "C:\\Windows" }: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  return { SystemRoot, WINDIR: SystemRoot, PATH: path.win32.join(SystemRoot, "System32") };
}

function ofLinux(profile: string, { XDG_RUNTIME_DIR }: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const session = XDG_RUNTIME_DIR && /^\/run\/user\/\d+$/.test(XDG_RUNTIME_DIR);
  return {
    PATH: "/usr/bin:/bin",
    ...(session && {
      XDG_RUNTIME_DIR,
      DBUS_SESSION_BUS_ADDRESS: `unix:path=${XDG_RUNTIME_DIR}/bus`,
    }),
    XDG_CONFIG_HOME: path.join(profile, "config"),
    XDG_CACHE_HOME: path.join(profile, "cache"),
    XDG_DATA_HOME: path.join(profile, "data"),
  };
}
