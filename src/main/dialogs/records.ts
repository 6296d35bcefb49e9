// What a dialog window of the program's own asks and answers.
import type { FileFilter } from '../../bridge'

export interface Place {
  name: string
  folder: string
}

interface Common {
  title: string
  dir: 'rtl' | 'ltr'
}

export interface MessageSetup extends Common {
  kind: 'message'
  text: string
  buttons: string[]
  cancel: number
}

export interface FileSetup extends Common {
  kind: 'open' | 'save' | 'folder'
  kinds: FileFilter[]
  folder: string
  places: Place[]
  name: string // offered for saving
  many: boolean
  words: Record<'accept' | 'cancel' | 'name' | 'type' | 'empty' | 'up' | 'newFolder', string>
}

export type DialogSetup = MessageSetup | FileSetup

export interface FolderEntry {
  name: string
  isFolder: boolean
}

/** `kind` is the position of the chosen kind. */
export type DialogEnd = { button: number } | { paths: string[]; kind: number } | null

export interface DialogRequests {
  'dialog:begin': () => DialogSetup | null
  /** Null when the folder cannot be read. */
  'dialog:list': (folder: string) => { folder: string; entries: FolderEntry[] } | null
  /** Answers the new folder; null when it cannot be made. */
  'dialog:make-folder': (folder: string, name: string) => string | null
  'dialog:end': (end: DialogEnd) => void
}
