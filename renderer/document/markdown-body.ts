import { markdownToZelkoraHtml } from '../../shared/editor/markdown/read-markdown'
import { neutralizeMarkup } from './preview-targets'

export function markdownBodyHtml(source: string, { anchors }: { anchors: boolean }): string {
  return neutralizeMarkup(markdownToZelkoraHtml(source, { blockSrcOffsets: anchors }).html)
}
