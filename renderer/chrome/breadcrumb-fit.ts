import type { Scope } from '../../shared/projects/scope'
import type { Crumb } from '../projects'
import type { SurfaceMode } from '../workspace'

// How much room each part of the row is given, in pixels. Not measured: the number of
// folders on show must not depend on their names.
const BREADCRUMB_FIT_METRICS = {
  anchorPx: 76,
  segmentPx: 64,
  chevronPx: 10,
  gapPx: 4,
  markerPx: 10,
  // For the focus ring of the last segment.
  tailPx: 4,
}

// A "…" in place of a single folder would save nothing.
const BREADCRUMB_MIN_HIDDEN = 2

function layoutCostPx(visibleFolders: number, hasHidden: boolean): number {
  const { anchorPx, segmentPx, chevronPx, gapPx, markerPx, tailPx } = BREADCRUMB_FIT_METRICS
  const separatorPx = 2 * gapPx + chevronPx
  const hiddenPx = hasHidden ? separatorPx + markerPx : 0
  return anchorPx + visibleFolders * (separatorPx + segmentPx) + hiddenPx + tailPx
}

// The folders next to the item stay, those next to the project give way.
export function collapseItemFolderPath(
  path: readonly Crumb[],
  availableWidthPx = 0,
): { visible: readonly Crumb[]; hidden: readonly Crumb[] } {
  let shown = path.length
  while (shown > 1 && layoutCostPx(shown, shown < path.length) > availableWidthPx) shown -= 1
  const hiddenCount = path.length - shown
  if (hiddenCount < BREADCRUMB_MIN_HIDDEN) return { visible: path, hidden: [] }
  return { visible: path.slice(hiddenCount), hidden: path.slice(0, hiddenCount) }
}

// The project is left out where the scope pill names it right beside the breadcrumb.
export function resolveBreadcrumbRoot(input: {
  mode: SurfaceMode
  scopePillVisible: boolean
  scope: Scope
  tabProjectId: string
}): 'project' | 'suppressed' {
  const { mode, scopePillVisible, scope, tabProjectId } = input
  const isNamedByPill = scope.kind === 'project' && scope.projectId === tabProjectId
  return mode === 'documents' && scopePillVisible && isNamedByPill ? 'suppressed' : 'project'
}
