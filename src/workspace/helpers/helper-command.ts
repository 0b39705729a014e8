// How the helpers are started. Each is a short program in what every computer of its kind
// has: Python on Linux, PowerShell with a class in C# on Windows. Requests travel as
// base64, so no name ever becomes part of a command.

/// <reference path="./helper-sources.d.ts" />

import { join } from "node:path";
import common from "./linux/common.py" with { type: "text" };
import linuxWorkspaceMoveSource from "./linux/move.py" with { type: "text" };
import linuxRetirementSource from "./linux/retire.py" with { type: "text" };
import windowsWorkspaceMoveSource from "./windows/move.cs" with { type: "text" };
import windowsRetirementSource from "./windows/retire.cs" with { type: "text" };

export type HelperCommand = { command: string; args: string[] };

type WorkspaceMoveRequest = {
  /** The workspace folder. Paths of entries lie below it, separated by "/". */
  root: string;
  source: string;
  destination: string;
  /** As decimal texts, like all numbers here. */
  inode: string;
  device: string;
  directory: boolean;
  /**
   * The name of the private folder beside the source that holds the entry for a moment, and
   * the entry's path in it. Only Linux needs one, and not for what lies in one already.
   */
  capture: string | null;
  recovery: string | null;
};

type RetirementRequest = {
  root: string;
  relative: string;
  /** SHA-256 of the content. */
  hash: string;
  size: string;
  inode: string;
  device: string;
  capture: string;
  recovery: string;
};

/** Nothing where no helper can work safely. */
export function moveCommand(
  request: WorkspaceMoveRequest,
  platform: string,
): HelperCommand | undefined {
  if (platform === "linux") return python(linuxWorkspaceMoveSource, request);
  if (platform !== "win32") return undefined;
  return powerShell(windowsWorkspaceMoveSource, request, {
    call: "[TamwickWorkspaceMove]::Move($r.root,$r.source,$r.destination,$r.inode,$r.device,$r.directory)",
    done: '{"moved":true,"protectedBy":"windows-opened-handle-nonreplacement"}',
    failed:
      "@{moved=$false;retained=$true;error=$e.Message;nativeCode=$e.HResult}|ConvertTo-Json -Compress",
  });
}

export function retirementCommand(
  request: RetirementRequest,
  platform: string,
): HelperCommand | undefined {
  if (platform === "linux") return python(linuxRetirementSource, request);
  if (platform !== "win32") return undefined;
  return powerShell(windowsRetirementSource, request, {
    call: "[TamwickVerifiedRetirement]::Remove($r.root,$r.relative,$r.hash,$r.size,$r.inode)",
    done: '{"removed":true,"protectedBy":"windows-exclusive-handle-disposition"}',
    failed: `'{"removed":false,"retained":true}'`,
  });
}

function python(source: string, request: object): HelperCommand {
  // Isolated: neither the environment nor the user's own modules change what it does.
  return {
    command: "/usr/bin/python3",
    args: ["-I", "-c", `${common}\n\n${source}`, base64(JSON.stringify(request))],
  };
}

type PowerShellStep = {
  call: string;
  /** What is printed then. */
  done: string;
  /** The expression whose value is printed after a failure, `$e`. */
  failed: string;
};

function powerShell(
  source: string,
  request: object,
  { call, done, failed }: PowerShellStep,
): HelperCommand {
  const text = (content: string) =>
    `[Text.Encoding]::UTF8.GetString([Convert]::FromBase64String('${base64(content)}'))`;
  const script = [
    "$ErrorActionPreference='Stop'",
    "try{",
    `$r=${text(JSON.stringify(request))}|ConvertFrom-Json`,
    `Add-Type -TypeDefinition (${text(source)})`,
    call,
    `'${done}'`,
    `}catch{$e=$_.Exception;while($e.InnerException){$e=$e.InnerException};${failed};exit 2}`,
  ].join("\n");
  const windows = process.env.SystemRoot ?? "C:\\Windows";
  return {
    command: join(windows, "System32", "WindowsPowerShell", "v1.0", "powershell.exe"),
    args: ["-NoLogo", "-NoProfile", "-NonInteractive", "-Command", script],
  };
}

function base64(text: string): string {
  return Buffer.from(text).toString("base64");
}
