// The commands on text: its font and its paragraphs.

export { BOLD_KEY, fontCommands, LETTER_KEYS } from './fontCommands'
export { paragraphCommands } from './paragraphCommands'
