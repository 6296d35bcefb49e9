// What watches a text document that is sent while no screen shows it. It is loaded without the editor.

export { watchThreads } from '../../editor/review/threadMerging'
