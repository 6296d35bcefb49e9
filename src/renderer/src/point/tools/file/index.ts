// The presentation as a whole: new, open, a copy on disk, close.

export { fileCommands, OPEN_KEY, SAVE_AS_KEY, SAVE_KEY } from './commands'
export { FileGroup, SaveAsShowButton, ShareMenu } from './FileGroup'
export { NATIVE_FORMAT, PPSX_FORMAT, PPTX_FORMAT } from './saving'
