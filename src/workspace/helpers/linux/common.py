# Begins both Linux helpers. An entry is reached from the workspace folder by folder, each
# opened without following a link, so that nobody can lead the way elsewhere. Names are
# bytes: their encoding is no business of the user's language.

import base64
import ctypes
import errno
import fcntl
import json
import os
import signal
import stat
import sys

FOLDER = os.O_RDONLY | os.O_DIRECTORY | os.O_NOFOLLOW | os.O_CLOEXEC
NO_REPLACE = 1
ENDING = {signal.SIGTERM, signal.SIGINT, signal.SIGHUP}

libc = ctypes.CDLL(None, use_errno=True)
request = json.loads(base64.b64decode(sys.argv[1]))


class Refused(Exception):
    pass


def stop(number, frame):
    raise Refused("The helper was stopped")


for each in ENDING:
    signal.signal(each, stop)


def finish_first():
    """From here on the helper can't be stopped half way."""
    signal.pthread_sigmask(signal.SIG_BLOCK, ENDING)


def open_root(refusal):
    root = request["root"].encode()
    if os.path.realpath(root) != root:
        raise Refused(refusal)
    return os.open(root, FOLDER)


def open_parent(root, path):
    """The folder of an entry, and the entry's name in it."""
    *folders, name = path.encode().split(b"/")
    folder = root
    for each in folders:
        folder = os.open(each, FOLDER, dir_fd=folder)
    return folder, name


def status_of(name, folder):
    return os.stat(name, dir_fd=folder, follow_symlinks=False)


def is_requested(status):
    return str(status.st_ino) == request["inode"] and str(status.st_dev) == request["device"]


def rename(folder, name, new_folder, new_name, refusal):
    """Never replaces an entry."""
    if libc.renameat2(folder, name, new_folder, new_name, NO_REPLACE) == 0:
        return
    try:
        rename_in_steps(folder, name, new_folder, new_name)
    except OSError as error:
        raise Refused(f"{refusal}: {error.strerror}")


def rename_in_steps(folder, name, new_folder, new_name):
    """For disks that can't refuse to replace, such as many of a network or another system."""
    if stat.S_ISDIR(status_of(name, folder).st_mode):
        if os.access(new_name, os.F_OK, dir_fd=new_folder, follow_symlinks=False):
            raise FileExistsError(errno.EEXIST, os.strerror(errno.EEXIST))
        # What comes into being there right now is safe, too: only an empty folder gives way.
        os.rename(name, new_name, src_dir_fd=folder, dst_dir_fd=new_folder)
    else:
        os.link(name, new_name, src_dir_fd=folder, dst_dir_fd=new_folder, follow_symlinks=False)
        keep_number(folder, name, new_folder, new_name)
        if os.access(name, os.F_OK, dir_fd=folder, follow_symlinks=False):
            os.unlink(name, dir_fd=folder)


def keep_number(folder, name, new_folder, new_name):
    """Some network disks number names instead of files. Only a file that is renamed keeps its number."""
    first, second = status_of(name, folder), status_of(new_name, new_folder)
    if first.st_ino != second.st_ino and first.st_mtime_ns == second.st_mtime_ns:
        os.rename(name, new_name, src_dir_fd=folder, dst_dir_fd=new_folder)  # the first may stay


def keep(*folders):
    """Makes their names outlast a power cut, where the system can do that."""
    for folder in folders:
        try:
            os.fsync(folder)
        except OSError:
            pass


class Capture:
    """A private folder, in which nobody else reaches an entry by its path."""

    def __init__(self, parent, name):
        self.parent, self.name = parent, name.encode()
        os.mkdir(self.name, 0o700, dir_fd=parent)
        self.folder = os.open(self.name, FOLDER, dir_fd=parent)

    def take(self, folder, name):
        """All at once on any disk: what others save there meanwhile comes along, or stays."""
        if libc.renameat2(folder, name, self.folder, b"payload", NO_REPLACE) == 0:
            return
        places = {"src_dir_fd": folder, "dst_dir_fd": self.folder}
        if not stat.S_ISDIR(status_of(name, folder).st_mode):
            # Only by a second name does a file get out again, and not every disk allows one.
            os.link(name, b"payload", **places, follow_symlinks=False)
            os.unlink(b"payload", dir_fd=self.folder)
        os.rename(name, b"payload", **places)

    def holds_entry(self):
        """Some disks keep removed files beside it, hidden, for as long as they are open."""
        return os.access(b"payload", os.F_OK, dir_fd=self.folder, follow_symlinks=False)

    def put_back(self, folder, name):
        """Answers whether there was something to put back, and it is in its place again."""
        if not self.holds_entry():
            return False
        try:
            rename(self.folder, b"payload", folder, name, "")
            return True
        except Refused:
            return False

    def remove(self):
        """An entry that could not be put back stays in it."""
        try:
            os.rmdir(self.name, dir_fd=self.parent)
        except OSError:
            pass


def ask_to_commit(refusal):
    print("READY", flush=True)
    if sys.stdin.readline().strip() != "COMMIT":
        raise Refused(refusal)


def answer(**result):
    print(json.dumps(result), flush=True)


def end_with(error, capture, folder, name, **result):
    """Whatever failed, the entry goes back to its place, or stays captured."""
    finish_first()
    restored = capture is not None and capture.put_back(folder, name)
    is_held = capture is not None and capture.holds_entry()
    if capture:
        capture.remove()
    recovery = request["recovery"] if is_held else None
    answer(**result, retained=True, restored=restored, recovery=recovery, error=str(error))
    sys.exit(2)
