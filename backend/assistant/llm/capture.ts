/*
 * Writes a captured message down as a note and answers like the chat does, with no model asked.
 * Without a project it creates nothing and says that one is needed.
 */
import { type Capture, capturePreview } from '../../../shared/assistant/capture'
import type { ChatResponse } from '../../../shared/assistant/schemas'
import { t } from '../../../shared/translate'
import type { Basis } from '../../basis'
import { createItem } from '../../items/create'

// What is only to be written down needs no model.
export async function capture(
  context: Basis,
  { body, titleBase }: Capture,
  projectId: string | undefined,
): Promise<ChatResponse> {
  const { uiLocale } = context.settings.onDevice()
  if (!projectId) {
    return { content: t(uiLocale, 'llmTrouble.noteNeedsProject'), actions: [], sources: [] }
  }
  const { textToDocument } = await import('../../texts/text-to-document')
  const { id, title } = createItem(context, {
    type: 'note',
    title: `${titleBase}: ${capturePreview(body)}`,
    project_id: projectId,
    body: textToDocument({ text: body, language: 'plain', isPinned: false }),
  })
  // The new note is the answer's one source, and its id also stands in the text.
  return { content: t(uiLocale, 'llmTrouble.noted', { title, id }), actions: [], sources: [id] }
}
