// The commands of the File tab.

import type { SaveEnd } from '../../../ui/documentFile'
import type { Controller, KeyEntry } from '../../commands'
import { openPresentationFile, pickPresentation } from '../../files'
import { save, saveAs, saveTo } from './saving'
import { shareByEmail } from './sharing'

export interface FileCommands {
  newDeck(): Promise<void>
  open(): Promise<void>
  /** Into the file that was saved to before, else as `saveAs`. */
  save(): Promise<SaveEnd>
  /** True when a file was written. */
  saveAs(): Promise<boolean>
  /**
   * As `saveAs`, with PPSX offered first. The extension of the chosen path still decides what is
   * written.
   */
  saveAsShow(): Promise<boolean>
  /**
   * The extension of `path` picks the format; one that no format has is refused with a message.
   */
  saveTo(path: string): Promise<SaveEnd>
  shareByEmail(): Promise<void>
  close(): Promise<void>
}

/**
 * Merged into the shared contract, so `cmd` has these methods in its type wherever it is used.
 */
declare module '../../commands/contract' {
  interface PointCommands extends FileCommands {}
}

/**
 * `void` drops the promise: a key does not wait for its command to end.
 */
export const OPEN_KEY: KeyEntry = { chords: ['Ctrl+O'], run: ({ cmd }) => void cmd.open() }
export const SAVE_KEY: KeyEntry = { chords: ['Ctrl+S'], run: ({ cmd }) => void cmd.save() }
export const SAVE_AS_KEY: KeyEntry = {
  chords: ['F12', 'Ctrl+Shift+S'],
  run: ({ cmd }) => void cmd.saveAs(),
}

export function fileCommands(controller: Controller): FileCommands {
  const { store, dialogs, mayLeave, onOpen, onClose } = controller.host
  return {
    async newDeck() {
      // Asked before creating, so that a refusal leaves no empty deck in the store.
      if (await mayLeave()) onOpen(store.create('', 'point').id, { fresh: true })
    },
    async open() {
      const file = await pickPresentation(dialogs.info)
      // `mayLeave` is handed on instead of being asked first, so a cancelled pick ends without
      // that question.
      if (file) await openPresentationFile(store, file, onOpen, dialogs.info, mayLeave)
    },
    save: () => save(controller),
    // Every other end of saving counts as false.
    saveAs: async () => (await saveAs(controller)) === 'written',
    saveTo: path => saveTo(controller, path),
    saveAsShow: async () => (await saveAs(controller, 'ppsx')) === 'written',
    shareByEmail: () => shareByEmail(controller),
    async close() {
      if (await mayLeave()) onClose()
    },
  }
}
