// The lines of a note that has to be cut, and the part of its row that one page shows.
import type { NoteLine, NotePart } from '../model/cut'

function textsOf(row: HTMLElement): Text[] {
  const walker = row.ownerDocument.createTreeWalker(row, NodeFilter.SHOW_TEXT)
  const texts: Text[] = []
  while (walker.nextNode()) texts.push(walker.currentNode as Text)
  return texts
}

/** Of a row that is on screen. Lines are told apart by their middles: Arabic glyph boxes are higher than the line. */
export function noteLines(row: HTMLElement, zoom: number): NoteLine[] {
  const box = row.getBoundingClientRect()
  const range = row.ownerDocument.createRange()
  const lines: NoteLine[] = [{ top: 0, offset: 0 }]
  let above: number | undefined // the middle of the last word
  let start = 0
  for (const text of textsOf(row)) {
    const lineHeight = Number.parseFloat(getComputedStyle(text.parentElement ?? row).lineHeight) || 0
    for (const { index, 0: word } of text.data.matchAll(/\S+/g)) {
      range.setStart(text, index)
      range.setEnd(text, index + word.length)
      const pieces = [...range.getClientRects()].filter(({ width }) => width > 0)
      const middles = pieces.map(({ top, bottom }) => ((top + bottom) / 2 - box.top) / zoom)
      if (!middles.length) continue
      if (above !== undefined && middles[0] - above > pieces[0].height / zoom / 2) {
        const top = Math.max(
          (above + middles[0]) / 2,
          middles[0] - (lineHeight || pieces[0].height / zoom) / 2,
        )
        lines.push({ top, offset: start + index })
      }
      above = middles.at(-1)
    }
    start += text.length
  }
  return [...lines, { top: box.height / zoom, offset: start }]
}

/** Takes out what other pages show: text that is only hidden would still be found in a PDF. */
export function cutRow(row: HTMLElement, { from, to }: NotePart): void {
  const pointAt = (offset: number): [Node, number] | undefined => {
    let rest = offset
    for (const text of textsOf(row)) {
      if (rest < text.length) return [text, rest]
      rest -= text.length
    }
  }
  // The direction comes from the first letters, which may go.
  for (const element of [row, ...row.querySelectorAll<HTMLElement>('[dir="auto"]')])
    element.dir = element.matches(':dir(rtl)') ? 'rtl' : 'ltr'
  const range = row.ownerDocument.createRange()
  const end = pointAt(to.offset)
  if (end) {
    range.selectNodeContents(row)
    range.setStart(...end)
    range.deleteContents()
    const item = end[0].parentElement?.closest('li, p')
    if (!item?.textContent) (item?.closest('li:not(:has(> :nth-child(2)))') ?? item)?.remove()
  }
  const start = from.offset ? pointAt(from.offset) : undefined
  if (start) {
    // A numbered list goes on with its number.
    for (let item = start[0].parentElement?.closest('li'); item; item = item.parentElement?.closest('li')) {
      const list = item.parentElement
      if (list instanceof HTMLOListElement) list.start += [...list.children].indexOf(item)
    }
    range.selectNodeContents(row)
    range.setEnd(...start)
    range.deleteContents()
  }
  row.style.height = `${to.top - from.top}px`
}
