import { executeRetirement, type RunHelper } from "../run-helper";

/** What the helper finds on a disk that can't refuse to replace an entry. */
const plainDisk = `
import ctypes, errno
class PlainDisk:
    def renameat2(self, *names):
        ctypes.set_errno(errno.EINVAL)
        return -1
ctypes.CDLL = lambda *library, **options: PlainDisk()
`;

/** Runs a helper that dies, as if its power was cut, before this line that it reaches. */
export function killedAtLine(line: number, { isPlainDisk = false } = {}): RunHelper {
  return ({ command, args }, guard) => {
    const [isolated, asText, script, ...request] = args;
    const traced = `${isPlainDisk ? plainDisk : ""}
import os, sys
left = ${line}
def trace(frame, event, argument):
    global left
    if frame.f_code.co_filename != "helper":
        return None
    if event == "line":
        left -= 1
        if left == 0:
            os.kill(os.getpid(), 9)
    return trace
sys.settrace(trace)
exec(compile(${JSON.stringify(script)}, "helper", "exec"), {"__name__": "__main__"})
`;
    return executeRetirement({ command, args: [isolated!, asText!, traced, ...request] }, guard);
  };
}
