// How the deck is shown: views, zoom, aids, colour modes and windows.

export { COLOR_TABS, viewCommands } from './commands'
export { MOVE_SPLIT_KEYS } from './splits'
export { BackToColorGroup, VIEW_GROUPS } from './ViewGroups'
