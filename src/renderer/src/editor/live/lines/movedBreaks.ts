// Line breaks among letters that stand elsewhere now: they go along, as words do that were written there.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import type * as Y from 'yjs'
import { isItem } from '../../../lib/listItems'
import { readBlockRevision } from '../../schema/revisions'
import { keyOf } from '../../undo/copies'
import { struckIn } from '../../undo/halves'
import { type Letter, LINE } from './letters'
import type { Move } from './plan'
import type { Successors } from './rebase'
import type { Standing } from './runs'
import { halvesIn } from './strayInMoved'

export interface MovedBreak {
  /** Where the line is parted now, behind so many letters of a move that goes there as well. */
  at: number
  offset: number
  /** The line that had begun there. */
  line: Letter
  /** What is left in it belongs to the line before it again: that one stays. */
  isJoined: boolean
}

/**
 * Where two letters stand side by side again between which a line begins now. `isOwn` tells which lines the step itself had begun: those
 * breaks are taken back.
 */
export function movedBreaks(
  letters: readonly Letter[],
  successors: Successors,
  moveOf: ReadonlyMap<Letter, Move>,
  isOwn: (line: Letter) => boolean,
): MovedBreak[] {
  const isWord = (letter: Letter) => letter.before >= 0 && !letter.follows && letter.char !== LINE
  /** The next word behind each line. */
  const nextWords = new Map<Letter, Letter | undefined>()
  let next: Letter | undefined
  for (const letter of letters.toReversed())
    if (isWord(letter)) next = letter
    else nextWords.set(letter, next)
  const breaks: MovedBreak[] = []
  let parted: Letter | undefined
  let last: Letter | undefined
  let left: Letter | undefined
  letters.forEach((line, i) => {
    if (isWord(line)) left = line
    if (line.char !== LINE || line.before < 0) return
    const upper = last
    last = line
    const right = nextWords.get(line)
    const [above, below] = [left, right].map(letter => letter && successors.get(letter))
    const isMoved = !!above && !!below && above !== left && below !== right && above.char !== LINE
    const isWhole = isMoved && below.after === above.after + 1
    const strays = isWhole ? letters.slice(0, i).filter(letter => moveOf.get(letter)?.at === below.after) : []
    if (!isWhole || line.after < 0 || line.givesWay) {
      // Whoever parted a point with others under it has begun the line above the break.
      if (isWhole && upper && upper.after >= 0 && !upper.givesWay && !isOwn(upper) && !isOwn(line))
        breaks.push({ at: below.after, offset: strays.length, line: upper, isJoined: false })
      parted = line
      return
    }
    if (parted && parted.after < 0 && isOwn(parted)) return
    const isJoined = !!parted && parted.after >= 0 && !parted.givesWay
    breaks.push({ at: below.after, offset: strays.length, line, isJoined })
  })
  return breaks
}

/**
 * Where this user had parted a line that others have remade meanwhile with all around it, and so whole: `isLost` tells which lines had
 * begun here, and are gone with that.
 */
export function breaksAgain(
  letters: readonly Letter[],
  successors: Successors,
  isLost: (line: Letter) => boolean,
): MovedBreak[] {
  const isWord = ({ before, follows, char }: Letter) => before >= 0 && !follows && char !== LINE
  let last: Letter | undefined
  return letters.flatMap((line, i) => {
    if (line.char !== LINE || line.before < 0) return []
    const upper = last
    last = line
    // Whoever parted a point with others under it has begun the line above the break.
    if (!isLost(line) && !(upper && isLost(upper))) return []
    const next = letters.slice(i + 1).find(({ before }) => before >= 0)
    const above = successors.get(letters.slice(0, i).findLast(({ before }) => before >= 0)!)
    const below = next && isWord(next) ? successors.get(next) : undefined
    const isWhole = !!above && !!below && above.char !== LINE && below.after === above.after + 1
    return isWhole ? [{ at: below.after, offset: 0, line, isJoined: false }] : []
  })
}

export function partAt(tr: Transaction, at: number): Transaction {
  const $at = tr.doc.resolve(at)
  const item: PmNode | null = $at.depth > 1 && !$at.index(-1) ? $at.node(-1) : null
  return tr.split(at, item && isItem(item) ? 2 : 1)
}

/** The reverse of that: the first line of a point joins the point above. Where there is no line right above, it stays one. */
export function joinAt(tr: Transaction, at: number): Transaction {
  const $at = tr.doc.resolve(at)
  const isFirst = $at.depth > 1 && isItem($at.parent) && !$at.index()
  const $border = isFirst ? tr.doc.resolve($at.before()) : $at
  const above = isFirst ? $border.nodeBefore?.lastChild : $border.nodeBefore
  return above?.isTextblock ? tr.join($border.pos, isFirst ? 2 : 1) : tr
}

/**
 * Lines that were moved while changes are tracked, and that others have joined where they had been, or have struck the break between them:
 * the places of the new ones that are to join the line above, each behind that of its first letter in the old one.
 */
export function joinedWhereTheyWere(
  binding: ProsemirrorBinding,
  doc: PmNode,
): [letter: number, line: number][] {
  const halves = halvesIn(binding)
  if (!halves) return []
  const { rows, lineage } = halves
  const olds = new Map<string, Y.ID>()
  /** Several may have moved a line at once, and each has struck it. */
  const movers = new Map<string, number>()
  for (const [old, copy] of struckIn(binding.doc, () => true)) {
    if (!copy) continue
    olds.set(keyOf(copy), old)
    movers.set(keyOf(old), (movers.get(keyOf(old)) ?? 0) + 1)
  }
  const oldOf = ({ id, char }: Standing) => {
    for (let at: Y.ID | undefined = id; at && char === undefined; at = lineage.sourceOf(at))
      if (olds.has(keyOf(at))) return olds.get(keyOf(at))
    return undefined
  }
  const endOf = ({ pos }: Standing) => readBlockRevision(doc.nodeAt(pos)?.attrs.trackBlock)
  /** Not by the one who has moved the lines, with whom all breaks there are struck. */
  const isBreakStruck = (line: Standing, copy: Standing) => {
    const [end, made] = [endOf(line), endOf(copy)]
    const old = oldOf(copy)
    return (
      end?.kind === 'del' &&
      made?.kind === 'ins' &&
      made.author !== end.author &&
      !!old &&
      movers.get(keyOf(old)) === 1
    )
  }
  const found: [number, number][] = []
  const lineOf = (at: number): Standing => {
    let start = at
    while (rows[start].char !== undefined) start--
    return rows[start]
  }
  let upper: Standing | undefined
  let line: Standing | undefined
  let last: { line: Standing; at: number } | undefined
  for (const row of rows) {
    if (row.char === undefined) {
      upper = line
      line = row
      continue
    }
    const copy = halves.copyOf(row)
    const at = copy ? halves.indexOf(copy.id) : undefined
    if (!at) continue
    const start = rows[at - 1]
    const old = oldOf(start)
    const isNext =
      !!last && last.at < at && rows.slice(last.at, at - 1).every(({ char }) => char !== undefined)
    // Somebody may also have parted the new line.
    if (old && isNext) {
      const isJoined = last!.line === line && !lineage.heirOf(old)
      const isStruck = last!.line === upper && isBreakStruck(upper, lineOf(last!.at))
      if (isJoined || isStruck) found.push([row.pos, start.pos])
    }
    last = { line: line!, at }
  }
  return found
}
