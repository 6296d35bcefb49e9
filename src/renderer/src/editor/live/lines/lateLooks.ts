// Looks that others have given to letters and lines, or taken off them, while this device was without connection and copied these. Yjs only
// marks where a look begins and where it ends, in one place for several people: so a line is read as both sides had known it, and as the
// others see it now.
import type { Attrs } from '@tiptap/pm/model'
import * as Y from 'yjs'
import { sameValue } from '../../../../../common/bothChanges'
import { append } from '../../../../../common/longLists'
import { type Delivery, deletedThere, unsentTest } from '../../../../../common/sync'
import type { Deletions } from '../../../lib/deletions'
import { holderOf } from '../../undo/copies'
import { isHalf } from '../../undo/decisions'
import type { IdRange, LookNote } from '../../undo/looks'
import { nodeOf, typeOf } from '../../undo/othersWords'

interface Format {
  key: string
  value: Attrs | null
}

const formatOf = ({ content }: Y.Item): Format | null =>
  content instanceof Y.ContentFormat ? (content as unknown as Format) : null

/** Comments may lie on each other, and have more in their keys. */
const markOf = (key: string): string => key.split('--')[0]

/** Who knows what of a document when a device joins. */
interface Sides {
  /** Whether something was written here, and nobody else has heard of it. */
  isUnsent: (id: Y.ID) => boolean
  /** Whether something has only come with the delivery. */
  isNew: (id: Y.ID) => boolean
  /** Whether it stood when both sides last knew the same. */
  wasThere: (id: Y.ID) => boolean
  /** Whether it stands for those who have not heard of what was done here. */
  isThere: (id: Y.ID) => boolean
}

function sidesOf({ doc, beforeState, deleteSet }: Y.Transaction, delivery: Delivery, own: Deletions): Sides {
  const isUnsent = unsentTest(delivery)
  const isDeletedThere = deletedThere(delivery)
  const isNew = ({ client, clock }: Y.ID) => clock >= (beforeState.get(client) ?? 0)
  const isGoneSince = (id: Y.ID) => {
    if (Y.isDeleted(deleteSet, id)) return true
    const at = own.at(id)
    return at !== undefined && isUnsent(Y.createID(doc.clientID, at))
  }
  return {
    isUnsent,
    isNew,
    wasThere: id => !isNew(id) && !isUnsent(id) && (!isDeletedThere(id) || isGoneSince(id)),
    isThere: id => !isUnsent(id) && !isDeletedThere(id),
  }
}

/**
 * The looks of letters in a text that the others see otherwise than both sides had known them. What was written here meanwhile has them too
 * between two such letters, and not beside them. But nobody strikes out words that he had not seen.
 */
function looksInText(text: Y.AbstractType<unknown>, { isUnsent, wasThere, isThere }: Sides): LookNote[] {
  const notes: LookNote[] = []
  const [known, now] = [new Map<string, Y.Item>(), new Map<string, Y.Item>()]
  const open = new Map<string, LookNote>()
  let between: IdRange[] = []
  for (let item = text._start; item; item = item.right) {
    const { id, length, content } = item
    const key = formatOf(item)?.key
    if (key !== undefined) {
      if (wasThere(id)) known.set(key, item)
      if (isThere(id)) now.set(key, item)
      if (wasThere(id) || isThere(id)) open.delete(key)
      continue
    }
    if (!(content instanceof Y.ContentString)) continue
    const letters: IdRange = [id.client, id.clock, length]
    if (isUnsent(id)) {
      between.push(letters)
      continue
    }
    for (const key of new Set([...known.keys(), ...now.keys()])) {
      const [was, is] = [known, now].map(side => (side.has(key) ? formatOf(side.get(key)!)!.value : null))
      // A mark may only have gone with the letters around it, as when others have moved the line.
      if (sameValue(was, is) || (!now.has(key) && !isThere(id))) continue
      const { client, clock } = (now.get(key) ?? known.get(key)!).id
      const last = open.get(key)
      const note = last ?? { letters: [], written: [client, clock, 1], mark: markOf(key), was, is }
      if (!last) notes.push(note)
      else if (!isHalf(note.mark)) append(note.letters, between)
      open.set(key, note)
      note.letters.push(letters)
    }
    between = []
  }
  return notes
}

/** What somebody has changed of a line that was deleted here, such as how it is aligned. */
function looksOfLine(item: Y.Item, { wasThere, isThere }: Sides): LookNote[] {
  const { id, parentSub: name } = item
  const line = name !== null && isThere(id) ? holderOf(item) : null
  const node = line?.deleted ? nodeOf(line) : null
  if (!name || !line || !node?.isTextblock || line.id.client === id.client) return []
  const letters: LookNote['letters'] = []
  const read = (type: Y.AbstractType<unknown> | null) => {
    for (let part = type?._start; part; part = part.right)
      if (part.content instanceof Y.ContentString) letters.push([part.id.client, part.id.clock, part.length])
      else read(typeOf(part))
  }
  read(typeOf(line))
  if (!letters.length) return []
  let known = item.left
  while (known && !wasThere(known.id)) known = known.left
  const contentOf = ({ content }: Y.Item) => content.getContent()[0]
  const was = known ? contentOf(known) : node.create().attrs[name]
  return [
    { letters, written: [id.client, id.clock, 1], was: { [name]: was }, is: { [name]: contentOf(item) } },
  ]
}

/**
 * Nothing is kept of a line that is long gone, not even in which order its letters stood. A look that somebody gave at once to letters
 * which had been written at once lies between two marks that he has written one after the other.
 */
function looksInGone({ store }: Y.Doc, { updates }: Delivery): LookNote[] {
  const notes: LookNote[] = []
  const begun = new Map<string, Y.Item>()
  let next = 0
  for (const item of updates.flatMap(update => Y.decodeUpdate(update).structs)) {
    const format = item instanceof Y.Item && Y.getItem(store, item.id) instanceof Y.GC ? formatOf(item) : null
    if (!format || item.id.clock !== next) begun.clear()
    next = item.id.clock + item.length
    if (!format) continue
    const { key, value } = format
    const { id, origin: last } = item as Y.Item
    const start = begun.get(key)
    const first = start?.rightOrigin
    begun.delete(key)
    if (!start || start.id.client !== id.client) begun.set(key, item as Y.Item)
    else if (first && last && first.client === last.client && first.clock <= last.clock)
      notes.push({
        letters: [[first.client, first.clock, last.clock - first.clock + 1]],
        written: [id.client, start.id.clock, 1],
        mark: markOf(key),
        was: value,
        is: formatOf(start)!.value,
      })
  }
  return notes
}

/** `deletions` are those of this user: a look that he has deleted with the old letters was there for him until then. */
export function lateLooks(change: Y.Transaction, delivery: Delivery, deletions: Deletions): LookNote[] {
  const { doc } = change
  const sides = sidesOf(change, delivery, deletions)
  const texts = new Set<Y.AbstractType<unknown>>()
  const notes: LookNote[] = []
  for (const structs of doc.store.clients.values())
    for (const item of structs) {
      if (!(item instanceof Y.Item)) continue
      const isNew = sides.isNew(item.id)
      if (isNew) append(notes, looksOfLine(item, sides))
      if (formatOf(item) && (isNew || (item.deleted && sides.wasThere(item.id) && !sides.isThere(item.id))))
        texts.add(item.parent as Y.AbstractType<unknown>)
    }
  for (const text of texts) append(notes, looksInText(text, sides))
  append(notes, looksInGone(doc, delivery))
  return notes
}
