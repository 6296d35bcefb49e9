// The outline on as many pages as it needs.
// biome-ignore-all lint/suspicious/noArrayIndexKey: pages and lines are nothing but their places

import { type CSSProperties, useLayoutEffect, useRef, useState } from 'react'
import type { Deck } from '../../model'
import { type NumberedSlide, type OutlineLine, outlineLines, pageSize, paginate } from '../../print'
import { directionOf } from '../../text'
import { PaperPage } from '../paper'

/**
 * Splits the outline into pages by the measured height of its lines. The first render draws one
 * empty page, whose text area gives `flow` the room and the styles to measure in; the layout
 * effect then sets the real pages before the browser paints. Only the first page carries the ref,
 * so a new `slides` array is measured there again.
 */
interface OutlinePagesProps {
  deck: Deck
  slides: readonly NumberedSlide[]
  width: number
}

const classOf = ({ kind, continued }: OutlineLine) => `outline-${kind}${continued ? ' continued' : ''}`

/** Measures the lines in the text area of an empty page. */
function flow(lines: readonly OutlineLine[], area: HTMLElement): OutlineLine[][] {
  // Stands inside the area to take its width and inherited styles. React does not know of this
  // element, so it has to be gone before the pages are drawn again.
  const probe = area.appendChild(document.createElement('p'))
  const pages = paginate(lines, area.clientHeight, line => {
    // Class, level and text are those of the line as drawn below; a difference in style would put
    // the page breaks in the wrong places.
    probe.className = classOf(line)
    probe.style.setProperty('--level', String(line.level ?? 0))
    probe.textContent = line.text
    return probe.getBoundingClientRect().height
  })
  probe.remove()
  return pages
}

export function OutlinePages({ deck, slides, width }: OutlinePagesProps) {
  const area = useRef<HTMLDivElement>(null)
  const [pages, setPages] = useState<OutlineLine[][]>([[]])
  useLayoutEffect(() => setPages(flow(outlineLines(slides), area.current!)), [slides])
  return pages.map((lines, page) => (
    <PaperPage key={page} size={pageSize(width)} hf={deck.nh} page={page + 1}>
      <div className="print-outline" ref={page ? undefined : area}>
        {lines.map((line, i) => (
          <p
            key={i}
            className={classOf(line)}
            dir={line.dir ?? directionOf(line.text)}
            style={{ '--level': line.level } as CSSProperties}
          >
            {line.text}
          </p>
        ))}
      </div>
    </PaperPage>
  ))
}
