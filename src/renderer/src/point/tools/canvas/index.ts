// The editing canvas and the notes under it.

export { CANVAS_KEYS, FIRST_LETTER, TEXT_OPENER, TYPING_KEYS } from './keys'
export { MasterAreas } from './MasterAreas'
export { WorkColumn } from './WorkColumn'
