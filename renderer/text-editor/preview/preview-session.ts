import {
  documentAround,
  hasDocumentStructureTags,
  isSvgSource,
  loadPageLook,
  PREVIEW_PLACE,
  PREVIEW_SCROLL_REQUEST,
  PREVIEW_SEARCH_REQUEST,
  PREVIEW_SPY_REQUEST,
  PREVIEW_UPDATE_REQUEST,
  type PreviewGround,
  type PreviewKeyPress,
  type PreviewMode,
  type PreviewPlace,
  type PreviewScrollRequest,
  type PreviewSearchKey,
  type PreviewSearchRequest,
  type PreviewSearchResult,
  type PreviewSpyRequest,
  type PreviewUpdateRequest,
  type PreviewViewReport,
  parsePreviewHotkey,
  parsePreviewInteract,
  parsePreviewPlace,
  parsePreviewSearchKey,
  parsePreviewSearchReady,
  parsePreviewSearchResult,
  parsePreviewViewReport,
  readLiveBody,
} from '../../document'
import { OUTLINE_JUMP_MARGIN_PX, OUTLINE_SPY_MARGIN_PX } from '../../workspace'

// One frame and what is told to it. A fragment stays in its document, which takes in what
// changed; a whole HTML document is loaded anew. Each document has a generation: what another one
// says is not heard, and what was said to another one is said again when the new one is ready.

export interface PreviewSessionOptions {
  // Of the frame.
  title: string
  mode: PreviewMode
  ground: PreviewGround
  source: PreviewSource
  // Where the editor stands when the preview is to stand there too; null: it keeps its own place.
  followedOffset(): number | null
  onSearchResult(result: PreviewSearchResult): void
  onView(report: PreviewViewReport | null): void
  onKey(key: PreviewSearchKey['key']): void
  // Any other key that the window may know.
  onHotkey(press: PreviewKeyPress): void
  onInteract(): void
  onSvg(isSvg: boolean): void
}

// With LF line ends: the places in it are those of the editor.
export interface PreviewSource {
  text(): string
  length(): number
  // Called at each change, before there is time to read. Answers how to stop.
  onChange(listener: () => void): () => void
}

export type PreviewQuery = Pick<
  PreviewSearchRequest,
  'query' | 'caseSensitive' | 'regexp' | 'wholeWord' | 'active' | 'scroll'
>

export const NO_QUERY: PreviewQuery = {
  query: '',
  caseSensitive: false,
  regexp: false,
  wholeWord: false,
  active: null,
  scroll: false,
}

const UPDATE_THROTTLE_MS = 200
const BEYOND_TOP_PX = 1000
// The share of the time that the window itself may spend on it, so that typing goes on beside it.
const WORK_SHARE = 0.1
const ANSWER_MAX_MS = 5000
// From having read its document to having painted it.
const PAINT_MS = 50

type Request =
  | Omit<PreviewSearchRequest, 'gen'>
  | Omit<PreviewScrollRequest, 'gen'>
  | Omit<PreviewUpdateRequest, 'gen'>
  | Omit<PreviewSpyRequest, 'gen'>
  | Omit<PreviewPlace, 'gen'>

export class PreviewSession {
  private frame: HTMLIFrameElement | null = null
  private gen = ''
  private isReady = false
  private loadedAt = Number.NEGATIVE_INFINITY
  private isGone = false
  private isWhole = false
  // What the frame shows.
  private applied: string | null = null
  // Something may have changed since the source was last read.
  private isStale = false
  private timer: ReturnType<typeof setTimeout> | undefined
  private seq = 0
  private lastSearch: PreviewQuery = NO_QUERY
  private isSpying = false
  // Where the user has scrolled to: the next document begins there.
  private top = 0
  private onAnswer = () => {}
  // A new document lies behind the old one until it has something to show.
  private readonly waitingRoom = createWaitingRoom()
  private readonly pageLook: Promise<string>
  private readonly stopFollowing: () => void

  constructor(
    // Covered by its frame.
    private readonly place: HTMLElement,
    private readonly options: PreviewSessionOptions,
  ) {
    this.pageLook = options.ground === 'plain' ? Promise.resolve('') : loadPageLook()
    this.stopFollowing = options.source.onChange(() => this.touch())
    window.addEventListener('message', this.receive)
    this.refreshIn(0)
  }

  destroy(): void {
    this.isGone = true
    this.stopFollowing()
    clearTimeout(this.timer)
    window.removeEventListener('message', this.receive)
    this.place.replaceChildren()
  }

  search(query: PreviewQuery): void {
    this.seq += 1
    this.lastSearch = query
    this.post({ type: PREVIEW_SEARCH_REQUEST, seq: this.seq, ...query })
  }

  scrollTo(offset: number): void {
    const length = this.options.source.length()
    // At the very top with the room above the first block.
    const margin = offset === 0 ? BEYOND_TOP_PX : 0
    this.post({ type: PREVIEW_SCROLL_REQUEST, offset, length, margin })
  }

  jumpTo(offset: number): void {
    const length = this.options.source.length()
    const margin = OUTLINE_JUMP_MARGIN_PX
    this.post({ type: PREVIEW_SCROLL_REQUEST, offset, length, margin, flash: true })
  }

  readonly spy = (isOn: boolean): void => {
    this.isSpying = isOn
    this.post({ type: PREVIEW_SPY_REQUEST, enabled: isOn, margin: OUTLINE_SPY_MARGIN_PX })
  }

  private touch(): void {
    this.isStale = true
    if (!this.timer) this.refreshIn(UPDATE_THROTTLE_MS)
  }

  private refreshIn(delay: number): void {
    this.timer = setTimeout(async () => {
      this.isStale = false
      const start = performance.now()
      const refreshed = this.refresh()
      // What is left of it happens elsewhere.
      const cost = performance.now() - start
      await refreshed.catch(error => console.error('A preview could not be drawn:', error))
      this.timer = undefined
      if (this.isGone || !this.isStale) return
      // A long text, or a busy machine: others get as much time in between.
      const elapsed = performance.now() - start
      this.refreshIn(Math.max(UPDATE_THROTTLE_MS, elapsed, cost / WORK_SHARE))
    }, delay)
  }

  private async refresh(): Promise<void> {
    const { mode, onSvg } = this.options
    const source = this.options.source.text()
    if (source === this.applied) return
    // A document that is still loading asks for what it lacks when it is ready.
    if (!this.isReady && performance.now() < this.loadedAt + ANSWER_MAX_MS) return
    const isWhole = mode === 'html' && hasDocumentStructureTags(source)
    const isNew = !this.isReady || isWhole || isWhole !== this.isWhole
    const body = await readLiveBody(source, mode)
    if (this.isGone) return
    this.isWhole = isWhole
    if (isNew) {
      await this.load(body)
      onSvg(mode === 'html' && isSvgSource(source))
    } else {
      this.update(body, source)
    }
    this.applied = source
    if (!isNew) await this.answer()
  }

  private async load(body: string): Promise<void> {
    const { title, ground, onView } = this.options
    const pageLook = await this.pageLook
    if (this.isGone) return
    this.gen = `${Date.now().toString(36)}#${++documentCount}`
    this.isReady = false
    this.loadedAt = performance.now()
    onView(null)
    // In a frame of its own: another document in the same one would be a step of the window's
    // history.
    const frame = document.createElement('iframe')
    frame.title = title
    frame.setAttribute('sandbox', 'allow-scripts')
    const background = ground === 'plain' ? '#fff' : 'var(--color-editor-bg)'
    frame.style.cssText = `${COVERING}; background: ${background}`
    frame.srcdoc = documentAround(body, {
      searchBridge: true,
      gen: this.gen,
      ground: this.isWhole ? 'plain' : ground,
      pageLook,
    })
    const isFirst = this.frame === null
    this.frame = frame
    if (isFirst || !CAN_MOVE_FRAMES) this.place.replaceChildren(this.waitingRoom.host, frame)
    else this.waitingRoom.replaceChildren(frame)
  }

  private update(html: string, source: string): void {
    const offset = this.isAtMatch() ? null : this.options.followedOffset()
    const length = offset === null ? null : source.length
    this.post({ type: PREVIEW_UPDATE_REQUEST, html, offset, length })
  }

  // Resolves when the frame has taken in an update: it does what it is told in turn, and answers
  // searches. One that is under way it answers anew by itself; else it gets an empty one.
  private answer(): Promise<void> {
    if (this.lastSearch.query === '') this.search(this.lastSearch)
    return new Promise(resolve => {
      const timer = setTimeout(resolve, ANSWER_MAX_MS)
      this.onAnswer = () => {
        clearTimeout(timer)
        resolve()
      }
    })
  }

  // Then the match decides what is in view.
  private isAtMatch(): boolean {
    return this.lastSearch.query.trim() !== '' && this.lastSearch.active !== null
  }

  private readonly receive = ({ source, data }: MessageEvent): void => {
    if (source === null || source !== this.frame?.contentWindow) return
    const { onSearchResult, onView, onKey, onHotkey, onInteract } = this.options
    const ready = this.mine(parsePreviewSearchReady(data))
    if (ready) this.greet()
    const result = this.mine(parsePreviewSearchResult(data))
    if (result?.seq === this.seq) {
      this.onAnswer()
      onSearchResult(result)
    }
    const view = this.mine(parsePreviewViewReport(data))
    if (view) onView(view)
    const key = this.mine(parsePreviewSearchKey(data))
    if (key) onKey(key.key)
    const hotkey = this.mine(parsePreviewHotkey(data))
    if (hotkey) onHotkey(hotkey.press)
    const place = this.mine(parsePreviewPlace(data))
    if (place) this.top = place.top
    if (this.mine(parsePreviewInteract(data))?.kind === 'pointerdown') onInteract()
  }

  private mine<Message extends { gen: string }>(message: Message | null): Message | null {
    return message?.gen === this.gen ? message : null
  }

  // What was said before a document could hear.
  private greet(): void {
    this.isReady = true
    if (this.lastSearch.query.trim() !== '') {
      this.search({ ...this.lastSearch, scroll: this.lastSearch.active !== null })
    }
    if (!this.isAtMatch()) {
      const offset = this.options.followedOffset()
      if (offset !== null) this.scrollTo(offset)
      else if (this.top > 0) this.post({ type: PREVIEW_PLACE, top: this.top })
    }
    if (this.isSpying) this.spy(true)
    if (this.frame?.parentNode === this.waitingRoom) setTimeout(() => this.showArrived(), PAINT_MS)
    else this.catchUp()
  }

  private showArrived(): void {
    const { frame, place, waitingRoom } = this
    if (this.isGone || frame?.parentNode !== waitingRoom) return
    for (const old of [...place.children]) if (old !== waitingRoom.host) old.remove()
    place.moveBefore(frame, null)
    this.catchUp()
  }

  private catchUp(): void {
    if (!this.timer && this.options.source.text() !== this.applied) this.refreshIn(0)
  }

  private post(request: Request): void {
    // The frame has no origin that could be named.
    this.frame?.contentWindow?.postMessage({ ...request, gen: this.gen }, '*')
  }
}

let documentCount = 0

const COVERING = 'position: absolute; inset: 0; width: 100%; height: 100%; border: 0'

// Otherwise a frame that moves loads its document again.
const CAN_MOVE_FRAMES = 'moveBefore' in Element.prototype

// Closed: whoever looks for the preview finds the one that shows.
function createWaitingRoom(): ShadowRoot {
  const host = document.createElement('div')
  host.style.cssText = COVERING
  return host.attachShadow({ mode: 'closed' })
}
