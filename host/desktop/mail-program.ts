import { execFile } from 'node:child_process'
import type { MailProgram } from '../../backend/ports'

// Asks a Linux desktop which program it gives mail links to: it answers with an empty line when
// there is none.
export function findMailProgram(): Promise<MailProgram> {
  return new Promise(resolve =>
    execFile(
      'xdg-mime',
      ['query', 'default', 'x-scheme-handler/mailto'],
      { timeout: 3000 },
      (error, answer) => resolve(error ? 'unknown' : answer.trim() === '' ? 'absent' : 'present'),
    ),
  )
}
