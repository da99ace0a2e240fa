/*
 * Counts texts or checks JSON off the main thread, answering each message on the port sent with
 * it.
 */
import { validateJson } from '../../../shared/code/structured/json-tools'
import { computeHeavy } from '../editor/editor-stats'

export interface TextTask {
  kind: keyof typeof tasks
  text: string
}

const tasks = { count: computeHeavy, checkJson: validateJson }

addEventListener('message', ({ data, ports }: MessageEvent<TextTask>) => {
  ports[0]?.postMessage(tasks[data.kind](data.text))
})
