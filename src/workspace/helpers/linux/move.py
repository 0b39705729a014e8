# Moves one entry of the workspace. For a moment it is held in a private folder beside its
# old place, where it can be proven to be the right one. What lies in a private folder
# already goes straight to its new place.


def move(capture, folder, name, new_folder, new_name):
    if capture:
        capture.take(folder, name)
        folder, name = capture.folder, b"payload"
    if not is_requested(status_of(name, folder)):
        raise Refused("The source path changed during the move")
    rename(folder, name, new_folder, new_name, "Exclusive workspace move failed")


capture = folder = name = None
try:
    root = open_root("Workspace root changed or contains a link")
    folder, name = open_parent(root, request["source"])
    new_folder, new_name = open_parent(root, request["destination"])
    # Kept open, so that no other entry can get its number.
    entry = os.open(name, os.O_PATH | os.O_NOFOLLOW | os.O_CLOEXEC, dir_fd=folder)
    status = os.fstat(entry)
    is_kind = stat.S_ISDIR if request["directory"] else stat.S_ISREG
    if not is_requested(status) or not is_kind(status.st_mode):
        raise Refused("The selected file or folder changed")
    ask_to_commit("Workspace move cancelled")
    finish_first()
    if request["capture"]:
        capture = Capture(folder, request["capture"])
    move(capture, folder, name, new_folder, new_name)
    if capture:
        capture.remove()
    keep(new_folder, folder)
except BaseException as error:
    end_with(error, capture, folder, name, moved=False)
answer(moved=True, protectedBy="linux-inode-capture-and-rename-noreplace")
