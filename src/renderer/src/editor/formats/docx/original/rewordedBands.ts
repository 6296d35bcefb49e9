// Words that were changed in the file's own headers and footers: all else of these stays as it came.
import type { XmlElement } from '../../../../office'
import type { BandKind } from '../../../pageLayout/model'
import { changedBandWords } from '../../../pageLayout/model/bandWords'
import type { FileWithSources, WordFile } from '../read'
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

/** `was` and `now` are their settings; null where the document has another header or footer than the file. */
export function rewordedBands(
  file: FileWithSources,
  kind: BandKind,
  was: string,
  now: string,
): Band[] | null {
  const bands = bandsOfFile(file, kind)
  const changes = changedBandWords(was, now, () => bands.flatMap(({ root }) => linesOfBand(root)))
  return (
    changes &&
    bands.map(({ target, root }) => ({ target, root: withOtherWords(root, changes, file.reading.styles) }))
  )
}
