// Pictures in cells: a file has an error there, and a number that leads to the picture through its metadata.

import { attribute, childrenNamed, dataUrl, pictureType, signedAddress, textIn } from '../../../office'
import { descendants, first, numberOf, type Parts } from './parts'

const MOST_BYTES = 20 * 2 ** 20
/** Of all cells together: each holds its own copy. */
const MOST_COPIED = 100 * 2 ** 20

const RICH_VALUE = 'XLRICHVALUE'
const PICTURE_KEY = '_rvRel:LocalImageIdentifier'

export class CellPictures {
  /** The parts of the pictures, by the numbers of cells. */
  readonly #parts = new Map<string, string>()
  readonly #addresses = new Map<string, string | undefined>()
  #left = MOST_COPIED

  constructor(
    private readonly parts: Parts,
    main: string,
  ) {
    const metadata = parts.tree(parts.partOf(main, 'sheetMetadata'))
    const values = childrenNamed(first(metadata, 'valueMetadata'), 'bk')
    if (!values.length) return
    const kinds = childrenNamed(first(metadata, 'metadataTypes'), 'metadataType')
    const kind = 1 + kinds.findIndex(each => attribute(each, 'name') === RICH_VALUE)
    const future = childrenNamed(metadata, 'futureMetadata').find(
      each => attribute(each, 'name') === RICH_VALUE,
    )
    const blocks = childrenNamed(future, 'bk').map(block => numberOf(descendants(block, 'rvb')[0], 'i') ?? -1)
    const pictures = this.#richPictures(main)
    values.forEach((value, i) => {
      const link = first(value, 'rc')
      const part = numberOf(link, 't') === kind && pictures[blocks[numberOf(link, 'v') ?? -1]]
      if (part) this.#parts.set(String(i + 1), part)
    })
  }

  /** The part of each rich value that is a picture. */
  #richPictures(main: string): (string | undefined)[] {
    const { parts } = this
    const [values, structures] = ['rdRichValue', 'rdRichValueStructure'].map(kind =>
      parts.tree(parts.partOf(main, kind)),
    )
    const places = childrenNamed(structures, 's').map(structure =>
      childrenNamed(structure, 'k').findIndex(key => attribute(key, 'n') === PICTURE_KEY),
    )
    const list = parts.partOf(main, 'richValueRel')
    if (!list) return []
    const targets = new Map(parts.related(list).map(({ id, target }) => [id, target]))
    const links = childrenNamed(parts.tree(list), 'rel').map(link => targets.get(attribute(link, 'id')))
    return childrenNamed(values, 'rv').map(value => {
      const text = childrenNamed(value, 'v')[places[numberOf(value, 's') ?? -1] ?? -1]
      return text && links[Number(textIn(text))]
    })
  }

  /** Undefined where there is none, and where it is none that can be shown. */
  address(number: string): string | undefined {
    const part = this.#parts.get(number)
    if (!part) return undefined
    if (!this.#addresses.has(part)) this.#addresses.set(part, this.#read(part))
    const address = this.#addresses.get(part)
    this.#left -= address?.length ?? 0
    return this.#left < 0 ? undefined : address
  }

  #read(part: string): string | undefined {
    const { archive } = this.parts
    const bytes = archive.has(part) ? archive.bytes(part) : undefined
    const type = bytes && bytes.length <= MOST_BYTES && pictureType(bytes)
    return type ? dataUrl(type, bytes) : undefined
  }

  /** For writing: the numbers by the signs of the pictures. */
  numbers(): ReadonlyMap<string, string> {
    const found = new Map<string, string>()
    for (const [number, part] of this.#parts) {
      const address = this.#read(part)
      if (address && !found.has(signedAddress(address))) found.set(signedAddress(address), number)
    }
    return found
  }
}
