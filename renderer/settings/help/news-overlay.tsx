import { lazy, Suspense } from 'react'
import { useBuildInfoStore, useUpdateStore } from '../../shell'

const UpdateBanner = lazy(async () => ({
  default: (await import('./update-banner')).UpdateBanner,
}))
const WhatsNewModal = lazy(async () => ({ default: (await import('./whats-new')).WhatsNewModal }))

// What the window says by itself about versions. The running one becomes known after the first
// view, and only with an open store.
export function NewsOverlay() {
  const hasNewer = useUpdateStore(({ ready, available }) => (ready ?? available) !== null)
  const isVersionKnown = useBuildInfoStore(state => state.appVersion !== null)
  return (
    <Suspense>
      {hasNewer && <UpdateBanner />}
      {isVersionKnown && <WhatsNewModal />}
    </Suspense>
  )
}
