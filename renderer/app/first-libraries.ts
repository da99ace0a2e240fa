// Libraries whose call stack is looked at while they load: the one does so itself, for the
// other an attached debugger does. The browser then reads every file on the stack a second
// time, and loaded from here they stand on a small one.
import 'prosemirror-model'
import 'react-dom/client'
