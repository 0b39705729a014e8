// The switches of the application's own command line. Nothing else on it is read.

const profileSwitch = "--tamwick-profile=";
const openSwitch = "--tamwick-open";

type CommandLine = {
  /** Keeps the application's data and the workspace in this folder. */
  profile?: string | undefined;
  /** The file to open here, or in the instance that already runs. */
  file?: string | undefined;
};

export function readCommandLine(args: readonly string[]): CommandLine {
  const profile = args.find((argument) => argument.startsWith(profileSwitch));
  const open = args.indexOf(openSwitch);
  return {
    profile: profile?.slice(profileSwitch.length),
    file: open < 0 ? undefined : args[open + 1],
  };
}
