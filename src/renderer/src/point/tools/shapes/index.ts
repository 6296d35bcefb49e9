// The look and the arrangement of elements.

export { shapeCommands } from './commands'
export { quickStyles } from './quickStyles'
