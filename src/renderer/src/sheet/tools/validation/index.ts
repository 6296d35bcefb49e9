// Data validation on screen: its dialog, the check of what is typed, the list in the cell and the circles.

import './validation.css'

export { checkEntry } from './checkEntry'
export { VALIDATION } from './commands'
export { closeDropdown, DROPDOWN_KEYS } from './dropdown'
export { VALIDATION_DIALOG } from './ValidationDialog'
export { ValidationOverlay } from './ValidationOverlay'
