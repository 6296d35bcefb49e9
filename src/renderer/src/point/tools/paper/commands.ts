// The commands of the Handout Master and the Notes Master.

import type { Controller } from '../../commands'
import type { HandoutSettings, NotesHeaderFooter, NotesPageSettings } from '../../model'
import { NOTES_HANDOUTS_DIALOG } from './NotesHandoutsDialog'

/** Patches are merged; a field that is given as undefined is removed. */
export interface PaperCommands {
  readonly handout: HandoutSettings
  readonly notesMaster: NotesPageSettings
  readonly nh: NotesHeaderFooter
  setHandout(patch: Partial<HandoutSettings>): void
  setNotesMaster(patch: NotesPageSettings): void
  setNH(patch: NotesHeaderFooter): void
  editNH(): void
}

declare module '../../commands/contract' {
  interface PointCommands extends PaperCommands {}
}

export function paperCommands(controller: Controller): PaperCommands {
  const { deck } = controller
  return {
    get handout() {
      return deck.handout
    },
    get notesMaster() {
      return deck.notesMaster
    },
    get nh() {
      return deck.nh
    },
    setHandout: patch => deck.setHandout(patch),
    setNotesMaster: patch => deck.setNotesMaster(patch),
    setNH: patch => deck.setNH(patch),
    editNH: () => controller.openDialog(NOTES_HANDOUTS_DIALOG),
  }
}
