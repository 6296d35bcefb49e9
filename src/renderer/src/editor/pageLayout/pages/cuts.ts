// What the rules say of one block: whether it stays with the next one, where it may be cut, and how it begins the text.
import type { Node as PmNode } from '@tiptap/pm/model'
import { isList } from '../../../lib/listItems'
import type { Cut, CutInfo } from '../model/cut'
import type { FlowItem, MeasuredNote } from '../model/flow'
import { noteRoom } from './notes'
import { ROUNDING } from './values'

/** A list may hold a single line, such as a numbered question: it is kept as that is. */
const lineOf = (node: PmNode): PmNode =>
  isList(node) && node.childCount === 1 && node.firstChild!.childCount === 1
    ? lineOf(node.firstChild!.firstChild!)
    : node

/** A heading stays with its text unless it is told not to. */
export function keepsNext({ node }: FlowItem): boolean {
  const { type, attrs } = lineOf(node)
  return attrs.keepNext ?? type.name === 'heading'
}

/** Higher than a page, alone, with its own notes or with a picture beside its text. */
export const isTall = ({ height, hang, notes }: FlowItem, contentH: number): boolean =>
  height + Math.max(hang, noteRoom(notes)) > contentH + ROUNDING

/** Where a block of a single column may go on on the next page. */
export function pageCuts(item: FlowItem, contentH: number): CutInfo | null {
  if (isTall(item, contentH)) return item.cutsOfTall()
  return keepsNext(item) ? null : item.cuts()
}

/** The footnotes of a block between two heights of it. */
export const notesWithin = (info: CutInfo | null, from: number, to: number): readonly MeasuredNote[] =>
  (info?.notes ?? []).filter(({ at }) => at >= from && at < to)

/** The height of the highest part that cannot be cut. */
export const highestPiece = ({ cuts, height }: CutInfo): number =>
  Math.max(...[...cuts.map(({ before }) => before), height].map((end, i) => end - (cuts[i - 1]?.before ?? 0)))

/** Whether the rows of a table stand by themselves from there on: it has gone on in a column. */
export const isApart = (cut?: Cut): boolean => cut?.split?.kind === 'block' && cut.split.rows !== undefined
