// Words that were changed in the file's own headers and footers: all else of these stays as it came.
import { attribute, type XmlElement } from '../../../../office'
import type { BandKind } from '../../../pageLayout/model'
import { changedBandWords, sameBands } from '../../../pageLayout/model/bandWords'
import type { FileWithSources, WordFile } from '../read'
import { referencesOf } from '../read/bands'
import { allNamed } from '../read/elements'
import { linesOfBand, withOtherWords } from '../write/rewordedBand'

export interface Band {
  target: string
  root: XmlElement
}

/** All of the file, by their parts. */
export function bandsOfFile(file: WordFile, kind: BandKind): Band[] {
  const own = [...file.relationships.values()].filter(one => one.kind === kind)
  return [...new Set(own.map(({ target }) => target))].flatMap(target => {
    const root = file.parsed(target)
    return root ? [{ target, root }] : []
  })
}

/** Whose texts are those of the document's settings: that of the last usual pages. */
function editedBand({ document, relationships }: WordFile, kind: BandKind): string | undefined {
  const references = allNamed(document, 'sectPr').flatMap(section => referencesOf(section, kind))
  const usual = references.findLast(one => (attribute(one, 'type') || 'default') === 'default')
  return relationships.get(attribute(usual, 'id'))?.target
}

/** `was` and `now` are their settings, `width` is that of their lines in px; null where the document has another header or footer than the file. */
export function rewordedBands(
  file: FileWithSources,
  kind: BandKind,
  was: string,
  now: string,
  width: number,
): Band[] | null {
  const bands = bandsOfFile(file, kind)
  const linesOf = (part: string) => linesOfBand(file.parsed(part)!)
  const edited = editedBand(file, kind)
  const same = sameBands(
    edited,
    bands.map(({ target }) => target),
    linesOf,
  )
  const changes = changedBandWords(was, now, () => (edited && same.includes(edited) ? linesOf(edited) : []))
  return (
    changes &&
    bands.map(({ target, root }) => ({
      target,
      root: same.includes(target)
        ? withOtherWords(root, changes, { styles: file.reading.styles, width })
        : root,
    }))
  )
}
