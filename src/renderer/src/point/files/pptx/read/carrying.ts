// What the deck takes along of its file.

import { type Carried, gatherParts } from '../../../../office'
import type { CarriedDeck, CarriedObject } from '../carried'
import type { Source } from './source'

const FOLDER = 'carried/'

/** As it was called before a file of ours took it in. */
const nameBefore = (part: string) => (part.startsWith(FOLDER) ? part.slice(FOLDER.length) : part)

export class Carrying {
  readonly #prefix = crypto.randomUUID().slice(0, 8) // a slide may come into the deck of another file
  readonly #objects: CarriedDeck['objects'] = {}
  readonly #roots = new Set<string>()

  /** `isOwn`: this program wrote the file, and writes its own parts anew. */
  constructor(private readonly isOwn: boolean) {}

  /** Gives the name by which the element has it. */
  keep({ part, ...object }: CarriedObject): string | undefined {
    if (this.isOwn && !part.startsWith(FOLDER)) return undefined
    const name = `${this.#prefix}-${Object.keys(this.#objects).length}`
    this.#roots.add(part)
    this.#objects[name] = { ...object, part: nameBefore(part) }
    return name
  }

  finish(source: Source): Carried | undefined {
    if (!this.#roots.size) return undefined
    const gathered = gatherParts(source.archive, [...this.#roots])
    if (!gathered) return void source.losses.add('embedded')
    if (gathered.cut.some(kind => kind !== 'hyperlink')) source.losses.add('linked')
    const anchors: CarriedDeck = { objects: this.#objects }
    return { parts: gathered.parts, anchors }
  }
}
