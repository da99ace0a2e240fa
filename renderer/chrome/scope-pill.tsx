/*
 * A button names the scope the window is narrowed to and opens a menu that changes it. The button
 * reads the scope from the scope store and hands it down, while the menu writes it through the app
 * store's `setActiveScope`; the new name comes back by way of the store, not through a callback.
 * The menu also switches spaces and leads to the space settings and the project dialogs, and its
 * rows close the popover as part of their click. The read-only label at the end shares none of
 * this: it follows `currentProjectId` in the app store.
 */
import { Check, ChevronDown, GalleryVerticalEnd, Pencil } from 'lucide-react'
import { type MouseEvent, type ReactNode, useState } from 'react'
import { SCOPE_ALL, type Scope } from '../../shared/projects/scope'
import type { Project } from '../../shared/records'
import {
  describeScope,
  ProjectBullet,
  projectActions,
  selectSpace,
  typeOnInSpace,
  useActiveSpace,
  useProjectsStore,
} from '../projects'
import { hasSettingsTab, useAppStore, useScopeStore } from '../shell'
import {
  Button,
  cn,
  ICON_SM,
  MENU_ACTIONS_CLASS,
  MENU_CHECK_SIZE,
  MENU_ITEM_CLASS,
  MENU_SELECTED_CLASS,
  MenuSeparator,
  NO_DRAG_CLASS,
  PANEL_AUTOFOCUS_ATTR,
  Popover,
  SectionLabel,
  Tip,
  useT,
} from '../ui'
import { moveMenuFocus } from './menu-focus'

// Names what the window is narrowed to, and changes it, while no sidebar does.
export function ScopePill() {
  const { projects, folders, spaces, id: activeSpaceId } = useActiveSpace()
  const t = useT()
  const scope = useScopeStore(state => state.scope)
  const [isOpen, setIsOpen] = useState(false)
  // How the trigger was last pressed. It goes to the menu as `isFocused`, so that only a menu
  // opened by key asks the panel for focus.
  const [isByKeyboard, setIsByKeyboard] = useState(false)
  const { text, subText, color } = describeScope(scope, projects, folders, t)
  // With a single space this is `false`, and with an id that matches none it is `undefined`;
  // either way the name and its slash are left out. Two spaces named "Home" and "Work" with the
  // second active give "Work /" before the scope.
  const spaceName = spaces.length > 1 && spaces.find(({ id }) => id === activeSpaceId)?.name

  return (
    <Popover
      open={isOpen}
      onOpenChange={setIsOpen}
      label={text}
      tip={text}
      rootClassName={cn('min-w-0', NO_DRAG_CLASS)}
      contentClassName="max-h-72 min-w-[220px] max-w-80"
      trigger={
        <Button
          size="sm"
          className="min-w-0 px-2 text-chrome-xs"
          // A click of the keyboard has no count.
          onClick={event => setIsByKeyboard(event.detail === 0)}
        >
          {spaceName && (
            <>
              <span className="max-w-28 truncate font-text">{spaceName}</span>
              <span className="font-text text-subtle">/</span>
            </>
          )}
          {color && <ProjectBullet color={color} />}
          <span className="max-w-44 truncate">{text}</span>
          {subText && <span className="font-text text-subtle">({subText})</span>}
          <ChevronDown aria-hidden size={ICON_SM} className="text-subtle" />
        </Button>
      }
    >
      <ScopeMenu scope={scope} close={() => setIsOpen(false)} isFocused={isByKeyboard} />
    </Popover>
  )
}

interface ScopeMenuProps {
  scope: Scope
  close(): void
  isFocused: boolean
}

/**
 * Rows come in groups: spaces if there is more than one, then all projects, folders, projects, and
 * last the row that adds a project. The separators belong to the groups, so an empty project list
 * leaves no doubled line.
 */
function ScopeMenu({ scope, close, isFocused }: ScopeMenuProps) {
  // The pill describes its scope from `projects`, but rows are made from `activeProjects`. A scope
  // on a project that is only in the first list is still named on the pill, with no row checked
  // here.
  const { activeProjects, folders, spaces, id: activeSpaceId } = useActiveSpace()
  const t = useT()
  // Read once per render without subscribing: the menu only calls these actions and needs no new
  // render when the app store changes.
  const { openSettings, setActiveScope } = useAppStore.getState()
  const hasSpaces = spaces.length > 1
  // Takes the scope while rendering and returns the click handler, so nothing is set until the row
  // is pressed. Choosing the scope that is already set still closes the menu.
  const choose = (next: Scope) => () => {
    setActiveScope(next)
    close()
  }

  return (
    <div
      role="menu"
      tabIndex={-1}
      {...(isFocused && { [PANEL_AUTOFOCUS_ATTR]: '' })}
      className="outline-none"
      // The focus stays where it was, in a page for example.
      onMouseDown={event => event.preventDefault()}
      onKeyDown={moveMenuFocus}
    >
      {hasSpaces && (
        <>
          <SectionLabel density="menu" className="px-2">
            {t('scopePill.space')}
          </SectionLabel>
          {spaces.map(({ id, name }) => (
            <Tip key={id} side="right" content={name}>
              <button
                type="button"
                role="menuitemradio"
                aria-checked={id === activeSpaceId}
                className={MENU_ITEM_CLASS}
                onClick={() => {
                  // The menu closes at once and does not wait for the switch, which runs on as a
                  // promise. Pressing the space that is already active does nothing but close.
                  close()
                  if (id !== activeSpaceId) void typeOnInSpace(selectSpace(id))
                }}
              >
                <GalleryVerticalEnd aria-hidden size={ICON_SM} />
                <span className="min-w-0 flex-1 truncate">{name}</span>
                <Check
                  aria-hidden
                  size={MENU_CHECK_SIZE}
                  className={id === activeSpaceId ? 'text-accent!' : 'invisible'}
                />
              </button>
            </Tip>
          ))}
          <MenuSeparator />
          {hasSettingsTab('spaces') && (
            <>
              <MenuRow
                onClick={() => {
                  close()
                  openSettings('spaces')
                }}
              >
                {t('spaces.settings')}
              </MenuRow>
              <MenuSeparator />
            </>
          )}
        </>
      )}
      <MenuRow isChosen={scope.kind === 'all'} onClick={choose(SCOPE_ALL)}>
        {t('scope.allProjects')}
      </MenuRow>
      {folders.map(({ id, name }) => (
        <MenuRow
          key={id}
          isChosen={scope.kind === 'folder' && scope.folderId === id}
          onClick={choose({ kind: 'folder', folderId: id })}
        >
          <span className="truncate">{name}</span>
        </MenuRow>
      ))}
      {activeProjects.length > 0 && <MenuSeparator />}
      {activeProjects.map(project => (
        <ProjectRow
          key={project.id}
          project={project}
          isChosen={scope.kind === 'project' && scope.projectId === project.id}
          onChoose={choose({ kind: 'project', projectId: project.id })}
          onEdit={() => {
            // Editing leaves the scope alone; only `choose` writes it.
            close()
            projectActions.editProject(project.id)
          }}
        />
      ))}
      <MenuSeparator />
      <MenuRow
        className="text-accent hover:text-accent"
        onClick={() => {
          close()
          projectActions.openCreateProject()
        }}
      >
        {t('picker.addProject')}
      </MenuRow>
    </div>
  )
}

function MenuRow(props: {
  // Absent: the row does something, it is no choice.
  isChosen?: boolean
  className?: string
  onClick(): void
  children: ReactNode
}) {
  const { isChosen, className, onClick, children } = props
  // Tests for `undefined`, not for a falsy value: a choice that is not taken passes `false` and
  // must stay a radio with `aria-checked` false. With a folder as scope, "all projects" is such a
  // row, while "add project" passes nothing and is a plain `menuitem`.
  const role =
    isChosen === undefined
      ? { role: 'menuitem' }
      : { role: 'menuitemradio', 'aria-checked': isChosen }
  return (
    <button
      type="button"
      {...role}
      className={cn(MENU_ITEM_CLASS, isChosen && MENU_SELECTED_CLASS, className)}
      onClick={onClick}
    >
      {children}
    </button>
  )
}

/**
 * The edit button stands beside the row's button, not in it, because HTML allows no button within
 * a button. The wrapper carries `group`, so the row keeps its hover look while the pointer is on
 * the pencil.
 */
function ProjectRow(props: {
  project: Project
  isChosen: boolean
  onChoose(): void
  onEdit(): void
}) {
  const { project, isChosen, onChoose, onEdit } = props
  const t = useT()
  return (
    <div className="group relative">
      <MenuRow
        isChosen={isChosen}
        className={cn('group-hover:text-fg', !isChosen && 'group-hover:bg-hover')}
        onClick={onChoose}
      >
        <ProjectBullet color={project.color} />
        <span className="truncate">{project.name}</span>
      </MenuRow>
      <span className={MENU_ACTIONS_CLASS}>
        <Tip content={t('scopePill.editProject')}>
          <Button
            size="xs"
            aria-label={t('scopePill.editProjectAria', { name: project.name })}
            onClick={(event: MouseEvent) => {
              // The row's button is a sibling and would not get this click anyway; what is stopped
              // is its way to handlers further up.
              event.stopPropagation()
              onEdit()
            }}
          >
            <Pencil aria-hidden size={ICON_SM} />
          </Button>
        </Tip>
      </span>
    </div>
  )
}

// What board or calendar show, while the sidebar beside them holds the choice.
export function SurfaceScopeLabel() {
  const t = useT()
  const projectId = useAppStore(state => state.currentProjectId)
  // Returns the stored object itself, so a change to another project causes no render here as long
  // as this one keeps its identity.
  const project = useProjectsStore(state => state.projects.find(({ id }) => id === projectId))
  // No id means all projects. An id the store holds no project for gets the fallback name, and its
  // bullet is drawn without a colour.
  const label = projectId ? (project?.name ?? t('scope.projectFallback')) : t('scope.allProjects')
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only keeps the bar from zooming the window
    <div
      className={cn('flex min-w-0 items-center gap-1.5 text-chrome-xs text-subtle', NO_DRAG_CLASS)}
      onDoubleClick={event => event.stopPropagation()}
    >
      <span className="sr-only">{t('nav.surfaceScope')}: </span>
      {projectId && <ProjectBullet color={project?.color} />}
      <span className="truncate">{label}</span>
    </div>
  )
}
