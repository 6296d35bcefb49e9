// The commands on text: its font and its paragraphs.

export { BOLD_KEY, fontCommands } from './fontCommands'
export { paragraphCommands } from './paragraphCommands'
