import { useEffect, useState } from 'react'
import type { ItemSummary, Project } from '../../shared/records'
import { invoke, on } from '../ui'

// What the store holds, project by project.
export function StoreOverview() {
  const [projects, setProjects] = useState<Project[]>([])
  const [items, setItems] = useState<ItemSummary[]>([])

  useEffect(() => {
    let isGone = false
    async function refresh() {
      const [nextProjects, nextItems] = await Promise.all([
        invoke('projects:list'),
        invoke('items:list'),
      ])
      if (isGone) return
      setProjects(nextProjects)
      setItems(nextItems)
    }
    refresh().then(() => invoke('app:ui-ready'))
    const stop = on('items:changed', refresh)
    return () => {
      isGone = true
      stop()
    }
  }, [])

  return (
    <main className="mx-auto max-w-2xl px-6 py-10 text-fg">
      {projects.map(project => (
        <section key={project.id} aria-label={project.name} className="mb-6">
          <h2 className="mb-2 font-medium">{project.name}</h2>
          <ul>
            {items
              .filter(item => item.project_id === project.id)
              .map(item => (
                <li key={item.id} className="truncate py-0.5 text-muted">
                  {item.title}
                </li>
              ))}
          </ul>
        </section>
      ))}
    </main>
  )
}
