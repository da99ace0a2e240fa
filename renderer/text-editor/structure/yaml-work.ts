import type { TextTransformResult } from '../../../shared/code/structured/json-tools'
import type { YamlError } from '../../../shared/code/structured/json-yaml'
import { askWorker } from '../../ui'
import type { YamlTask } from './yaml-worker'

// Reading a megabyte of YAML takes a second and more: a worker does it, and the user writes on.

export const yamlErrors = (text: string) => ask<YamlError[]>({ kind: 'check', text })
export const jsonToYaml = (text: string) => ask<TextTransformResult>({ kind: 'toYaml', text })
export const yamlToJson = (text: string) => ask<TextTransformResult>({ kind: 'toJson', text })

let worker: Worker | undefined

function ask<Answer>(task: YamlTask): Promise<Answer> {
  worker ??= new Worker(new URL('./yaml-worker.ts', import.meta.url), { type: 'module' })
  return askWorker(worker, task)
}
