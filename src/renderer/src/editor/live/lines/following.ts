// Letters that follow others: what each known letter has become, and where those go that stood beside it.
import type * as Y from 'yjs'
import { type GivingWay, keyOf, type Lineage } from '../../undo/copies'
import { type Letter, LINE } from './letters'
import type { Move } from './plan'
import { type Place, placeOf, type Successors } from './rebase'

export const positionOf = ({ beside, isBehind }: Place) => beside.after + Number(isBehind)

/**
 * Marks what gives way, and which letters follow those beside them: such as `isFollower` tells, and behind them in their line
 * those that go along with the last one that does not.
 */
export function markLetters(
  letters: readonly Letter[],
  givingWay: readonly Pick<GivingWay, 'id'>[],
  isFollower: (letter: Letter) => boolean,
  goesAlong: (letter: Letter, last: Letter, line: Letter | undefined) => boolean,
): void {
  const ids = new Set(givingWay.map(({ id }) => keyOf(id)))
  let last: Letter | undefined
  let line: Letter | undefined
  for (const letter of letters) {
    if (letter.char === LINE && letter.after >= 0) line = letter
    letter.givesWay = ids.has(keyOf(letter.id))
    letter.follows = isFollower(letter)
    if (letter.before < 0 || letter.follows) continue
    const mayGo = letter.char !== LINE && letter.after >= 0 && !letter.givesWay
    if (mayGo && last && goesAlong(letter, last, line)) letter.follows = true
    else last = letter
  }
}

/** What each letter that was known has become. `returned` has the lines that came back elsewhere. */
export function successorsOf(
  letters: readonly Letter[],
  lineage: Lineage,
  returned?: ReadonlyMap<Letter, Letter>,
): Successors {
  const successors: Successors = new Map()
  const byId = new Map(letters.map(letter => [keyOf(letter.id), letter]))
  const heirOf = lineage.heirs()
  for (const letter of letters) {
    if (letter.before < 0 || letter.follows) continue
    const line = returned?.get(letter)
    if (line) {
      successors.set(letter, line)
      continue
    }
    const isThere = letter.after >= 0 && !letter.givesWay
    const heir = isThere ? letter.id : heirOf(letter.id)
    letter.strayed = !isThere && lineage.hasFollowed(letter.id)
    const copy = heir && byId.get(keyOf(heir))
    successors.set(letter, copy && copy.after >= 0 ? copy : undefined)
  }
  return successors
}

/** The letters that have become others, with the tables around them, and what these are now. */
export function copiesIn(successors: Successors, lineage: Lineage): [Y.ID, Y.ID][] {
  const copies: [Y.ID, Y.ID][] = []
  const known = new Set<string>()
  for (const [letter, copy] of successors) {
    if (!copy || copy === letter) continue
    copies.push([letter.id, copy.id])
    if (letter.char !== LINE) continue
    for (const pair of lineage.holdersOf(letter.id, copy.id)) {
      if (known.has(keyOf(pair[0]))) continue
      known.add(keyOf(pair[0]))
      copies.push(pair)
    }
  }
  return copies
}

/**
 * Letters that stand in the wrong line go beside those that they stood beside; with `isInLine` only to such as stood in their
 * own. `moveOf` has those that have to go.
 */
export function letterMoves(
  letters: readonly Letter[],
  successors: Successors,
  isStray: (letter: Letter) => boolean,
  isInLine = false,
): { moves: Move[]; moveOf: ReadonlyMap<Letter, Move> } {
  // How many known letters stand before each letter now: the same number is the same place.
  const ranks = new Map<Letter, number>()
  const lines = new Map<Letter, Letter | undefined>()
  let rank = 0
  let line: Letter | undefined
  for (const letter of letters) {
    if (letter.char === LINE && letter.after >= 0) line = letter
    lines.set(letter, line)
    ranks.set(letter, rank)
    if (letter.after >= 0 && !letter.follows && !letter.givesWay) rank++
  }
  /** A line that gives way may stand between the two, and would stay for the letters in it. */
  const isInLineThatGoes = (letter: Letter, beside: Letter) =>
    !!lines.get(letter)?.givesWay && lines.get(letter) !== lines.get(beside)
  const moves = new Map<number, Move & { isRight: boolean }>()
  const moveOf = new Map<Letter, Move>()
  letters.forEach((letter, i) => {
    const place = isStray(letter) && placeOf(i, letters, successors, isInLine)
    if (!place) return
    const at = positionOf(place)
    // Nothing is left in the line that it could stand beside: there it may stay.
    const isAnywhere = place.beside.char === LINE && place.isBehind && lines.get(letter) === place.beside
    const isRight =
      letter.after >= 0 &&
      !isInLineThatGoes(letter, place.beside) &&
      (isAnywhere || ranks.get(letter) === ranks.get(place.beside)! + Number(place.isBehind))
    const move = moves.get(at) ?? { at, letters: [], isRight: true }
    move.letters.push(letter)
    move.isRight &&= isRight
    moves.set(at, move)
    moveOf.set(letter, move)
  })
  for (const [letter, move] of moveOf) if (moves.get(move.at)!.isRight) moveOf.delete(letter)
  return { moves: [...moves.values()].filter(({ isRight }) => !isRight), moveOf }
}
