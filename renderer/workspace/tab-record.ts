import type { TextPageLanguage } from '../../shared/code/languages'
import { mergeTexts } from '../../shared/merging/merge-texts'
import { type Item, isTextPage } from '../../shared/records'
import type { EditorPlaceholder } from '../shell'
import { codeItemLanguage, noteEditorLanguage } from './code-language'

export type ViewMode = 'rich' | 'code' | 'diagram'

// One open editor. Tabs are values: a tab that didn't change keeps its identity.
export interface WorkspaceTab {
  itemId: string
  // Absent until the item is loaded: such a tab shows in every space.
  projectId?: string
  // As edited, and as last known to be stored.
  title: string
  body: string
  savedTitle: string
  savedBody: string
  viewMode: ViewMode
  language: TextPageLanguage
  // Chosen by the user: detection leaves it alone.
  languageManual?: boolean
  // Holds what isn't stored, or what its editor hasn't handed over yet.
  dirty: boolean
  saving: boolean
  saveFailed: boolean
  // Why it failed last, in words for the user.
  saveTrouble?: string
  // The page's text isn't there yet: no editor may show it, and its body must not be stored.
  loading: boolean
  // Each text from elsewhere has another number: what a canvas wrote of the one before counts no more.
  diagramBodyEpoch: number
  // How many of them the canvas took in. Any other gives the diagram a new canvas.
  followedBodies?: number
  pinned?: boolean
  // In the trash, or gone for good: somebody else deleted it while it was open.
  isDeleted?: boolean
  // Just created and still blank: closing discards it.
  freshDraft?: boolean
}

export interface TabText {
  body: string
  title: string
}

// Absent where the text wasn't sent, or is hidden by a page lock: neither is an empty
// text, and neither may ever take the place of one.
function loadedBody(item: Pick<Item, 'body' | 'locked'>): string | undefined {
  if (item.body === undefined || (item.locked && item.body === null)) return undefined
  return item.body ?? ''
}

export function tabFromItem(item: Item, bodyOverride?: string): WorkspaceTab {
  const stored = loadedBody(item)
  const savedBody = stored ?? ''
  const body = bodyOverride ?? savedBody
  return {
    itemId: item.id,
    projectId: item.project_id,
    title: item.title,
    body,
    savedTitle: item.title,
    savedBody,
    ...editorOf(item, body),
    dirty: body !== savedBody,
    saving: false,
    saveFailed: false,
    loading: stored === undefined && bodyOverride === undefined,
    diagramBodyEpoch: 0,
  }
}

export function placeholderTab({ id, title, type, bodyFormat }: EditorPlaceholder): WorkspaceTab {
  const isDiagram = type === 'diagram'
  const isText = !isDiagram && bodyFormat === 'text'
  return {
    itemId: id,
    title,
    body: '',
    savedTitle: title,
    savedBody: '',
    viewMode: isDiagram ? 'diagram' : isText ? 'code' : 'rich',
    language: isDiagram
      ? 'markdown'
      : isText
        ? codeItemLanguage(title, '')
        : noteEditorLanguage(title),
    dirty: false,
    saving: false,
    saveFailed: false,
    loading: true,
    diagramBodyEpoch: 0,
  }
}

// What the user made of the tab outlives its content.
export function rebuiltTab(tab: WorkspaceTab, item: Item, bodyOverride?: string): WorkspaceTab {
  const { pinned, freshDraft, diagramBodyEpoch, followedBodies } = tab
  const fresh = tabFromItem(item, bodyOverride)
  const isOtherScene = item.type === 'diagram' && fresh.body !== tab.body
  return {
    ...fresh,
    diagramBodyEpoch: isOtherScene ? diagramBodyEpoch + 1 : diagramBodyEpoch,
    ...(followedBodies && { followedBodies }),
    ...(pinned && { pinned }),
    ...(freshDraft && { freshDraft }),
  }
}

// The item of a tab that waited for it, or that is to show another text. What the user
// has typed meanwhile stays, a new title included.
export function loadedTab(tab: WorkspaceTab, item: Item, bodyOverride?: string): WorkspaceTab {
  const isRenamed = tab.title !== tab.savedTitle
  const title = isRenamed ? tab.title : item.title
  if (tab.dirty && !tab.loading) {
    const viewMode = item.type === 'diagram' ? 'diagram' : tab.viewMode
    return { ...tab, title, savedTitle: item.title, viewMode }
  }
  const fresh = rebuiltTab(tab, item, bodyOverride)
  return { ...fresh, title, dirty: fresh.dirty || title !== item.title }
}

export function withBody(tab: WorkspaceTab, body: string): WorkspaceTab {
  const edited = edit(tab, { body, title: tab.title })
  // The first text of an empty page tells its language.
  const isFirstText = isBlank(tab.body) && !isBlank(body)
  return isFirstText ? detected(edited) : edited
}

export function withTitle(tab: WorkspaceTab, title: string): WorkspaceTab {
  const edited = edit(tab, { body: tab.body, title })
  // The old name again says nothing of a text that the editor still holds.
  const next = tab.dirty ? withFields(edited, { dirty: true }) : edited
  return title === tab.title ? next : detected(next)
}

// `stored` is what the backend answered, `sent` what the tab held when the save left.
// Typed in between: it stays, and the tab stays dirty. So does what wasn't written.
export function withSave(
  tab: WorkspaceTab,
  stored: Partial<TabText>,
  sent?: Partial<TabText>,
): WorkspaceTab {
  const isSettled = (field: keyof TabText) =>
    stored[field] !== undefined && (!sent || tab[field] === sent[field])
  const { title: savedTitle = tab.savedTitle } = stored
  const title = isSettled('title') ? savedTitle : tab.title
  let savedBody = stored.body ?? tab.savedBody
  let body = isSettled('body') ? savedBody : tab.body
  // The backend has put in what another window has written, or another device.
  if (sent?.body !== undefined && savedBody !== sent.body) {
    const joined = joinTexts(tab, sent.body, savedBody)
    body = joined ?? tab.body
    // What the tab doesn't hold it must not count as known: the next save would overwrite it.
    if (joined === null) savedBody = sent.body
  }
  const dirty = body !== savedBody || title !== savedTitle
  // The save goes on until nothing is left.
  const saving = tab.saving && dirty
  return { ...tab, body, title, savedBody, savedTitle, dirty, saving, saveFailed: false }
}

// What somebody else wrote, together with what the tab holds beyond `base`. Null: both changed the
// same words, or it is a drawing, whose canvas takes nothing in between.
function joinTexts({ body, viewMode }: WorkspaceTab, base: string, other: string): string | null {
  if (viewMode === 'diagram') return null
  return mergeTexts(base, body, other, viewMode === 'code' ? 'text' : 'html')
}

// A fresh stored copy of an open item. Never touches what isn't stored yet: saving it puts both
// together.
export function withRemoteItem(tab: WorkspaceTab, item: Item): WorkspaceTab {
  const { title, project_id: projectId } = item
  if (tab.loading && loadedBody(item) !== undefined) return loadedTab(tab, item)
  if (tab.dirty) {
    if (tab.title !== tab.savedTitle) return withFields(tab, { projectId })
    const renamed = withFields(tab, { projectId, title, savedTitle: title })
    return title === tab.title ? renamed : detected(renamed)
  }
  const stored = loadedBody(item)
  if (stored === undefined) return withFields(tab, { projectId, title, savedTitle: title })
  // Texts can be megabytes long. With the tab's own text in hand, the comparisons below
  // end at the reference.
  const body = stored === tab.body ? tab.body : stored

  const isDiagram = item.type === 'diagram' || tab.viewMode === 'diagram'
  if (!isDiagram && isTextPage(item) !== (tab.viewMode === 'code')) {
    return rebuiltTab(tab, item)
  }
  const next = withFields(tab, {
    projectId,
    title,
    savedTitle: title,
    body,
    savedBody: body,
    saveFailed: false,
  })
  const synced = tab.viewMode === 'code' ? withFields(next, languageOf(item, body)) : next
  if (!isDiagram || synced.body === tab.body) return synced
  const { diagramBodyEpoch, followedBodies = 0 } = tab
  return {
    ...synced,
    diagramBodyEpoch: diagramBodyEpoch + 1,
    followedBodies: followedBodies + 1,
  }
}

export function canvasNumber(
  tab: Pick<WorkspaceTab, 'diagramBodyEpoch' | 'followedBodies'>,
): number {
  return tab.diagramBodyEpoch - (tab.followedBodies ?? 0)
}

// The same tab when it says all of it already.
export function withFields(tab: WorkspaceTab, fields: Partial<WorkspaceTab>): WorkspaceTab {
  const keys = Object.keys(fields) as (keyof WorkspaceTab)[]
  return keys.every(key => tab[key] === fields[key]) ? tab : { ...tab, ...fields }
}

export function isUnsaved(tab: WorkspaceTab): boolean {
  return tab.body !== tab.savedBody || tab.title !== tab.savedTitle
}

function edit(tab: WorkspaceTab, text: TabText): WorkspaceTab {
  const dirty = text.body !== tab.savedBody || text.title !== tab.savedTitle
  // Whoever types on must go on seeing that nothing is being saved.
  return withFields(tab, { ...text, dirty, saveFailed: dirty && tab.saveFailed })
}

function editorOf(
  item: Item,
  body: string,
): Pick<WorkspaceTab, 'viewMode' | 'language' | 'languageManual'> {
  if (item.type === 'diagram') return { viewMode: 'diagram', language: 'markdown' }
  if (!isTextPage(item)) return { viewMode: 'rich', language: noteEditorLanguage(item.title) }
  const { language, languageManual } = languageOf(item, body)
  return { viewMode: 'code', language, ...(languageManual && { languageManual }) }
}

function languageOf(item: Item, body: string) {
  return item.lang_pinned && item.language
    ? { language: item.language, languageManual: true }
    : { language: codeItemLanguage(item.title, body), languageManual: undefined }
}

function detected(tab: WorkspaceTab): WorkspaceTab {
  if (tab.viewMode !== 'code' || tab.languageManual) return tab
  return withFields(tab, { language: codeItemLanguage(tab.title, tab.body) })
}

function isBlank(text: string): boolean {
  return !/\S/.test(text)
}
