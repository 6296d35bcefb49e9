// The pages of one print, in each of the layouts.

import type { ComponentType } from 'react'
import { PrintMarking } from '../../../ui'
import type { Controller } from '../../commands'
import type { Deck } from '../../model'
import { type NumberedSlide, type PrintJob, type PrintLayout, paperOf, printedSlides } from '../../print'
import { SlideScope, SlideView } from '../../stage/render'
import { HandoutPage } from '../paper'
import { OutlinePages } from './OutlinePages'
import { SlideNotes } from './SlideNotes'
import './print.css'

interface LayoutProps {
  deck: Deck
  job: PrintJob
  slides: readonly NumberedSlide[]
  width: number
}

const SlidePages = ({ deck, slides, width }: LayoutProps) =>
  slides.map(printed => (
    <SlideView
      key={printed.number}
      {...printed}
      className="print-slide"
      theme={deck.drawnTheme}
      width={width}
    />
  ))

/**
 * The key is the slide's number, not a page's, since one slide may run over several pages here.
 */
const NotesPages = ({ deck, slides, width }: LayoutProps) =>
  slides.map(printed => <SlideNotes key={printed.number} deck={deck} printed={printed} width={width} />)

function HandoutPages({ deck, job: { perPage }, slides, width }: LayoutProps) {
  // Rounded up so that a last, partly filled page is kept: 7 slides at 3 per page make 3 pages,
  // and page 3 takes `slice(6, 9)`, which holds one slide. No slides make no pages. The job's
  // `perPage` replaces the one in the deck's handout settings.
  const pages = Array.from({ length: Math.ceil(slides.length / perPage) }, (_, i) => i + 1)
  return pages.map(page => (
    <HandoutPage
      key={page}
      slides={slides.slice((page - 1) * perPage, page * perPage)}
      page={page}
      theme={deck.drawnTheme}
      width={width}
      settings={{ ...deck.handout, perPage }}
      hf={deck.nh}
    />
  ))
}

/**
 * Typed by `PrintLayout`, so a layout added there does not compile until it has a component here.
 */
const LAYOUTS: Record<PrintLayout, ComponentType<LayoutProps>> = {
  slides: SlidePages,
  notes: NotesPages,
  handouts: HandoutPages,
  outline: OutlinePages,
}

/**
 * `data-frame` is left off when there is no frame, because React would write false as the text
 * "false" and a selector for the attribute would still match.
 */
export function PrintPages({ controller, job }: { controller: Controller; job: PrintJob }) {
  const { deck, slides, state, cmd } = controller
  const { w, h } = paperOf(job.layout, deck)
  const Pages = LAYOUTS[job.layout]
  return (
    <SlideScope
      slides={slides}
      dir={controller.dir}
      master={deck.master()?.els}
      backings={deck.backings}
      hideInk={state.inkHidden}
      stageW={deck.stageW}
      printing
    >
      <style>{`@page { size: ${w}px ${h}px; margin: 0 }`}</style>
      <div
        className="print-sheets"
        dir={controller.dir}
        data-color={job.color}
        data-frame={job.frame || undefined}
      >
        <PrintMarking value={cmd.sensitivity} />
        <Pages deck={deck} job={job} slides={printedSlides(slides, job)} width={w} />
      </div>
    </SlideScope>
  )
}
