import { z } from 'zod'
import type { ItemLinkRow, LinkGraph, RecentItem } from '../items/lists'
import type { MessageKey } from '../messages'
import { CappedColumnId, CappedItemId, CappedProjectId, cappedText } from '../payload-caps'
import {
  type Item,
  type ItemField,
  type ItemSummary,
  type ItemType,
  ItemTypeSchema,
} from '../records'
import { request } from './channel'
import {
  BoardReorderPayload,
  BulkUpdatePayload,
  ItemCreatePayload,
  ItemIdsPayload,
  ItemUpdatePayload,
  MoveToFolderPayload,
  MoveToTreePayload,
  ScheduleSetPayload,
  SidebarReorderPayload,
} from './item-payloads'

const one = z.object({ id: CappedItemId })

export interface TrashEntry {
  id: string
  title: string
  type: string
  deleted_at: string
  // null: the project was deleted too.
  project_name: string | null
  locked: boolean
  // Until it goes for good. Not above 0: with the next cleaning.
  days_left: number
}

export interface ResolvedRef {
  item: { id: string; slug: string; title: string; type: ItemType }
  project: { id: string }
}

// Far more than any address needs. A longer text names nothing, as an empty one does.
const REF_MAX_CHARS = 10_000

export const itemChannels = {
  // `first`: only so many, those that were changed last.
  'items:list': request(
    z
      .object({ projectId: CappedProjectId.optional(), first: z.int().min(1).optional() })
      .optional(),
  ).answers<ItemSummary[]>(),
  'items:get': request(one).answers<Item | null>(),
  // The drawings of a template stay as they are: the page gets copies.
  'items:create': request(
    ItemCreatePayload.extend({ from_template: z.boolean().optional() }),
  ).answers<Item>(),
  'items:update': request(ItemUpdatePayload).answers<Item>(),
  'items:update-many': request(BulkUpdatePayload).answers<Item[]>(),
  'items:move': request(z.object({ id: CappedItemId, status: CappedColumnId })).answers<Item>(),
  'items:complete': request(one).answers<Item>(),
  'items:complete-many': request(ItemIdsPayload).answers<Item[]>(),
  'items:reorder': request(BoardReorderPayload).answers<Item[]>(),
  'items:reorder-sidebar': request(SidebarReorderPayload).answers<Item[]>(),
  'items:move-to-folder': request(MoveToFolderPayload).answers<Item>(),
  'items:set-board': request(
    z.object({ id: CappedItemId, onBoard: z.boolean(), clearSchedule: z.boolean().optional() }),
  ).answers<Item>(),
  'items:move-to-tree': request(MoveToTreePayload).answers<{
    item: Item
    undoToken: string
    effects: { leftBoard: boolean; clearedSchedule: boolean; clearedRecurrence: boolean }
  }>(),
  'items:undo-move-to-tree': request(z.object({ token: z.string().max(128) })).answers<{
    item: Item
    slugChanged: boolean
  }>(),
  'items:duplicate': request(
    z.object({ id: CappedItemId, schedule: ScheduleSetPayload.optional() }),
  ).answers<Item>(),
  'items:discard-draft': request(one).answers<{
    discarded: boolean
    reason?: 'not-found' | 'not-blank'
  }>(),
  'items:delete': request(one).answers<{ undoId?: string }>(),
  'items:restore-deleted': request(
    z.object({ undoId: z.string().max(128) }),
  ).answers<Item | null>(),
  'items:trash-list': request().answers<TrashEntry[]>(),
  'items:trash-restore': request(one).answers<Item | null>(),
  'items:trash-purge': request(one).answers<void>(),
  'items:trash-empty': request().answers<void>(),
  'items:lock': request(one).answers<void>(),
  'items:unlock': request(
    z.object({
      id: CappedItemId,
      password: cappedText(10_000, 'storage.wrongPassword' satisfies MessageKey),
      permanent: z.boolean(),
    }),
  ).answers<Item>(),
  'items:recent': request(
    z.object({ limit: z.int().min(1).max(50), types: z.array(ItemTypeSchema).max(3) }),
  ).answers<RecentItem[]>(),
  'items:backlinks': request(one).answers<ItemLinkRow[]>(),
  'items:link-graph': request(
    z.object({ id: CappedItemId, depth: z.literal(2) }),
  ).answers<LinkGraph | null>(),
  'items:resolve-ref': request(
    z.object({
      ref: z.string().transform(ref => (ref.length > REF_MAX_CHARS ? '' : ref)),
    }),
  ).answers<ResolvedRef | null>(),
}

export interface ChangedItem {
  id: string
  // Of its newest change.
  updated_at: string
  fields: ItemField[]
}

export type ItemEvents = {
  'items:changed': {
    // Stands here only when everything that changed belongs to it.
    projectId?: string
    // Stands here only when nothing changed but these fields of a few items, none of which
    // moved in the tree: a page that has just saved one of them needs to read nothing again.
    items?: ChangedItem[]
  }
}
