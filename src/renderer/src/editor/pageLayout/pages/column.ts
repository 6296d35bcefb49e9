// Fills one column, block by block. When one does not fit, all places where the column may end are looked at, the latest
// first, and the best one stands. A new rule about where pages end is a line in `endings`.
import type { Cut } from '../model/cut'
import { isList } from '../model/flow'
import { cutsApart, layApart } from './apart'
import { meet } from './beside'
import { isTall } from './cuts'
import { noteRoom } from './notes'
import { cutsOf, fits, isFirst, lay, opensWithHeadings, type Space, type Step } from './step'
import { type Column, heightFrom, type Piece, type Place, ROUNDING, type Turn } from './values'

const ROUNDING_IN_BLOCK = 0.01 // px
const MOST_OVER = 40 // px of the last line, which may stand in the margin

/** How well a column may end somewhere, from worst to best. */
enum Appeal {
  Over, // its text reaches below it
  Any, // where the rules want no end, as nothing else is left
  Parted, // between text boxes and their block, which no page holds together
  Held, // between blocks that should stay together
  Fair,
}

interface Ending {
  appeal: Appeal
  step: Step
  turn?: Turn
}

export function fillColumn(space: Space, start: Place): Column {
  const { story, until, isOpener } = space
  const empty: Step = {
    place: start,
    y: 0,
    margin: space.margin,
    reach: 0,
    pictures: [],
    notes: [],
    room: space.placed?.room,
  }
  let step = empty
  for (;;) {
    const { at, cut } = step.place
    story.furthest = Math.max(story.furthest, at)
    if (at >= until) return columnOf(space, step)
    const turn = cut ? undefined : story.turnBefore(at)
    if (turn && (step.above || !(isOpener || turn === 'column'))) return { ...columnOf(space, step), turn }
    step = meet(space, step)
    const apart = layApart(space, step)
    if (apart?.place.cut) {
      const turn = cutsApart(space, story.blocks[apart.place.at]) ? undefined : 'page'
      return { ...columnOf(space, apart), turn }
    }
    if (apart) {
      step = apart
      continue
    }
    const next = lay(space, step)
    const isFlat = next.piece?.item.height === 0 && next.above === step && space.columns === 1
    if (isFlat || fits(space, step, next)) {
      step = next
      continue
    }
    let best: Ending | undefined
    for (const ending of endings(space, empty, step, next)) {
      if (!best || ending.appeal > best.appeal) best = ending
      if (best.appeal === Appeal.Fair) break
    }
    return { ...columnOf(space, best!.step, best!.appeal), turn: best!.turn }
  }
}

/** Where a column may end whose last step is `step`, as `next` does not fit: from the latest place to the earliest. */
function* endings(space: Space, empty: Step, step: Step, next: Step): Iterable<Ending> {
  const { story, isOpener } = space
  if (mayEndOver(space, step, next)) {
    const hasBreak = next.place.at < story.blocks.length // before the next document
    yield { appeal: Appeal.Fair, step: hasBreak ? lay(space, next) : next }
  }
  const last = endAtLastLines(space, step)
  if (last) yield { appeal: Appeal.Fair, step: last }
  const inside = endInside(space, step)
  if (inside) yield inside
  for (let at = next.above!; isOpener && at.piece?.item.floating; at = at.above!)
    if (fits(space, step, at)) yield { appeal: Appeal.Parted, step: at }
  for (let at = step; at.above; at = at.above)
    if (!at.piece!.item.floating)
      // not between a block and the text boxes beside it
      yield { appeal: !at.place.cut && story.isHeld(at.place.at) ? Appeal.Held : Appeal.Fair, step: at }
  if (!isOpener) yield { appeal: Appeal.Fair, step: empty }
  if (isFirst(space, step)) yield { appeal: Appeal.Over, step: next }
}

/** Inside the next block: at the last cut that leaves enough on both sides. */
function endInside(space: Space, step: Step): Ending | undefined {
  const { story, columns, isOpener } = space
  const item = step.next ?? story.blocks[story.blockAt(step.place.at)]
  if (!item || item.floating) return
  // Others would have other lines in the next column.
  const goesAround = columns === 1 || !space.placed || isList(item.node)
  const ordinary = goesAround ? cutsOf(space, item, step) : null
  const { contentH, pictures } = story.options
  // Placed pictures leave no page more room for it than this one.
  const holdsPlaced = pictures?.boxes.has(item.pos) && isFirst(space, step)
  // Nor does any hold it whole under its headings.
  const isUnderHeadings = opensWithHeadings(space, step) && (columns === 1 || pictures?.boxes.has(item.pos))
  const isAlone = isTall(item, contentH) && (isOpener || !cutsOf(space, item))
  const [first] = ordinary?.cuts ?? []
  const isParted = isUnderHeadings && !(first && fits(space, step, lay(space, step, first, ordinary)))
  const info =
    (isParted ? item.cutsUnder?.() : null) ??
    ordinary ??
    (isAlone || holdsPlaced || isUnderHeadings ? item.cutsOfTall() : null)
  if (!info) return
  const turn = ordinary ? undefined : 'page' // no other column takes what is left
  const begun = step.place.from === undefined ? step.place.cut : undefined
  const done = begun?.index ?? 0
  const least = done ? info.minNext : info.minFirst
  const open = info.cuts.filter(({ index }) => index > done)
  const endAt = (cut: Cut) =>
    lay(space, step, { ...cut, split: cut.split ?? info.split, whole: cut.whole ?? info.height }, info)
  const mayFit = ({ before }: Cut) => step.y + heightFrom(begun, before) <= space.height + ROUNDING
  const lastOf = (cuts: readonly Cut[]) => {
    for (let i = cuts.findLastIndex(mayFit); i >= 0; i--) {
      const next = endAt(cuts[i])
      if (fits(space, step, next, columns > 1 ? ROUNDING : ROUNDING_IN_BLOCK)) return next
    }
  }
  const fair = lastOf(
    open.filter(({ index }) => index - done >= least && info.pieces - index >= info.minLast),
  )
  if (fair) return { appeal: Appeal.Fair, step: fair, turn }
  if (!isFirst(space, step) || !open.length) return
  const any = lastOf(open)
  return { appeal: any ? Appeal.Any : Appeal.Over, step: any ?? endAt(open[0]), turn }
}

/** The last lines beside a picture go on with their notes, which would else have the next page for themselves. */
function endAtLastLines(space: Space, step: Step): Step | undefined {
  const { story, keepsNotes } = space
  const item = step.next ?? story.blocks[story.blockAt(step.place.at)]
  if (!keepsNotes || !item?.notes.length || item.pos !== story.lastText?.pos) return
  const info = item.cutsOfTall()
  if (!info?.lastLines) return
  const last = lay(space, step, { ...info.lastLines, split: info.lastLines.split ?? info.split }, info)
  return fits(space, step, last) ? last : undefined
}

/** The empty paragraph that ends a document after a picture, list, table or bibliography has no page to itself until it is written in. */
function mayEndOver({ story, notes, owed, height, columns, placed }: Space, step: Step, next: Step): boolean {
  const { blocks, options } = story
  const { at } = step.place
  if (!story.endsDocument(at) || columns > 1 || options.endnotes.length) return false
  const [above, { node }] = [step.piece?.item.node, blocks[at]]
  if (!above || node.type.name !== 'paragraph' || node.content.size) return false
  const isPicture = above.lastChild?.type.name === 'image' && !above.textContent.trim()
  if (!isPicture && !isList(above) && above.type.name !== 'table' && !above.attrs.gen) return false
  const isAlone = !owed && !placed && !noteRoom([...notes, ...next.notes])
  return isAlone && next.y < height + MOST_OVER
}

function columnOf({ box, height }: Space, last: Step, appeal = Appeal.Fair): Column {
  const pieces: Piece[] = []
  for (let step: Step | undefined = last; step?.piece; step = step.above) pieces.push(step.piece)
  return {
    box,
    pieces: pieces.reverse(),
    height: last.y,
    reach: last.reach,
    margin: last.margin ?? 0,
    notes: last.notes,
    room: last.room,
    end: last.place,
    isPoor: appeal !== Appeal.Fair,
    isOver: appeal === Appeal.Over || last.y > height + ROUNDING,
  }
}
