// The package being read: its parts under common limits, and what had to be left out.

import {
  type Archive,
  ArchiveError,
  dataUrl,
  faultOfXml,
  openArchive,
  parseXml,
  type Relationship,
  readRelationships,
  relationshipsPart,
  signedAddress,
} from '../../../../office'
import { MEDIA_BUDGET } from '../../../media/budget'
import type { Node } from './nodes'

export const LOSSES = {
  charts: 'المخططات',
  chartKinds: 'مخططات تظهر هنا بنوع قريب منها',
  chartPicture: 'صور خلف المخططات',
  shapeKinds: 'أشكال تظهر هنا مستطيلات',
  tables: 'الجداول',
  diagrams: 'رسوم SmartArt',
  embedded: 'كائنات مضمّنة من برامج أخرى',
  design: 'قوالب الملف الأصلي',
  linked: 'روابط إلى ملفات أخرى',
  pictureFormat: 'صور بصيغة غير مدعومة',
  framedPicture: 'صور بصيغة غير مدعومة',
  absentPicture: 'صور غير مضمّنة في الملف',
  largeMedia: 'صور أو أصوات أكبر من أن يحملها العرض',
  pictureBackground: 'صور الخلفية',
  clipFormat: 'فيديو أو صوت بصيغة غير مدعومة',
  clipFiles: 'فيديو أو صوت خارج الملف',
  transitionSound: 'أصوات بعض الانتقالات',
  comments: 'التعليقات',
  slides: 'شرائح تعذّرت قراءتها',
  damagedSlides: 'شرائح تعذّرت قراءتها',
  notes: 'ملاحظات تعذّرت قراءتها',
  slideSize: 'حجم شريحة غير صالح',
  largeTable: 'أطراف الجداول الكبيرة جدًا',
}
export type Loss = keyof typeof LOSSES

/** These only show otherwise: the deck carries what the file holds of them. */
const RETURNING: ReadonlySet<Loss> = new Set(['chartKinds', 'chartPicture', 'framedPicture', 'clipFormat'])
/** Of a file that is kept whole: what lies outside it, and is not fetched unasked, or no program can read. */
const OUTSIDE: ReadonlySet<Loss> = new Set([
  'linked',
  'absentPicture',
  'clipFiles',
  'design',
  'damagedSlides',
])

export const returns = (loss: Loss, isWhole: boolean): boolean =>
  isWhole ? !OUTSIDE.has(loss) : RETURNING.has(loss)

const MB = 2 ** 20
const MOST_UNPACKED = 500 * MB
const MOST_PART = 32 * MB
const MOST_XML = 128 * MB // a part counts each time that it is parsed
const MOST_NODES = 1_000_000 // of one part
const MOST_MEDIA = 256 * MB // letters of data addresses; each use is a copy in the deck

export interface Part {
  name: string
  root: Node // none for a part that is missing or damaged
  related: ReadonlyMap<string, Relationship>
}

export const relatedPart = ({ related }: Pick<Part, 'related'>, kind: string): string | undefined =>
  [...related.values()].find(each => each.kind === kind && !each.external)?.target

export class Source {
  /** In the order met. */
  readonly losses = new Set<Loss>()
  readonly archive: Archive
  readonly #shared = new Map<string | undefined, Part>()
  readonly #addresses = new Map<string, string>()
  readonly #signs = new Map<string, string>()
  #xmlLeft = MOST_XML
  #mediaLeft = MOST_MEDIA

  constructor(data: Uint8Array | Archive) {
    if (!(data instanceof Uint8Array)) {
      this.archive = data
      return
    }
    // An archive that understates its sizes is stopped soon, not after hundreds of MB.
    const listed = openArchive(data, MOST_UNPACKED)
    const declared = listed.names.reduce((sum, name) => sum + listed.sizeOf(name), 0)
    this.archive = openArchive(data, declared + MOST_PART)
  }

  has(name: string): boolean {
    return this.archive.has(name)
  }

  bytes(name: string): Uint8Array | undefined {
    return unlessDamaged(() => this.archive.bytes(name))
  }

  /** Parsed anew and not kept: for slides and their notes. */
  part(name = ''): Part {
    const related = name && this.#mayParse(relationshipsPart(name))
    return {
      name,
      root: unlessDamaged(() => {
        const xml = this.#mayParse(name) && this.archive.text(name)
        return xml ? parseXml(xml, MOST_NODES) : undefined
      }),
      related: (related && unlessDamaged(() => readRelationships(this.archive, name))) || new Map(),
    }
  }

  /** Whether any program can read the part: it may only be too much for this one. */
  isSound(name = ''): boolean {
    if (this.archive.sizeOf(name) > MOST_PART) return true
    const xml = unlessDamaged(() => this.archive.text(name))
    return !!xml && faultOfXml(xml) === undefined
  }

  /** Parsed once: for layouts, masters and themes. */
  shared(name: string | undefined): Part {
    if (!this.#shared.has(name)) this.#shared.set(name, this.part(name))
    return this.#shared.get(name)!
  }

  /** A picture or a sound as a data address, for one use of it. Where there is none, the loss is noted. */
  address(name: string, type: string): string | undefined {
    const bytes = this.bytes(name)
    if (!bytes) return void this.losses.add('absentPicture')
    const length = `data:${type};base64,`.length + 4 * Math.ceil(bytes.length / 3)
    if (!this.takeRoom(length)) return undefined
    if (!this.#addresses.has(name)) this.#addresses.set(name, dataUrl(type, bytes))
    return this.#addresses.get(name)
  }

  /** What `signedAddress` says, without unpacking what came from the archive. */
  signOf(address: string): string {
    if (this.#signs.size < this.#addresses.size)
      for (const [name, whole] of this.#addresses) this.#signs.set(whole, `#${this.archive.signOf(name)}`)
    return this.#signs.get(address) ?? signedAddress(address)
  }

  /** Large parts that these data addresses hold as they are. */
  heldBy(addresses: ReadonlySet<string | undefined>): string[] {
    return [...this.#addresses].flatMap(([name, address]) =>
      addresses.has(address) && /\.(png|jpe?g|gif|bmp|mp[34]|m4[av]|wav)$/i.test(name!) ? [name!] : [],
    )
  }

  /** For a data address of this length, in place of one of the length `freed`. */
  takeRoom(length: number, freed = 0): boolean {
    this.#mediaLeft += freed
    const fits = length <= Math.min(MEDIA_BUDGET, this.#mediaLeft)
    if (fits) this.#mediaLeft -= length
    else this.losses.add('largeMedia')
    return fits
  }

  #mayParse(name: string): boolean {
    // Measured as it unpacks: the size that the archive declares may be untrue.
    const size = this.archive.sizeOf(name) > MOST_PART ? undefined : this.bytes(name)?.length
    if (!size || size > MOST_PART) return false
    this.#xmlLeft -= size
    if (this.#xmlLeft < 0) throw new ArchiveError('too_large')
    return true
  }
}

/** One damaged part does not refuse the file; passing the limits does. */
function unlessDamaged<T>(read: () => T): T | undefined {
  try {
    return read()
  } catch (error) {
    if (error instanceof ArchiveError && error.reason !== 'damaged') throw error
    console.warn('[read presentation]', error)
    return undefined
  }
}
