// What LibreOffice drops of a Word file, as the codes of some fields and the names of controls, stands in it a second time: a
// part of the file's own holds it, by the hidden bookmark that is around the place in the text. LibreOffice keeps both. Where it
// has saved such a file, these spares are put back into the text before that is read, so that all others find it whole.
//
// Nothing that somebody has changed there is undone: a spare goes back only where exactly that stands which LibreOffice makes of
// the thing when nobody touches it. All else stays as it came.
import { signOf } from '../../../../office'

/** In the part's only element, by which it is known. */
export const SPARES_ADDRESS = 'urn:quorvel:spares'

/** All of the bookmarks begin so. Word hides them. */
export const MARK = /^_Qv/

/** Of the spare, in the name of its bookmark: copies that are made in LibreOffice have more behind it. */
export const SPARE = /^_Qv\w+?_\d+_/

/** `spares` are all of the file: text that is copied into another one must not find those of that one. */
export function spareNames(spares: readonly string[]): string[] {
  const sign = signOf(new TextEncoder().encode(spares.join('\n'))).replace(/\W/g, '')
  return spares.map((_, i) => `_Qv${sign}_${i + 1}_`)
}
