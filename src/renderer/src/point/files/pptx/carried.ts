// What a presentation file holds and a deck does not: it stays with the deck, and goes into the next such file again.

import { isRecord } from '../../../../../common/cleaning'
import type { Carried } from '../../../office'
import { among, type Cleaner, recordWith, text } from '../../model/fieldCleaners'

export interface CarriedObject {
  kind: 'chart' | 'embedded' | 'clip'
  part: string
  /** The kind of the relationship that leads to the part. */
  relationship?: string
  /** What the element showed when the file was opened, to compare by. */
  was?: string
  /** Of an embedded object: the program that edits it, and its size there. */
  program?: string
  width?: string
  height?: string
}

export interface CarriedDeck {
  /** By the name that an element has for them in `carried`. */
  objects: Record<string, CarriedObject>
}

const cleanObject = recordWith<CarriedObject>(
  {
    kind: among('chart', 'embedded', 'clip'),
    part: text,
    relationship: text,
    was: text,
    program: text,
    width: text,
    height: text,
  },
  ['kind', 'part'],
)

const byName = <T>(value: unknown, clean: Cleaner<T>): Record<string, T> =>
  Object.fromEntries(
    Object.entries(isRecord(value) ? value : {}).flatMap(([name, item]) => {
      const cleaned = clean(item)
      return cleaned === undefined ? [] : [[name, cleaned]]
    }),
  )

export function cleanCarriedDeck(carried?: Pick<Carried, 'anchors'>): CarriedDeck | undefined {
  const anchors = carried?.anchors
  return isRecord(anchors) ? { objects: byName(anchors.objects, cleanObject) } : undefined
}
