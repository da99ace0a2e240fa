/*
 * Loads the whole system prompt into the shared `prompt` store and lets the user edit it as
 * Markdown. The answer to the load also carries the file's path, shown above the hints. The editor
 * mounts once the store holds a string, takes that text as its start, then reports each change to
 * the store and asks for a save when focus leaves it.
 */
import { Compartment } from '@codemirror/state'
import { EditorView } from '@codemirror/view'
import { useEffect, useRef, useState } from 'react'
import { createEditorState } from '../../text-editor'
import { invoke, useT } from '../../ui'
import { Hint } from '../widgets'
import { prompt } from './assistant-config'

// The whole system prompt in the user's own words.
export function PromptFile() {
  const t = useT()
  const [path, setPath] = useState('')
  // An empty prompt is a string too, so the editor opens for it; a plain truthiness check would
  // hide it.
  const isReadable = typeof prompt.useValue() === 'string'
  useEffect(() => {
    void prompt.load(async () => {
      const { content, filePath } = await invoke('settings:get-llm-prompt')
      setPath(filePath)
      return content
    })
  }, [])
  return (
    <>
      {path && <Hint className="break-all">{path}</Hint>}
      <Hint className="mb-1.5">
        {t('settings.promptMarkerPre')}
        <code>{'{context}'}</code>
        {t('settings.promptMarkerPost')}
      </Hint>
      {isReadable && <PromptEditor />}
    </>
  )
}

function PromptEditor() {
  const t = useT()
  const place = useRef<HTMLDivElement>(null)
  const text = prompt.useValue()
  // Kept from the first render: the view is built once, and afterwards text flows only from it to
  // the store.
  const firstText = useRef(text ?? '')
  useEffect(() => {
    if (!place.current) return
    const view = new EditorView({
      parent: place.current,
      state: createEditorState(firstText.current, 'markdown', {
        languageCompartment: new Compartment(),
        onDocChange: ({ state }) => prompt.edit(() => state.sliceDoc()),
        onStatsChange() {},
        deferHeavy: true,
        extraExtensions: EditorView.lineWrapping,
      }),
    })
    return () => view.destroy()
  }, [])
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a form's layout and legend
    <div
      ref={place}
      role="group"
      aria-label={t('settings.promptAdvanced')}
      className="h-72 overflow-hidden rounded-md border border-border-control *:h-full"
      onBlur={prompt.saveSoon}
    />
  )
}
