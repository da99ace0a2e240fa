import { itemFolderActions, itemPlaceActions } from '../items'
import { folderActions, projectActions } from '../projects'

// What rows, menus and drags of the tree ask for.
export const treeHandlers = {
  ...projectActions,
  ...folderActions,
  ...itemFolderActions,
  ...itemPlaceActions,
}
