// The ways to a print: the command, its key and its button, and PDF among the formats of Save As.

import { bridge } from '../../../../../bridge'
import { Btn, Icon } from '../../../ui'
import type { Controller, KeyEntry, PointProps, SaveFormat } from '../../commands'
import { defaultJob } from '../../print'
import { PRINT_DIALOG } from './PrintDialog'
import { printSlice } from './printing'

export interface PrintCommands {
  /** Opens the print dialog. */
  print(): void
}

declare module '../../commands/contract' {
  interface PointCommands extends PrintCommands {}
}

export const printCommands = (controller: Controller): PrintCommands => ({
  print: () => controller.openDialog(PRINT_DIALOG),
})

export const PRINT_KEY: KeyEntry = { chords: ['Ctrl+P'], run: ({ cmd }) => cmd.print() }

export const PrintButton = ({ cmd }: PointProps) => (
  <Btn large icon={<Icon name="print" />} label="طباعة" shortcut="Ctrl+P" onClick={cmd.print} />
)

export const PDF_FORMAT: SaveFormat = {
  extension: 'pdf',
  name: 'PDF',
  async write(controller, path) {
    const write = async () => bridge?.writeSavedPdf(path)
    await controller.slice(printSlice).run(defaultJob(controller.deck.handout), write)
    return { bytes: null }
  },
}
