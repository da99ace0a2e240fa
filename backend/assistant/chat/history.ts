import { type KeptMessage, keptLength } from '../../../shared/assistant/truncation'
import type { ChatHistory, ChatMessage } from '../../../shared/channels/chat'
import type { Basis } from '../../basis'
import type { Store } from '../../store/store'
import { dropProposals } from '../proposals/proposals'
import { type HiddenSources, hiddenAmong, hiddenSources, maskOf } from './masking'

interface MessageRow {
  row: number
  chat_key: string
  role: ChatMessage['role']
  timestamp: string
  content: string
  sources: string | null
  details: string
}

type Details = Pick<ChatMessage, 'pendingActions' | 'agentSteps' | 'actionRefusal' | 'notice'>

// `chatKey`: only the messages of this conversation.
export function readHistory(store: Store, chatKey?: string): ChatHistory {
  const messagesByProject: ChatHistory['messagesByProject'] = {}
  if (chatKey === undefined) {
    const hidden = hiddenSources(store)
    for (const row of store.all<MessageRow>('SELECT * FROM chat_messages ORDER BY row')) {
      messagesByProject[row.chat_key] ??= []
      messagesByProject[row.chat_key]?.push(toMessage(row, hidden))
    }
  } else {
    const rows = store.all<MessageRow>(
      'SELECT * FROM chat_messages WHERE chat_key = ? ORDER BY row',
      chatKey,
    )
    if (rows.length > 0) messagesByProject[chatKey] = toMessages(store, rows)
  }
  const modes = store.all<{ chat_key: string; mode: string }>('SELECT * FROM chat_modes')
  return {
    messagesByProject,
    modeByProject: Object.fromEntries(modes.map(({ chat_key, mode }) => [chat_key, mode])),
  }
}

// The last messages of one conversation, as they may be read now.
export function lastMessages(store: Store, chatKey: string, limit: number): ChatMessage[] {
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
  const keys = rows.filter((_row, at) => !messages[at]?.masked).map(row => row.chat_key)
  return [...new Set(keys)]
}

function toMessages(store: Store, rows: readonly MessageRow[]): ChatMessage[] {
  const sources = rows.flatMap(row => JSON.parse(row.sources ?? '[]') as string[])
  const hidden = hiddenAmong(store, sources)
  return rows.map(row => toMessage(row, hidden))
}

// A hidden answer keeps its place, for the page counts the same list.
function toMessage(row: MessageRow, hidden: HiddenSources): ChatMessage {
  const { role, timestamp, content, sources, details } = row
  if (role === 'user') return { role, timestamp, content }
  const ids = sources === null ? null : (JSON.parse(sources) as string[])
  const maskedReason = ids === null ? 'unknown' : maskOf(ids, hidden)
  if (maskedReason) return { role, timestamp, content: '', masked: true, maskedReason }
  return {
    ...{ role, timestamp, content },
    ...(ids && { sources: ids }),
    ...(JSON.parse(details) as Details),
  }
}

export function hasMessages(store: Store): boolean {
  return store.get('SELECT 1 FROM chat_messages') !== undefined
}

// Inside a write.
export function appendMessage(store: Store, chatKey: string, message: ChatMessage): void {
  const { role, timestamp, content, sources } = message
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
  if (role === 'assistant' && ids) {
    store.run(
      'INSERT OR IGNORE INTO chat_sources (item_id, message) SELECT value, ? FROM json_each(?)',
      row,
      ids,
    )
  }
}

export function truncateHistory(
  { store }: Pick<Basis, 'store'>,
  chatKey: string,
  keep: number,
  after?: KeptMessage,
  // Absent: all that follow go.
  last?: KeptMessage,
): void {
  store.write(() => {
    const messages = store.all<Pick<MessageRow, 'row' | 'role' | 'timestamp' | 'details'>>(
      'SELECT row, role, timestamp, details FROM chat_messages WHERE chat_key = ? ORDER BY row',
      chatKey,
    )
    const end = messages.findLastIndex(
      ({ role, timestamp }) => role === last?.role && timestamp === last.timestamp,
    )
    const gone = messages.slice(0, end < 0 ? messages.length : end + 1)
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

export function setMode(store: Store, chatKey: string, mode: string): void {
  store.run(
    `INSERT INTO chat_modes (chat_key, mode) VALUES (?, ?)
     ON CONFLICT (chat_key) DO UPDATE SET mode = excluded.mode`,
    chatKey,
    mode,
  )
}
