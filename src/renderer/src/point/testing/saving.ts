// A received presentation that is opened, changed in one place and saved.
import * as Y from 'yjs'
import { openArchive } from '../../office'
import { savedPptx } from '../files/pptx/original'
import { packRecord } from '../files/pptx/original/record'
import { unpackPptx } from '../files/pptx/read'
import type { PptxInput } from '../files/pptx/write'
import { handOver } from '../files/pptx/write/handOver'
import { Deck, plantDeck } from '../model'

/** Opens it, changes the deck, saves it. */
export async function changed(
  file: Uint8Array,
  change: (deck: Deck) => unknown,
  more: Partial<PptxInput> = {},
) {
  // `read` is the deck before the change. It is needed again below, beside `asRead`.
  const { deck: read, carried, asRead } = await unpackPptx(file, async src => src)
  const ydoc = new Y.Doc()
  plantDeck(ydoc, read)
  const deck = new Deck(ydoc)
  // The result is not awaited, so `change` must do its work synchronously to be in the data taken
  // next.
  change(deck)
  const data = deck.toData()
  deck.destroy()
  const { decks, decoded } = await handOver(data, data)
  // Packed with the deck as read, not the changed one, so that the record describes the file as it
  // came.
  const kept = { ...carried!, asRead: asRead && packRecord(asRead, read, new Map()) }
  // `more` is spread last and can replace any of these fields.
  const input = { deck: decks[0], plain: decks[1], decoded, carried: kept, title: '', rtl: false, ...more }
  const saved = await savedPptx(input)
  return { ...saved, data, archive: openArchive(saved.bytes) }
}
