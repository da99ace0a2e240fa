import { createHash } from 'node:crypto'
import type { Basis } from '../../basis'
import { type ItemRow, readBody } from '../../items/rows'
import type { OutsideDocuments } from '../../local-server/outside-documents'
import { bodyText } from '../../texts/body-text'

type Needs = Basis & { outsideDocuments: OutsideDocuments }

// In a form from which it can be written anew. A text within the limit counts as read.
export async function wholeText(
  context: Needs,
  row: ItemRow,
  // By item, the marks of the texts that were read.
  readBodies: Map<string, string>,
  maxChars: number,
): Promise<string> {
  const body = readBody(context.store, row.id)
  try {
    const text = await rewritableText(context, row, body)
    if (text.length <= maxChars) readBodies.set(row.id, hashOfText(text))
    return text
  } catch (error) {
    // The page can still be read, but not be written anew.
    context.log.error('llm', error)
    return bodyText(row.type, row.body_format, body)
  }
}

export async function rewritableText(
  { outsideDocuments }: Needs,
  { body_format, type }: ItemRow,
  body: string,
): Promise<string> {
  return type === 'diagram' || body_format === 'text'
    ? bodyText(type, body_format, body)
    : outsideDocuments.convert({ to: 'rewritable', html: body })
}

export function hashOfText(text: string): string {
  return createHash('sha256').update(text).digest('base64url')
}
