/*
 * Checks and converts YAML off the main thread, answering each message on the port sent with it.
 */
import { findYamlErrors, jsonToYaml, yamlToJson } from '../../../shared/code/structured/json-yaml'

export interface YamlTask {
  kind: keyof typeof tasks
  text: string
}

const tasks = { check: findYamlErrors, toYaml: jsonToYaml, toJson: yamlToJson }

addEventListener('message', ({ data, ports }: MessageEvent<YamlTask>) => {
  ports[0]?.postMessage(tasks[data.kind](data.text))
})
