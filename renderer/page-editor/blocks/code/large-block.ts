import { NOTE_CODE_BLOCK_ESCALATE_CHARS } from '../../../../shared/limits'
import { box, createSmallToolbarButton, nameControl, textButton } from '../../../text-editor'
import { translateCached as t } from '../../../ui'

// So long a text is checked no more while one writes, and had better be a page of its own.
export function isLargeBlock(length: number): boolean {
  return length > NOTE_CODE_BLOCK_ESCALATE_CHARS
}

// Offers it, until the user waves it away.
export function createEscalateChip(convertToPage: () => void): HTMLElement {
  const text = document.createElement('span')
  text.className = 'note-code-escalate-text'
  text.textContent = t('noteCode.escalateText')
  const move = textButton('note-code-escalate-btn', t('noteCode.escalateBtn'))
  nameControl(move, t('noteCode.escalateBtnTip'))
  move.addEventListener('click', convertToPage)
  const dismiss = createSmallToolbarButton(
    'escalate-dismiss',
    t('noteCode.escalateDismissTip'),
    '×',
  )
  dismiss.ariaLabel = t('noteCode.escalateDismissAria')
  const chip = box('note-code-escalate', text, move, dismiss)
  dismiss.addEventListener('click', () => {
    chip.dataset.dismissed = 'true'
  })
  return chip
}
