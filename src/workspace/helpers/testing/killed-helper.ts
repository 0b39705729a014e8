import { executeRetirement, type RunHelper } from "../run-helper";

/** Runs a helper that dies, as if its power was cut, before this line that it reaches. */
export function killedAtLine(line: number): RunHelper {
  return ({ command, args }, guard) => {
    const [isolated, asText, script, ...request] = args;
    const traced = `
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
