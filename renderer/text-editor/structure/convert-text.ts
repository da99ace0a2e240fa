import type { EditorView } from '@codemirror/view'
import { translateCached, useToastStore } from '../../ui'
import { jsonToYaml, yamlToJson } from './yaml-work'

// `show` gets the text in the other language. Of a long one that takes a while.
export async function convertText(
  view: EditorView,
  toYaml: boolean,
  show: (text: string) => void,
): Promise<void> {
  const tell = useToastStore.getState().push
  for (;;) {
    const { doc } = view.state
    const result = await (toYaml ? jsonToYaml : yamlToJson)(doc.toString())
    if (!view.dom.isConnected) return void tell(translateCached('codeToolbar.convertLeft'), 'warn')
    // Typed on since.
    if (!view.state.doc.eq(doc)) continue
    if (result.ok) show(result.text)
    else {
      const fault = translateCached(toYaml ? 'jsonTools.invalid' : 'jsonTools.invalidYaml')
      tell(result.error ? `${fault}: ${result.error}` : fault, 'error')
    }
    return
  }
}
