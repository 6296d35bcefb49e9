// One step of a column: a block, or a part of it, under what stands there already. Every step is a value that knows the
// one before, so to end a column earlier is to take an earlier step.

import { holdsPlaced } from '../../schema/spots'
import { lowest, type StandingPicture, standBeside } from '../model/beside'
import type { ColumnBox } from '../model/columns'
import type { Cut, CutInfo } from '../model/cut'
import { type FlowItem, isContents, isList, type MeasuredNote, type TextStart } from '../model/flow'
import { type PageRoom, stretchesEnd } from '../model/rooms'
import { type Placed, passed } from './beside'
import { highestPiece, isApart, isTall, keepsNext, notesWithin, pageCuts } from './cuts'
import { noteRoom, owedAfter } from './notes'
import type { Story } from './story'
import { heightFrom, type Piece, type Place, ROUNDING } from './values'

const MOST_BESIDE = 0.25 // of a page, that may stay empty beside pictures for the sake of a note
const MOST_ABOVE_TALL = 0.5 // of a column, for text above a block that no other one takes
const MOST_OF_COLUMN = 0.75 // that one item of a list may fill

/** How blocks stand around what takes room beside them. */
export type Around = (item: FlowItem) => FlowItem | undefined

/** What a column is given before any text stands in it. */
export interface Space {
  story: Story
  box: ColumnBox
  height: number // to the page's foot, or less where columns shall be even
  columns: number // beside each other
  hasWidths: boolean // of their own
  isFirst: boolean // of them
  taken: number // how far down the page placed pictures take room from the columns before it
  isLast: boolean // what goes on, goes on on the next page
  /** Nothing stands on the page yet, so no other one has more room for the first block. */
  isOpener: boolean
  /** Of the text above; none at the top of a page or column. */
  margin?: number
  until: number // index of the block that comes later in any case
  notes: readonly MeasuredNote[] // that the page has already
  foot: number // the least height left for notes
  mostNotes: number // height under the placed pictures: other notes go on on the next page
  keepsNotes: boolean // all of them stand on the page of their words
  owed: number // height of notes from earlier pages, for which all but the first block makes way
  firstGap?: number
  /** What is left of the first block, where its lines are others than above. */
  rest?: FlowItem
  top: number // of the column, from the page's
  placed?: Placed
  whole: readonly number[] // places of the blocks that go on in no other column
}

export interface Step {
  above?: Step
  piece?: Piece
  place: Place // where the text goes on
  y: number
  margin?: number
  reach: number // down to what stands beside the text
  pictures: readonly StandingPicture[]
  notes: readonly MeasuredNote[]
  /** How the next block stands there, once `meet` has asked. */
  next?: FlowItem
  /** How blocks stand beside what floats on the page. */
  around?: Around
  /** Where the floats of placed pictures stand in the text, and where if the next block stays on the page. */
  room?: PageRoom
  nextRoom?: PageRoom
  /** The first block with a picture beside its text that reaches below it. */
  hanging?: Omit<TextStart, 'room'>
}

export const isFirst = ({ isOpener }: Space, { above }: Step) => isOpener && !above

/** Whether a column holds a step that follows another. All but the first block of a page makes way for what is owed. */
export function fits(space: Space, step: Step, next: Step, rounding = ROUNDING): boolean {
  const { story, height, foot, mostNotes, owed } = space
  // What no other column takes begins in the first one, under little text.
  const mayBeginTall = space.isFirst && step.y <= story.options.contentH * MOST_ABOVE_TALL
  if (space.columns > 1 && !mayBeginTall && isTallAlone(space, next.piece?.item)) return false
  const own = noteRoom(space.notes, next.notes)
  const { options } = story
  const late = isFirst(space, step)
    ? 0
    : owed + owedAfter(space.notes, options) + owedAfter(step.notes, options)
  const needed = Math.min(mostNotes, Math.max(foot, own) + late)
  const free = height - next.reach + rounding
  return free >= (mayLeaveNotes(space, step, next) ? 0 : needed)
}

/** Higher than a page, and no other column takes what is left of it. */
const isTallAlone = (space: Space, item?: FlowItem): boolean =>
  item !== undefined && isTall(item, space.story.options.contentH) && !cutsOf(space, item)

/** Whether the page holds nothing yet but headings, which would stand alone there. */
export function opensWithHeadings({ isOpener }: Space, step: Step): boolean {
  if (!isOpener || !step.above) return false
  for (let at: Step | undefined = step; at?.piece; at = at.above) if (!keepsNext(at.piece.item)) return false
  return true
}

/**
 * Whether notes may go on on the next page: those of a page's first block, and of text beside a picture that would leave
 * much of the page empty.
 */
function mayLeaveNotes(space: Space, step: Step, next: Step): boolean {
  const { story, keepsNotes, owed } = space
  const { contentH } = story.options
  if (keepsNotes || space.columns > 1) return false
  const { item } = next.piece!
  if (isFirst(space, step)) return !next.place.cut && !isTall(item, contentH)
  if (item.hang > 0 && opensWithHeadings(space, step)) return true
  const empty = step.reach - step.y
  return empty > contentH * MOST_BESIDE || (empty > ROUNDING && owed > 0)
}

/** A block, or what is left of it, with the text boxes beside it. `to` ends it earlier; `info` is where that is from. */
export function lay(space: Space, step: Step, to?: Cut, info?: CutInfo | null): Step {
  const { story, columns, until } = space
  const { at, cut, from } = step.place
  const block = story.blockAt(at)
  const raw: FlowItem | undefined = story.blocks[block]
  let beside = step
  for (let i = at; i < block; i++) beside = layBox(space, beside, i, raw)
  if (block === until || !raw) return { ...beside, place: { at: block } }
  const item = step.next ?? raw
  // A rest that was measured anew has its own height.
  const height = heightFrom(
    from === undefined ? cut : undefined,
    to?.before ?? (from === undefined ? cut?.whole : undefined) ?? item.height,
  )
  const isFlat = item.height === 0 && columns === 1 // the margins around it meet through it
  const gap =
    cut || from !== undefined ? (step.place.item ? 0 : (item.gap ?? 0)) : gapAbove(space, beside, item)
  const y = step.y + (isFlat ? 0 : gap)
  // A block is cut under its pictures.
  const pictures = to ? undefined : picturesUnder(item, from === undefined ? cut : undefined)
  const standing = pictures?.length
    ? standBeside(step.pictures, pictures, y, story.options.textW)
    : step.pictures
  const notes = item.notes.length ? notesOf(space, item, step.place, to, info) : item.notes
  const margin = to ? 0 : isFlat ? Math.max(gap, item.mb) : item.mb
  return {
    above: beside,
    piece: { at: block, item, start: { ...step.place, at: block }, to, y, height, margin },
    place: to ? goingOn(space, { ...step.place, at: block }, to, item) : { at: block + 1 },
    y: y + height,
    margin,
    reach: Math.max(beside.reach, y + height + (to ? 0 : item.hang), standing.length ? lowest(standing) : 0),
    pictures: standing,
    notes: notes.length ? [...step.notes, ...notes] : step.notes,
    ...(to ? { room: step.nextRoom ?? step.room } : passed(space, step, item, y)),
  }
}

/** Of what is left of a block: the others stand on an earlier page. */
function picturesUnder({ pictures }: FlowItem, cut?: Cut): FlowItem['pictures'] {
  if (!cut || !pictures?.length) return pictures
  return pictures
    .map(picture => ({ ...picture, top: picture.top - cut.after }))
    .filter(({ top, height }) => top + height > ROUNDING)
}

function goingOn(space: Space, start: Place, cut: Cut, item: FlowItem): Place {
  const { story, columns, placed, hasWidths } = space
  const place = { at: start.at, cut }
  const isAround = item !== story.blocks[start.at]
  if (item.node.type.name === 'table' || isContents(item.node)) return { ...place, item }
  if (columns > 1 && placed) return { ...place, from: cut.pos(), isAround }
  if (hasWidths || (columns > 1 && item.from !== undefined)) return { ...place, from: cut.pos() }
  return { ...place, isAround }
}

function layBox(space: Space, step: Step, at: number, block?: FlowItem): Step {
  const item = space.story.blocks[at]
  const shown = step.around?.(item)
  const y = Math.max(step.above ? step.reach : 0, step.y + gapAbove(space, step, block ?? item))
  const end = shown?.end === undefined ? y + item.mt + item.height + item.mb : shown.end - space.top
  // What floats takes no height from the text.
  const piece = { at, item: shown ?? item, start: { at }, y: step.y, height: 0, margin: step.margin ?? 0 }
  return {
    ...step,
    above: step,
    piece,
    place: { at: at + 1 },
    reach: item.hidden ? step.reach : Math.max(step.reach, end),
  }
}

/** Between a block and what stands above it. */
export function gapAbove({ firstGap = 0 }: Space, { margin, piece }: Step, item: FlowItem): number {
  if (item.gap !== undefined) return item.gap
  if (margin !== undefined) return Math.max(margin, item.mt)
  return piece ? item.mt : firstGap
}

/** The footnotes of a block that stand on the page of its piece. */
export function notesOf(
  space: Space,
  item: FlowItem,
  place: Place,
  to?: Cut,
  info?: CutInfo | null,
): readonly MeasuredNote[] {
  const { notes } = item
  const { cut, from } = place
  if (!notes.length) return notes
  if (to?.partsLine) {
    // Its words are not those that were measured above the cut.
    const [here, later] = [notesFrom(item, from ?? 0), notesFrom(item, to.pos())]
    return notes.filter(({ id }) => here.includes(id) && !later.includes(id))
  }
  if (from !== undefined) {
    const left = notesFrom(item, from)
    return (to ? notesWithin(info!, 0, to.before) : notes).filter(({ id }) => left.includes(id))
  }
  if (!cut && !to) return notes
  return notesWithin(
    info ?? cutsOf(space, item) ?? item.cutsOfTall(),
    cut?.after ?? 0,
    to?.before ?? Number.POSITIVE_INFINITY,
  )
}

/** The notes whose words stand there or further on. */
function notesFrom({ node }: FlowItem, from: number): string[] {
  const ids: string[] = []
  node.descendants(({ type, attrs }, offset) => {
    if (type.name === 'noteRef' && 1 + offset >= from) ids.push(attrs.id)
  })
  return ids
}

/** Where a block may go on: in the next column, or only on the next page. */
export function cutsOf(space: Space, item: FlowItem, step?: Step): CutInfo | null {
  const { columns, story } = space
  const { contentH } = story.options
  if (columns === 1 && isApart(step?.place.cut)) return item.columnCuts()
  if (columns === 1) return step && mustStandAlone(space, step, item) ? null : pageCuts(item, contentH)
  if (keepsNext(item) || item.hang || item.pictures?.length || space.whole.includes(item.pos)) return null
  if (space.placed && isContents(item.node)) return null
  const info = space.hasWidths ? cutsOfWidths(space, item, step) : item.columnCuts()
  if (!info || item.node.type.name === 'paragraph') return info
  // No column may come that is too short for one item. Rows that merged cells hold together may fill one.
  const isHeld = item.node.type.name === 'table' && !item.notes.length
  const most = isHeld ? contentH - info.cuts[0].repeat : contentH * MOST_OF_COLUMN
  return highestPiece(info) <= most ? info : null
}

/** In columns of several widths a table and contents stay whole, and lines go on over the page's end only if the first one holds them. */
function cutsOfWidths(space: Space, item: FlowItem, step?: Step): CutInfo | null {
  const { story, isLast } = space
  const { contentH, pictures } = story.options
  const hasTurned = step?.place.from !== undefined && isFirst(space, step) // it began on the page before
  const name = item.node.type.name
  if (name === 'table' || isContents(item.node)) return null
  if (holdsPlaced(item.node)) return null
  const info = item.columnCuts()
  if (!info || name !== 'paragraph') return info
  if (hasTurned) return null
  if (!isLast) return info
  if (step?.place.from !== undefined) return null
  const at = step?.place.at ?? 0
  const height = pictures?.inColumn(story.blocks[at], story.runAt(at).boxes[0]).height ?? item.height
  const mayGoOn = ({ index }: Cut) => height * (1 - index / info.pieces) <= contentH * MOST_OF_COLUMN
  return { ...info, cuts: info.cuts.filter(mayGoOn) }
}

/** A list, contents and a paragraph with footnotes go on as they stand, so nothing may stand beside them. */
function mustStandAlone({ story, placed, top }: Space, step: Step, item: FlowItem): boolean {
  const { node, notes, hang, pictures } = item
  if (!(isList(node) || isContents(node) || notes.length) || isTall(item, story.options.contentH))
    return false
  const hasBoxes = story.blockAt(step.place.at) > step.place.at
  return (
    Boolean(hasBoxes || hang || pictures?.length) ||
    Math.max(step.reach, stretchesEnd(placed?.stretches ?? []) - top) > step.y + ROUNDING
  )
}
