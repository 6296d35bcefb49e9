// The views that show a page of paper: Notes Page, Notes Master and Handout Master.

import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { tr } from '../../../i18n'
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

/** It takes the focus that was in the view before, and the arrow keys move what it shows. */
function PaperArea({ label, children }: { label: string; children: ReactNode }) {
  const area = useRef<HTMLElement>(null)
  useLayoutEffect(() => {
    if (document.activeElement === document.body) area.current?.focus({ preventScroll: true })
  }, [])
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: it is moved by keys
    <main ref={area} className="paper-area" data-region="document" aria-label={tr(label)} tabIndex={0}>
      {children}
    </main>
  )
}

export function NotesPageView({ controller }: PointProps) {
  const { slide, deck } = controller
  return (
    <PaperArea label="صفحة الملاحظات">
      {slide && <NotesPage slide={slide} {...notesProps(controller, NOTES_WIDTH)} deck={deck} />}
    </PaperArea>
  )
}

export function NotesMasterView({ controller }: PointProps) {
  const slide = controller.slide ?? { id: '', layout: 'blank', els: [] }
  return (
    <PaperArea label="الملاحظات الرئيسية">
      <NotesPage slide={slide} {...notesProps(controller, MASTER_WIDTH)} sample />
    </PaperArea>
  )
}

export function HandoutMasterView({ controller: { theme }, cmd: { handout, nh } }: PointProps) {
  const width = handout.landscape ? LANDSCAPE_WIDTH : MASTER_WIDTH
  return (
    <PaperArea label="النشرة الرئيسية">
      <HandoutPage slides={[]} page={1} theme={theme} width={width} settings={handout} hf={nh} />
    </PaperArea>
  )
}
