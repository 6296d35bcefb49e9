// The kinds of files that documents are saved as, in the order of the save dialog.

import { type FileKind, SAVE_FORMATS as KINDS, type OnLost, type SaveInput } from '../formats/records'

export type { SaveInput } from '../formats/records'

export interface SaveFormat extends FileKind {
  /** "pdf": the host prints the pages as they stand in the window. `onLost` is told what such a file cannot keep. */
  write: 'pdf' | ((input: SaveInput, onLost?: OnLost) => Promise<Uint8Array>)
}

export const SAVE_FORMATS: readonly SaveFormat[] = KINDS.map(kind => ({
  ...kind,
  write: kind.extensions.includes('pdf') ? 'pdf' : writerOf(kind.extensions[0]),
}))

/** The writers are loaded when something is saved: a window opens faster without them. */
function writerOf(extension: string): Exclude<SaveFormat['write'], 'pdf'> {
  return async (input, onLost) => {
    const { renderFile } = await import('../formats/save')
    const bytes = await renderFile(`.${extension}`, input, onLost)
    if (!(bytes instanceof Uint8Array)) throw new Error(`no writer for ${extension}`)
    return bytes
  }
}
