// Removes one file whose content is safe elsewhere. From the proof of its content to its end
// nobody can write to it, nor rename or remove it or a folder on the way.

using System;
using System.Collections.Generic;
using System.ComponentModel;
using System.IO;
using System.Runtime.InteropServices;
using System.Security.Cryptography;
using Microsoft.Win32.SafeHandles;

public static class TamwickVerifiedRetirement {
  const uint Read = 0x80000000, Delete = 0x10000;
  const uint ShareRead = 1;
  const uint OpenExisting = 3;
  const uint BackupSemantics = 0x02000000, OpenReparsePoint = 0x00200000;
  const int FileDispositionInfo = 4;
  const string Changed = "Local file changed; retained.";

  [StructLayout(LayoutKind.Sequential)]
  struct Information {
    public uint Attributes;
    public System.Runtime.InteropServices.ComTypes.FILETIME Created, Accessed, Written;
    public uint Volume, SizeHigh, SizeLow, Links, IndexHigh, IndexLow;
  }

  [DllImport("kernel32.dll", CharSet = CharSet.Unicode, SetLastError = true)]
  static extern SafeFileHandle CreateFileW(string name, uint access, uint share, IntPtr security, uint disposition, uint flags, IntPtr template);

  [DllImport("kernel32.dll", SetLastError = true)]
  static extern bool GetFileInformationByHandle(SafeFileHandle file, out Information information);

  [DllImport("kernel32.dll", SetLastError = true)]
  static extern bool SetFileInformationByHandle(SafeFileHandle file, int kind, ref byte remove, uint length);

  public static void Remove(string root, string relative, string hash, string expectedSize, string expectedInode) {
    bool isDriveFolder = root.Length >= 3 && root[1] == ':' && root[2] == '\\'
      && Path.GetFullPath(root).TrimEnd('\\') == root.TrimEnd('\\');
    if (!isDriveFolder) throw new InvalidOperationException("Use a regular local drive folder for verified moves.");
    string path = root.TrimEnd('\\') + "\\" + relative.Replace('/', '\\');
    var folders = new List<SafeFileHandle>();
    try {
      ProtectFolders(Parent(path), folders);
      using (SafeFileHandle file = Open(path, Read | Delete, OpenReparsePoint))
      // Open to the end: it closes the file with itself.
      using (var content = new FileStream(file, FileAccess.Read, 64 * 1024)) {
        Information found = Look(file);
        bool isPlainFile = (found.Attributes & (0x400 | 0x10)) == 0 && found.Links == 1;
        if (!isPlainFile || Size(found) != expectedSize || Index(found) != expectedInode)
          throw new InvalidOperationException("Local file identity changed or has additional links; retained.");
        if (Digest(content) != hash) throw new InvalidOperationException(Changed);
        Information after = Look(file);
        if (Size(after) != expectedSize || Index(after) != expectedInode) throw new InvalidOperationException(Changed);

        Console.WriteLine("READY");
        if (Console.ReadLine() != "COMMIT") throw new InvalidOperationException("Move was cancelled; retained.");
        byte remove = 1;
        if (!SetFileInformationByHandle(file, FileDispositionInfo, ref remove, 1)) throw new Win32Exception();
      }
    } finally {
      folders.Reverse();
      foreach (SafeFileHandle each in folders) each.Dispose();
    }
  }

  /// Unlike the system's own function, this takes paths of any length. Nothing above a drive.
  static string Parent(string path) {
    int end = path.LastIndexOf('\\');
    if (end == path.Length - 1) return null;
    return path.Substring(0, end == 2 ? 3 : end);
  }

  /// From the drive's root down to the folder itself.
  static void ProtectFolders(string folder, List<SafeFileHandle> folders) {
    string parent = Parent(folder);
    if (parent != null) ProtectFolders(parent, folders);
    SafeFileHandle handle = Open(folder, Read, BackupSemantics | OpenReparsePoint);
    folders.Add(handle);
    if ((Look(handle).Attributes & (0x400 | 0x10)) != 0x10)
      throw new InvalidOperationException("Move folder contains a link or changed.");
  }

  static SafeFileHandle Open(string path, uint access, uint flags) {
    SafeFileHandle handle = CreateFileW("\\\\?\\" + path, access, ShareRead, IntPtr.Zero, OpenExisting, flags, IntPtr.Zero);
    if (handle.IsInvalid) throw new Win32Exception();
    return handle;
  }

  static Information Look(SafeFileHandle handle) {
    Information found;
    if (!GetFileInformationByHandle(handle, out found)) throw new Win32Exception();
    return found;
  }

  static string Size(Information found) { return (((ulong)found.SizeHigh << 32) | found.SizeLow).ToString(); }
  static string Index(Information found) { return (((ulong)found.IndexHigh << 32) | found.IndexLow).ToString(); }

  static string Digest(Stream content) {
    using (SHA256 algorithm = SHA256.Create())
      return BitConverter.ToString(algorithm.ComputeHash(content)).Replace("-", "").ToLowerInvariant();
  }
}
