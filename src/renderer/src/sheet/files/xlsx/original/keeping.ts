// Keeping the file that came: the whole package beside what the reader made of it.

import {
  type Archive,
  type Carried,
  gatherWhole,
  readRelationships,
  signedAddress,
  wholeFile,
} from '../../../../office'
import type { BookData } from '../../../model/records'
import { type Anchors, packBaseline } from './baseline'

/** Pictures in these formats stay in the document as they came. */
const KEPT_PICTURE = /^data:image\/(png|jpeg|gif);base64,/i

/** Null for a file that is too large: it is written anew then. */
export function keepOriginal(
  bytes: Uint8Array,
  archive: Archive,
  book: BookData,
  anchors: Anchors,
): Required<Pick<Carried, 'original' | 'asRead'>> | null {
  const held = heldPictures(archive, book)
  const original =
    wholeFile(bytes, archive, held) ?? gatherWhole(archive, { kinds: [], held, changed: new Map() })
  if (!original) return null
  book.sheets.forEach((sheet, i) => {
    sheet.fromFile = { sheet: i }
  })
  return { original, asRead: packBaseline(book, anchors) }
}

/** The parts of pictures that the workbook's own objects hold, where nothing else in the file needs them. */
function heldPictures(archive: Archive, { sheets }: BookData): string[] {
  const signs = new Set(
    sheets.flatMap(({ objects = {} }) =>
      Object.values(objects).flatMap(({ src }) =>
        src && KEPT_PICTURE.test(src) ? [signedAddress(src)] : [],
      ),
    ),
  )
  if (!signs.size) return []
  const uses = new Map<string, number>()
  for (const name of archive.names) {
    const [, folder, part] = /^(.*?)_rels\/([^/]*)\.rels$/i.exec(name) ?? []
    if (folder === undefined) continue
    for (const { external, target } of readRelationships(archive, folder + part).values())
      if (!external) uses.set(target, (uses.get(target) ?? 0) + 1)
  }
  return archive.names.filter(name => signs.has(`#${archive.signOf(name)}`) && uses.get(name) === 1)
}
