// A slide with its notes, on as many pages as these need.

import { useLayoutEffect, useRef, useState } from 'react'
import type { Deck } from '../../model'
import { type NumberedSlide, notesBoxes, pageSize, split } from '../../print'
import { NotesPage, notesFontSize, PaperPage, placed } from '../paper'

interface SlideNotesProps {
  deck: Deck
  printed: NumberedSlide
  width: number
}

/** Measures the notes where they stand. `rooms` are the heights under the slide and on a page without one. */
function partsOf(notes: string, area: HTMLElement, [first, others]: readonly [number, number]): string[] {
  const probe = area.appendChild(document.createElement('div'))
  probe.className = 'paper-notes'
  probe.style.height = 'auto'
  const heightOf = ({ text }: { text: string }) => {
    probe.textContent = text
    return probe.getBoundingClientRect().height
  }
  const parts: string[] = []
  let text = notes
  for (let room = first; text.length > 1 && heightOf({ text }) > room; room = others) {
    const [start, rest] = split({ text }, room, heightOf)
    parts.push(start.text)
    text = rest.text
  }
  probe.remove()
  return [...parts, text]
}

export function SlideNotes({ deck, printed, width }: SlideNotesProps) {
  const { slide, number } = printed
  const { notes = '' } = slide
  const { notesMaster: settings, nh: hf, stageW } = deck
  const area = useRef<HTMLDivElement>(null)
  const size = pageSize(width, settings.landscape)
  const boxes = notesBoxes(size, stageW)
  const [[first, ...others], setParts] = useState<string[]>([notes])
  // biome-ignore lint/correctness/useExhaustiveDependencies: measured anew each time that the pages are drawn
  useLayoutEffect(() => setParts(partsOf(notes, area.current!, [boxes.notes.h, boxes.more.h])), [printed])
  const more = { ...placed(boxes.more), fontSize: notesFontSize(settings, size.scale) }
  return (
    <>
      <NotesPage
        slide={{ ...slide, notes: first }}
        number={number}
        theme={deck.drawnTheme}
        width={width}
        settings={settings}
        hf={hf}
        area={area}
      />
      {others.map((part, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: pages are nothing but their places
        <PaperPage key={i} size={size} hf={hf} page={number}>
          <div style={more}>
            <div className="paper-notes" translate="no">
              {part}
            </div>
          </div>
        </PaperPage>
      ))}
    </>
  )
}
