// The areas of the window, in the order in which they read the store at the start, lie over one
// another and get the keys. A new area adds its line.
import '../chrome/area'
import '../projects/area'
import '../items/area'
import '../dnd/area'
import '../sidebar/area'
import '../workspace/area'
import '../page-editor/area'
import '../text-editor/area'
import '../diagrams/area'
import '../versions/area'
import '../transfer/area'
import '../reminders/area'
