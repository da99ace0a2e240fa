/*
 * Answers the assistant's channels by reading its configuration and saving one part of it at a
 * time. A save reads the stored part first, so that an edit which tells where it began is merged
 * with what is there now.
 */
import type { assistantChannels } from '../../shared/channels/assistant'
import { mergeChanges } from '../../shared/merging/merge-changes'
import { mergeUnversioned } from '../../shared/merging/merge-unversioned'
import type { HandlersOf } from '../basis'
import { readConfig, savePart } from './config'

export const assistantHandlers: HandlersOf<typeof assistantChannels> = {
  'assistant:get-config': (_payload, context) => readConfig(context),
  'assistant:save-persona': ({ text, began }, context) => {
    const { status, value: stored } = readConfig(context).persona
    // Without began the new value simply replaces the old. An unreadable part isn't merged either,
    // and savePart then throws.
    const isMerged = began !== undefined && status === 'ok'
    savePart(context, 'persona', isMerged ? mergeUnversioned({ began, mine: text, stored }) : text)
  },
  'assistant:save-modes': ({ state, began }, context) => {
    const { status, value: stored } = readConfig(context).modesState
    const isMerged = began !== undefined && status === 'ok'
    savePart(context, 'modes', isMerged ? mergeChanges({ began, mine: state, stored }) : state)
  },
}
