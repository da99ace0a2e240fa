/*
 * Turns a language name into an editor extension. A log gets its own drawing code, a name in the
 * table gets the lazy extension made for it, and a name without an entry gets an empty one.
 * Building the table loads no grammar: each dynamic import sits in a loader that runs once an
 * editor holds the extension. Language packages are used as they come, while stream parsers go
 * through `stream` first.
 */
import { foldNodeProp, StreamLanguage, type StreamParser } from '@codemirror/language'
import type { Extension } from '@codemirror/state'
import type { CodeLanguage } from '../../../shared/code/languages'
import { lazyExtension } from './lazy-extension'
import { logHighlightExtension } from './log-view'

// Grammars are large: each comes with the first text in its language.

export function languageExtension(language: string): Extension {
  // Log and diff are known here alone: the table has no entry for them, so
  // noteCodeBaseLanguage('diff') gives an empty extension.
  if (language === 'log') return logHighlightExtension()
  return language === 'diff' ? diff() : noteCodeBaseLanguage(language)
}

export function noteCodeBaseLanguage(language: string): Extension {
  return grammars[language as CodeLanguage]?.() ?? []
}

/**
 * Wrapping happens inside the loader, so later editors share the language object that was kept
 * after loading. Must stand above `diff` and `grammars`, which call it while the module is being
 * evaluated.
 */
const stream = (load: () => Promise<StreamParser<unknown>>) =>
  lazyExtension(async () => StreamLanguage.define(await load()))

const diff = stream(async () => (await import('@codemirror/legacy-modes/mode/diff')).diff)

const grammars: Partial<Record<CodeLanguage, () => Extension>> = {
  json: lazyExtension(async () => (await import('@codemirror/lang-json')).json()),
  xml: lazyExtension(async () => (await import('@codemirror/lang-xml')).xml()),
  html: lazyExtension(async () => (await import('@codemirror/lang-html')).html()),
  css: lazyExtension(async () => (await import('@codemirror/lang-css')).css()),
  yaml: lazyExtension(async () => (await import('@codemirror/lang-yaml')).yaml()),
  python: lazyExtension(async () => (await import('@codemirror/lang-python')).python()),
  sql: lazyExtension(async () => (await import('@codemirror/lang-sql')).sql()),
  go: lazyExtension(async () => (await import('@codemirror/lang-go')).go()),
  rust: lazyExtension(async () => (await import('@codemirror/lang-rust')).rust()),
  cpp: lazyExtension(async () => (await import('@codemirror/lang-cpp')).cpp()),
  java: lazyExtension(async () => (await import('@codemirror/lang-java')).java()),
  javascript: lazyExtension(async () =>
    (await import('@codemirror/lang-javascript')).javascript({ jsx: true }),
  ),
  typescript: lazyExtension(async () =>
    (await import('@codemirror/lang-javascript')).javascript({ typescript: true }),
  ),
  // The whole text is PHP, without HTML around it.
  php: lazyExtension(async () => (await import('@codemirror/lang-php')).php({ plain: true })),
  markdown: lazyExtension(async () => {
    const { markdown } = await import('@codemirror/lang-markdown')
    // A fold function that returns null offers no fold, so a paragraph of several lines gets no
    // fold mark of its own.
    return markdown({ extensions: { props: [foldNodeProp.add({ Paragraph: () => null })] } })
  }),
  bash: stream(async () => (await import('@codemirror/legacy-modes/mode/shell')).shell),
  powershell: stream(
    async () => (await import('@codemirror/legacy-modes/mode/powershell')).powerShell,
  ),
  batch: stream(async () => (await import('./batch-grammar')).batchMode),
  ruby: stream(async () => (await import('@codemirror/legacy-modes/mode/ruby')).ruby),
  toml: stream(async () => (await import('@codemirror/legacy-modes/mode/toml')).toml),
  dockerfile: stream(
    async () => (await import('@codemirror/legacy-modes/mode/dockerfile')).dockerFile,
  ),
  ini: stream(async () => (await import('@codemirror/legacy-modes/mode/properties')).properties),
}
