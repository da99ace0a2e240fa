/*
 * Checks the wording of the delete questions against the real Russian messages, where noun forms
 * and the handling of titles show.
 */
import { expect, it } from 'vitest'
import type { MessageKey } from '../../shared/messages'
import { type MessageParams, t } from '../../shared/translate'
import { boardDeleteConfirmText, calendarDeleteConfirmText } from './delete-texts'
import type { DeleteConfirmTarget } from './trash'

/**
 * Binds the language, which gives the function the shape that the text builders expect.
 */
const russian = (key: MessageKey, params?: MessageParams) => t('ru', key, params)
const task = (title: string) => ({ type: 'task', title, on_board: true }) as DeleteConfirmTarget

// A blank title takes the wording without a name, and a task off the board is called a page. The
// 61 emoji become 59 and an ellipsis: 60 characters counted as code points, though each emoji
// takes two UTF-16 units.
it.each([
  [[task(' Купить хлеб ')], 'Удалить задачу «Купить хлеб»?', 'Задача отправится'],
  [[{ ...task(' '), on_board: false }], 'Удалить страницу?', 'Страница отправится'],
  [[{ ...task('План'), type: 'diagram' as const }], 'Удалить схему «План»?', 'Схема отправится'],
  [[task('🍞'.repeat(61))], `Удалить задачу «${'🍞'.repeat(59)}…»?`, 'в течение 30 дней'],
  [[task('а'), task('б'), task('в')], 'Удалить задачи?', 'Удалить 3 задачи?'],
])('asks before cards are deleted: %o', (targets, title, message) => {
  const text = boardDeleteConfirmText(targets, 'ru', russian)
  expect(text.title).toBe(title)
  expect(text.message).toContain(message)
})

it('tells that a repeating event goes with all its days', () => {
  const text = calendarDeleteConfirmText(task('Йога'), { recurring: true }, russian)
  expect(text.title).toBe('Удалить всю серию «Йога»?')
})
