// Cells from another window of the same workbook, and those whose outline Escape took away, are copied here once more, so that
// formulas come along whole and what was cut there moves.

import { readClip, type Clip as SystemClip, writeClip } from '../../../lib/clipboard'
import { hashOf } from '../../../lib/yjs'
import type { SheetController } from '../../commands'
import { parseRange, rangeName } from '../../model/address'
import { type Clip, copySteps } from '../../model/clipboard'
import type { Steps } from '../../model/slices'
import { placeMark, rangeSince } from '../../model/together/cutBlocks'
import { isFromWorkbook } from './webTable'

const ORIGIN = 'data-gridmont-origin'
const READ = new RegExp(
  `${ORIGIN}="(\\S+) (\\d+) (\\S+) ([A-Z]+\\d+(?::[A-Z]+\\d+)?)( cut)?( whole)?; (\\d+) (\\d+ [\\d ]*)"`,
)

const normalized = (text: string) => text.replaceAll('\r\n', '\n').replace(/\n$/, '')

/**
 * Whether the clipboard still holds this copy. Where HTML stands beside the text, that must be of this window: a total that was
 * pasted in a letter and copied there again is a number, no formula.
 */
export function isStill({ screen, book }: SheetController, clip: Clip, { text, html }: SystemClip): boolean {
  if (normalized(clip.text) !== normalized(text)) return false
  const [, doc, client] = READ.exec(html) ?? []
  if (!doc) return !html || isFromWorkbook(html)
  return doc === String(screen.docId) && client === String(book.ydoc.clientID)
}

/** Cells, whole columns and whole rows, with the names of their sheets. */
const REFERENCE =
  /(?:(?:'(?:[^']|'')*'|[\p{L}\p{N}_.:]+)!)?\$?(?:[A-Z]{1,3}\$?\d+|[A-Z]{1,3}:\$?[A-Z]{1,3}|\d+:\$?\d+)/gu

/** By what they say other windows know the cells again, whatever their formulas give and name by then. */
const contentsMark = ({ cells }: Clip): number =>
  hashOf(
    cells.map(row => row.map(cell => cell?.f?.replace(REFERENCE, '') ?? cell?.v ?? '').join('\t')).join('\n'),
  )

const WRITTEN = new RegExp(` ${ORIGIN}="[^"]*"`)

/** The copy with a note of where its cells stand, and since when. */
export function withOrigin({ screen, book }: SheetController, clip: Clip): Clip {
  const { sheetId, range, cut, isBlock, stands } = clip
  const html = clip.html.replace(WRITTEN, '')
  if (stands) return { ...clip, html }
  const place = `${sheetId} ${rangeName(range)}${cut ? ' cut' : ''}${cut && isBlock ? ' whole' : ''}`
  const marks = `${contentsMark(clip)} ${placeMark(book, book.sheet(sheetId)!)}`
  const origin = `${screen.docId} ${book.ydoc.clientID} ${place}; ${marks}`
  return { ...clip, html: html.replace('<table', () => `<table ${ORIGIN}="${origin}"`) }
}

/**
 * Copies them again, where they stand by now; null where something else does. Nothing for cells that come from elsewhere, or were cut
 * here and moved since.
 */
export function copiedElsewhere(
  { screen, book, calc }: SheetController,
  html: string,
): (() => Steps<Clip | null>) | null {
  const [, doc, client, sheetId, area, cut, whole, contents, mark] = READ.exec(html) ?? []
  const isMoved = cut && client === String(book.ydoc.clientID)
  if (!doc || doc !== screen.docId || isMoved) return null
  const sheet = book.sheet(sheetId)
  const copied = parseRange(area)
  const range = sheet && copied && rangeSince(book, sheet, copied, mark)
  if (!range) return null
  return function* () {
    const clip = yield* copySteps(sheet, calc, range, !!cut, [range], !!whole)
    if (String(contentsMark(clip)) !== contents) return null
    return cut ? { ...clip, cutIn: Number(client) } : clip
  }
}

/** Whether they were cut in another workbook, which keeps them. */
export function isCutElsewhere({ screen }: SheetController, html: string): boolean {
  const [, doc, , , , cut] = READ.exec(html) ?? []
  return !!cut && doc !== screen.docId
}

/** How often something was copied in this window. */
let copies = 0

export const countCopy = (): void => void copies++

/** Ends the copy that is outlined. Other windows would still move what was cut, so the clipboard then holds it as copied. */
export async function endCopy(ctl: SheetController): Promise<void> {
  const { clip } = ctl
  const last = copies
  ctl.set({ clip: null })
  // Reading a long list takes a moment, in which something else may be copied.
  if (clip?.cut && isStill(ctl, clip, await readClip()) && copies === last)
    await writeClip(withOrigin(ctl, { ...clip, cut: false }))
}
