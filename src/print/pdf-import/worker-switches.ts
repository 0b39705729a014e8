// The command line of the program that reads a PDF.

export const workerSwitch = "--tamwick-pdf-text-worker";
/** The rest is the absolute path of a folder of its own. */
export const profileSwitch = "--tamwick-pdf-profile=";
