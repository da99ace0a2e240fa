import { SaxesParser } from 'saxes'
import { decodeHtmlEntities } from '../../../shared/items/links'
import type { ContentSink, ContentStore, StoredContent } from '../store-content'
import { ContentTooLarge } from '../store-content'
import { escapeLoose } from './enml'

// Takes an Evernote export apart as it comes in, note by note. Files can be larger than a text
// can be: their contents, and the texts of the notes, go around the parser of XML. It knows no
// entities but the five of XML itself.

export interface EnexNote {
  title: string
  // False: its text and files were passed over.
  isWanted: boolean
  // Null: longer than a page can be.
  content: string | null
  created: string
  updated: string
  // The page on the web that it was taken from.
  source: string
  reminder: string
  tags: string[]
  files: EnexFile[]
  tasks: EnexTask[]
}

export interface EnexFile {
  name: string
  mime: string
  // Null: too large.
  content: StoredContent | null
}

export interface EnexTask {
  title: string
  isDone: boolean
  group: string
  place: string
  due: string
  // The time of the day counts, too.
  isTimed: boolean
  zone: string
}

const MAX_NOTE_CHARS = 10 * 1024 * 1024

// What an element holds that the parser doesn't see.
interface Raw {
  name: string
  take(text: string): void
  end(): void
}

export class EnexParser {
  hasBegun = false
  isExport = false
  private readonly notes: EnexNote[] = []
  private readonly parser = new SaxesParser()
  private rest = ''
  private raw: Raw | null = null
  private readonly open: string[] = []
  private text = ''
  private note = emptyNote()
  private isNamed = false
  private file = emptyFile()
  private task = emptyTask()

  // Asked about each note once its title is known: mostly before all else, at its end when it has
  // none.
  constructor(
    private readonly contents: ContentStore | null,
    private readonly isWanted: (title: string) => boolean,
  ) {
    const { parser } = this
    // Exports of some programs are not quite XML, and their notes are worth having all the same.
    parser.on('error', () => {})
    parser.on('text', text => {
      this.text += text
    })
    parser.on('cdata', text => {
      this.text += text
    })
    parser.on('opentag', ({ isSelfClosing, name }) => {
      this.text = ''
      this.open.push(name)
      if (this.open.length === 1) {
        this.hasBegun = true
        this.isExport = name === 'en-export'
      }
      if (name === 'note') {
        this.note = emptyNote()
        this.isNamed = false
      }
      if (name === 'resource') this.file = emptyFile()
      if (name === 'task') this.task = emptyTask()
      if (!isSelfClosing) this.raw = this.rawOf(this.open.slice(1).join('/'), name)
    })
    parser.on('closetag', () => {
      this.close(this.open.slice(1).join('/'))
      this.open.pop()
      this.text = ''
    })
  }

  // The notes that ended with this piece.
  push(piece: string): EnexNote[] {
    this.rest += piece
    while (this.step()) {}
    return this.notes.splice(0)
  }

  // Whether the export ends where it should.
  end(): boolean {
    this.parser.write(escapeLoose(this.rest))
    return this.open.length === 0 && this.raw === null
  }

  private step(): boolean {
    const { raw, rest } = this
    if (raw) {
      const ending = `</${raw.name}`
      const end = rest.indexOf(ending)
      const taken = end < 0 ? Math.max(0, rest.length - ending.length) : end
      raw.take(rest.slice(0, taken))
      this.rest = rest.slice(taken)
      if (end < 0) return false
      raw.end()
      this.raw = null
      return true
    }
    const found = RAW.exec(rest)
    const end = found ? found.index + found[0].length : rest.search(CUT_AT_END)
    this.parser.write(escapeLoose(rest.slice(0, end)))
    this.rest = rest.slice(end)
    return found !== null
  }

  private rawOf(path: string, name: string): Raw | null {
    if (path === 'note/content') {
      const parts: string[] = []
      let length = 0
      return {
        name,
        take: text => {
          length += text.length
          if (this.note.isWanted && length <= MAX_NOTE_CHARS) parts.push(text)
        },
        end: () => {
          this.note.content = length <= MAX_NOTE_CHARS ? unwrapped(parts.join('')) : null
        },
      }
    }
    if (LOOSE_TEXTS.includes(name)) {
      return {
        name,
        take: text => {
          this.text += text
        },
        end: () => {
          this.text = textOf(this.text)
        },
      }
    }
    return path === 'note/resource/data' ? this.dataOf(name) : null
  }

  private dataOf(name: string): Raw {
    const { contents, file, note } = this
    let sink: ContentSink | null = (note.isWanted && contents?.begin()) || null
    let carried = ''
    const write = (base64: string) => {
      try {
        sink?.push(Buffer.from(base64, 'base64'))
      } catch (error) {
        sink?.discard()
        sink = null
        if (!(error instanceof ContentTooLarge)) throw error
      }
    }
    return {
      name,
      take(text) {
        if (!sink) return
        const letters = carried + text.replace(/[^A-Za-z\d+/]+/g, '')
        const whole = letters.length - (letters.length % 4)
        carried = letters.slice(whole)
        write(letters.slice(0, whole))
      },
      end() {
        write(carried)
        file.content = sink?.end() ?? null
      },
    }
  }

  private name(title: string): void {
    this.isNamed = true
    this.note.title = title
    this.note.isWanted = this.isWanted(title)
  }

  private close(path: string): void {
    const { file, note, task } = this
    const text = this.text.trim()
    switch (path) {
      case 'note':
        if (!this.isNamed) this.name('')
        this.notes.push(note)
        break
      case 'note/title':
        if (!this.isNamed) this.name(text)
        break
      case 'note/created':
        note.created = text
        break
      case 'note/updated':
        note.updated = text
        break
      case 'note/note-attributes/source-url':
        note.source = text
        break
      case 'note/note-attributes/reminder-time':
        note.reminder = text
        break
      case 'note/tag':
        if (text) note.tags.push(text)
        break
      case 'note/resource':
        note.files.push(file)
        break
      case 'note/resource/mime':
        file.mime = text
        break
      case 'note/resource/resource-attributes/file-name':
        file.name = text
        break
      case 'note/task':
        if (task.title) note.tasks.push(task)
        break
      case 'note/task/title':
        task.title = text
        break
      case 'note/task/taskStatus':
        task.isDone = text === 'completed'
        break
      case 'note/task/taskGroupNoteLevelID':
        task.group = text
        break
      case 'note/task/sortWeight':
        task.place = text
        break
      case 'note/task/dueDate':
        task.due = text
        break
      case 'note/task/dueDateUIOption':
        task.isTimed = text === 'date_time'
        break
      case 'note/task/timeZone':
        task.zone = text
        break
    }
  }
}

// A tag or an entity that goes on in the next piece waits for it.
const CUT_AT_END = /(?:<[^>]{0,999}|&[#\w]{0,9})?$/

// Some programs write "a<b" there as it is.
const LOOSE_TEXTS = ['title', 'tag', 'author', 'file-name']
const RAW = new RegExp(`<(?:data|content|${LOOSE_TEXTS.join('|')})(?:\\s[^>]*)?>`)

// Sections can be parts of it: "Tom <![CDATA[&]]> Jerry".
function textOf(raw: string): string {
  const [start = '', ...parts] = raw.split(SECTION)
  const texts = parts.map(part => {
    const end = part.lastIndexOf(SECTION_END)
    if (end < 0) return part
    return part.slice(0, end) + decodeHtmlEntities(part.slice(end + SECTION_END.length))
  })
  return decodeHtmlEntities(start) + texts.join('')
}

// What ends the section inside of it is written in two, or forgotten to be: the last end counts.
function unwrapped(text: string): string {
  const start = text.indexOf(SECTION)
  if (start < 0) return decodeHtmlEntities(text)
  const end = text.lastIndexOf(SECTION_END)
  return text
    .slice(start + SECTION.length, end < start ? undefined : end)
    .replaceAll(`${SECTION_END}${SECTION}`, '')
}

const SECTION = '<![CDATA['
const SECTION_END = ']]>'

const emptyNote = (): EnexNote => ({
  ...{ title: '', isWanted: true, content: '', created: '', updated: '' },
  ...{ source: '', reminder: '', tags: [], files: [], tasks: [] },
})
const emptyFile = (): EnexFile => ({ name: '', mime: '', content: null })
const emptyTask = (): EnexTask => ({
  ...{ title: '', isDone: false, group: '', place: '' },
  ...{ due: '', isTimed: false, zone: '' },
})
