// The ends and starts of pages: what stands between the text of one sheet and that of the next.
import { cleanNotes, collectNotes, type NoteEntry, notesById } from '../../references'
import type { PageContributor, PagePart, Pass } from '../contributor'
import { letterhead } from '../model/letterhead'
import type { EndPage, PageEnd } from '../model/pageFlow'
import { type BandText, band, pageBand } from './bands'
import { inLookOfFile, letterheadBand } from './letterhead'
import { type NotesKind, notesBlock } from './notes'

/** Between two sheets on screen, in px. */
export const SHEET_GAP = 18

export interface Drawn {
  key: string
  into: (root: HTMLElement) => void
}

/** Joins what is drawn one under the other. */
export function stacked(parts: readonly (Drawn | null)[]): Drawn {
  const drawn = parts.filter(part => part !== null)
  return {
    key: drawn.map(({ key }) => key).join('|'),
    into: root => {
      for (const part of drawn) part.into(root)
    },
  }
}

/** Negative where the text reaches into what follows. */
const fillBand = (height: number, classes = 'pw-fill'): Drawn | null =>
  height
    ? {
        key: `${classes}${height.toFixed(2)}`,
        into: root => {
          const fill = band(height < 0 ? `${classes} pw-over` : classes, height < 0 ? 1 : height)
          if (height < 0) fill.style.marginTop = `${height - 1}px`
          root.append(fill)
        },
      }
    : null

const emptyBand = (height: number): BandText => ({
  key: `empty${height}`,
  draw: (classes, layers = []) => {
    const element = band(classes, height)
    element.append(...layers)
    return element
  },
})

export const gapBand: Drawn = { key: 'gap', into: root => root.append(band('pw-gap', SHEET_GAP)) }

/** All pages of one pass, each drawn only when its widget is. */
export class Sheets {
  private readonly notes: ReadonlyMap<string, NoteEntry>
  private readonly underText: boolean
  private readonly onPage: ((page: number, share: number) => PagePart | null)[]
  private readonly aboveText: ((page: number, share: number) => PagePart | null)[]

  constructor(
    private readonly pass: Pass,
    contributors: readonly PageContributor[],
  ) {
    const { layout, view, pageAt } = pass
    const settings = cleanNotes(layout.notes)
    const notes = collectNotes(view.state.doc, settings, pageAt)
    this.notes = notesById(notes)
    this.underText = settings.footPosition === 'text'
    this.onPage = contributors.map(({ onPage }) => onPage?.(pass)).filter(part => !!part)
    this.aboveText = contributors.map(({ aboveText }) => aboveText?.(pass)).filter(part => !!part)
  }

  /** The part of a page's empty height that stands above its text. Placed pictures have theirs begin at the top. */
  topShare(page: number, fill: number): number {
    const { layout, flow } = this.pass
    const vAlign = flow.rooms.has(page) ? 'top' : layout.vAlign
    return vAlign === 'center' ? fill / 2 : vAlign === 'bottom' ? fill : 0
  }

  /** What placed pictures take above the text with which a page goes on. */
  private leadOn(page: number): number {
    return this.pass.flow.rooms.get(page)?.begun?.lead ?? 0
  }

  /** From the end of a page's text to the start of the next page's. */
  turn(page: number, fill: number, nextFill: number): Drawn {
    return stacked([
      this.pageEnd(page, fill),
      gapBand,
      this.pageStart(page + 1, nextFill, 'pw-header pw-page-start'),
    ])
  }

  /** The same between two blocks, with the pages that stand between those of their text. */
  turnAt({ fill, blank, endPages = [] }: PageEnd, page: number, nextFill: number): Drawn {
    const last = page + Math.max(1, endPages.length) - 1
    return stacked([
      endPages.length ? this.endnotes(page, endPages) : this.pageEnd(page, fill),
      gapBand,
      ...(blank ? this.blankPage(last + 1) : []),
      this.pageStart(last + (blank ? 2 : 1), nextFill, 'pw-header pw-page-start'),
    ])
  }

  pageEnd(page: number, fill: number, endnotes: Drawn | null = null): Drawn {
    const { pageNotes, uneven } = this.pass.flow
    const besideColumn = fillBand(uneven.get(page) ?? 0, 'pw-fill pw-open')
    const notes = this.notesOf(page, 'foot', pageNotes.get(page))
    const empty = fillBand(fill - this.topShare(page, fill))
    const under = this.underText ? [notes, empty] : [empty, notes]
    return stacked([besideColumn, endnotes, ...under, this.footer(page)])
  }

  pageStart(page: number, fill: number, classes: string): Drawn {
    const share = this.topShare(page, fill)
    const above = this.aboveText.map(part => part(page, share)).filter(part => part !== null)
    const { layout, box, numbered } = this.pass
    const firstTop = numbered(page).number === 1 ? (letterhead()?.firstTop(layout, box.top) ?? 0) : 0
    return stacked([
      this.header(page, classes, share),
      fillBand(share, 'pw-fill pw-share'),
      ...above.map(({ key, draw }) => ({ key, into: (root: HTMLElement) => root.append(...draw()) })),
      fillBand(Math.max(0, firstTop)), // a lower header has another height itself
      fillBand(this.leadOn(page)),
    ])
  }

  /** The pages of endnotes: the first of them is the last page of text. */
  endnotes(first: number, endPages: readonly EndPage[]): Drawn {
    return stacked(
      endPages.flatMap(({ ids, fill }, i) => [
        i ? gapBand : null,
        i ? this.pageStart(first + i, fill, 'pw-header pw-page-start') : null,
        this.pageEnd(first + i, fill, this.notesOf(first + i, 'end', ids)),
      ]),
    )
  }

  /** As high as `turn`, on screen and on paper, and empty. */
  room(page: number, fill: number, nextFill: number): Drawn {
    const { box } = this.pass
    const share = this.topShare(page + 1, nextFill)
    return stacked([
      fillBand(this.heightUnder(page, fill)),
      {
        key: `room${box.bottom},${box.top}`,
        into: root =>
          root.append(
            band('pw-footer', box.bottom),
            band('pw-gap', SHEET_GAP),
            band('pw-header-room pw-page-start', box.top),
          ),
      },
      fillBand(share, 'pw-fill pw-share'),
      fillBand(this.leadOn(page + 1)),
    ])
  }

  /** Of `room`, on paper; on screen there is the gap between the sheets, too. */
  heightOfTurn(page: number, fill: number, nextFill: number): number {
    const { box } = this.pass
    const start = box.top + this.topShare(page + 1, nextFill) + this.leadOn(page + 1)
    return this.heightUnder(page, fill) + box.bottom + start
  }

  /** Of all that `pageEnd` draws above the footer. */
  private heightUnder(page: number, fill: number): number {
    const { uneven, noteHeights } = this.pass.flow
    const notes = noteHeights.get(page) ?? 0
    return (uneven.get(page) ?? 0) + fill - this.topShare(page, fill) + notes
  }

  /** Between two sections, to begin the next one on an odd or even page: without header and footer. */
  private blankPage(page: number): Drawn[] {
    const { contentH, top, bottom } = this.pass.box
    const header = this.header(page, 'pw-header pw-page-start', 0, emptyBand(top))
    return [header, fillBand(contentH)!, this.footer(page, emptyBand(bottom)), gapBand]
  }

  private band(kind: 'header' | 'footer', page: number): BandText {
    const { view, layout, box, numbered } = this.pass
    const { schema } = view.state
    return (
      letterheadBand(schema, layout, box, kind, page, numbered(page)) ??
      inLookOfFile(schema, pageBand(layout, box, kind, numbered(page)), layout, kind, page)
    )
  }

  private footer(page: number, { key, draw } = this.band('footer', page)): Drawn {
    return { key, into: root => root.append(draw('pw-footer')) }
  }

  private header(page: number, classes: string, share: number, text = this.band('header', page)): Drawn {
    const { key, draw } = text
    const layers = this.onPage.map(part => part(page, share)).filter(part => part !== null)
    return {
      key: [key, classes, ...layers.map(layer => layer.key)].join('\t'),
      into: root => {
        const header = draw(
          classes,
          layers.flatMap(layer => layer.draw()),
        )
        header.dataset.page = String(page)
        root.append(header)
      },
    }
  }

  private notesOf(page: number, kind: NotesKind, ids?: readonly string[]): Drawn | null {
    if (!ids?.length) return null
    const { view, flow, marginsOf } = this.pass
    const parts = flow.noteParts.get(page)
    const margins = marginsOf(page)
    const shown = ids
      .map(id => this.notes.get(id))
      .map(note => [note?.id, note?.label, note?.content, note?.struckBy])
    return {
      key: kind + JSON.stringify([margins, shown, [...(parts ?? [])]]),
      into: root => root.append(notesBlock(view, ids, this.notes, kind, margins, parts)),
    }
  }
}
