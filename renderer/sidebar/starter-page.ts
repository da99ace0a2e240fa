import { flushSync } from 'react-dom'
import { createOperations } from '../items'

// A new project opens with its first page. It is made when the dialog that made the
// project closes.

// `writeHeldKeys`: what is typed since the name was given is for that page.
let made: { projectId: string; writeHeldKeys(): void } | null = null

export function armStarterPage(projectId: string, writeHeldKeys: () => void): void {
  made = { projectId, writeHeldKeys }
}

export function closeAndCreateStarterPage(close: () => void): void {
  const project = made
  made = null
  if (!project) {
    close()
    return
  }
  // The dialog is gone before the editor appears: it would keep the keyboard.
  flushSync(close)
  void createOperations.createInProject('note', project.projectId, null)
  project.writeHeldKeys()
}
