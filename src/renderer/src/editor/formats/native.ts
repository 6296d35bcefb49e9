// The word processor's own files: a document in the editor's model, with its pictures as entries of their own.
import {
  type Archive,
  type ArchiveEntry,
  type Carried,
  carriedEntries,
  dataUrl,
  openArchive,
  readCarriedEntries,
  readDataUrl,
  writeArchive,
} from '../../office'
import { type DocLayout, sanitizeLayout } from '../pageLayout/model'
import { type CommentThread, sanitizeComments } from '../review/comments'
import type { DocumentJson } from '../schema/json'
import { EXT_BY_MIME, isEmbedded, mapImages } from './pictures'
import type { SaveInput } from './records'

const FORMAT = 'quorvel-dodo'
const VERSION = 1
const MEDIA_ENTRY = /^media\/[\w-]+\.(\w+)$/

/** By extension; a JPEG is always named "jpg" here. */
const MEDIA_MIME = Object.fromEntries(Object.entries(EXT_BY_MIME).map(([mime, ext]) => [ext, mime]))

/**
 * The reason doubles as the message, so it is a code to choose a text by and not a text to show.
 * What failed underneath stays in cause where a read threw.
 */
export class DodoFileError extends Error {
  constructor(
    readonly reason: 'invalid' | 'newer',
    options?: ErrorOptions,
  ) {
    super(reason, options)
  }
}

/** A picture that is not embedded leaves its node without a source. */
export function dodoBytes({ doc, layout, title, comments, carried }: SaveInput): Uint8Array {
  const media = new Map<string, ArchiveEntry>()
  // Keyed by the source itself, so a picture used twice is stored once and both nodes get the same
  // entry name. What is not embedded, or can't be read as a data URL, becomes null.
  const stored = mapImages(doc, src => {
    const known = media.get(src)
    if (known) return known.name
    const picture = isEmbedded(src) ? readDataUrl(src) : null
    if (!picture) return null
    // The size is read before the entry is added, so names count up without gaps: a JPEG that
    // comes first is media/1.jpg, and the next new picture has number 2.
    const name = `media/${media.size + 1}.${EXT_BY_MIME[picture.type]}`
    // BMP data is mostly uncompressed, so it alone is not marked as stored; the other types would
    // hardly shrink.
    media.set(src, { name, content: picture.bytes, stored: picture.type !== 'image/bmp' })
    return name
  })
  const manifest = { format: FORMAT, version: VERSION, title, savedAt: new Date().toISOString() }
  const entries: ArchiveEntry[] = [
    ...media.values(),
    { name: 'manifest.json', content: JSON.stringify(manifest, null, 2) },
    { name: 'document.json', content: JSON.stringify(stored) },
    { name: 'layout.json', content: JSON.stringify(layout) },
    ...carriedEntries(carried),
  ]
  // Left out when there are no threads; readDodo takes a missing entry as an empty list.
  if (comments?.length) entries.push({ name: 'comments.json', content: JSON.stringify(comments) })
  return writeArchive(entries)
}

export interface DodoDocument {
  content: DocumentJson
  layout: Partial<DocLayout>
  comments: CommentThread[]
  carried?: Carried
}

/** Throws a `DodoFileError` for anything that is no such file. */
export function readDodo(data: Uint8Array): DodoDocument {
  const archive = invalidUnless(() => openArchive(data))
  const manifest = readJson(archive, 'manifest.json')
  if (manifest?.format !== FORMAT) throw new DodoFileError('invalid')
  // Checked after the format, so a foreign file is told apart from a later version of this one.
  // Lower versions pass.
  if (typeof manifest.version !== 'number' || manifest.version > VERSION) throw new DodoFileError('newer')
  const doc = readJson(archive, 'document.json')
  if (doc?.type !== 'doc') throw new DodoFileError('invalid')
  // Manifest and document are required, while layout and comments may be missing and then start
  // out empty. Both are sanitized below, as is fitting for values of any shape.
  const layout = archive.has('layout.json') ? readJson(archive, 'layout.json') : {}
  const comments = archive.has('comments.json') ? readJson(archive, 'comments.json') : []

  // Null is kept as well, for a picture that was not found, so undefined alone means that a source
  // has not been looked up yet.
  const pictures = new Map<string, string | null>()
  const pictureAt = (src: string): string | null => {
    if (isEmbedded(src)) return src
    let picture = pictures.get(src)
    if (picture === undefined) {
      // The pattern lets through names directly in media, such as media/3.png, and takes the type
      // from the extension. A path with further folders doesn't match.
      const mime = MEDIA_MIME[MEDIA_ENTRY.exec(src)?.[1] ?? '']
      const bytes = mime && invalidUnless(() => archive.bytes(src))
      picture = bytes ? dataUrl(mime, bytes) : null
      pictures.set(src, picture)
    }
    return picture
  }
  return {
    content: mapImages(doc, pictureAt),
    layout: sanitizeLayout(layout),
    comments: sanitizeComments(comments),
    carried: readCarriedEntries(archive),
  }
}

function readJson(archive: Archive, name: string): any {
  return invalidUnless(() => JSON.parse(archive.text(name) ?? ''))
}

/**
 * Catches what read throws while it runs. A promise that is rejected later would get past it, so
 * read must be synchronous.
 */
function invalidUnless<T>(read: () => T): T {
  try {
    return read()
  } catch (error) {
    throw new DodoFileError('invalid', { cause: error })
  }
}
