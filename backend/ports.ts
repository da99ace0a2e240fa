import type { BuildInfo } from '../shared/app/build-info'
import type { SystemEntryState } from '../shared/channels/system-entries'

// What the backend asks of the program around it. The host gives the real
// window and desktop, tests give recorded answers.
export interface HostPorts {
  window: WindowPort
  capture: CapturePort
  desktop: DesktopPort
  clipboard: ClipboardPort
  dialogs: DialogPort
  // Absent: the program can't show notices, and its window counts as seen.
  notices?: NoticePort
  paper: PaperPort
  // Absent: the system keeps no secrets for its users.
  keyStore?: KeyStorePort
  // Absent: the system has no such list, or none that the program can write.
  autostart?: SystemEntryPort
  osOpenWith?: SystemEntryPort
  build: BuildInfo
  // Where the makers of this build take reports about problems. Null: nowhere.
  reports: ReportAddress | null
}

// Where the system keeps secrets of the user who is logged in. It can refuse at any time.
export interface KeyStorePort {
  // Null: there is none by that name, or it isn't given out.
  read(name: string): Promise<string | null>
  // False: it was not taken.
  write(name: string, secret: string): Promise<boolean>
  remove(name: string): Promise<void>
}

export interface ReportAddress {
  email: string
  // Takes them by POST. Absent: they come by mail only.
  service?: string | undefined
}

// The program's place in a list of the system.
export interface SystemEntryPort {
  read(): Promise<SystemEntryState>
  write(enabled: boolean): Promise<void>
}

// The main window. Without one (a plain browser shows the pages) every method
// resolves and changes nothing.
export interface WindowPort {
  show(): Promise<void>
  minimize(): Promise<void>
  toggleMaximize(): Promise<void>
  isMaximized(): Promise<boolean>
  // The same road as the window's own close button.
  close(): Promise<void>
  setZoom(factor: number): Promise<void>
  // Gives the pressed mouse a file of the disk to drag out. The file need not be there
  // before the drag has begun.
  dragOut(path: string): Promise<DragOutcome>
  // Its page begins to draw, or has done so: what takes for ever is ended.
  limitDrawing(isDrawing: boolean): Promise<void>
  // Cancels the browser's own dialogs, a print preview say. Behind them the page stands still and
  // goes on showing what it shows.
  closeDialogs(): Promise<void>
}

// The window for a quick note. Where no window can be shown, nothing happens.
export interface CapturePort {
  show(): Promise<void>
  hide(): Promise<void>
  // What opens it from outside: a program and its arguments.
  command: readonly string[]
}

// "released": the button went up without a drag. "unable": no window of ours shows the page.
export type DragOutcome = 'begun' | 'released' | 'unable'

// The system's clipboard, which is reached through a page that has the focus.
export interface ClipboardPort {
  // Adds a picture as PNG to the text that this page has just copied. The page loads it
  // from the address, and logs a failure.
  addPicture(pageId: string, address: string): void
}

// The system's dialogs for files. They answer full paths, after minutes perhaps, and null when
// the user cancels.
export interface DialogPort {
  // Where to write. Nothing is written yet, and what lies there is as it was.
  saveFile(name: string): Promise<string | null>
  // Whether that dialog asks by itself before it answers a file that is there.
  asksToReplace: boolean
  // None given: any file.
  openFile(extensions: readonly string[]): Promise<string | null>
  openFolder(): Promise<string | null>
  // A question that is answered by yes or no. Null: there is no way to ask.
  confirm(question: string): Promise<boolean | null>
}

// Stored pages as others see them. Their HTML is clean, and `PaperPage` names its pictures by paths
// of the local server. No script runs in it, and nothing else is loaded.
export interface PaperPort {
  // Rejects with a UserError when there is no browser to draw with.
  draw(page: PaperPage, form: 'pdf' | 'png'): Promise<Uint8Array>
  // Shows the dialog of the system, and resolves when it has closed.
  print(page: PaperPage): Promise<void>
}

export interface PaperPage {
  title: string
  html: string
}

// Notices of the system, without a sound.
export interface NoticePort {
  // Whether the main window has the keyboard. Any other can lie behind another program, or on another
  // desktop. Null: there is none of ours. Pages in other browsers tell by themselves, as long as one is
  // in front.
  isWindowFocused(): Promise<boolean | null>
  // `open` is the word on its button. Answers whether the system took it. Aborted by `gone`, it is taken
  // away again.
  show(
    notice: { title: string; text: string; open: string },
    onClick: () => void,
    gone: AbortSignal,
  ): Promise<boolean>
  // Those that are still in the system's list.
  removeAll(): void
}

// Programs of the desktop. Each takes one argument that is handed over as it
// is, never through a shell, and answers whether the desktop took it.
export interface DesktopPort {
  openUrl(url: string): Promise<boolean>
  openPath(path: string): Promise<boolean>
  showInFolder(path: string): Promise<boolean>
  mailProgram(): Promise<MailProgram>
}

// "absent" only when the system surely has none.
export type MailProgram = 'absent' | 'present' | 'unknown'
