// System dialogs on Windows, through PowerShell. Untried: written from the system's
// documentation. Texts travel as JSON in an environment variable, never in a command.

import type { FileFilter } from "../shell";
import type { DialogProgram } from "./dialog-program";
import { DialogFailed, runDialog } from "./run-dialog";

const script = String.raw`
$ErrorActionPreference = 'Stop'
Add-Type -AssemblyName System.Windows.Forms
[Windows.Forms.Application]::EnableVisualStyles()
$o = $env:TAMWICK_DIALOG | ConvertFrom-Json
$owner = New-Object Windows.Forms.Form -Property @{ TopMost = $true }
$answer = $null
if ($o.kind -eq 'files' -or $o.kind -eq 'target') {
  if ($o.kind -eq 'files') {
    $d = New-Object Windows.Forms.OpenFileDialog
    $d.Multiselect = [bool]$o.several
  } else {
    $d = New-Object Windows.Forms.SaveFileDialog
    $d.FileName = $o.name
    $d.AddExtension = $false
  }
  $d.Title = $o.title
  $d.InitialDirectory = $o.folder
  $d.Filter = $o.filter
  if ($d.ShowDialog($owner) -eq 'OK') { $answer = @($d.FileNames) }
} else {
  $f = New-Object Windows.Forms.Form -Property @{
    Text = $o.title; TopMost = $true; AutoSize = $true; AutoSizeMode = 'GrowAndShrink'
    StartPosition = 'CenterScreen'; FormBorderStyle = 'FixedDialog'; MaximizeBox = $false
  }
  $rows = New-Object Windows.Forms.FlowLayoutPanel -Property @{
    FlowDirection = 'TopDown'; AutoSize = $true; Padding = 12
  }
  $rows.Controls.Add((New-Object Windows.Forms.Label -Property @{
    Text = $o.message; AutoSize = $true; MaximumSize = '460,0'; UseMnemonic = $false
  }))
  $buttons = New-Object Windows.Forms.FlowLayoutPanel -Property @{ AutoSize = $true }
  $script:pressed = $o.cancel
  for ($i = 0; $i -lt $o.buttons.Count; $i++) {
    $b = New-Object Windows.Forms.Button -Property @{
      Text = $o.buttons[$i]; Tag = $i; AutoSize = $true; UseMnemonic = $false
    }
    $b.Add_Click({ $script:pressed = $this.Tag; $f.Close() })
    $buttons.Controls.Add($b)
    if ($i -eq $o.default) { $f.AcceptButton = $b }
    if ($i -eq $o.cancel) { $f.CancelButton = $b }
  }
  $rows.Controls.Add($buttons)
  $f.Controls.Add($rows)
  [void]$f.ShowDialog($owner)
  $answer = $script:pressed
}
[Console]::Out.Write([Convert]::ToBase64String(
  [Text.Encoding]::UTF8.GetBytes((ConvertTo-Json -Compress @{ answer = $answer }))))
`;

async function show<Answer>(options: object): Promise<Answer | null> {
  const { code, output } = await runDialog(
    "powershell.exe",
    ["-NoProfile", "-STA", "-EncodedCommand", Buffer.from(script, "utf16le").toString("base64")],
    { environment: { TAMWICK_DIALOG: JSON.stringify(options) } },
  );
  if (code !== 0 || !output) throw new DialogFailed("PowerShell failed.");
  return JSON.parse(Buffer.from(output, "base64").toString()).answer;
}

export const windowsDialogs: DialogProgram = {
  async chooseFiles({ title, several, folder = "", filters }) {
    const options = { kind: "files", title, several, folder, filter: filterText(filters) };
    return (await show<string[]>(options)) ?? undefined;
  },
  async chooseTarget({ title, path, filters }) {
    const [, folder, name] = /^(.*)[\\/](.*)$/s.exec(path) ?? ["", "", path];
    const options = { kind: "target", title, folder, name, filter: filterText(filters) };
    return (await show<string[]>(options))?.[0];
  },
  async ask({ title, message, detail, buttons, defaultButton, cancelButton }) {
    const text = detail ? `${message}\r\n\r\n${detail}` : message;
    const options = { title, message: text, buttons, default: defaultButton, cancel: cancelButton };
    return (await show<number>({ kind: "question", ...options })) ?? cancelButton;
  },
  async showError({ title, message }) {
    await show({ kind: "question", title, message, buttons: ["OK"], default: 0, cancel: 0 });
  },
};

const filterText = (filters: FileFilter[] = []) =>
  filters
    .map(({ name, extensions }) => `${name}|${extensions.map((e) => `*.${e}`).join(";")}`)
    .join("|");
