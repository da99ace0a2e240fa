/*
 * Asks before cards are deleted or archived, and does it after a yes. The question waits in a
 * small store, so askBoard can be called from outside of the drawing, while BoardQuestions has to
 * be mounted for it to show. There is one question at a time: a new one replaces the old.
 */
import { useState } from 'react'
import { create } from 'zustand'
import type { Item } from '../../shared/records'
import { bulkActions, taskCount } from '../item-panel'
import { boardDeleteConfirmText, useWhenItemGoes } from '../items'
import { ConfirmDialog, useLocaleTag, useT } from '../ui'
import { boardCommands } from './board-store'

// What is asked before several cards go.

interface Question {
  kind: 'delete' | 'archive'
  items: readonly Item[]
  clearsSelection: boolean
}

export const useBoardQuestion = create<{ question: Question | null }>(() => ({ question: null }))

export function askBoard(
  kind: Question['kind'],
  items: readonly Item[],
  { clearsSelection = false } = {},
): void {
  // Copied, so that the question keeps its cards even if the caller's array changes.
  useBoardQuestion.setState({ question: { kind, items: [...items], clearsSelection } })
}

function dropBoardQuestion(): void {
  useBoardQuestion.setState({ question: null })
}

export function BoardQuestions() {
  const t = useT()
  const locale = useLocaleTag()
  const question = useBoardQuestion(state => state.question)
  const [isBusy, setBusy] = useState(false)
  const items = question?.items ?? []
  // Without a question this is true as well, and the texts are made for an empty list; the dialog
  // is closed then.
  const isDelete = question?.kind !== 'archive'
  const { title, message } = isDelete
    ? boardDeleteConfirmText(items, locale, t)
    : {
        title: t('board.archiveTitle'),
        message:
          items.length === 1
            ? t('board.archiveMessageOne', { title: items[0]?.title ?? '' })
            : t('board.archiveMessage', { tasks: taskCount(items.length, 'accusative') }),
      }

  // While busy, the card may go because of the very action that was confirmed, and confirm closes
  // the dialog itself.
  useWhenItemGoes(items.length === 1 ? items[0]?.id : null, () => !isBusy && dropBoardQuestion())

  async function confirm() {
    if (!question || isBusy) return
    setBusy(true)
    const isDone = await bulkActions[question.kind](question.items)
    setBusy(false)
    // The question stays open, to be tried again or cancelled.
    if (!isDone) return
    if (question.clearsSelection) boardCommands.clearSelection()
    dropBoardQuestion()
  }

  return (
    <ConfirmDialog
      open={question !== null}
      destructive={isDelete}
      title={title}
      message={message}
      confirmLabel={t(isDelete ? 'board.deleteConfirm' : 'board.archiveConfirm')}
      confirmDisabled={isBusy}
      onConfirm={() => void confirm()}
      onCancel={() => !isBusy && dropBoardQuestion()}
    />
  )
}
