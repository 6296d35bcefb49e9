// One page: a function of where it starts and of the placed pictures that are wished for on it. Nothing is put back, as
// nothing is changed: another wish is another page.
import type { MeasuredNote } from '../model/flow'
import { type PageRoom, type Stretch, stretchesAbove, stretchesEnd, takenAbove } from '../model/rooms'
import { layBand } from './band'
import { footOf, noteRoom, owedBy } from './notes'
import { boxesOf, lowestEnd, settingOf, standOnRest, type Wish } from './pictures'
import type { Story } from './story'
import { type Band, type Page, type PageStart, type Place, ROUNDING, type Turn } from './values'

const FEW_LINES = 50 // px of a long note, too little for a page

const PLAIN: Wish = { holders: [], lift: 0, until: Number.POSITIVE_INFINITY, keepsNotes: false }

export function layPage(story: Story, from: PageStart): Page {
  const start = { ...from, place: standingAlone(story, from.place) }
  const found = aboveNotes(story, start, {})
  // Whatever was wished for, every page takes some of the text.
  const isEmpty = !found.bands.length && start.place.at < story.blocks.length
  const page = isEmpty ? tryPage(story, start, PLAIN) : found
  const { next } = page
  if (next?.place.at !== story.blocks.length) return page
  // Notes would have the next page for themselves: rather the last lines go on with them, if that takes no more pages.
  const other = aboveNotes(story, start, { keepsNotes: true })
  const isLater = other.next && other.next.place.at < story.blocks.length
  return isLater && !layPage(story, other.next!).next ? other : page
}

/** Where its pictures cover its notes, they stand above them. */
function aboveNotes(story: Story, start: PageStart, wish: Partial<Wish>): Page {
  const withLift = (lift: number, more: Partial<Wish> = {}) =>
    withPictures(story, start, { ...wish, lift, ...more })
  let page = withLift(0)
  while (notesOf(page) > page.lift && standElsewhere(story, page, notesOf(page)))
    page = withLift(notesOf(page))
  // That may have left the page less text, and so less notes.
  const { height } = page.foot
  if (height >= page.lift || !standElsewhere(story, page, height)) return page
  const isClear = ({ foot, lift }: Page) => foot.height <= lift
  const lower = withLift(height)
  if (isClear(lower)) return lower
  // The notes that are gone do not come back, unless with further rows of a table: then the pictures stay as high.
  const end = page.next?.place
  const shorter = withLift(height, {
    until: end && end.at + (end.cut || end.from !== undefined ? 1 : 0),
  })
  return isClear(shorter) ? shorter : page
}

/** The height that its notes ask for, with what is left of long ones if hardly any of that has found room. */
const notesOf = ({ foot: { height, late, debts } }: Page) => height + (late < FEW_LINES ? owedBy(debts) : 0)

/** What is left of a list or table that was cut around pictures: none of those stand beside it any more. */
function standingAlone(story: Story, place: Place): Place {
  const { blocks } = story
  const { at, cut, isAround } = place
  if (!cut || !isAround || blocks[at].node.type.name === 'paragraph') return place
  const pos = cut.pos()
  const { hasWidths, boxes } = story.runAt(at)
  if (hasWidths) return { at, cut, from: pos } // to be measured in its column
  const isInColumns = boxes.length > 1
  for (const info of isInColumns ? [blocks[at].columnCuts()] : [blocks[at].cuts(), blocks[at].cutsOfTall()]) {
    const alone = info?.cuts.find(other => other.pos() === pos)
    if (alone) return { at, cut: { ...alone, split: alone.split ?? info!.split } }
  }
  return place
}

/**
 * Pictures are let in one by one, in text order, each on the page where its block stands without it. One that pushes its
 * own block away opens the next page with it.
 */
function withPictures(story: Story, start: PageStart, wished: Partial<Wish>): Page {
  const boxes = story.options.pictures?.boxes
  let wish: Wish = { ...PLAIN, ...wished, until: wished.until ?? PLAIN.until }
  let page = tryPage(story, start, wish)
  while (boxes?.size) {
    const next = heldBy(page).find(at => boxes.has(story.blocks[at].pos) && !wish.holders.includes(at))
    if (next === undefined) break
    const held = story.heldFrom(next)
    const more = { ...wish, holders: [...wish.holders, next] }
    const tried = tryPage(story, start, more)
    const isOver =
      standOnRest(story, start.number, more, tried.cover) ||
      tried.bands.some(({ columns }) => columns.some(column => column.isOver))
    const isAccepted = (heldBy(tried).includes(next) && !isOver) || held <= start.place.at
    wish = isAccepted ? more : { ...wish, until: story.endAbove(next, start.place.at) }
    page = isAccepted ? tried : tryPage(story, start, wish)
  }
  return page
}

/** The blocks that begin on a page. */
const heldBy = ({ bands }: Page): number[] =>
  bands.flatMap(({ columns }) =>
    columns.flatMap(({ pieces }) => pieces.flatMap(({ at, start }) => (start.cut || start.from ? [] : at))),
  )

/** Whether the pictures of a page would stand elsewhere above so much height of notes. */
function standElsewhere(story: Story, page: Page, lift: number): boolean {
  const boxes = boxesOf(story, page.start.number, page, page.cover)
  const others = boxesOf(story, page.start.number, { ...page, lift }, page.cover)
  return boxes.some(({ top }, i) => Math.abs(top - others[i].top) > ROUNDING)
}

function tryPage(story: Story, start: PageStart, wish: Wish): Page {
  const { blocks, options } = story
  const { contentH } = options
  const setting = settingOf(story, start, wish)
  const isFirst = start.number === 1
  const gapAtTop = start.place.at < blocks.length ? story.gapAtTop(start.place) : 0
  const mostNotes = contentH - lowestEnd(story, wish)
  const bands: Band[] = []
  let { place, room: standing } = setting
  let notes: readonly MeasuredNote[] = []
  let y = isFirst ? (options.firstTop ?? 0) : 0
  let margin: number | undefined // none at the top
  let reach = 0 // of what stands beside the text
  let turn: Turn | undefined

  while (place.at < Math.min(blocks.length, wish.until)) {
    const begin = place
    const run = story.runAt(begin.at)
    const isOpener = !bands.length
    const isSeveral = run.boxes.length > 1
    const first = blocks[story.blockAt(begin.at)] ?? blocks[begin.at]
    turn = isOpener ? undefined : story.turnBefore(begin.at)
    if (turn) break
    const gap = isOpener ? 0 : Math.max(margin ?? 0, first.mt)
    // Columns begin under what floats beside the text above them.
    const top = isSeveral && !isOpener ? Math.max(reach > y ? reach + 1 : 0, y + gap) : y
    const band = layBand(story, run, begin, {
      top,
      margin,
      isOpener,
      until: wish.until,
      notes,
      mostNotes,
      keepsNotes: wish.keepsNotes,
      owed: owedBy(start.debts),
      firstGap: isOpener ? gapAtTop : 0,
      rest: setting.rest,
      whole: [],
      placed: standing && {
        stretches: setting.stretches,
        room: standing,
        shift: options.shift(start.number),
      },
    })
    const last = band.columns.findLast(({ pieces }) => pieces.length)
    if (!last) break
    bands.push(band)
    standing = (band.columns.find(({ room }) => room?.begun) ?? band.columns[0]).room ?? standing
    notes = [...notes, ...band.columns.flatMap(column => column.notes)]
    reach = Math.max(reach, ...band.columns.map(column => top + column.reach))
    const end = band.columns.at(-1)!
    place = end.end
    turn = end.turn
    y = top + band.height
    margin = last.margin
    if (turn || place.cut || place.at < run.to) break
    // What follows uneven columns stands clear of them all. Without height it does so in any case.
    const height = blocks[place.at]?.height ?? contentH
    const free = contentH - noteRoom(notes) - y - height
    if (isSeveral && (free >= 0 || !height) && last.height < band.height) {
      y += Math.max(0, Math.min(margin, free))
      margin = 0
    }
  }

  // A heading at the end of a run stays with text in other columns.
  const held = place.cut || turn ? place.at : story.heldFrom(place.at)
  if (held < place.at && held > start.place.at && held < wish.until)
    return tryPage(story, start, { ...wish, until: held })

  const taken = roomAfter(story, bands, setting.stretches) ?? standing
  const end = Math.max(y, reach)
  const own = footOf(notes, [], Math.min(mostNotes, contentH - end), options)
  const room = contentH - Math.max(end, taken ? endOf(taken, contentH - own.height + own.late) : 0)
  const foot = footOf(notes, start.debts, Math.min(room, mostNotes), options)
  const fill = room - foot.height
  const isEnd = place.at >= blocks.length && !foot.debts.length
  return {
    start,
    gapAtTop,
    bands,
    blocksBefore: 0,
    tried: place.at,
    holders: wish.holders,
    room: taken,
    lift: wish.lift,
    cover: setting.cover,
    foot,
    fill: fill < 0 && fill > -ROUNDING ? 0 : fill,
    margin: margin ?? 0,
    next: isEnd ? undefined : startAfter(story, start, place, foot.debts, turn),
  }
}

function startAfter(
  story: Story,
  { page, number }: PageStart,
  { at, cut, from, isAround, item }: Place,
  debts: PageStart['debts'],
  turn?: Turn,
): PageStart {
  const place: Place = { at, cut, from, isAround, item } // the next page has floats of its own
  const isBlankBefore = (turn === 'even' && number % 2 === 0) || (turn === 'odd' && number % 2 === 1)
  const step = isBlankBefore ? 2 : 1
  const isOther = !cut && from === undefined && story.beginsDocument(at)
  return { place, page: page + step, number: isOther ? 1 : number + step, debts, isBlankBefore }
}

/** Where the floats of placed pictures stand if the page ends with a block that stands above and under them. */
function roomAfter(
  { blocks }: Story,
  bands: readonly Band[],
  stretches: readonly Stretch[],
): PageRoom | undefined {
  const end = bands.at(-1)?.columns.at(-1)?.end
  if (!end?.isApart || !end.floats) return
  const { pos, node } = blocks[end.at]
  const { lead, under } = end.floats
  const begun = { lead, pos: pos + node.nodeSize, y: 0, margin: 0, under }
  return { stretches: stretchesAbove(stretches, under), ...(lead && { begun }) }
}

/** How far down placed pictures reach above the notes: the page's end is drawn under them. */
const endOf = (room: PageRoom, notesTop: number): number =>
  Math.min(notesTop, stretchesEnd(takenAbove(room, notesTop)))
