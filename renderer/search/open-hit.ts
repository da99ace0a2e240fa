import type { SearchHit } from '../../shared/channels/search'
import { useAppStore } from '../shell'
import { localizeIpcError, translateCached as t, useToastStore } from '../ui'
import { navigateToProjectHome } from '../workspace'
import { firstSnippetMatch } from './snippets'

// A page opens at the place that was found; one that was found by its title, at its beginning.
export function openHit(hit: SearchHit, beside: boolean): void {
  if (hit.kind === 'project') {
    navigateToProjectHome(hit.id).catch(error =>
      useToastStore.getState().push(localizeIpcError(error, t('search.loadFailed')), 'error'),
    )
    return
  }
  const revealQuery = hit.isInTitle ? null : firstSnippetMatch(hit.excerpt)
  useAppStore.getState().openItem(hit.id, { beside, ...(revealQuery && { revealQuery }) })
}
