// Words that are offered to their user in a card, as he reads them. In a line, each object is one letter; in the card it stands as what it
// says, such as a citation, or not at all. What he leaves of that is the same object still.
import { literal } from '../../../../../common/literal'
import { matches, sameEnds } from '../../../../../common/matches'
import { OBJECT } from './letters'

export interface ReadLetter {
  char: string
  /** Its place in the words as they were. Missing for what he has typed. */
  was?: number
}

/**
 * Where each letter is that he has left, by its place in the old text. What an object says counts as one word, also where it touches
 * others. Of a single piece that he has put in, the caret tells where it ends: a space in front of it looks like the one behind it.
 */
function placesOfKept(old: string, now: string, said: readonly string[], caret: number): Map<number, number> {
  const places = new Map<number, number>()
  const keep = (from: number, to: number, at: number) => {
    for (let place = from; place < to; place++) places.set(place, at + place - from)
  }
  let { head, tail } = sameEnds(old, now)
  if (head + tail === old.length) {
    const isAlike = () => now[head - 1] === now[now.length - tail - 1]
    while (head > 0 && now.length - tail > Math.max(caret, head) && isAlike()) {
      head--
      tail++
    }
    keep(0, head, 0)
    keep(head, old.length, now.length - tail)
    return places
  }
  const whole = [...new Set(said.filter(Boolean).map(literal)), '\\n'].join('|')
  const word = new RegExp(`${whole}|(?:(?!${whole})\\S)+`, 'g')
  const [before, after] = [old, now].map(text => [...text.matchAll(word)])
  const words = matches(
    before.map(([word]) => word),
    after.map(([word]) => word),
  ).map(([i, j]) => ({ from: before[i].index, at: after[j].index, size: before[i][0].length }))
  let [from, at] = [0, 0]
  for (const word of [...words, { from: old.length, at: now.length, size: 0 }]) {
    const { head, tail } = sameEnds(old.slice(from, word.from), now.slice(at, word.at))
    keep(from, from + head, at)
    keep(word.from - tail, word.from + word.size, word.at - tail)
    ;[from, at] = [word.from + word.size, word.at + word.size]
  }
  return places
}

export class ReadWords {
  readonly letters: readonly ReadLetter[]
  readonly shown: string
  /** What each letter is in the card. */
  readonly #parts: readonly string[]

  /** `said` has what the objects among the words say, in their order. */
  constructor(
    words: string,
    private readonly said: readonly string[],
  ) {
    const objects = said.values()
    this.letters = words.split('').map((char, was) => ({ char, was }))
    this.#parts = this.letters.map(({ char }) => (char === OBJECT ? (objects.next().value ?? '') : char))
    this.shown = this.#parts.join('')
  }

  /** Where a place among the words is in the card. */
  shownAt = (place: number): number => this.#parts.slice(0, place).join('').length

  /** The letters again, as he has changed them in the card, with the place of the caret. */
  read(shown: string, caret = shown.length): { letters: ReadLetter[]; caret: number } {
    const letters: ReadLetter[] = []
    let [end, head] = [0, 0]
    const readTo = (place: number) => {
      if (caret >= end) head = letters.length + Math.min(caret, place) - end
      for (const char of shown.slice(end, place).split('')) if (char !== OBJECT) letters.push({ char })
    }
    for (const { letter, from, to } of this.#kept(shown, caret)) {
      readTo(from)
      letters.push(letter)
      end = to
    }
    readTo(shown.length)
    return { letters, caret: head }
  }

  /** What is left of the letters, in the changed text. An object that says nothing is always left: he did not see it. */
  #kept(shown: string, caret: number): { letter: ReadLetter; from: number; to: number }[] {
    const places = placesOfKept(this.shown, shown, this.said, caret)
    let [start, end] = [0, 0]
    return this.letters.flatMap((letter, i) => {
      const [at, said] = [start, this.#parts[i]]
      start += said.length
      const before = at ? places.get(at - 1) : -1
      const from = said || before === undefined ? (places.get(at) ?? end) : before + 1
      if (said.split('').some((_, n) => places.get(at + n) !== from + n)) return []
      end = from + said.length
      return [{ letter, from, to: end }]
    })
  }
}
