// Find and replace in the editor: the commands, their keys and buttons, and the bar.
export { FindButtons } from './buttons'
export { FIND_KEYS, findCommands, searchDeck } from './commands'
export { FindBar } from './FindBar'
