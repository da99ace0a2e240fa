import { escapeText } from '../../shared/editor/html-text'
import { keepInnerPicture, type PictureAttributes } from '../attachments/inner-picture'
import type { Basis } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import { randomId } from '../ids'

const IN_TEXT = /\b(src\s*=\s*)(["'])(data:image\/[\w.+-]{1,30};base64,[^"']*)\2/gi

// Pictures that stand in the HTML itself, as web pages that were saved have them. They go another way
// than the text, which is read by what takes its time for each letter.
export class InnerPictures {
  private readonly mark = `picture-${randomId(16)}-`
  private readonly addresses: string[] = []

  // Answers the text with short addresses in their place.
  takeFrom(html: string): string {
    return html.replace(IN_TEXT, (_whole, start: string, quote: string, address: string) => {
      const index = this.addresses.push(address) - 1
      return `${start}${quote}${this.mark}${index}${quote}`
    })
  }

  async keep(
    context: Basis & { blobs: BlobFiles },
    itemId: string,
  ): Promise<Map<string, PictureAttributes>> {
    const kept = new Map<string, PictureAttributes>()
    for (const [index, address] of this.addresses.entries()) {
      const bytes = Buffer.from(address.slice(address.indexOf(',') + 1), 'base64')
      const picture = await keepInnerPicture(context, itemId, bytes)
      if (picture) kept.set(`${this.mark}${index}`, picture)
    }
    return kept
  }

  // Some were no pictures but words about them.
  putBack(page: string): string {
    return page
      .split(this.mark)
      .map((part, index) =>
        index === 0
          ? part
          : part.replace(/^\d+/, number => escapeText(this.addresses[Number(number)] ?? '')),
      )
      .join('')
  }
}
