import { CodePreviewPane, type CodePreviewPaneProps } from './code-preview-pane'
import type { EditorFeed } from './editor-feed'
import { MermaidPagePreview, type MermaidPagePreviewProps } from './mermaid-page-preview'

interface PreviewSideProps
  extends Pick<CodePreviewPaneProps, 'ref' | 'paneId' | 'viewMode'>,
    Pick<MermaidPagePreviewProps, 'onPickTemplate'> {
  feed: EditorFeed
  language: string
}

// The other form of a text page. Comes with the first one that is shown: what it is drawn with is
// large.
export default function PreviewSide(props: PreviewSideProps) {
  const { feed, language, onPickTemplate, ...pane } = props
  if (language === 'mermaid') {
    return <MermaidPagePreview {...pane} source={feed} onPickTemplate={onPickTemplate} />
  }
  const isMarkdown = language === 'markdown'
  return (
    <CodePreviewPane
      key={language}
      {...pane}
      source={feed}
      feed={feed}
      mode={isMarkdown ? 'markdown' : 'html'}
      ground={isMarkdown ? 'page' : 'plain'}
    />
  )
}
