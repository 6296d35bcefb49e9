// Page numbers: what pagination knows about positions. A document that was never laid out has one page.
import type { Editor } from '@tiptap/core'

/** What a page says of itself: it counts among those of its own document, where several were joined. */
export interface PageNumber {
  number: number // from 1
  count: number
}

export interface PageOracle {
  /** Of the whole text. */
  pages: number
  numbered: (page: number) => PageNumber
  /** A new map after every pass over the pages. */
  pageByPos: ReadonlyMap<number, number>
  pageAt: (pos: number) => number
  /** The number that stands on a page, in the form that it has there; null before the pages are laid out. */
  printed: (page: number) => string | null
  refresh: () => void
  /** A pass over the pages at once, for whoever needs their numbers now. */
  measure: () => void
}

export function pagesOf(editor: Editor): PageOracle | undefined {
  return (editor.storage as { pagination?: PageOracle }).pagination
}

/** Of the page of a position. */
export function numberedAt(editor: Editor, pos: number): PageNumber {
  return pagesOf(editor)?.numbered(pageAt(editor, pos)) ?? { number: 1, count: 1 }
}

export function pageAt(editor: Editor, pos: number): number {
  return pagesOf(editor)?.pageAt(pos) ?? 1
}
