// The commands on text: its font and its paragraphs.

export { fontCommands } from './fontCommands'
export { paragraphCommands } from './paragraphCommands'
