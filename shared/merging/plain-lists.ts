import { Unmergeable } from './merge-sequences'

// While pages are put together, an entry of a checklist is written as one of any other list is. So one can
// make another list of it while the other ticks, adds or deletes something there.

const BOX = /<li data-done="(true|false)"><input\b[^>]*><span>/g
const DONE = ' data-done="true"'
const CLASS = ' class="note-checklist"'
const NUMBERED = / (?:start|data-letters)="[^"]*"/g

export function withPlainItems(html: string): string {
  if (!html.includes('<li data-done=')) return html
  return html
    .replace(BOX, (_, done: string) => `<li${done === 'true' ? DONE : ''}><p>`)
    .replaceAll('</span></li>', '</p></li>')
    .replaceAll('<p></p></li>', '<p><br></p></li>')
}

// A list below a box, as one can have put there while the other made the box: its entries follow that.
const BELOW = `below${CLASS}`

const TAGS =
  /<[uo]l\b[^>]*>|<\/[uo]l>(?:<\/li>)?|<li(?: data-done="true")?><p\b[^>]*>|<\/p><\/li>|<\/p><p\b[^>]*>|<\/p>(?=<[^/])/g

export function withBoxes(html: string): string {
  if (!html.includes(CLASS) && !html.includes(`<li${DONE}>`)) return html
  const lists: string[] = []
  const boxed = html.replace(TAGS, (tag, at: number) => {
    const hasBoxes = !!lists.at(-1)?.includes(CLASS)
    if (/^<[uo]l/.test(tag)) {
      if (hasBoxes) {
        lists.push(BELOW)
        return ''
      }
      // One has numbered it, and the other made boxes of it.
      lists.push(tag.includes(CLASS) ? tag.replace(NUMBERED, '').replace('<ol', '<ul') : tag)
      return lists.at(-1)!
    }
    if (/^<\/[uo]l/.test(tag)) {
      const list = lists.pop()
      if (list === BELOW && !tag.endsWith('</li>')) throw new Unmergeable()
      return list === BELOW ? '' : tag.replace('</ol', list?.startsWith('<ul') ? '</ul' : '</ol')
    }
    if (!hasBoxes) return tag.replace(DONE, '')
    if (tag.startsWith('<li')) return boxOf(tag.includes(DONE))
    const isBeforeList = ['<ul', '<ol'].some(list => html.startsWith(list, at + tag.length))
    if (tag.endsWith('</li>') || isBeforeList) return '</span></li>'
    // One has put something else below an entry of which the other has made a box.
    if (tag === '</p>') throw new Unmergeable()
    return '<br>'
  })
  return boxed.replaceAll('<span><br></span></li>', '<span></span></li>')
}

function boxOf(isDone: boolean): string {
  const checked = isDone ? ' checked="checked"' : ''
  return `<li data-done="${isDone}"><input type="checkbox" contenteditable="false"${checked}><span>`
}
