// The views that show a page of paper: Notes Page, Notes Master and Handout Master.

import type { Controller, PointProps } from '../../commands'
import { HandoutPage } from './HandoutPage'
import { NotesPage } from './NotesPage'

const LANDSCAPE_WIDTH = 760
const NOTES_WIDTH = 600
const MASTER_WIDTH = 560

function notesProps({ deck, index, theme }: Controller, uprightWidth: number) {
  const settings = deck.notesMaster
  const width = settings.landscape ? LANDSCAPE_WIDTH : uprightWidth
  return { number: index + 1, theme, width, settings, hf: deck.nh }
}

export function NotesPageView({ controller }: PointProps) {
  const { slide, deck } = controller
  return (
    <main className="paper-area">
      {slide && <NotesPage slide={slide} {...notesProps(controller, NOTES_WIDTH)} deck={deck} />}
    </main>
  )
}

export function NotesMasterView({ controller }: PointProps) {
  const slide = controller.slide ?? { id: '', layout: 'blank', els: [] }
  return (
    <main className="paper-area">
      <NotesPage slide={slide} {...notesProps(controller, MASTER_WIDTH)} sample />
    </main>
  )
}

export function HandoutMasterView({ controller: { theme }, cmd: { handout, nh } }: PointProps) {
  const width = handout.landscape ? LANDSCAPE_WIDTH : MASTER_WIDTH
  return (
    <main className="paper-area">
      <HandoutPage slides={[]} page={1} theme={theme} width={width} settings={handout} hf={nh} />
    </main>
  )
}
