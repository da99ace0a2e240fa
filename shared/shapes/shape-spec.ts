import type { DecoSpec } from './decorations'

export type ShapeSetId = 'basic' | 'flowchart' | 'c4' | 'bpmn' | 'db' | 'architecture' | 'network'

export interface ShapeSpec {
  // Stored with every shape that was placed: it stays as it is.
  id: string
  ru: string
  en: string
  // Other words by which it is found.
  ruSyn: readonly string[]
  enSyn: readonly string[]
  base: BaseSpec
  deco?: readonly DecoSpec[]
}

export interface BaseSpec {
  type: 'rectangle' | 'ellipse' | 'diamond'
  w: number
  h: number
  rounded?: boolean
  dashed?: boolean
  // Only a frame that holds the label; the lines draw the shape.
  hidden?: boolean
}

// A shape of another set that is shown in this one too.
export interface ShapeRef {
  ref: string
}

export interface ShapeSetSpec {
  id: ShapeSetId
  title: { ru: string; en: string }
  items: readonly (ShapeSpec | ShapeRef)[]
}
