/*
 * Stores conversations in SQL tables and reads them back as pages may see them now. An append
 * writes the message and, for an answer with sources, one record for each page it rests on. Masks
 * are not stored with the messages: reading passes the rows through toMessages, which asks
 * hiddenAnswers afresh, so a lock or a restored page takes effect at the next reading. Order comes
 * from the row number, as timestamps can repeat.
 */
import { type KeptMessage, keptLength } from '../../../shared/assistant/truncation'
import type { ChatHistory, ChatMessage } from '../../../shared/channels/chat'
import type { Basis } from '../../basis'
import type { Store } from '../../store/store'
import { dropProposals } from '../proposals/proposals'
import { hiddenAnswers } from './masking'

interface MessageRow {
  row: number
  chat_key: string
  role: ChatMessage['role']
  timestamp: string
  content: string
  /**
   * A JSON array. Null means that nobody knows what the answer rests on, which hides it; "[]"
   * means that it rests on nothing.
   */
  sources: string | null
  details: string
}

type Details = Pick<ChatMessage, 'pendingActions' | 'agentSteps' | 'actionRefusal' | 'notice'>

// `chatKey`: only the messages of this conversation.
export function readHistory(store: Store, chatKey?: string): ChatHistory {
  const messagesByProject: ChatHistory['messagesByProject'] = {}
  const rows =
    chatKey === undefined
      ? store.all<MessageRow>('SELECT * FROM chat_messages ORDER BY row')
      : store.all<MessageRow>(
          'SELECT * FROM chat_messages WHERE chat_key = ? ORDER BY row',
          chatKey,
        )
  const messages = toMessages(store, rows)
  for (const [at, { chat_key }] of rows.entries()) {
    messagesByProject[chat_key] ??= []
    messagesByProject[chat_key].push(messages[at]!)
  }
  // Modes are read for all conversations, also when `chatKey` narrows the messages.
  const modes = store.all<{ chat_key: string; mode: string }>('SELECT * FROM chat_modes')
  return {
    messagesByProject,
    modeByProject: Object.fromEntries(modes.map(({ chat_key, mode }) => [chat_key, mode])),
  }
}

// The last messages of one conversation, as they may be read now.
export function lastMessages(store: Store, chatKey: string, limit: number): ChatMessage[] {
  // Descending order lets the limit take the end of the conversation; reversing restores the
  // reading order. Of rows 1 to 5 with limit 2 come 5 and 4, returned as 4, 5.
  const rows = store.all<MessageRow>(
    'SELECT * FROM chat_messages WHERE chat_key = ? ORDER BY row DESC LIMIT ?',
    chatKey,
    limit,
  )
  return toMessages(store, rows.reverse())
}

// The conversations that show one.
export function waitingProposals(store: Store): string[] {
  const rows = store.all<MessageRow>(
    `SELECT * FROM chat_messages WHERE json_array_length(details, '$.pendingActions') > 0`,
  )
  const messages = toMessages(store, rows)
  // A proposal in a hidden answer can't be seen, so it doesn't count as waiting.
  const keys = rows.filter((_row, at) => !messages[at]?.masked).map(row => row.chat_key)
  return [...new Set(keys)]
}

// A hidden answer keeps its place, for the page counts the same list.
function toMessages(store: Store, rows: readonly MessageRow[]): ChatMessage[] {
  const hidden = hiddenAnswers(
    store,
    rows.map(({ row }) => row),
  )
  return rows.map(row => toMessage(row, hidden.get(row.row)))
}

function toMessage(
  { content, details, role, sources, timestamp }: MessageRow,
  mask: ChatMessage['maskedReason'],
): ChatMessage {
  // What the user wrote is never hidden.
  if (role === 'user') return { role, timestamp, content }
  const maskedReason = sources === null ? 'unknown' : mask
  // Sources and proposals are left out along with the text, so nothing of the answer reaches the
  // page.
  if (maskedReason) return { role, timestamp, content: '', masked: true, maskedReason }
  return {
    ...{ role, timestamp, content },
    ...(sources !== null && { sources: JSON.parse(sources) as string[] }),
    ...(JSON.parse(details) as Details),
  }
}

export function hasMessages(store: Store): boolean {
  return store.get('SELECT 1 FROM chat_messages') !== undefined
}

// Inside a write. Answers its row.
export function appendMessage(store: Store, chatKey: string, message: ChatMessage): number {
  // Without `subjects` every source counts as one, so the deletion of any of them hides the
  // answer.
  const { role, timestamp, content, sources, subjects = sources } = message
  const { pendingActions, agentSteps, actionRefusal, notice } = message
  const ids = sources && JSON.stringify(sources)
  const { row } = store.get<{ row: number }>(
    `INSERT INTO chat_messages (chat_key, role, timestamp, content, sources, details)
     VALUES (?, ?, ?, ?, ?, ?) RETURNING row`,
    chatKey,
    role,
    timestamp,
    content,
    ids ?? null,
    JSON.stringify({ pendingActions, agentSteps, actionRefusal, notice }),
  )!
  // With sources [a, b] and subjects [a], "a" is marked as a subject and "b" is not. A subject
  // that is missing from the sources gets no record.
  if (role === 'assistant' && ids) {
    store.run(
      `INSERT OR IGNORE INTO chat_sources (item_id, message, is_subject)
       SELECT value, ?, value IN (SELECT value FROM json_each(?)) FROM json_each(?)`,
      row,
      JSON.stringify(subjects),
      ids,
    )
  }
  return row
}

export function truncateHistory(
  { store }: Pick<Basis, 'store'>,
  chatKey: string,
  keep: number,
  after?: KeptMessage,
  // Absent: all that follow go.
  last?: KeptMessage,
): void {
  // One write, so that messages and their proposals go together or not at all.
  store.write(() => {
    const messages = store.all<Pick<MessageRow, 'row' | 'role' | 'timestamp' | 'details'>>(
      'SELECT row, role, timestamp, details FROM chat_messages WHERE chat_key = ? ORDER BY row',
      chatKey,
    )
    // Without `last`, or when it is unknown, this is -1 and the whole list may be cut. Of equal
    // messages the last one counts.
    const end = messages.findLastIndex(
      ({ role, timestamp }) => role === last?.role && timestamp === last.timestamp,
    )
    const gone = messages.slice(0, end < 0 ? messages.length : end + 1)
    // The length to keep is counted over the whole list, which `gone` shares from its start. For a
    // to e with `last` at d and 1 kept, b, c and d are deleted and e stays.
    for (const { row, details } of gone.slice(keptLength(messages, keep, after))) {
      const { pendingActions = [] } = JSON.parse(details) as Details
      dropProposals(
        store,
        pendingActions.map(({ actionId }) => actionId),
      )
      store.run('DELETE FROM chat_messages WHERE row = ?', row)
    }
  })
}

export function removePendingAction(store: Store, chatKey: string, actionId: string): void {
  store.write(() => {
    // The text search only narrows the rows, since the quoted id may also stand elsewhere in the
    // details. The filter below compares the ids themselves.
    const rows = store.all<Pick<MessageRow, 'row' | 'details'>>(
      `SELECT row, details FROM chat_messages WHERE chat_key = ? AND instr(details, ?)`,
      chatKey,
      JSON.stringify(actionId),
    )
    for (const { row, details } of rows) {
      const { pendingActions, ...others } = JSON.parse(details) as Details
      const left = pendingActions?.filter(each => each.actionId !== actionId)
      store.run(
        'UPDATE chat_messages SET details = ? WHERE row = ?',
        JSON.stringify({ ...others, pendingActions: left }),
        row,
      )
    }
  })
}

/**
 * A later mode replaces the earlier one, unlike in an import, which leaves an existing mode alone.
 */
export function setMode(store: Store, chatKey: string, mode: string): void {
  store.run(
    `INSERT INTO chat_modes (chat_key, mode) VALUES (?, ?)
     ON CONFLICT (chat_key) DO UPDATE SET mode = excluded.mode`,
    chatKey,
    mode,
  )
}
