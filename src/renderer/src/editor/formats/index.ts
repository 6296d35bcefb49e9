// Files of the word processor: what others may use to open and save them.

export { parseDocument } from './open'
export type { SaveInput } from './records'
export { OPEN_FORMATS, SAVE_FORMATS } from './records'
export { renderFile } from './save'
