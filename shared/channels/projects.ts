import { z } from 'zod'
import {
  CappedProjectId,
  ProjectCreatePayload,
  ProjectsReorderPayload,
  ProjectUpdatePayload,
} from '../channel-payloads'
import { LABEL_NAME_UPDATE_MAX_CHARS } from '../payload-caps'
import type { Project } from '../records'
import { request } from './channel'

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
      labelName: z.string().max(LABEL_NAME_UPDATE_MAX_CHARS, 'имя метки длиннее допустимого'),
    }),
  ).answers<Project>(),
}
