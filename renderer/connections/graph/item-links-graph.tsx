/*
 * Measures its place, lays out the graph and shows it on a React Flow canvas with a legend and
 * zoom buttons. The outer component waits for a size, the middle one builds the elements and seeds
 * the provider with them, and the inner one handles pointer, keys and viewport. A single click or
 * a focus change reports back through the props, and a new graph then comes in from above. That
 * gives a new layout, which the view is fitted to again.
 */
import '@xyflow/react/base.css'
import './link-graph.css'
import {
  Background,
  type FitViewOptions,
  ReactFlow,
  type ReactFlowInstance,
  ReactFlowProvider,
  useReactFlow,
  useViewportStore,
} from '@xyflow/react'
import {
  type CSSProperties,
  memo,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import type { LinkGraph, LinkGraphNode } from '../../../shared/items/lists'
import { cn, observeSize, prefersReducedMotion, TooltipProvider, useT } from '../../ui'
import { useCardKeys } from './card-keys'
import {
  applyHover,
  buildGraphElements,
  type LinkCard,
  type LinkElements,
  type LinkLine,
} from './elements'
import { CardContext, LinkGraphNodeView } from './link-card'
import { LinkGraphFloatingEdge } from './link-line'
import { ZoomCluster } from './zoom-cluster'

export interface ItemLinksGraphProps {
  graph: LinkGraph
  onFocus(id: string): void
  onOpen(node: LinkGraphNode): void
}

export default function ItemLinksGraph(props: ItemLinksGraphProps) {
  const place = useRef<HTMLDivElement>(null)
  const [size, setSize] = useState<Size | null>(null)
  // Runs before the browser paints, so the empty first render isn't seen. The size is read just
  // once: later changes are met by fitting the view again.
  useLayoutEffect(() => {
    const { clientWidth: width, clientHeight: height } = place.current!
    setSize({ width, height })
  }, [])
  return (
    <div ref={place} className="relative min-h-0 flex-1">
      {size && <GraphInPlace {...props} size={size} />}
    </div>
  )
}

interface Size {
  width: number
  height: number
}

// Knows its size and its cards from the first: all of it is drawn at once, where it belongs.
function GraphInPlace({ size, ...props }: ItemLinksGraphProps & { size: Size }) {
  // Has to stay the same object while the graph does: the inner component fits the view whenever
  // `laidOut` changes, and a fresh one on every render would undo the user's panning.
  const laidOut = useMemo(() => buildGraphElements(props.graph), [props.graph])
  return (
    <ReactFlowProvider
      initialNodes={laidOut.nodes}
      initialEdges={laidOut.edges}
      initialWidth={size.width}
      initialHeight={size.height}
      initialMinZoom={MIN_ZOOM}
      initialMaxZoom={FIT_OPTIONS.maxZoom}
      initialFitViewOptions={FIT_OPTIONS}
      fitView
    >
      <TooltipProvider delayDuration={600} skipDelayDuration={0}>
        <ItemLinksGraphInner {...props} laidOut={laidOut} />
      </TooltipProvider>
    </ReactFlowProvider>
  )
}

// Marks of the pointer change neither a card nor a line itself.
const NODE_TYPES = { link: memo(LinkGraphNodeView) }
/**
 * Both maps stay outside the components: with new types on each render, React would mount all
 * cards and lines anew.
 */
const EDGE_TYPES = { floating: memo(LinkGraphFloatingEdge) }
// Below it the legend has its place.
const FIT_OPTIONS = {
  padding: { x: '4%', top: '6%', bottom: '48px' },
  maxZoom: 1.1,
} satisfies FitViewOptions
const RELAYOUT_MS = 480
const ZOOM_MS = 150
const FIT_MS = 250
const MIN_ZOOM = 0.1
// A second click in this time opens the item.
const CLICK_DELAY_MS = 250

interface InnerProps extends ItemLinksGraphProps {
  laidOut: LinkElements
}

function ItemLinksGraphInner({ graph, laidOut, onFocus, onOpen }: InnerProps) {
  const t = useT()
  const container = useRef<HTMLDivElement>(null)
  // Null until React Flow reports that it is ready; the effects and zoom buttons do nothing before
  // that.
  const [flow, setFlow] = useState<ReactFlowInstance<LinkCard, LinkLine> | null>(null)
  const [hoveredId, setHoveredId] = useState<string | null>(null)
  const [isAnimated, setAnimated] = useState(false)
  // In steps: the titles grow while the cards shrink.
  const zoom = useViewportStore(state => Math.ceil(state.transform[2] * 10) / 10)
  // The getter is handed over uncalled, so `useState` runs it for the first render and keeps the
  // result: the canvas starts from the viewport that the provider already holds.
  const [firstViewport] = useState(useReactFlow().getViewport)

  const { nodes, edges } = useMemo(() => applyHover(laidOut, hoveredId), [laidOut, hoveredId])

  // With another item in the middle, the keys begin there again.
  const [focused, setFocused] = useState({ graph, id: graph.center })
  // The id counts only for the graph it was set with. After a change of graph the comparison fails
  // and the new centre is the tab stop, with no effect needed to reset it.
  const tabStopId = focused.graph === graph ? focused.id : graph.center
  useCardKeys(container, flow, laidOut.nodes, tabStopId)
  // Keeps its identity while the pointer moves, so that hovering alone doesn't render the readers
  // of the context again.
  const cardActions = useMemo(() => ({ onOpen, tabStopId }), [onOpen, tabStopId])

  const click = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(click.current), [])

  // biome-ignore lint/correctness/useExhaustiveDependencies: each new layout is brought into view
  useEffect(() => {
    if (!flow) return
    const timer = setTimeout(() => {
      // The first fit jumps, later ones glide. `isAnimated` is no dependency of this effect:
      // setting it below would otherwise start a second fit.
      const duration = isAnimated && !prefersReducedMotion() ? RELAYOUT_MS : 0
      void flow.fitView({ ...FIT_OPTIONS, duration })
      setAnimated(true)
    })
    return () => clearTimeout(timer)
  }, [laidOut, flow])

  useEffect(() => {
    if (!flow || !container.current) return
    // What it returns ends the watching when the effect is cleaned up. A resize fits the whole
    // graph again, even if the user had zoomed in.
    return observeSize([container.current], () => {
      void flow.fitView({ ...FIT_OPTIONS, duration: ZOOM_MS })
    })
  }, [flow])

  usePageZoomWheelGuard(container)

  return (
    <div
      ref={container}
      className={cn('ilg-graph', isAnimated && 'ilg-animated')}
      style={{ '--zoom': zoom } as CSSProperties}
    >
      <CardContext value={cardActions}>
        <ReactFlow<LinkCard, LinkLine>
          nodes={nodes}
          edges={edges}
          nodeTypes={NODE_TYPES}
          edgeTypes={EDGE_TYPES}
          defaultViewport={firstViewport}
          minZoom={MIN_ZOOM}
          maxZoom={1.5}
          nodesDraggable={false}
          nodesConnectable={false}
          // The buttons inside the cards take the focus and the keys.
          nodesFocusable={false}
          edgesFocusable={false}
          disableKeyboardA11y
          deleteKeyCode={null}
          selectionKeyCode={null}
          multiSelectionKeyCode={null}
          panOnDrag
          zoomOnScroll
          zoomOnDoubleClick={false}
          proOptions={{ hideAttribution: true }}
          onInit={setFlow}
          onFocus={({ target }) => {
            const id = target.closest('.react-flow__node')?.getAttribute('data-id')
            if (!id) return
            setFocused({ graph, id })
            // Focus that came by keyboard marks the links as hovering does. After a mouse click
            // the pointer decides.
            if (target.matches(':focus-visible')) setHoveredId(id)
          }}
          onBlur={() => setHoveredId(null)}
          onNodeClick={(_event, { id }) => {
            // A double click arrives as two clicks first. With clicks at 0 and 180 ms, the timer
            // due at 250 is cleared at 180, and the one started then is cleared by the double
            // click, so the item opens without moving into the middle.
            clearTimeout(click.current)
            // The card in the middle has nowhere to go, but a click on it still calls off one that
            // is waiting.
            if (id !== graph.center) click.current = setTimeout(() => onFocus(id), CLICK_DELAY_MS)
          }}
          onNodeDoubleClick={(_event, { data }) => {
            clearTimeout(click.current)
            onOpen(data.node)
          }}
          // Not as it enters: cards also come to lie under a pointer that rests.
          onNodeMouseMove={(_event, { id }) => setHoveredId(id)}
          onNodeMouseLeave={() => setHoveredId(null)}
        >
          <Background gap={16} />
        </ReactFlow>
      </CardContext>
      <div className="ilg-legend">
        <span className="ilg-swatch ilg-swatch--out" />
        {t('linksGraph.outgoing')}
        <span className="ilg-swatch ilg-swatch--in" />
        {t('linksGraph.incoming')}
        <span className="ilg-hint">{t('linksGraph.hint')}</span>
      </div>
      <ZoomCluster
        onZoomOut={() => void flow?.zoomOut({ duration: ZOOM_MS })}
        onZoomIn={() => void flow?.zoomIn({ duration: ZOOM_MS })}
        onFit={() => void flow?.fitView({ ...FIT_OPTIONS, duration: FIT_MS })}
      />
    </div>
  )
}

// Ctrl and the wheel zoom the graph, not the window.
function usePageZoomWheelGuard(ref: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const element = ref.current
    const guard = (event: WheelEvent) => {
      const isOverCanvas = event.target instanceof Element && event.target.closest('.react-flow')
      if (event.ctrlKey && isOverCanvas) event.preventDefault()
    }
    // Added by hand because React listens for the wheel passively, where `preventDefault` has no
    // effect.
    element?.addEventListener('wheel', guard, { passive: false })
    return () => element?.removeEventListener('wheel', guard)
  }, [ref])
}
