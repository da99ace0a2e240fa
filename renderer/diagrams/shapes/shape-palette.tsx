/*
 * Shows the shape catalogue in a whiteboard sidebar and brings a shape to the canvas by click or
 * drag. The body holds the query: while it is blank the shelves show, otherwise the search
 * results, and both hand the same two actions down to the tiles. Uses and open shelves live in
 * storage, and the component's state is a copy read when it mounts. Docking decides how an
 * insertion ends: a docked palette stays and the canvas gets the focus, while one over the drawing
 * closes.
 */
import { Sidebar, useDevice } from '@excalidraw/excalidraw'
import type { ExcalidrawImperativeAPI } from '@excalidraw/excalidraw/types'
import {
  type KeyboardEvent,
  type RefObject,
  useCallback,
  useEffect,
  useEffectEvent,
  useMemo,
  useRef,
  useState,
} from 'react'
import type { MessageKey } from '../../../shared/messages'
import { buildShapeCatalog, buildShapeList } from '../../../shared/shapes/catalog'
import type { ShapeSetId } from '../../../shared/shapes/shape-spec'
import { Input, SectionLabel, useLocaleTag, useT } from '../../ui'
import { SHAPE_PALETTE_SIDEBAR } from './palette-sidebar'
import {
  BASIC_MORE_GROUP_ID,
  bumpFrequentShape,
  FREQUENT_GROUP_ID,
  loadShapePaletteState,
  resolveFrequentShapes,
  saveShapePaletteState,
} from './palette-state'
import { dragShape, placeInMiddle } from './place-shape'
import { groupShapesBySet, searchShapes } from './shape-search'
import { ChipRow, MoreToggle, type ShapeActions, Shelf, TileGrid } from './shape-shelves'
import { type FittedViews, useFreeField } from './use-free-field'
import { useShapeDrops } from './use-shape-drops'

/**
 * Built once when the module loads. The memos below can leave both lists out of their dependencies
 * because they never change identity.
 */
const CATALOG = buildShapeCatalog()
const SHAPES = buildShapeList(CATALOG)
/**
 * The shelves that stand open until a toggle stores a list of its own.
 */
const DEFAULT_EXPANDED = [FREQUENT_GROUP_ID, 'basic']
/**
 * Three full rows, as the tile grid has two columns.
 */
const BASIC_VISIBLE_TILES = 6
const WHITEBOARD = '.excalidraw-container'
/**
 * Partial on purpose: a set without an entry gets a title and no hint.
 */
const SET_HINT_KEY: Partial<Record<ShapeSetId, MessageKey>> = {
  c4: 'shapePalette.hint.c4',
  bpmn: 'shapePalette.hint.bpmn',
  architecture: 'shapePalette.hint.architecture',
}

interface ShapePaletteProps {
  canvas: RefObject<ExcalidrawImperativeAPI | null>
  fitted: FittedViews
}

// The ready-made shapes, in a sidebar of the whiteboard. It stays open where there is room for it.
export function ShapePalette({ canvas, fitted }: ShapePaletteProps) {
  // Follows the room in the editor, so it can change while the palette is open.
  const docked = useDevice().editor.canFitSidebar
  return (
    <Sidebar
      name={SHAPE_PALETTE_SIDEBAR}
      docked={docked}
      className="shape-palette"
      onStateChange={state => saveShapePaletteState({ open: state !== null })}
    >
      <ShapePaletteBody canvas={canvas} fitted={fitted} docked={docked} />
    </Sidebar>
  )
}

function ShapePaletteBody({ canvas, fitted, docked }: ShapePaletteProps & { docked: boolean }) {
  const t = useT()
  const [query, setQuery] = useState('')
  const body = useRef<HTMLDivElement>(null)
  // Keeps one identity across renders, and looks the sidebar up anew at each call. Null while the
  // body isn't mounted.
  const findSidebar = useCallback(() => body.current?.closest('.sidebar') ?? null, [])
  const { frequent, expanded, remember, toggle } = usePaletteState()
  // A started drag is not yet a use. The hook holds remember, and is told by noteDrag which shape
  // is on its way.
  const noteDrag = useShapeDrops(remember)
  useFreeField(canvas, findSidebar, docked, fitted)

  const focusCanvas = () => body.current?.closest<HTMLElement>(WHITEBOARD)?.focus()
  // The focus moves first: the whiteboard is looked up from the palette's body, which is gone once
  // the sidebar has closed. With force false the call can only close, never open.
  const close = () => {
    focusCanvas()
    canvas.current?.toggleSidebar({ name: SHAPE_PALETTE_SIDEBAR, force: false })
  }
  // close is a new function at each render. As an effect event it is always the latest one, and
  // the listener below needn't be attached again for it.
  const onEscape = useEffectEvent(close)
  // Over the drawing. The whiteboard's own keys keep Escape from its sidebars.
  useEffect(() => {
    const whiteboard = body.current?.closest<HTMLElement>(WHITEBOARD)
    // A docked palette covers nothing, so Escape leaves it open.
    if (docked || !whiteboard) return
    const leave = ({ key, isComposing }: globalThis.KeyboardEvent) => {
      // While an input method is composing, Escape belongs to the composition and must not close
      // the palette.
      if (key === 'Escape' && !isComposing) onEscape()
    }
    // Listens in the capture phase, so it hears the key before handlers further inside can stop
    // it. The removal has to pass the same flag, or the listener would stay.
    whiteboard.addEventListener('keydown', leave, true)
    return () => whiteboard.removeEventListener('keydown', leave, true)
  }, [docked])

  const actions: ShapeActions = {
    onInsert(template) {
      const api = canvas.current
      if (!api) return
      // The sidebar is passed on only when it stays. Over the drawing the palette closes right
      // after, and null is given instead.
      placeInMiddle(api, template, docked ? findSidebar() : null)
      remember(template.id)
      // Either way the canvas ends up with the focus, since close moves it there too.
      if (docked) focusCanvas()
      else close()
    },
    onStartDrag(template, { dataTransfer }) {
      // Without a canvas the drag gets no shape data and isn't noted.
      if (!canvas.current) return
      dragShape(canvas.current, template, dataTransfer)
      noteDrag(template.id)
    },
  }
  return (
    <>
      <Sidebar.Header>
        <SearchField query={query} onChange={setQuery} />
      </Sidebar.Header>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it only shields the buttons inside */}
      <div
        ref={body}
        data-shape-palette
        className="min-h-0 flex-1 overflow-y-auto p-1.5"
        onKeyDown={keepPressingKeys}
      >
        {query.trim() === '' ? (
          <Shelves frequent={frequent} expanded={expanded} onToggle={toggle} {...actions} />
        ) : (
          <Results query={query} {...actions} />
        )}
      </div>
      <p
        data-shape-palette-hint
        className="border-surface-border text-balance border-t px-3 py-2 text-chrome-xs text-subtle"
      >
        {t('shapePalette.gestureHint')}
      </p>
    </>
  )
}

// Enter and Space press the button that has the focus. The whiteboard would use them up.
function keepPressingKeys(event: KeyboardEvent): void {
  if (event.key === 'Enter' || event.key === ' ') event.stopPropagation()
}

function usePaletteState() {
  // The loader is passed, not called, so storage is read once per mount and not at each render.
  const [state, setState] = useState(loadShapePaletteState)
  return {
    frequent: state.frequent,
    expanded: state.expanded ?? DEFAULT_EXPANDED,
    // Both changes begin with what is stored: another pane may have written it since. Shown when the
    // palette opens anew: no shape may move from under the pointer.
    remember(shapeId: string) {
      const { frequent } = loadShapePaletteState()
      // Storage alone is written here. The state keeps the old list, and so the chips stay where
      // they are.
      saveShapePaletteState({ frequent: bumpFrequentShape(frequent, shapeId, Date.now()) })
    },
    toggle(shelf: string) {
      // Only null falls back to the defaults, an empty list stays empty. With nothing stored,
      // toggling 'basic' leaves just the frequent shelf open, and toggling 'c4' adds it as a
      // third.
      const open = loadShapePaletteState().expanded ?? DEFAULT_EXPANDED
      const expanded = open.includes(shelf) ? open.filter(id => id !== shelf) : [...open, shelf]
      saveShapePaletteState({ expanded })
      // Takes over the shelves alone. Setting the whole stored record would also reorder the chips
      // on show.
      setState(now => ({ ...now, expanded }))
    },
  }
}

function SearchField({ query, onChange }: { query: string; onChange(query: string): void }) {
  const t = useT()
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => {
    // The palette can stand open since the last time: whoever comes to a drawing has not asked for
    // a shape. The canvas takes nothing until it has loaded.
    if (field.current?.closest('[inert]')) return
    // Focused at once, and again two frames later in case the canvas has taken the focus in
    // between.
    field.current?.focus()
    // The canvas takes the keyboard back once after the press that opened the palette.
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => field.current?.focus())
    })
    // frame holds whichever of the two requests is still pending, so one cancel is enough. Without
    // it a palette closed early could still ask for the focus.
    return () => cancelAnimationFrame(frame)
  }, [])
  return (
    <Input
      ref={field}
      // In a field of any other type the whiteboard takes the letters for its own keys.
      type="text"
      inputSize="sm"
      data-shape-search
      aria-label={t('shapePalette.searchPlaceholder')}
      placeholder={t('shapePalette.searchPlaceholder')}
      value={query}
      onChange={event => onChange(event.target.value)}
    />
  )
}

interface ShelvesProps extends ShapeActions {
  /**
   * Taken from the resolver's own parameter, so the two can't drift apart.
   */
  frequent: Parameters<typeof resolveFrequentShapes>[1]
  expanded: readonly string[]
  onToggle(shelf: string): void
}

function Shelves({ frequent, expanded, onToggle, ...actions }: ShelvesProps) {
  const t = useT()
  const locale = useLocaleTag()
  // May come out empty, for instance before the first use; the shelf is then left out altogether.
  const chips = useMemo(() => resolveFrequentShapes(SHAPES, frequent), [frequent])
  const shelf = (id: string) => ({ id, open: expanded.includes(id), onToggle })
  return (
    <>
      {chips.length > 0 && (
        <Shelf {...shelf(FREQUENT_GROUP_ID)} title={t('shapePalette.frequent')}>
          <ChipRow shapes={chips} {...actions} />
        </Shelf>
      )}
      {CATALOG.map(({ id, title, shapes }) => {
        const hint = SET_HINT_KEY[id]
        // The "more" switch is kept as one more id in the same list as the shelves. With ten basic
        // shapes, a list without that id shows six tiles and a button that counts the other four.
        const isCut = id === 'basic' && !expanded.includes(BASIC_MORE_GROUP_ID)
        return (
          <Shelf
            key={id}
            {...shelf(id)}
            title={title[locale]}
            hint={hint && t(hint)}
            count={shapes.length}
          >
            <TileGrid shapes={isCut ? shapes.slice(0, BASIC_VISIBLE_TILES) : shapes} {...actions} />
            {id === 'basic' && (
              <MoreToggle
                count={shapes.length - BASIC_VISIBLE_TILES}
                open={!isCut}
                onToggle={onToggle}
              />
            )}
          </Shelf>
        )
      })}
    </>
  )
}

function Results({ query, ...actions }: ShapeActions & { query: string }) {
  const t = useT()
  const locale = useLocaleTag()
  // Sets without a match are already gone here, so no groups at all means nothing was found.
  const groups = useMemo(() => groupShapesBySet(CATALOG, searchShapes(SHAPES, query)), [query])
  if (groups.length === 0) {
    return <p className="py-6 text-center text-chrome-sm text-subtle">{t('shapePalette.empty')}</p>
  }
  const [only] = groups
  // Matches from a single set need no heading to tell them apart.
  if (only && groups.length === 1) return <TileGrid shapes={only.shapes} {...actions} />
  return groups.map(({ set, shapes }, at) => (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a form's layout and legend
    <div key={set.id} role="group" data-shape-search-group={set.id} aria-label={set.title[locale]}>
      <SectionLabel density="panel" gap={at === 0 ? 'flush' : 'lead'}>
        {set.title[locale]}
      </SectionLabel>
      <TileGrid shapes={shapes} {...actions} />
    </div>
  ))
}
