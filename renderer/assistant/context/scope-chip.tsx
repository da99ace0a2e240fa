/*
 * Shows the scope of the conversation as a chip and lets the user pin another one from a menu. The
 * scope itself comes from useChatScope; the menu writes nothing but the pin in the app store, and
 * the chip follows through its hooks. A pin is either null, for automatic, or a pair of project id
 * and folder id, of which the menu fills at most one.
 */
import { Check, ChevronDown, Folder, Globe, Pin } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import {
  activeProjects,
  findProject,
  NO_FOLDERS,
  ProjectBullet,
  useProjectNames,
  useProjectsStore,
  useTreeStore,
} from '../../projects'
import { useAppStore } from '../../shell'
import {
  CutText,
  cn,
  ICON_SM,
  MENU_CHECK_SIZE,
  MENU_ITEM_CLASS,
  MenuSeparator,
  Popover,
  useT,
} from '../../ui'
import { scopeLabel, useChatScope, useScopeHint, useScopePin } from '../chat-scope'

// What the conversation is about, and the way to hold on to it.
export function ScopeChip() {
  const t = useT()
  const [isOpen, setIsOpen] = useState(false)
  const scope = useChatScope()
  const hint = useScopeHint()
  const isPinned = useScopePin() !== null
  const label = useScopeLabel()
  // A pin outranks the hint: the hint is told only while the scope is automatic.
  const tip = isPinned
    ? t('chat.contextPinned')
    : hint
      ? t('chat.contextHint', { hint: t(hint) })
      : t('chat.contextAria')
  return (
    <Popover
      label={t('chat.contextAria')}
      tip={tip}
      open={isOpen}
      onOpenChange={setIsOpen}
      contentClassName="min-w-[220px] max-w-80 max-h-72"
      trigger={
        <button
          type="button"
          className="chat-chip"
          aria-label={`${t('chat.contextAria')}: ${label}`}
        >
          {isPinned && <Pin aria-hidden size={ICON_SM} className="text-accent" />}
          <ScopeSign {...scope} />
          <CutText className="max-w-36">{label}</CutText>
          <ChevronDown aria-hidden size={10} />
        </button>
      }
    >
      <ScopeMenu onChoice={() => setIsOpen(false)} />
    </Popover>
  )
}

export function useScopeLabel(): string {
  const t = useT()
  const scope = useChatScope()
  const projects = useProjectsStore(state => state.projects)
  const folders = useTreeStore(state => state.tree?.folders ?? NO_FOLDERS)
  return scopeLabel(scope, projects, folders, useProjectNames(), t)
}

function ScopeSign({
  projectId,
  workspaceFolderId,
}: {
  projectId: string | null
  workspaceFolderId: string | null
}) {
  // The folder is tested first and wins over a project. The globe stands for all projects, and
  // also for a project id that is not found.
  const project = findProject(projectId)
  if (workspaceFolderId) return <Folder aria-hidden size={ICON_SM} />
  return project ? <ProjectBullet color={project.color} /> : <Globe aria-hidden size={ICON_SM} />
}

function ScopeMenu({ onChoice }: { onChoice(): void }) {
  const t = useT()
  const pin = useScopePin()
  const nameOf = useProjectNames()
  const projects = activeProjects(useProjectsStore(state => state.projects))
  const folders = useTreeStore(state => state.tree?.folders ?? NO_FOLDERS)

  // Compares both ids, so that "all projects", a pin with two nulls, differs from "automatic",
  // which is no pin at all. Without a pin, pin?.projectId is undefined and not null, and no row
  // made here is marked.
  const row = (
    projectId: string | null,
    workspaceFolderId: string | null,
    name: string,
    sign?: ReactNode,
  ) => (
    <ScopeRow
      key={projectId ?? workspaceFolderId}
      isChosen={pin?.projectId === projectId && pin.workspaceFolderId === workspaceFolderId}
      sign={sign}
      name={name}
      onChoose={() => choose({ projectId, workspaceFolderId })}
    />
  )
  // Takes null for automatic. Every row ends here, so each choice stores the pin and then closes
  // the menu through onChoice, even when it was the chosen one already.
  function choose(next: typeof pin) {
    useAppStore.getState().setChatScopePin(next)
    onChoice()
  }

  return (
    <>
      <ScopeRow isChosen={!pin} name={t('chat.contextAuto')} onChoose={() => choose(null)} />
      <MenuSeparator />
      {row(null, null, t('chat.contextAllProjects'))}
      {folders.length > 0 && <MenuSeparator />}
      {folders.map(({ id, name }) => row(null, id, name, <Folder aria-hidden size={ICON_SM} />))}
      {projects.length > 0 && <MenuSeparator />}
      {projects.map(project =>
        row(project.id, null, nameOf(project), <ProjectBullet color={project.color} />),
      )}
    </>
  )
}

interface ScopeRowProps {
  isChosen: boolean
  sign?: ReactNode
  name: string
  onChoose(): void
}

/**
 * The check mark is hidden but still laid out in rows that are not chosen, so names are cut at the
 * same width whichever row is marked.
 */
function ScopeRow({ isChosen, name, onChoose, sign }: ScopeRowProps) {
  return (
    <button
      type="button"
      role="menuitemradio"
      aria-checked={isChosen}
      className={MENU_ITEM_CLASS}
      onClick={onChoose}
    >
      {sign}
      <CutText className="flex-1">{name}</CutText>
      <Check
        aria-hidden
        size={MENU_CHECK_SIZE}
        className={cn('text-accent!', !isChosen && 'invisible')}
      />
    </button>
  )
}
