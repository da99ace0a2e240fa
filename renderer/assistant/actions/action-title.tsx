/*
 * Renders the heading of a proposed change, with the wording passed in as a function so that
 * different views can share the lookup of names. It finds the title of the item to be changed and
 * the project of a new one, then hands the title to that function.
 */
import type { ChatMessage } from '../../../shared/channels/chat'
import { useProjectsStore } from '../../projects'
import { useT } from '../../ui'
import { useItemTitle } from '../item-title'
import type { batchTitle } from './action-texts'

export type Proposal = NonNullable<ChatMessage['pendingActions']>[number]

interface ActionTitleProps {
  chatKey: string
  proposal: Proposal
  text: typeof batchTitle
}

// What would change, by the name that the user knows it by, and where something new would lie.
export function ActionTitle({ chatKey, proposal, text }: ActionTitleProps) {
  const t = useT()
  const { action, projectId, title } = proposal
  // Hooks must run on every render, so other kinds of action pass null instead of skipping the
  // call. The title stored with the proposal is the fallback.
  const target = useItemTitle(action.action === 'update_item' ? action.id : null) ?? title
  const project = useProjectsStore(({ projects }) => projects.find(({ id }) => id === projectId))
  // A project is named only when it differs from the one whose chat this is.
  const isElsewhere = action.action === 'create_item' && projectId !== chatKey
  return (
    <>
      <span>{text(action, t, target)}</span>
      {isElsewhere && project && (
        <span className="text-muted">{t('action.inProject', { name: project.name })}</span>
      )}
    </>
  )
}
