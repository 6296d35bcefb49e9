// The presentation editor, for the screen that holds it.

export { LISTS } from './lists'
export { Workspace } from './Workspace'
