/*
 * Offers the creation of items: a plus button that makes a note at once, and beside it a menu with
 * further formats, diagrams, files and templates. Each choice closes the menu and then hands over
 * to the create operations or a command. The templates are fetched when the menu opens and again
 * when the dialog for managing them closes, and the menu draws whatever the last fetch left in
 * state.
 */
import { ChevronDown, FolderOpen, Plus } from 'lucide-react'
import { useState } from 'react'
import type { PageTemplate } from '../../../../shared/channels/templates'
import type { Project, ProjectFolder } from '../../../../shared/records'
import { createOperations, PAGE_FORMAT_SIGN, type RequestOptions } from '../../../items'
import { describeCreateButton } from '../../../projects'
import { areaOf, commandOf, hotkeyLabel, useScopeStore } from '../../../shell'
import {
  Button,
  cn,
  ICON_SM,
  invoke,
  MenuSeparator,
  onSingleClick,
  Popover,
  SectionLabel,
  Tip,
  uiPlatform,
  useT,
} from '../../../ui'
import { ManageTemplatesDialog } from './manage-templates-dialog'
import { MenuItem } from './menu-item'
import { tabTypeIcon } from './tab-signs'

export interface TitlebarCreateMenuProps {
  // Of the active space.
  projects: readonly Project[]
  // Of all spaces.
  folders: readonly ProjectFolder[]
}

export function TitlebarCreateMenu({ projects, folders }: TitlebarCreateMenuProps) {
  const t = useT()
  // The scope, with the projects and folders, determines the wording of the plus button's tooltip.
  const scope = useScopeStore(state => state.scope)
  const [isOpen, setIsOpen] = useState(false)
  // Held apart from the menu's own state, and the dialog is drawn outside the popover, so it stays
  // when the menu closes.
  const [isManaging, setIsManaging] = useState(false)
  const { templates, loadFailed, reload } = useTemplates()
  const { tooltip } = describeCreateButton(scope, 'note', projects, folders, t, uiPlatform())

  // Returns a handler instead of acting, so it can be called while rendering. The menu is told to
  // close before the action starts.
  const close = (action: () => void) => () => {
    setIsOpen(false)
    action()
  }
  // Also yields a handler: calling it during render creates nothing until the entry is chosen.
  // Without options it asks for a note with the defaults.
  const createPage = (options?: RequestOptions) =>
    close(() => void createOperations.requestCreate('note', options))
  // Without such a command the entry and its separator are left out, as the diagram entry is
  // without its area.
  const createFromFile = commandOf('createFromFile')

  return (
    <div className="flex items-center">
      <Tip content={tooltip}>
        <Button
          size="xs"
          aria-label={tooltip}
          onClick={onSingleClick(() => void createOperations.requestCreate('note'))}
        >
          <Plus aria-hidden size={ICON_SM} />
        </Button>
      </Tip>
      <span aria-hidden="true" className="h-3.5 w-px bg-surface-border" />
      <Popover
        label={t('createMenu.title')}
        tip={t('createMenu.title')}
        open={isOpen}
        onOpenChange={open => {
          setIsOpen(open)
          // Only opening fetches; closing leaves the list as it is. The menu does not wait for the
          // answer.
          if (open) void reload()
        }}
        contentClassName="max-h-[70vh] w-56"
        trigger={
          <Button size="xs" aria-label={t('createMenu.title')} className="min-w-5">
            <ChevronDown aria-hidden size={11} className={cn(isOpen && 'rotate-180')} />
          </Button>
        }
      >
        <MenuItem
          emphasis
          label={t(PAGE_FORMAT_SIGN.html.labelKey)}
          hotkey={hotkeyLabel('hotkeys.global.newPage')}
          icon={PAGE_FORMAT_SIGN.html.icon}
          onSelect={createPage()}
        />
        <MenuItem
          label={t(PAGE_FORMAT_SIGN.text.labelKey)}
          subtitle={t('createMenu.plainTextPageHint')}
          hotkey={hotkeyLabel('hotkeys.global.newCodePage')}
          icon={PAGE_FORMAT_SIGN.text.icon}
          onSelect={createPage({ bodyFormat: 'text' })}
        />
        {areaOf('diagrams') && (
          <>
            <MenuSeparator />
            <MenuItem
              label={t('createMenu.diagram')}
              hotkey={hotkeyLabel('hotkeys.global.newDiagram')}
              icon={tabTypeIcon('diagram')}
              onSelect={close(() => void createOperations.requestCreate('diagram'))}
            />
          </>
        )}
        {createFromFile && (
          <>
            <MenuSeparator />
            <MenuItem
              label={t('createMenu.fromFile')}
              hotkey={hotkeyLabel('hotkeys.global.fromFile')}
              icon={FolderOpen}
              onSelect={close(() => createFromFile())}
            />
          </>
        )}
        {templates.length > 0 && (
          <SectionLabel density="menu" className="px-2">
            {t('createMenu.fromTemplate')}
          </SectionLabel>
        )}
        {templates.map(template => (
          <MenuItem
            key={template.id}
            label={template.name}
            onSelect={createPage({
              templateBody: template.body,
              isTemplate: true,
              opensAtTop: true,
            })}
          />
        ))}
        {(templates.length > 0 || loadFailed) && (
          <>
            <MenuSeparator />
            <MenuItem
              label={t('createMenu.manageTemplates')}
              onSelect={close(() => setIsManaging(true))}
            />
          </>
        )}
      </Popover>
      <ManageTemplatesDialog
        open={isManaging}
        onClose={() => {
          setIsManaging(false)
          // Templates may have been deleted in the dialog, so the menu's list is fetched again.
          void reload()
        }}
      />
    </div>
  )
}

// The list of the last opening shows until the new one is here.
function useTemplates() {
  const [templates, setTemplates] = useState<readonly PageTemplate[]>([])
  // Kept beside the list because an empty list alone can't tell "no templates" from "not loaded".
  // With an empty list and a failure, the template heading is hidden but the manage entry stays,
  // and the dialog behind it offers a retry.
  const [loadFailed, setLoadFailed] = useState(false)
  async function reload() {
    // Clears the failure of an earlier attempt while the new one runs.
    setLoadFailed(false)
    try {
      setTemplates(await invoke('templates:list'))
    } catch {
      // After a failure the former templates are dropped too, so the menu offers none that it
      // couldn't confirm.
      setTemplates([])
      setLoadFailed(true)
    }
  }
  return { templates, loadFailed, reload }
}
