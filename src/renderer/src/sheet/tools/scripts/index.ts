// Scripts on screen: the Automate tab, the list and the editor.

import './scripts.css'

export { AUTOMATE_TAB } from './AutomateTab'
export { SCRIPTS } from './commands'
export { SCRIPT_EDITOR } from './ScriptEditor'
export { SCRIPTS_LIST } from './ScriptsList'
