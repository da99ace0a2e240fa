/*
 * Looks the item up in the items store and copies its link with its project.
 */
import { copyItemLink, itemById, useItemsStore } from '../../items'
import { findProject } from '../../projects'

export async function copyTabLink(itemId: string): Promise<void> {
  const item = itemById(useItemsStore.getState().items, itemId)
  await copyItemLink(item, findProject(item?.project_id))
}
