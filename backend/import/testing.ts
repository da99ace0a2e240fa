/*
 * Builds small export files in memory or on disk. An Evernote export is put together from the
 * inside out: enexFile gives a resource, enexNote takes it as its rest, and enex wraps the notes.
 * md5 gives the digest by which a note's body refers to such a resource.
 */
import { createHash } from 'node:crypto'
import { createWriteStream } from 'node:fs'
import { pipeline } from 'node:stream/promises'
import { ZipFile } from 'yazl'

// Files as other programs write them, for tests.

export const PNG = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)

export async function writeZip(
  path: string,
  files: Record<string, string | Uint8Array>,
  modes: Record<string, number> = {},
): Promise<void> {
  const zip = new ZipFile()
  for (const [name, content] of Object.entries(files)) {
    const mode = modes[name]
    // Without a mode the key is left out altogether, and yazl sets its own default.
    zip.addBuffer(Buffer.from(content), name, mode === undefined ? {} : { mode })
  }
  // Tells yazl that no more entries come. Without it the output would never end, and the pipeline
  // would wait forever.
  zip.end()
  await pipeline(zip.outputStream, createWriteStream(path))
}

export function enex(...notes: string[]): string {
  return `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE en-export SYSTEM "http://xml.evernote.com/pub/evernote-export4.dtd">
<en-export export-date="20240602T101112Z" application="Evernote" version="10.90.6">
${notes.join('\n')}
</en-export>`
}

/**
 * Title and body go in as they are, so callers have to escape them, and "]]>" in a body would end
 * the CDATA section early.
 */
export function enexNote(title: string, body: string, rest = ''): string {
  return `  <note>
    <title>${title}</title>
    <created>20230115T083000Z</created>
    <updated>20230220T190501Z</updated>
    <tag>дом</tag>
    <note-attributes><author>Анна</author><source>desktop.mac</source></note-attributes>
    <content>
      <![CDATA[<?xml version="1.0" encoding="UTF-8" standalone="no"?>
<!DOCTYPE en-note SYSTEM "http://xml.evernote.com/pub/enml2.dtd"><en-note>${body}</en-note>      ]]>
    </content>
    ${rest}
  </note>`
}

export function enexFile(name: string, mime: string, content: Uint8Array): string {
  // Breaks the base64 into lines of 76 signs. 57 bytes fill exactly one, which leaves an empty
  // line before the closing tag.
  const lines = Buffer.from(content).toString('base64').replace(/.{76}/g, '$&\n')
  return `<resource><data encoding="base64">\n${lines}\n</data><mime>${mime}</mime>
    <resource-attributes><file-name>${name}</file-name></resource-attributes></resource>`
}

export function md5(content: Uint8Array): string {
  return createHash('md5').update(content).digest('hex')
}
