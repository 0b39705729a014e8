// Moves one entry of the workspace through the handle under which it was proven to be the
// right one. Meanwhile no folder on the way can be renamed, removed or replaced by a link.

using System;
using System.Collections.Generic;
using System.ComponentModel;
using System.IO;
using System.Runtime.InteropServices;
using System.Text;
using Microsoft.Win32.SafeHandles;

public static class TamwickWorkspaceMove {
  const uint Delete = 0x10000, Traverse = 0x20, ReadAttributes = 0x80;
  const uint ShareRead = 1, ShareWrite = 2;
  const uint OpenExisting = 3;
  const uint WithoutFollowing = 0x02000000 | 0x00200000; // backup semantics, open reparse point
  const int FileRenameInformation = 10;
  const int LongestPath = 32767;

  [StructLayout(LayoutKind.Sequential)]
  struct Information {
    public uint Attributes;
    public System.Runtime.InteropServices.ComTypes.FILETIME Created, Accessed, Written;
    public uint Volume, SizeHigh, SizeLow, Links, IndexHigh, IndexLow;
  }

  [StructLayout(LayoutKind.Sequential)]
  struct StatusBlock { public IntPtr Status, Information; }

  [DllImport("kernel32.dll", CharSet = CharSet.Unicode, SetLastError = true)]
  static extern SafeFileHandle CreateFileW(string name, uint access, uint share, IntPtr security, uint disposition, uint flags, IntPtr template);

  [DllImport("kernel32.dll", SetLastError = true)]
  static extern bool GetFileInformationByHandle(SafeFileHandle file, out Information information);

  [DllImport("kernel32.dll", CharSet = CharSet.Unicode, SetLastError = true)]
  static extern uint GetFinalPathNameByHandleW(SafeFileHandle file, StringBuilder path, uint length, uint flags);

  [DllImport("ntdll.dll")]
  static extern int NtSetInformationFile(SafeFileHandle file, out StatusBlock status, IntPtr information, uint length, int kind);

  [DllImport("ntdll.dll")]
  static extern int RtlNtStatusToDosError(int status);

  public static void Move(string root, string source, string destination, string inode, string device, bool directory) {
    bool isDriveFolder = root.Length >= 3 && root[1] == ':' && root[2] == '\\'
      && Path.GetFullPath(root).TrimEnd('\\') == root.TrimEnd('\\');
    if (IntPtr.Size != 8 || !isDriveFolder)
      throw new InvalidOperationException("Use a regular local drive workspace.");
    string from = Absolute(root, source), to = Absolute(root, destination);
    var opened = new List<SafeFileHandle>();
    try {
      ProtectFolders(Parent(from), opened);
      ProtectFolders(Parent(to), opened);
      SafeFileHandle entry = Open(from, Delete | ReadAttributes, ShareRead, "source", opened);
      Information found = Look(entry);
      ulong index = ((ulong)found.IndexHigh << 32) | found.IndexLow;
      if (IsLink(found) || IsFolder(found) != directory || index.ToString() != inode || found.Volume.ToString() != device)
        throw new InvalidOperationException("The selected file or folder changed.");
      SafeFileHandle target = OpenFolder(Parent(to), opened);

      Console.WriteLine("READY");
      if (Console.ReadLine() != "COMMIT") throw new InvalidOperationException("Workspace move cancelled.");
      Rename(entry, target, to.Substring(to.LastIndexOf('\\') + 1));
    } finally {
      opened.Reverse();
      foreach (SafeFileHandle each in opened) each.Dispose();
    }
  }

  static string Absolute(string root, string relative) {
    return root.TrimEnd('\\') + "\\" + relative.Replace('/', '\\');
  }

  /// Unlike the system's own function, this takes paths of any length. Nothing above a drive.
  static string Parent(string path) {
    int end = path.LastIndexOf('\\');
    if (end == path.Length - 1) return null;
    return path.Substring(0, end == 2 ? 3 : end);
  }

  /// From the drive's root down to the folder itself.
  static void ProtectFolders(string folder, List<SafeFileHandle> opened) {
    string parent = Parent(folder);
    if (parent != null) ProtectFolders(parent, opened);
    OpenFolder(folder, opened);
  }

  static SafeFileHandle OpenFolder(string folder, List<SafeFileHandle> opened) {
    SafeFileHandle handle = Open(folder, ReadAttributes | Traverse, ShareRead | ShareWrite, "ancestor directory", opened);
    Information found = Look(handle);
    if (!IsFolder(found) || IsLink(found))
      throw new InvalidOperationException("A workspace ancestor changed or contains a link.");
    return handle;
  }

  static SafeFileHandle Open(string path, uint access, uint share, string what, List<SafeFileHandle> opened) {
    string full = "\\\\?\\" + path;
    SafeFileHandle handle = CreateFileW(full, access, share, IntPtr.Zero, OpenExisting, WithoutFollowing, IntPtr.Zero);
    if (handle.IsInvalid)
      throw new InvalidOperationException("Cannot protect the selected " + what + " (Windows error " + Marshal.GetLastWin32Error() + ").");
    opened.Add(handle);
    var final = new StringBuilder(LongestPath);
    uint length = GetFinalPathNameByHandleW(handle, final, LongestPath, 0);
    if (length == 0 || length >= LongestPath || !string.Equals(final.ToString(), full, StringComparison.OrdinalIgnoreCase))
      throw new InvalidOperationException("A workspace path changed or passed through a link.");
    return handle;
  }

  static Information Look(SafeFileHandle handle) {
    Information found;
    if (!GetFileInformationByHandle(handle, out found)) throw new Win32Exception();
    return found;
  }

  static bool IsFolder(Information found) { return (found.Attributes & 0x10) != 0; }
  static bool IsLink(Information found) { return (found.Attributes & 0x400) != 0; }

  /// FILE_RENAME_INFORMATION as 64-bit Windows lays it out: whether to replace (never), the
  /// new folder at 8, the length of the name in bytes at 16, and the name at 20.
  static void Rename(SafeFileHandle entry, SafeFileHandle folder, string name) {
    byte[] letters = Encoding.Unicode.GetBytes(name);
    int size = 24 + letters.Length;
    IntPtr record = Marshal.AllocHGlobal(size);
    try {
      Marshal.Copy(new byte[size], 0, record, size);
      Marshal.WriteIntPtr(record, 8, folder.DangerousGetHandle());
      Marshal.WriteInt32(record, 16, letters.Length);
      Marshal.Copy(letters, 0, IntPtr.Add(record, 20), letters.Length);
      StatusBlock status;
      int result = NtSetInformationFile(entry, out status, record, (uint)size, FileRenameInformation);
      if (result < 0) throw new Win32Exception(RtlNtStatusToDosError(result));
    } finally {
      Marshal.FreeHGlobal(record);
    }
  }
}
