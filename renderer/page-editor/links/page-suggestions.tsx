/*
 * Renders the notes that can be inserted as links while a page is being written. The query and the
 * project of the current page determine the candidates, which are cut to a short list of buttons;
 * picking one hands the whole item to the caller. Titles that occur twice among those shown also
 * get the name of their folder or project.
 */
import { FileText } from 'lucide-react'
import type { Item } from '../../../shared/records'
import { itemById, useItemsStore } from '../../items'
import { findProject, useTreeStore } from '../../projects'
import { ICON_SM, MENU_HINT_CLASS, MENU_ITEM_CLASS, MENU_NOTE_CLASS, useT } from '../../ui'
import { useItemLinkCandidates } from './item-candidates'

const SUGGESTION_CAP = 6

interface PageSuggestionsProps {
  // The page that is written on: without a word, the pages beside it are offered.
  itemId: string
  query: string
  onPick(page: Item): void
}

export function PageSuggestions({ itemId, query, onPick }: PageSuggestionsProps) {
  const t = useT()
  const ownProjectId = useItemsStore(state => itemById(state.items, itemId)?.project_id ?? null)
  // A query of blanks counts as none. Once there is a word, null lifts the limit to the own
  // project.
  const projectId = query.trim() === '' ? ownProjectId : null
  const pages = useItemLinkCandidates({ projectId, type: 'note', query })
  if (pages.length === 0) {
    return <p className={`${MENU_NOTE_CLASS} px-2 py-1`}>{t('pageSuggestions.empty')}</p>
  }
  const shown = pages.slice(0, SUGGESTION_CAP)
  // Preventing the default of the mouse press keeps the focus where it was, so the click doesn't
  // take it from the text.
  return shown.map(page => (
    <button
      key={page.id}
      type="button"
      className={MENU_ITEM_CLASS}
      onMouseDown={event => event.preventDefault()}
      onClick={() => onPick(page)}
    >
      <FileText aria-hidden size={ICON_SM} />
      <span className="truncate">@{page.title || t('pageHeader.untitled')}</span>
      {shown.some(other => other !== page && other.title === page.title) && (
        <span className="truncate text-chrome-xs text-subtle">{placeName(page)}</span>
      )}
      <span className={MENU_HINT_CLASS}>{t('pageSuggestions.insertAsPage')}</span>
    </button>
  ))
}

/**
 * The folder comes first, then the project; undefined if neither is found.
 */
function placeName({ project_id, sidebar_folder_id }: Item): string | undefined {
  const folders = useTreeStore.getState().tree?.itemFoldersByProject?.[project_id]
  const folder = folders?.find(({ id }) => id === sidebar_folder_id)
  return (folder ?? findProject(project_id))?.name
}
