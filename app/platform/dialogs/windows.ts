/*
 * Shows dialogs through a PowerShell script joined from three parts: START makes the owner window
 * and an empty $answer, one of the ASK_ parts fills $answer, and END closes the owner and prints
 * the answer as JSON. The parts share $owner and $answer, so their order is fixed. What differs
 * from question to question is gathered by given into an object whose fields the parts read from
 * $given. The printed list is parsed by read and is empty when the dialog was dismissed.
 */
import { win32 } from 'node:path';
import { powerShell } from '../commands.ts';
import type { FileKind } from './dialogs.ts';
import { isAnyFile, messageText, type DialogProgram, type Question } from './program.ts';

/**
 * Builds the filter string of the Windows Forms file dialogs, with bars both within a kind and
 * between kinds. { name: 'Film', extensions: ['mp4', 'mov'] } becomes 'Film
 * (*.mp4;*.mov)|*.mp4;*.mov'; without kinds the string is empty.
 */
function filter(kinds: readonly FileKind[] = []): string {
  return kinds
    .map(({ name, extensions }) => {
      // A single '*' among the extensions opens the whole kind to every file, whatever else it
      // lists.
      const patterns = isAnyFile(extensions) ? '*.*' : extensions.map((extension) => `*.${extension}`).join(';');
      // The patterns stand twice because the dialog shows what is before the bar and matches by
      // what is after it.
      return `${name} (${patterns})|${patterns}`;
    })
    .join('|');
}

/** What the script of a question is given. */
function given(question: Question): object {
  const { title } = question;
  if (question.ask === 'message') {
    // ASK_MESSAGE uses kind as the name of a SystemIcons member, so a new kind needs an icon of
    // that name; PowerShell ignores the case.
    return { title, text: messageText(question).replaceAll('\n', '\r\n'), kind: question.kind, buttons: question.buttons };
  }
  if (question.ask === 'save') {
    // 'C:\Films\a.mp4' gives the folder 'C:\Films' and the name 'a.mp4'.
    const { dir, base } = win32.parse(question.suggested);
    return { title, folder: dir, name: base, filter: filter(question.kinds) };
  }
  const several = question.several ?? false;
  // FolderDialog.Ask compares the folder with "" and then skips SetFolder, so an empty string
  // stands for no start folder.
  const folder = question.startIn ?? '';
  // Spreading false adds nothing, so the filter goes along only with a question for files;
  // ASK_FOLDERS reads none.
  return { title, several, folder, ...(question.ask === 'files' && { filter: filter(question.kinds) }) };
}

/**
 * The studio's window belongs to another process, so an unseen owner keeps the dialog above it.
 * Being the first window shown, it also uses up the order to start hidden that came with the process.
 */
const START = `
Add-Type -AssemblyName 'System.Windows.Forms', 'System.Drawing'
[Windows.Forms.Application]::EnableVisualStyles()
$owner = New-Object Windows.Forms.Form -Property @{
  TopMost = $true; ShowInTaskbar = $false; Opacity = 0; FormBorderStyle = 'None'; StartPosition = 'CenterScreen'
  Size = New-Object Drawing.Size 1, 1
}
$owner.Show()
$owner.Activate()
$answer = @()
`;

/**
 * Both @() and -InputObject keep the output an array. Piped in, a single path would be unrolled
 * and printed as a bare string, and read would return that string where its callers take the first
 * item of a list. One path gives ["C:\\a.mp4"], no answer gives [].
 */
const END = `
$owner.Close()
ConvertTo-Json -Compress -InputObject @($answer)
`;

/**
 * FileNames is an array already, even for one file. Any result but OK leaves $answer as the empty
 * list from START.
 */
const ASK_FILES = `
$dialog = New-Object Windows.Forms.OpenFileDialog -Property @{
  Title = $given.title; InitialDirectory = $given.folder; Filter = $given.filter; Multiselect = $given.several
}
if ($dialog.ShowDialog($owner) -eq 'OK') { $answer = $dialog.FileNames }
`;

/**
 * SaveFileDialog asks by itself before an existing file is taken, as its OverwritePrompt is on by
 * default. FileName is one string, hence the @() around it.
 */
const ASK_SAVE = `
$dialog = New-Object Windows.Forms.SaveFileDialog -Property @{
  Title = $given.title; InitialDirectory = $given.folder; Filter = $given.filter; FileName = $given.name
}
if ($dialog.ShowDialog($owner) -eq 'OK') { $answer = @($dialog.FileName) }
`;

/**
 * The ready-made folder dialog is a bare tree for a single folder; the file dialog can pick
 * folders, but only when spoken to directly. Interfaces are laid out as the system has them,
 * with a placeholder for every member that is not called.
 */
const ASK_FOLDERS = `
Add-Type -TypeDefinition @'
using System;
using System.Runtime.InteropServices;

[ComImport, Guid("dc1c5a9c-e88a-4dde-a5a1-60f82a20aef7")]
class FileOpenDialog { }

[ComImport, Guid("d57c7288-d4ad-4768-be02-9d969532d960"), InterfaceType(ComInterfaceType.InterfaceIsIUnknown)]
interface IFileOpenDialog {
  [PreserveSig] int Show(IntPtr owner);
  void SetFileTypes(); void SetFileTypeIndex(); void GetFileTypeIndex(); void Advise(); void Unadvise();
  void SetOptions(uint options);
  void GetOptions(); void SetDefaultFolder();
  void SetFolder(IShellItem folder);
  void GetFolder(); void GetCurrentSelection(); void SetFileName(); void GetFileName();
  void SetTitle([MarshalAs(UnmanagedType.LPWStr)] string title);
  void SetOkButtonLabel(); void SetFileNameLabel(); void GetResult(); void AddPlace(); void SetDefaultExtension();
  void Close(); void SetClientGuid(); void ClearClientData(); void SetFilter();
  void GetResults(out IShellItemArray items);
}

[ComImport, Guid("43826d1e-e718-42ee-bc55-a1e261c37bfe"), InterfaceType(ComInterfaceType.InterfaceIsIUnknown)]
interface IShellItem {
  void BindToHandler(); void GetParent();
  void GetDisplayName(uint form, [MarshalAs(UnmanagedType.LPWStr)] out string name);
}

[ComImport, Guid("b63ea76d-1f85-456f-a19c-48159efa858b"), InterfaceType(ComInterfaceType.InterfaceIsIUnknown)]
interface IShellItemArray {
  void BindToHandler(); void GetPropertyStore(); void GetPropertyDescriptionList(); void GetAttributes();
  void GetCount(out uint count);
  void GetItemAt(uint index, out IShellItem item);
}

public static class FolderDialog {
  const uint PickFolders = 0x20, RealFoldersOnly = 0x40, Several = 0x200, PathForm = 0x80058000;
  const int Cancelled = unchecked((int)0x800704c7);

  [DllImport("shell32.dll", CharSet = CharSet.Unicode, PreserveSig = false)]
  static extern void SHCreateItemFromParsingName(string path, IntPtr context, ref Guid kind, out IShellItem item);

  public static string[] Ask(IntPtr owner, string title, string folder, bool several) {
    var dialog = (IFileOpenDialog)new FileOpenDialog();
    dialog.SetOptions(PickFolders | RealFoldersOnly | (several ? Several : 0));
    dialog.SetTitle(title);
    if (folder != "") {
      IShellItem start;
      var kind = typeof(IShellItem).GUID;
      SHCreateItemFromParsingName(folder, IntPtr.Zero, ref kind, out start);
      dialog.SetFolder(start);
    }
    int result = dialog.Show(owner);
    if (result == Cancelled) return new string[0];
    Marshal.ThrowExceptionForHR(result);
    IShellItemArray items;
    dialog.GetResults(out items);
    uint count;
    items.GetCount(out count);
    var paths = new string[count];
    for (uint i = 0; i < count; i++) {
      IShellItem item;
      items.GetItemAt(i, out item);
      item.GetDisplayName(PathForm, out paths[i]);
    }
    return paths;
  }
}
'@
$answer = [FolderDialog]::Ask($owner.Handle, $given.title, $given.folder, $given.several)
`;

/** The system's own message box knows no captions but its own. */
const ASK_MESSAGE = `
$form = New-Object Windows.Forms.Form -Property @{
  Text = $given.title; TopMost = $true; StartPosition = 'CenterScreen'; FormBorderStyle = 'FixedDialog'
  MaximizeBox = $false; MinimizeBox = $false; AutoSize = $true; AutoSizeMode = 'GrowAndShrink'
  Font = [Drawing.SystemFonts]::MessageBoxFont
}
$rows = New-Object Windows.Forms.TableLayoutPanel -Property @{
  AutoSize = $true; ColumnCount = 2; Padding = New-Object Windows.Forms.Padding 12
}
$icon = New-Object Windows.Forms.PictureBox -Property @{
  SizeMode = 'AutoSize'; Image = [Drawing.SystemIcons]::($given.kind).ToBitmap()
}
$text = New-Object Windows.Forms.Label -Property @{
  Text = $given.text; AutoSize = $true; UseMnemonic = $false; MaximumSize = New-Object Drawing.Size 560, 0
  Margin = New-Object Windows.Forms.Padding 12, 6, 6, 18
}
$buttons = New-Object Windows.Forms.FlowLayoutPanel -Property @{ AutoSize = $true; Anchor = 'Right' }
$rows.Controls.Add($icon, 0, 0)
$rows.Controls.Add($text, 1, 0)
$rows.Controls.Add($buttons, 1, 1)
$form.Controls.Add($rows)
foreach ($caption in $given.buttons) {
  $button = New-Object Windows.Forms.Button -Property @{ Text = $caption; AutoSize = $true; UseMnemonic = $false }
  $button.Add_Click({ $form.Tag = $this.Text; $form.Close() })
  $buttons.Controls.Add($button)
}
$form.AcceptButton = $buttons.Controls[0]
$form.CancelButton = $buttons.Controls[0]
[void]$form.ShowDialog($owner)
if ($form.Tag) { $answer = @($form.Tag) }
`;

/**
 * The keys are the values of ask, so a new sort of question needs its script here before the
 * lookup in command can find one.
 */
const SCRIPTS = { files: ASK_FILES, folders: ASK_FOLDERS, save: ASK_SAVE, message: ASK_MESSAGE };

export const windowsDialogs = (env: NodeJS.ProcessEnv): DialogProgram => ({
  // The parts are joined exactly as written. ASK_FOLDERS holds a here-string whose closing '@ must
  // begin its line, so indenting that script would break it.
  command: (question) => powerShell(env, START + SCRIPTS[question.ask] + END, given(question)),
  read({ code, output, errors }) {
    // The exit code is checked before the output is parsed, since a script that failed may have
    // printed no JSON. The throw makes systemDialogs note the trouble and report that the dialog
    // could not be shown, unless the question was aborted.
    if (code !== 0) throw new Error(errors);
    return JSON.parse(output) as string[];
  },
});
