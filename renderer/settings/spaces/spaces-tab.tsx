/*
 * Lists the spaces with their counts and lets the user create, rename and delete them. One `field`
 * says which name is being typed, and it replaces either the name in a row or the button for a new
 * space. A committed name goes through `store`, which waits for the change before `close` ends the
 * field and hands the focus back to the button it came from. Deletion is asked in a dialog of its
 * own.
 */
import { GalleryVerticalEnd, Pencil, Plus, Trash2 } from 'lucide-react'
import { useRef, useState } from 'react'
import {
  DEFAULT_SPACE_ID,
  filterFoldersBySpace,
  filterProjectsBySpace,
  type WorkspaceSpace,
} from '../../../shared/projects/spaces'
import { countNoun } from '../../../shared/translate'
import { DeleteSpaceDialog, useActiveSpace, useProjectsStore, useSpaces } from '../../projects'
import { Button, CutText, ICON_MD, ICON_SM, InlineRename, Tip, useLocale, useT } from '../../ui'
import { useCatchFocus } from '../catch-focus'
import { TabHeader } from '../widgets'

// The name that is being typed: of a space, or of a new one.
type NameField = { spaceId: string | null }

// Every change is stored at once, and shows here as it does in the sidebar.
export function SpacesTab() {
  const t = useT()
  const { createSpace, renameSpace } = useSpaces()
  const { id: activeId, spaces } = useActiveSpace()
  // Null means that no field is open, `{ spaceId: null }` that a new space is being named. The
  // checks with `field?.spaceId` tell them apart: without a field it gives undefined, which is
  // neither null nor an id.
  const [field, setField] = useState<NameField | null>(null)
  // A count, not a flag, because names can be stored at the same time: with two under way it goes
  // 2, 1, 0, and the button for a new space is enabled again only at 0.
  const [writing, setWriting] = useState(0)
  const [spaceToDelete, setSpaceToDelete] = useState<WorkspaceSpace | null>(null)
  const list = useRef<HTMLDivElement>(null)
  const catchFocus = useCatchFocus()

  // Another field may be open by the time that this one's name is stored.
  function close(ended: NameField) {
    // Compared by identity. Each click on a button makes a new object, so even a field opened anew
    // for the same space isn't closed by the end of the earlier one.
    setField(now => (now === ended ? null : now))
    const button = ended.spaceId === null ? 'new' : ended.spaceId
    // Given as a function because the button may not be there yet: the one for a new space isn't
    // rendered while its field is open. The value matches `data-names`, which is 'new' or the id
    // of a space.
    catchFocus(() => list.current?.querySelector<HTMLElement>(`[data-names="${button}"]`))
  }

  // The field stays open until the change has settled, so the row doesn't fall back to the old
  // name in the meantime. The updaters work on the latest count, as other calls may have changed
  // it during the wait.
  async function store(ended: NameField, change: Promise<unknown>) {
    setWriting(count => count + 1)
    await change
    setWriting(count => count - 1)
    close(ended)
  }

  return (
    <div ref={list}>
      <TabHeader title={t('spacesSettings.title')} hint={t('spacesSettings.hint')} />
      {spaces.map(space => (
        <div key={space.id} data-testid="space-row" className="setting-row gap-2.5 py-2">
          <GalleryVerticalEnd aria-hidden size={ICON_MD} className="shrink-0 text-muted" />
          {field?.spaceId === space.id ? (
            <InlineRename
              editing
              value={space.name}
              ariaLabel={t('spaces.name')}
              inputClassName={FIELD_CLASS}
              onCommit={name => store(field, renameSpace(space.id, name))}
              onCancel={() => close(field)}
            />
          ) : (
            <SpaceName space={space} isActive={space.id === activeId} />
          )}
          <div className="flex shrink-0">
            <Tip content={t('spaces.rename')}>
              <Button
                size="sm"
                data-names={space.id}
                aria-label={t('spaces.rename')}
                onClick={() => setField({ spaceId: space.id })}
              >
                <Pencil aria-hidden size={ICON_SM} />
              </Button>
            </Tip>
            {space.id !== DEFAULT_SPACE_ID && (
              <Tip content={t('spaces.deleteWithTransfer')}>
                <Button
                  size="sm"
                  aria-label={t('spaces.deleteWithTransfer')}
                  onClick={() => setSpaceToDelete(space)}
                >
                  <Trash2 aria-hidden size={ICON_SM} />
                </Button>
              </Tip>
            )}
          </div>
        </div>
      ))}
      <div className="mt-3 flex">
        {field?.spaceId === null ? (
          <InlineRename
            editing
            value=""
            placeholder={t('spaces.name')}
            ariaLabel={t('spaces.name')}
            inputClassName={FIELD_CLASS}
            onCommit={name => store(field, createSpace(name))}
            onCancel={() => close(field)}
          />
        ) : (
          <Button
            variant="outline"
            size="sm"
            className="px-2.5 text-chrome-sm"
            data-names="new"
            disabled={writing > 0}
            onClick={() => setField({ spaceId: null })}
          >
            <Plus aria-hidden size={ICON_SM} />
            {t('spaces.new')}
          </Button>
        )}
      </div>
      <DeleteSpaceDialog
        space={spaceToDelete}
        spaces={spaces}
        // A deletion that ends late leaves the dialog of another space open.
        onClose={() => {
          setSpaceToDelete(now => (now === spaceToDelete ? null : now))
          // The deleted space takes its row and buttons with it, so the focus goes to the button
          // for a new space, which belongs to no row.
          catchFocus(() => list.current?.querySelector<HTMLElement>('[data-names="new"]'))
        }}
      />
    </div>
  )
}

/**
 * Shared by the field in a row and the one for a new space, so both look alike.
 */
const FIELD_CLASS = 'mx-0 h-control w-full px-[7px]'

/**
 * Shows a name with its badges and what the space holds. The counts are worked out anew on each
 * render from the lists of all projects and folders, so they follow any change to those. The
 * default space also gets a hint, and has no delete button in its row.
 */
function SpaceName({ space, isActive }: { space: WorkspaceSpace; isActive: boolean }) {
  const t = useT()
  const { locale } = useLocale()
  const { workspaceFolders } = useActiveSpace()
  const allProjects = useProjectsStore(state => state.projects)
  const projects = filterProjectsBySpace(allProjects, workspaceFolders, space.id).length
  // Mentioned only above zero: a space with two projects and no folders shows just the projects.
  const folders = filterFoldersBySpace(workspaceFolders, space.id).length
  return (
    // In a narrow window its words stand below one another.
    <div className="flex min-w-0 flex-1 flex-wrap items-baseline gap-x-2.5">
      <div className="flex min-w-[min(100%,10rem)] flex-1 flex-wrap items-baseline gap-x-2">
        <CutText>{space.name}</CutText>
        {isActive && (
          <span className="shrink-0 rounded-sm bg-selected px-1.5 text-accent text-compact">
            {t('spacesSettings.activeBadge')}
          </span>
        )}
        {space.id === DEFAULT_SPACE_ID && (
          <span className="min-w-[min(100%,13rem)] flex-1 truncate text-chrome-xs text-subtle">
            {t('spacesSettings.defaultHint')}
          </span>
        )}
      </div>
      <span className="shrink-0 text-chrome-xs text-subtle tabular-nums">
        {countNoun(locale, projects, t('spacesSettings.projectForms'))}
        {folders > 0 && t('spacesSettings.foldersSuffix', { count: folders })}
      </span>
    </div>
  )
}
