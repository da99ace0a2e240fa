import type { MessageKey } from '../../shared/messages'
import { DEFAULT_LOCALE } from '../../shared/settings/record'
import { countNoun } from '../../shared/translate'
import { readCachedLocale, translateCached as t } from '../ui'

// What a document loses when it becomes a plain text, for the question before that.

export interface ConversionLossReport {
  tables: number
  images: number
  pageEmbeds: number
  diagramEmbeds: number
  fileChips: number
  callouts: number
  checklists: number
  checklistItems: number
  pageLinks: number
  webLinks: number
  formatting: boolean
  unknown: boolean
  hasLoss: boolean
}

export function detectConversionLosses(html: string | null | undefined): ConversionLossReport {
  const counter = new LossCounter()
  // An inert document: nothing in it runs or loads.
  counter.walk(new DOMParser().parseFromString(html?.trim() ?? '', 'text/html').body, false)
  return counter.report()
}

const FORMAT_TAG = /^(?:STRONG|B|EM|I|U|S|MARK|CODE|A|H[1-6]|UL|OL|BLOCKQUOTE|HR)$/
const SAFE_TAG = /^(?:P|BR|LI|DIV|SPAN)$/

class LossCounter {
  private readonly found: ConversionLossReport = {
    tables: 0,
    images: 0,
    pageEmbeds: 0,
    diagramEmbeds: 0,
    fileChips: 0,
    callouts: 0,
    checklists: 0,
    checklistItems: 0,
    pageLinks: 0,
    webLinks: 0,
    formatting: false,
    unknown: false,
    hasLoss: false,
  }
  private codeBlocks = 0
  private hasTextOutsideCode = false

  report(): ConversionLossReport {
    const { found, codeBlocks } = this
    const { formatting, unknown, hasLoss: _, ...counts } = found
    const isLost = formatting || unknown || Object.values(counts).some(count => count > 0)
    // Several blocks, or one among text, run together.
    const isCodeLost = codeBlocks > 1 || (codeBlocks === 1 && (this.hasTextOutsideCode || isLost))
    return { ...found, formatting: formatting || isCodeLost, hasLoss: isLost || isCodeLost }
  }

  // In a table, a callout or a checklist only what is lost beside it counts: the loss of
  // the whole is reported already.
  walk(parent: Element, isInside: boolean): void {
    for (const node of parent.childNodes) {
      if (node.nodeType === Node.TEXT_NODE) {
        this.hasTextOutsideCode ||= node.nodeValue?.trim() !== ''
      } else if (node.nodeType === Node.ELEMENT_NODE) {
        this.judge(node as Element, isInside)
      }
    }
  }

  private judge(element: Element, isInside: boolean): void {
    const { found } = this
    const has = (name: string) => element.classList.contains(name)
    const tag = element.tagName.toUpperCase()
    if (tag === 'TABLE') {
      found.tables += 1
      this.walk(element, true)
    } else if (has('note-callout')) {
      found.callouts += 1
      this.walk(element, true)
    } else if (has('note-checklist')) {
      found.checklists += 1
      found.checklistItems += element.querySelectorAll('li').length
      this.walk(element, true)
    } else if (has('note-page-embed')) found.pageEmbeds += 1
    else if (has('note-diagram-embed')) found.diagramEmbeds += 1
    else if (has('note-file-chip') || element.hasAttribute('data-file-id')) found.fileChips += 1
    else if (tag === 'IMG') found.images += 1
    else if (tag === 'FIGURE') {
      const images = element.querySelectorAll('img').length
      found.images += images
      found.unknown ||= images === 0 && !isInside
    } else if (has('note-code-block')) this.codeBlocks += 1
    else {
      if (!isInside) this.judgeText(element, tag)
      this.walk(element, isInside)
    }
  }

  private judgeText(element: Element, tag: string): void {
    const { found } = this
    const names = element.getAttributeNames()
    if (tag === 'A') {
      const href = element.getAttribute('href')?.trim() ?? ''
      if (names.includes('data-zelkora-item-id') || /^zelkora:\/\//i.test(href)) {
        found.pageLinks += 1
      } else if (/^https?:/i.test(href)) found.webLinks += 1
      else found.formatting = true
    } else if (FORMAT_TAG.test(tag)) found.formatting = true
    else if (tag === 'SPAN' && (isMention(element) || names.includes('data-mention'))) {
      found.formatting = true
    } else if (!SAFE_TAG.test(tag)) found.unknown = true
    else if (element.classList.length > 0 || names.some(name => name.startsWith('data-'))) {
      found.unknown = true
    } else if (names.includes('style')) found.formatting = true
  }
}

const isMention = (element: Element) => element.classList.contains('zelkora-mention')

const COUNTED = [
  ['tables', 'convertLoss.tablesForms'],
  ['images', 'convertLoss.imagesForms'],
  ['pageEmbeds', 'convertLoss.pageEmbedsForms'],
  ['diagramEmbeds', 'convertLoss.diagramEmbedsForms'],
  ['fileChips', 'convertLoss.fileChipsForms'],
  ['callouts', 'convertLoss.calloutsForms'],
  ['checklists', 'convertLoss.checklistsForms'],
  ['pageLinks', 'convertLoss.pageLinksForms'],
  ['webLinks', 'convertLoss.webLinksForms'],
] as const satisfies readonly (readonly [keyof ConversionLossReport, MessageKey])[]

export function buildLossConfirmMessage(report: ConversionLossReport): string {
  const counted = (count: number, forms: MessageKey) =>
    countNoun(readCachedLocale() ?? DEFAULT_LOCALE, count, t(forms))
  const items = COUNTED.filter(([field]) => report[field] > 0).map(([field, forms]) => {
    const item = counted(report[field], forms)
    return field === 'checklists'
      ? `${item} (${counted(report.checklistItems, 'convertLoss.checklistItemsForms')})`
      : item
  })
  if (report.unknown) items.push(t('convertLoss.otherFormatting'))
  else if (report.formatting) items.push(t('convertLoss.textFormatting'))
  const lines = [t('convertLoss.willLose', { items: items.join(', ') })]
  if (report.fileChips > 0) lines.push(t('convertLoss.fileChipsNote'))
  return [...lines, t('convertLoss.versionSavedNote')].join('\n')
}
