import { registerArea } from '../shell'
import { invoke, translateCached } from '../ui'
import { FindInFilePopover } from './find-in-file/find-in-file-popover'
import { followExtraction } from './find-in-file/follow-extraction'
import { openFindInFile } from './find-in-file/open-find-in-file'

registerArea({
  id: 'search',
  overlays: [FindInFilePopover],
  listen: followExtraction,
  commands: {
    findInFile: (fileId, fileName, anchor) =>
      void openFindInFile(invoke, fileId, fileName, anchor, translateCached('extract.openFailed')),
  },
})
