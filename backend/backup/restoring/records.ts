import { z } from 'zod'
import { ItemChangeSchema, ItemTypeSchema } from '../../../shared/records'

// The records of a portable archive, as they are read again. They come from anywhere: what does
// not fit is left out.

// Ids stand in addresses and in texts.
const IdSchema = z.string().regex(/^[\p{L}\p{N}_-]{1,128}$/u)
const OptionalIdSchema = IdSchema.nullish().transform(id => id ?? null)
const TimeSchema = z.iso.datetime()
const TextSchema = z
  .string()
  .nullish()
  .transform(text => text ?? null)

export const FolderSchema = z.object({
  id: IdSchema,
  name: z.string().min(1),
  sort_order: z.number(),
  parent_id: OptionalIdSchema,
})

export const ProjectSchema = z.object({
  id: IdSchema,
  name: z.string().min(1),
  goal: TextSchema,
  body: TextSchema,
  status: z.enum(['active', 'archived']),
  color: z.string(),
  icon: TextSchema,
  due: TextSchema,
  folder_id: OptionalIdSchema,
  sort_order: z.number(),
  label_palette: z.array(z.object({ name: z.string().min(1), color: z.string() })).optional(),
  created_at: TimeSchema,
  updated_at: TimeSchema,
})

export const ItemFolderSchema = FolderSchema.extend({ project_id: IdSchema })

export const ItemSchema = ItemChangeSchema.omit({ locked: true })
  .extend({
    id: IdSchema,
    slug: z.string().regex(/^[\p{L}\p{N}-]{1,64}$/u),
    type: ItemTypeSchema,
    title: z.string(),
    body: z.string(),
    project_id: IdSchema,
    status: z.string().min(1),
    priority: z.string().min(1),
    created_at: TimeSchema,
    updated_at: TimeSchema,
  })
  // The kind of page is known by the id alone.
  .refine(({ id, type }) => id.startsWith('d_') === (type === 'diagram'))
export type ArchivedItem = z.infer<typeof ItemSchema>

export const FileSchema = z
  .object({
    id: IdSchema,
    item_id: IdSchema,
    kind: z.enum(['copy', 'link']),
    name: z.string().min(1),
    mime: z.string(),
    size: z.int().min(0),
    hash: z
      .string()
      .regex(/^[0-9a-f]{64}$/)
      .nullable(),
  })
  .refine(({ kind, hash }) => (kind === 'copy') === (hash !== null))
