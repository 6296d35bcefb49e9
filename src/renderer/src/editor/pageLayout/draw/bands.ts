// Header and footer bands, and the roots of everything that shows pages between blocks of text.
import type { PageNumber } from '../../positions'
import {
  type BandKind,
  type BandValues,
  bandParts,
  type DocLayout,
  type PageBox,
  todayInBands,
} from '../model'
import { BETWEEN, numberSlot } from '../model/bands'

const documentValues: BandValues = { title: '', date: '' }

/** What `{title}` and `{date}` stand for in every window of the page. Ask for a new pass afterwards. */
export function setBandValues(title: string): void {
  documentValues.title = title
  documentValues.date = todayInBands()
}

/** As `setBandValues` has told them. */
export const bandValues = (): Readonly<BandValues> => documentValues

export function div(className: string, height?: number): HTMLElement {
  const element = document.createElement('div')
  element.className = className
  if (height !== undefined) element.style.height = `${height}px`
  return element
}

export const band = (className: string, height: number): HTMLElement => div(className, height)

/** Stands between two blocks and takes up their margins, so that each page ends and begins at its text. */
export function widgetRoot(above: number, below: number, { left, right }: PageBox): HTMLElement {
  const root = div('page-widget')
  root.contentEditable = 'false'
  root.style.margin = `${-above}px ${-right}px ${-below}px ${-left}px`
  return root
}

/** Left and right: they change sides on pages with even numbers when margins face each other. */
export function sideMargins(layout: DocLayout, { left, right }: PageBox, number: number): [number, number] {
  return layout.mirrorMargins && number % 2 === 0 ? [right, left] : [left, right]
}

export interface BandText {
  key: string
  /** `layers` lie under and beside the texts of a header. */
  draw: (classes: string, layers?: readonly Element[]) => HTMLElement
}

/** The bands of a layout. Every pass asks for those of all pages, and hardly ever has one changed. */
const known = new WeakMap<DocLayout, { values: string; bands: Map<string, BandText> }>()

export function pageBand(
  layout: DocLayout,
  box: PageBox,
  kind: BandKind,
  { number, count }: PageNumber,
): BandText {
  const values = [documentValues.title, documentValues.date].join('\t')
  let kept = known.get(layout)
  if (kept?.values !== values) {
    kept = { values, bands: new Map() }
    known.set(layout, kept)
  }
  const name = `${kind}${number}/${count}`
  const band = kept.bands.get(name) ?? makeBand(layout, box, kind, number, count)
  kept.bands.set(name, band)
  return band
}

/** The words, which may be cut, and after them the page number, which is not. */
function slotPieces(text: string, isNumbered: boolean): HTMLElement[] {
  const joint = isNumbered ? text.lastIndexOf(BETWEEN) : text.length
  const pieces = {
    'pw-words': text.slice(0, Math.max(0, joint)),
    'pw-between': isNumbered && joint >= 0 ? BETWEEN : '',
    'pw-number': joint < 0 ? text : text.slice(joint + BETWEEN.length),
  }
  return Object.entries(pieces)
    .filter(([, words]) => words)
    .map(([className, textContent]) =>
      Object.assign(document.createElement('span'), { className, textContent }),
    )
}

/** From the paper's edge. */
export function keepDistance({ style }: HTMLElement, kind: BandKind, distance: number): void {
  const isHeader = kind === 'header'
  style.alignItems = isHeader ? 'flex-start' : 'flex-end'
  style[isHeader ? 'paddingTop' : 'paddingBottom'] = `${distance}px`
  // To where the text has ended, so that the rule never runs through it.
  style.setProperty('--rule-room', `${distance + 22}px`)
}

function makeBand(layout: DocLayout, box: PageBox, kind: BandKind, page: number, pages: number): BandText {
  const { left, center, right } = bandParts(layout, kind, page, pages, documentValues)
  const [before, after] = sideMargins(layout, box, page)
  const isHeader = kind === 'header'
  const height = isHeader ? box.top : box.bottom
  const isLeftOut = layout.firstPageDifferent && page === 1
  const hasLine = !isLeftOut && (isHeader ? layout.headerLine : layout.footerLine)
  const distance = isHeader ? layout.headerDistance : layout.footerDistance
  return {
    key: [kind, height, before, after, hasLine, distance, left, center, right].join('\t'),
    draw: (classes, layers = []) => {
      const element = band(classes, height)
      if (hasLine) element.classList.add('with-line')
      element.style.setProperty('--rule-left', `${before}px`)
      element.style.setProperty('--rule-right', `${after}px`)
      element.style.paddingLeft = `${before}px`
      element.style.paddingRight = `${after}px`
      element.style.setProperty('--rule-room', '50% + 11px')
      if (distance) keepDistance(element, kind, distance)
      const isInMiddle = center && (left || right) // of what stands beside it, be that nothing
      for (const [name, text] of Object.entries({ left, center, right })) {
        if (!text && !isInMiddle) continue
        const slot = document.createElement('span')
        slot.className = `pw-slot ${name}`
        slot.dir = 'auto'
        slot.append(...slotPieces(text, name === numberSlot(layout, kind)))
        element.append(slot)
      }
      element.append(...layers)
      return element
    },
  }
}
