// The commands of the File tab.

import type { Controller, KeyEntry } from '../../commands'
import { openPresentation } from '../../files'
import { saveAs } from './saving'
import { shareByEmail } from './sharing'

export interface FileCommands {
  newDeck(): Promise<void>
  open(): Promise<void>
  /** True when a file was written. */
  saveAs(): Promise<boolean>
  saveAsShow(): Promise<boolean>
  shareByEmail(): Promise<void>
  close(): Promise<void>
}

declare module '../../commands/contract' {
  interface PointCommands extends FileCommands {}
}

export const SAVE_KEY: KeyEntry = {
  chords: ['Ctrl+S', 'Ctrl+Shift+S', 'F12'],
  run: ({ cmd }) => void cmd.saveAs(),
}

export function fileCommands(controller: Controller): FileCommands {
  const { store, dialogs, mayLeave, onOpen, onClose } = controller.host
  return {
    async newDeck() {
      if (await mayLeave()) onOpen(store.create('', 'point').id, { fresh: true })
    },
    async open() {
      if (await mayLeave()) await openPresentation(store, onOpen, dialogs.info)
    },
    saveAs: () => saveAs(controller),
    saveAsShow: () => saveAs(controller, 'ppsx'),
    shareByEmail: () => shareByEmail(controller),
    async close() {
      if (await mayLeave()) onClose()
    },
  }
}
