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
