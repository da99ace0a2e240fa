import { lazy } from 'react'

// The graph brings a library of its own, which is fetched when somebody reaches for it.
export const loadGraphView = () => import('./graph/item-links-graph')

export const ItemLinksGraph = lazy(loadGraphView)
