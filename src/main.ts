// Which role this process plays. Only that role's code is loaded.

const args = process.argv.slice(2);

if (args.includes("--tamwick-pdf-text-worker")) {
  console.error("The text of PDF files can’t be read in this version yet.");
  process.exitCode = 1;
} else {
  const { startApplication } = await import("./application");
  await startApplication(args, import.meta.dirname);
}
