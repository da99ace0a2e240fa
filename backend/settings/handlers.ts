/*
 * Answers the page's requests to read and save the settings, to read and save the assistant's
 * prompt file, and to try a connection to a model. A read overlays the stored settings with the
 * space and panes of the window that asks. A save runs the other way: the patch is cut down to
 * what this sender may store, merged with what was written since the page began, and saved.
 * Afterwards the new values are compared with the old ones to decide which events go out, so the
 * old ones must be taken ahead of the first write.
 */
import type { SettingsPatch, settingsChannels } from '../../shared/channels/settings'
import { isSameValue } from '../../shared/lists/same-value'
import { mergeUnversioned } from '../../shared/merging/merge-unversioned'
import type { AppSettings } from '../../shared/settings/record'
import { sanitizeUiZoom } from '../../shared/settings/ui-zoom'
import { changedConnection } from '../assistant/llm/connection'
import { testConnection } from '../assistant/llm/test-connection'
import type { Basis, HandlersOf } from '../basis'
import { moveLostCards } from '../items/remap-cards'
import { readLayout } from '../kanban/boards'
import { mergeColumns } from '../kanban/merge-columns'
import type { Reminders } from '../notifications/reminders'
import { translateFirstProject } from '../projects/first-project'
import type { StoreLock } from '../protection/store-lock'
import type { SessionTabs } from '../session/tabs'
import type { WindowSettings } from '../session/window-settings'
import type { Spelling } from '../spellcheck/spelling'
import { showZoom } from '../ui/zoom'
import { llmPromptPath, readLlmPrompt, saveLlmPrompt } from './llm-prompt'
import { withPrivate } from './private-settings'
import { withUnseenSettings } from './unseen-changes'

type Needs = Basis & {
  llmPatienceMs: number
  reminders: Reminders
  sessionTabs: SessionTabs
  spelling: Spelling
  storeLock: StoreLock
  windowSettings: WindowSettings
}

export const settingsHandlers: HandlersOf<typeof settingsChannels, Needs> = {
  // The settings dialog stays invisible after a rejection, so what the store
  // can't give is left out.
  'settings:get': (_, { log, settings, storeLock, windowSettings }, sender) => {
    const forPage = (all: AppSettings) => ({
      ...forPages(all),
      ...windowSettings.of(sender),
    })
    // With nothing private given, `withPrivate` puts in the default provider, no keys, no clients
    // or granted projects, and an auto-lock of 0 minutes.
    if (storeLock.curtain.hidesFrom(sender)) return forPage(withPrivate(settings.onDevice(), {}))
    try {
      return forPage(settings.get())
    } catch (error) {
      log.error('settings:get', error)
      return forPage(settings.onDevice())
    }
  },

  'settings:save': ({ began, ...given }, context, sender) => {
    const { settings, sessionTabs, store, emit, reminders, windowSettings } = context
    const { activeSpaceId, splitOrientation, splitRatio, ...others } = given
    // Where the sender's tabs aren't kept, its space and split stay out of the stored settings.
    // `windowSettings.keep` gets them below in either case.
    const patch = sessionTabs.isKept(sender) ? given : others
    const { kanbanBySpace, kanbanColumnsByProject, ...rest } = patch
    const changes = changesOnDevice(
      began ? withUnseenSettings(settings.get(), rest, began) : rest,
      context,
    )
    const before = settings.onDevice()
    const { priorities } = settings.get()
    // As text, so that a change in any field counts, and a save that leaves the block as it was
    // emits nothing.
    const llmBefore = JSON.stringify(before.llm)

    if (kanbanBySpace || kanbanColumnsByProject) {
      const moved = store.write(() => {
        // Needed twice: the sent columns are merged into it, and compared with the layout after
        // the save it shows which columns are gone.
        const layout = readLayout(context)
        settings.save(mergeColumns(layout, { kanbanBySpace, kanbanColumnsByProject }, began))
        const projects = moveLostCards(context, layout, readLayout(context), 'space')
        // Last, since the file can't be rolled back.
        settings.save(changes)
        return projects
      })
      // Outside the transaction, so that nobody hears of moves that were rolled back. The event
      // for columns goes out only when no card moved.
      for (const projectId of moved) emit('items:changed', { projectId })
      if (moved.size === 0) emit('settings:columns-changed', undefined)
    } else {
      settings.save(changes)
    }
    // After the save, so that one that throws leaves the window as it was.
    windowSettings.keep({ activeSpaceId, splitOrientation, splitRatio }, sender)

    if (!isSameValue(settings.get().priorities, priorities)) {
      emit('settings:priorities-changed', undefined)
    }
    translateFirstProject(context, before.uiLocale)
    if (patch.uiZoom !== undefined) showZoom(context)
    // The stored block is the new one by now, so the old one is handed over.
    if (patch.notifications) reminders.followSettings(before.notifications)
    if (patch.editor) {
      emit('spellcheck:dictionary-status-changed', context.spelling.status())
    }
    if (JSON.stringify(settings.onDevice().llm) !== llmBefore) {
      emit('settings:llm-changed', undefined)
    }
  },

  'settings:get-llm-prompt': (_, { home }) => ({
    content: readLlmPrompt(home),
    filePath: llmPromptPath(home),
  }),

  'settings:save-llm-prompt': ({ content, began }, { home }) => {
    const isMerged = began !== undefined && began !== content
    // The file is read at the moment of saving, so a change made in another program is merged,
    // too. If it can't be read, the merge throws before anything is written.
    saveLlmPrompt(
      home,
      isMerged ? mergeUnversioned({ began, mine: content, stored: readLlmPrompt(home) }) : content,
    )
  },
  'settings:test-llm': (payload, context) => testConnection(context, payload),
}

// Three blocks are merged field by field, everything else is replaced.
function changesOnDevice(
  { llm, backup, capture, uiZoom, ...changes }: SettingsPatch,
  { settings }: Basis,
): Partial<AppSettings> {
  const stored = settings.onDevice()
  // A block that wasn't sent adds no field here, and so doesn't touch the stored one. Of `{
  // backup: { keepCount: 3 } }` only the count changes: folder and `enabled` come from `stored`.
  return {
    ...changes,
    ...(llm && { llm: changedConnection(stored.llm, llm) }),
    ...(backup && { backup: { ...stored.backup, ...backup } }),
    ...(capture && { capture: { ...stored.capture, ...capture } }),
    ...(uiZoom !== undefined && { uiZoom: sanitizeUiZoom(uiZoom) }),
  }
}

/**
 * Only the map `keys` goes; `apiKey` stays in `llm`.
 */
function forPages({ llm: { keys: _, ...llm }, ...settings }: AppSettings): AppSettings {
  return { ...settings, llm }
}
