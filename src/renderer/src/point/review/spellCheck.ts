// One round of spelling through a deck: the misspelt words that are still to be dealt with.

import { withWord } from '../../lib/words'
import type { Deck } from '../model'
import { applyChanges, changeWord, type Place } from './words'

const runKey = ({ slide, el, run }: Place) => `${slide} ${el} ${run}`

export class SpellCheck {
  readonly #deck: Deck
  readonly #runs = new Map<string, Place[]>()
  #open: Place[]

  constructor(deck: Deck, places: readonly Place[], rejected: ReadonlySet<string>) {
    this.#deck = deck
    this.#open = places.filter(({ word }) => rejected.has(word)).map(place => ({ ...place }))
    for (const place of this.#open) {
      const run = this.#runs.get(runKey(place))
      if (run) run.push(place)
      else this.#runs.set(runKey(place), [place])
    }
    this.#pass(() => false)
  }

  /** The same object until it has been dealt with. */
  get current(): Place | undefined {
    return this.#open[0]
  }

  ignoreOnce(place: Place): void {
    this.#pass(other => other === place)
  }

  /** In any letter case. */
  ignoreAll({ word }: Place): void {
    this.#pass(other => other.word.toLowerCase() === word.toLowerCase())
  }

  change(place: Place, by: string): void {
    this.#changeWhere(other => other === place, by)
  }

  /** In the same letter case only. */
  changeAll({ word }: Place, by: string): void {
    this.#changeWhere(other => other.word === word, by)
  }

  #changeWhere(isMeant: (place: Place) => boolean, by: string): void {
    for (const changed of applyChanges(this.#deck, this.#open.filter(isMeant), by)) {
      const text = withWord(changed.text, changed, by)
      for (const place of this.#runs.get(runKey(changed)) ?? []) {
        place.text = text
        if (place.at > changed.at) place.at += by.length - changed.word.length
      }
    }
    this.#pass(isMeant)
  }

  /** Also goes past the next places whose words were edited or deleted meanwhile. */
  #pass(isDone: (place: Place) => boolean): void {
    const open = this.#open.filter(place => !isDone(place))
    const first = open.findIndex(place => {
      const slide = this.#deck.slide(place.slide)
      return slide && changeWord(slide, place, place.word)
    })
    this.#open = first < 0 ? [] : open.slice(first)
  }
}
