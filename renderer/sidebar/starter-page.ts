import { flushSync } from 'react-dom'
import { createOperations } from '../items'

// A new project opens with its first page. It is made when the dialog that made the
// project closes.

let newProjectId: string | null = null

export function armStarterPage(projectId: string): void {
  newProjectId = projectId
}

export function closeAndCreateStarterPage(close: () => void): void {
  const projectId = newProjectId
  newProjectId = null
  if (!projectId) {
    close()
    return
  }
  // The dialog is gone before the editor appears: it would keep the keyboard.
  flushSync(close)
  void createOperations.createInProject('note', projectId, null)
}
