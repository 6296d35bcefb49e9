// Help, lessons, news and support.

export { HELP_KEY, helpCommands } from './commands'
export { HELP_TAB } from './HelpTab'
export { HELP_PANES } from './panes'
