// Find and replace in the editor: the commands, their keys and buttons, and the bar.
export { FindButtons } from './buttons'
export { CLOSE_FIND_KEY, FIND_KEYS, findCommands, searchDeck } from './commands'
export { FindBar } from './FindBar'
