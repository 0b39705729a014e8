import { executeRetirement, type RunHelper } from "../run-helper";

/** What the helper finds on a disk that can't refuse to replace an entry. Each says so in its own way. */
const plainDisk = `
import ctypes, errno
class PlainDisk:
    def renameat2(self, *names):
        ctypes.set_errno(errno.ENOTSUP)
        return -1
ctypes.CDLL = lambda *library, **options: PlainDisk()
`;

/** Such a disk behind SSH numbers names instead of files. */
const numberedNames = `
import os, shutil
def link(name, new_name, src_dir_fd, dst_dir_fd, **options):
    places = [(src_dir_fd, name), (dst_dir_fd, new_name)]
    shutil.copy2(*[f"/proc/self/fd/{folder}/{os.fsdecode(each)}" for folder, each in places])
os.link = link
`;

/** Another has no hard links, or refuses them for a colleague's file. */
const noLinks = `
import os
def link(*names, **options):
    raise PermissionError(errno.EPERM, os.strerror(errno.EPERM))
os.link = link
`;

/** Others hide a removed file in its folder until it is closed. */
const hiddenFiles = `
import atexit, os
unlink = os.unlink
def hide(name, dir_fd):
    hidden = b".hidden" + os.urandom(4).hex().encode()
    os.rename(name, hidden, src_dir_fd=dir_fd, dst_dir_fd=dir_fd)
    atexit.register(unlink, hidden, dir_fd=dir_fd)
os.unlink = hide
`;

/** Runs a helper that finds its disk like that. */
const onPlainDisk =
  (more: string): RunHelper =>
  ({ command, args }, guard) => {
    const [isolated, asText, script, ...request] = args;
    const onDisk = plainDisk + more + script!;
    return executeRetirement({ command, args: [isolated!, asText!, onDisk, ...request] }, guard);
  };

export const withNumberedNames = onPlainDisk(numberedNames);
export const withoutLinks = onPlainDisk(noLinks);
export const withHiddenFiles = onPlainDisk(hiddenFiles);

/** Runs a helper on a plain disk, where another program saves a file before this change of its own. */
export function savedAtChange(change: number, file: string, text: string): RunHelper {
  return onPlainDisk(`
import os, sys
left = ${change}
def save(event, argument):
    global left
    if event not in ("os.link", "os.rename", "os.remove"):
        return
    left -= 1
    if left == 0:
        with open(${JSON.stringify(`${file}.new`)}, "w") as new:
            new.write(${JSON.stringify(text)})
        os.rename(${JSON.stringify(`${file}.new`)}, ${JSON.stringify(file)})
sys.addaudithook(save)
`);
}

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
