// The presentation's own file: a ZIP archive of a manifest and the deck as JSON.

import { recordOf } from '../../../../common/cleaning'
import { openArchive, writeArchive } from '../../office/archive'
import { type Carried, carriedEntries, readCarriedEntries } from '../../office/carried'
import { cleanDeck, type DeckData } from '../model'

const FORMAT = 'slidmere'
const VERSION = 1
const MOST_BYTES = 500 * 1024 * 1024 // unpacked; a longer text cannot be held

export interface DeckFile {
  deck: DeckData
  /** What the presentation file that it came from holds beside it. */
  carried?: Carried
}

export function packDeck({ deck, carried }: DeckFile, title: string): Uint8Array {
  const manifest = { format: FORMAT, version: VERSION, title, app: 'Slidmere' }
  return writeArchive([
    { name: 'manifest.json', content: JSON.stringify(manifest) },
    { name: 'deck.json', content: JSON.stringify(deck) },
    ...carriedEntries(carried),
  ])
}

/** Fails with "invalid" or "newer", or with the error of the archive or of its JSON. */
export function unpackDeck(data: Uint8Array): DeckFile {
  const archive = openArchive(data, MOST_BYTES)
  const entry = (name: string): unknown => JSON.parse(archive.text(name) ?? 'null')
  const manifest = recordOf(entry('manifest.json'))
  if (manifest?.format !== FORMAT) throw new Error('invalid')
  if (Number(manifest.version) > VERSION) throw new Error('newer')
  const deck = cleanDeck(entry('deck.json'))
  if (!deck) throw new Error('invalid')
  return { deck, carried: readCarriedEntries(archive) }
}
