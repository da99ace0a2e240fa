export { TextEditor } from './text-editor'
