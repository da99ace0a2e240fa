import { z } from 'zod'
import { MAX_COPY_BYTES } from '../limits'
import type { MessageKey } from '../messages'
import { request } from './channel'

export interface StoredAttachment {
  // The hash of the content.
  id: string
  url: string
}

// Why a picture from the web was not stored. "not-pasted": the user never pasted its
// address. "url": no address of a picture on the web.
export type RemoteImageRefusal =
  | 'not-pasted'
  | 'url'
  | 'private-address'
  | 'redirect'
  | 'timeout'
  | 'too-large'
  | 'not-image'
  | 'network'

export type FetchedAttachment =
  | (StoredAttachment & { width: number | null; height: number | null })
  | { refused: RemoteImageRefusal }

const storedPicture = z.object({ url: z.string().max(4096) })

// Where a picture is to be seen.
export interface PicturePlace {
  kind: 'page' | 'trash' | 'template'
  title: string
}

export interface DestroyedPicture {
  // False: other texts or an attached file still hold it.
  deleted: boolean
  shownIn: PicturePlace[]
}

export type AttachmentEvents = {
  // One that a page asked for came from another device.
  'attachments:arrived': { hash: string }
}

export const attachmentChannels = {
  'attachments:save': request(
    z.object({
      itemId: z.string(),
      mime: z.string(),
      bytes: z
        .custom<Uint8Array>(value => value instanceof Uint8Array)
        .refine(
          bytes => bytes.byteLength <= MAX_COPY_BYTES,
          'refusal.pictureOver25Mb' satisfies MessageKey,
        ),
      // The address of the picture that was cut or drawn on for this one.
      made_from: z.string().max(4096).optional(),
    }),
  ).answers<StoredAttachment>(),

  'attachments:fetch-remote': request(
    z.object({ itemId: z.string(), url: z.string() }),
  ).answers<FetchedAttachment>(),

  // Puts a stored picture on the clipboard, beside the text that is there.
  'attachments:copy-image': request(storedPicture).answers<void>(),

  // Destroys the original of a redacted picture, with all that it was made from.
  'attachments:delete': request(storedPicture).answers<DestroyedPicture>(),

  // Of the pictures, files, diagrams and pages that a text names, those that this store never had.
  'attachments:find-missing': request(
    z.object({ names: z.array(z.string().max(64)).max(10_000) }),
  ).answers<string[]>(),

  // Of a picture that can't be shown: whether another device has yet to send it.
  'attachments:is-awaited': request(storedPicture).answers<boolean>(),

  // A long page holds thousands of pictures, and inline ones are not sent.
  'attachments:grant-paste-urls': request(
    z.object({ urls: z.array(z.string().max(65_536)).max(10_000) }),
  ).answers<void>(),
}
