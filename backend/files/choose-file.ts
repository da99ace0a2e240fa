import { lstatSync } from 'node:fs'
import { basename } from 'node:path'
import type { Basis, Sender } from '../basis'
import { exportFileName } from './export-file-name'
import type { ReplaceQuestions } from './replace-questions'

type Needs = Basis & { replaceQuestions: ReplaceQuestions }

// Where the user wants a file. What lies there may be replaced. Null: he cancelled.
export async function chooseFile(
  { host: { dialogs }, replaceQuestions }: Needs,
  sender: Sender,
  suggestedName: string,
  // That any name gets: "Архив 12.2026" has none.
  extension = '',
): Promise<string | null> {
  const chosen = await dialogs.saveFile(exportFileName(suggestedName))
  if (!chosen) return null
  const path = chosen.toLowerCase().endsWith(extension) ? chosen : chosen + extension
  const wasAsked = dialogs.asksToReplace && path === chosen
  if (wasAsked || !isThere(path)) return path
  const question = { kind: 'file', name: basename(path) } as const
  return (await replaceQuestions.ask(sender.id, question)) && path
}

export function isThere(path: string): boolean {
  return lstatSync(path, { throwIfNoEntry: false }) !== undefined
}
