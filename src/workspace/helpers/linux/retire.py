# Removes one file whose content is safe elsewhere. While its content is proven, a lease
# tells when another program wants to write to it, and a private folder keeps it out of
# reach. Whatever fails, it goes back to its place.

import hashlib

is_wanted = False


def note_writer(number, frame):
    global is_wanted
    is_wanted = True


def is_protected():
    return not is_wanted and fcntl.fcntl(file, fcntl.F_GETLEASE) == fcntl.F_RDLCK


def digest():
    content = hashlib.sha256()
    while chunk := os.read(file, 1024 * 1024):
        content.update(chunk)
        if is_wanted:
            raise Refused("Another writer requested this file; retained")
    return content.hexdigest()


def content_of(status):
    return status.st_size, status.st_mtime_ns, status.st_ctime_ns


capture = folder = name = None
try:
    signal.signal(signal.SIGIO, note_writer)
    root = open_root("Move folder changed or contains a link")
    folder, name = open_parent(root, request["relative"])
    file = os.open(name, os.O_RDONLY | os.O_NOFOLLOW | os.O_NONBLOCK | os.O_CLOEXEC, dir_fd=folder)
    status = os.fstat(file)
    if (
        not stat.S_ISREG(status.st_mode)
        or status.st_nlink != 1
        or not is_requested(status)
        or str(status.st_size) != request["size"]
    ):
        raise Refused("Local file identity changed or has additional links; retained")
    try:
        fcntl.fcntl(file, fcntl.F_SETOWN, os.getpid())
        fcntl.fcntl(file, fcntl.F_SETLEASE, fcntl.F_RDLCK)
    except OSError as error:
        raise Refused(f"Exclusive read protection is unavailable; retained: {error}")
    if not is_protected():
        raise Refused("Exclusive read protection is unavailable; retained")

    capture = Capture(root, request["capture"])
    capture.take(folder, name)
    captured = status_of(b"payload", capture.folder)
    if not stat.S_ISREG(captured.st_mode) or not is_requested(captured):
        raise Refused("Path changed during retirement; captured file preserved")
    if (
        digest() != request["hash"]
        or content_of(os.fstat(file)) != content_of(captured)
        or not is_protected()
    ):
        raise Refused("Local file changed or write protection expired; retained")
    refusal = "Move was cancelled or another writer requested the file; retained"
    ask_to_commit(refusal)
    finish_first()
    if not is_protected():
        raise Refused(refusal)
    os.unlink(b"payload", dir_fd=capture.folder)
    capture.remove()
except BaseException as error:
    end_with(error, capture, folder, name, removed=False)
answer(removed=True, protectedBy="linux-read-lease-and-private-inode-capture")
