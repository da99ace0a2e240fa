import { request } from './channel'

export interface DemoStats {
  // What removing the demo workspace would take now.
  projects: number
  items: number
  // Names of those that the user worked in: they stay.
  keptProjects: string[]
}

export interface DemoRemoveResult {
  removedIds: string[]
  trashedItems: number
  failed: { name: string }[]
}

export const demoChannels = {
  'demo:seed': request().answers<{ openProjectId: string; openItemId: string }>(),
  'demo:stats': request().answers<DemoStats>(),
  'demo:remove': request().answers<DemoRemoveResult>(),
}
