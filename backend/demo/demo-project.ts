import type { TextPageLanguage } from '../../shared/code/languages'
import type { DiagramSketch } from './diagram'

// How the content of the demo workspace is written down: one project a file, days
// counted from the day on which it is made.
export interface DemoProject {
  // Fixed: pages recognise the demo workspace by these ids.
  id: string
  name: string
  goal: string
  color: string
  icon: string
  // Nothing is planned for a weekend.
  isWork: boolean
  labels: Record<string, string>
  folders: string[]
  items: DemoItem[]
  english: DemoWords
}

interface Common {
  title: string
  // By this name other items link here: `[[name]]` in a body becomes a link, `[[id:name]]` the id.
  name?: string
  folder?: string
}

export interface DemoPage extends Common {
  kind: 'page'
  // Line breaks between the blocks are not part of the text.
  html: string
}

export interface DemoCode extends Common {
  kind: 'code'
  language: TextPageLanguage
  text: string
}

export interface DemoDiagram extends Common {
  kind: 'diagram'
  sketch: DiagramSketch
}

export interface DemoTask extends Common {
  kind: 'task'
  column: 'todo' | 'doing' | 'done'
  priority?: 'low' | 'high'
  labels?: string[]
  // Today is 0.
  day?: number
  lastDay?: number
  // Local start and end: a meeting.
  time?: [start: string, end: string]
  repeats?: 'daily' | 'weekly' | 'monthly' | 'yearly'
  // What is done begins with "+".
  checklist?: string[]
  html?: string
}

export type DemoItem = DemoPage | DemoCode | DemoDiagram | DemoTask

// The words of a project in another language. All else is as in the project itself, and what stands
// in a list has the same place here.
export interface DemoWords {
  name: string
  goal: string
  labels: string[]
  folders: string[]
  items: ItemWords[]
}

interface ItemWords {
  title: string
  html?: string
  text?: string
  checklist?: string[]
  // Of a diagram, by the boxes' names.
  boxes?: Record<string, string>
}

export function inEnglish(project: DemoProject): DemoProject {
  const words = project.english
  const labels = new Map(Object.keys(project.labels).map((name, at) => [name, words.labels[at]]))
  const folders = new Map(project.folders.map((name, at) => [name, words.folders[at]]))
  const labelled = (name: string) => labels.get(name) ?? name
  return {
    ...project,
    name: words.name,
    goal: words.goal,
    labels: Object.fromEntries(
      Object.entries(project.labels).map(([name, color]) => [labelled(name), color]),
    ),
    folders: words.folders,
    items: project.items.map((item, at) => {
      const { boxes, ...own } = words.items[at] ?? { title: item.title }
      const translated = { ...item, ...own, folder: item.folder && folders.get(item.folder) }
      if (translated.kind === 'task' && translated.labels) {
        translated.labels = translated.labels.map(labelled)
      } else if (translated.kind === 'diagram') {
        translated.sketch = inBoxes(translated.sketch, boxes ?? {})
      }
      return translated as DemoItem
    }),
  }
}

function inBoxes(sketch: DiagramSketch, texts: Record<string, string>): DiagramSketch {
  const boxes = Object.entries(sketch.boxes).map(([name, box]) => {
    return [name, { ...box, text: texts[name] ?? box.text }] as const
  })
  return { ...sketch, boxes: Object.fromEntries(boxes) }
}
