/*
 * Declares what each project channel takes and what it answers. Ids and labels go through shared
 * capped schemas, while names and other texts are plain strings here. Creating, updating and
 * reordering have payloads of their own; requests about a single project mostly share one.
 */
import { z } from 'zod'
import { LABEL_NAME_UPDATE_MAX_CHARS } from '../limits'
import {
  CappedFolderId,
  CappedProjectId,
  failFastArray,
  reorderUpdatesOverflow,
  withPayloadCap,
} from '../payload-caps'
import { CappedLabelSchema, labelNameUpTo, type Project } from '../records'
import { request } from './channel'

/**
 * Only `name` is required, and it may be empty. Unlike in an update, `goal` can't be null: there
 * is nothing to clear yet.
 */
const ProjectCreatePayload = z.object({
  name: z.string(),
  goal: z.string().optional(),
  color: z.string().optional(),
  icon: z.string().optional(),
  due: z.string().optional(),
  folder_id: CappedFolderId.nullable().optional(),
})

/**
 * Null and absent differ: `{ id, goal: null }` keeps the null, `{ id }` has no goal at all. `name`
 * and `color` can be replaced but not nulled.
 */
const ProjectUpdatePayload = z.object({
  id: CappedProjectId,
  name: z.string().optional(),
  color: z.string().optional(),
  goal: z.string().nullable().optional(),
  body: z.string().nullable().optional(),
  icon: z.string().nullable().optional(),
  due: z.string().nullable().optional(),
  folder_id: CappedFolderId.nullable().optional(),
  label_palette: failFastArray(CappedLabelSchema).optional(),
  // What the user has changed.
  began: z
    .object({
      goal: z.string(),
      body: z.string(),
      label_palette: failFastArray(CappedLabelSchema),
    })
    .partial()
    .optional(),
})

/**
 * Each entry pairs a folder, or null for none, with a list of project ids. The overflow check is
 * given the entries together, not one list at a time.
 */
export const ProjectsReorderPayload = z.object({
  updates: withPayloadCap(
    failFastArray(
      z.object({
        folder_id: CappedFolderId.nullable(),
        project_ids: failFastArray(CappedProjectId),
      }),
    ),
    reorderUpdatesOverflow,
  ),
  // The one that the user has moved in its list. Nothing else changes its place, and nothing its folder.
  dragged: CappedProjectId.optional(),
})

const one = z.object({ id: CappedProjectId })

export const projectChannels = {
  'projects:list': request().answers<Project[]>(),
  'projects:create': request(ProjectCreatePayload).answers<Project>(),
  'projects:update': request(ProjectUpdatePayload).answers<Project>(),
  'projects:reorder': request(ProjectsReorderPayload).answers<void>(),
  'projects:archive': request(one).answers<void>(),
  'projects:unarchive': request(one).answers<void>(),
  'projects:count-items': request(one).answers<{ items: number }>(),
  'projects:delete': request(one).answers<void>(),
  'projects:remove-label': request(
    z.object({
      projectId: CappedProjectId,
      labelName: labelNameUpTo(LABEL_NAME_UPDATE_MAX_CHARS),
    }),
  ).answers<Project>(),
}
