import { z } from 'zod'
import { request } from './channel'

// `name` is proposed to the user. The answer has the full path, none when he cancelled.
const name = z.string().max(1000)
export interface WrittenFile {
  filePath?: string
}

export const diagramChannels = {
  'diagram:export-svg': request(z.object({ svg: z.string(), name })).answers<WrittenFile>(),
  'diagram:export-png': request(
    z.object({ png: z.custom<Uint8Array>(value => value instanceof Uint8Array), name }),
  ).answers<WrittenFile>(),
  'diagram:export-excalidraw': request(z.object({ json: z.string(), name })).answers<WrittenFile>(),

  // The text of the chosen file. Whether it is a scene is for the page to tell.
  'diagram:import-excalidraw': request().answers<{ json: string } | null>(),
}
