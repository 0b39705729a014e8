// The printers of Windows, through PowerShell. Untried: written from the system's
// documentation. The system itself draws the pages of the PDF, so that no other program
// has to be installed for it. The PDF comes on standard input, the rest as JSON in an
// environment variable, never in a command.

import { linesOf, runPrintProgram, type Printers } from "./printers";

const listPrinters = String.raw`
Add-Type -AssemblyName System.Drawing
[Console]::OutputEncoding = [Text.Encoding]::UTF8
[Drawing.Printing.PrinterSettings]::InstalledPrinters | ForEach-Object { [Console]::WriteLine($_) }
`;

const printPdf = String.raw`
$ErrorActionPreference = 'Stop'
Add-Type -AssemblyName System.Drawing, System.Runtime.WindowsRuntime
[void][Windows.Data.Pdf.PdfDocument, Windows.Data.Pdf, ContentType = WindowsRuntime]
[void][Windows.Storage.Streams.InMemoryRandomAccessStream, Windows.Storage.Streams, ContentType = WindowsRuntime]
$o = $env:TAMWICK_PRINT | ConvertFrom-Json

# Waits for the system's own kind of promise, with a result or without.
$waits = [WindowsRuntimeSystemExtensions].GetMethods() |
  Where-Object { $_.Name -eq 'AsTask' -and $_.GetParameters().Count -eq 1 }
function Get-Result($promise, $type) {
  $wait = $waits | Where-Object { $_.GetParameters()[0].ParameterType.Name -like 'IAsyncOperation?1' }
  $wait.MakeGenericMethod($type).Invoke($null, @($promise)).GetAwaiter().GetResult()
}
function Wait-Action($promise) {
  $wait = $waits | Where-Object { $_.GetParameters()[0].ParameterType.Name -eq 'IAsyncAction' }
  $wait.Invoke($null, @($promise)).GetAwaiter().GetResult()
}

$bytes = New-Object IO.MemoryStream
[Console]::OpenStandardInput().CopyTo($bytes)
$source = [IO.WindowsRuntimeStreamExtensions]::AsRandomAccessStream($bytes)
$pdf = Get-Result ([Windows.Data.Pdf.PdfDocument]::LoadFromStreamAsync($source)) ([Windows.Data.Pdf.PdfDocument])

$job = New-Object Drawing.Printing.PrintDocument
$job.DocumentName = $o.title
$job.PrinterSettings.PrinterName = $o.printer
$job.PrintController = New-Object Drawing.Printing.StandardPrintController # without a window
$job.OriginAtMargins = $false
$script:next = 0

# Sizes of pages are in 1/96 inch, those of paper in 1/100.
$job.add_QueryPageSettings({
  param($sender, $e)
  $size = $pdf.GetPage($script:next).Size
  $width = [int][Math]::Round([Math]::Min($size.Width, $size.Height) / 0.96)
  $height = [int][Math]::Round([Math]::Max($size.Width, $size.Height) / 0.96)
  $paper = $job.PrinterSettings.PaperSizes |
    Where-Object { [Math]::Abs($_.Width - $width) -le 4 -and [Math]::Abs($_.Height - $height) -le 4 } |
    Select-Object -First 1
  if (-not $paper) { $paper = New-Object Drawing.Printing.PaperSize('Custom', $width, $height) }
  $e.PageSettings.PaperSize = $paper
  $e.PageSettings.Landscape = $size.Width -gt $size.Height
})
$job.add_PrintPage({
  param($sender, $e)
  $page = $pdf.GetPage($script:next)
  $options = New-Object Windows.Data.Pdf.PdfPageRenderOptions
  $options.DestinationWidth = [uint32]($page.Size.Width / 96 * 300) # dots per inch
  $drawn = New-Object Windows.Storage.Streams.InMemoryRandomAccessStream
  Wait-Action ($page.RenderToStreamAsync($drawn, $options))
  $picture = [Drawing.Image]::FromStream([IO.WindowsRuntimeStreamExtensions]::AsStream($drawn))
  # The printer counts from where it can print, the page from the paper's edge.
  $left = -$e.PageSettings.HardMarginX
  $top = -$e.PageSettings.HardMarginY
  $e.Graphics.DrawImage($picture, [single]$left, [single]$top, [single]($page.Size.Width / 0.96), [single]($page.Size.Height / 0.96))
  $picture.Dispose()
  $script:next += 1
  $e.HasMorePages = $script:next -lt $pdf.PageCount
})
$job.Print()
`;

export const windowsPrinters: Printers = {
  async list() {
    return linesOf(await runScript(listPrinters));
  },
  async print({ title, pdf }, printer) {
    const environment = { TAMWICK_PRINT: JSON.stringify({ title, printer }) };
    await runScript(printPdf, { input: pdf, environment });
  },
};

function runScript(script: string, given?: Parameters<typeof runPrintProgram>[2]) {
  // PowerShell would wrap its complaint in XML.
  const told = `try {${script}} catch { [Console]::Error.Write($_.Exception.Message); exit 1 }`;
  const command = Buffer.from(told, "utf16le").toString("base64");
  // Without a format PowerShell leaves the input to the script.
  const options = ["-NoProfile", "-InputFormat", "None", "-EncodedCommand", command];
  return runPrintProgram("powershell.exe", options, given);
}
