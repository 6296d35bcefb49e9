// The look and the arrangement of elements.

export type { Alignment } from './arranging'
export { shapeCommands } from './commands'
export { quickStyles } from './quickStyles'
