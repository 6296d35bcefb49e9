// From a document to the bytes of a file. The page prepares the pictures; long documents are written in a worker.
import { cleanSensitivity, writeSensitivity } from '../../lib/sensitivity'
import { WarmWorker } from '../../lib/warmWorker'
import { bakePictures } from '../../pictures'
import { withSheetLead } from '../mailings/model/labels'
import { DEFAULT_LAYOUT, sanitizeLayout } from '../pageLayout/model'
import { cleanCarriedPages } from '../pageLayout/model/carried'
import type { NodeJson } from '../schema/json'
import { withWordEquations } from './docx/equations'
import { addressesIn } from './fileBands'
import { contentsInLatin, referencesInLatin } from './latinPages'
import { EXT_BY_MIME, embedPictures, mapImages } from './pictures'
import type { SaveInput, Written } from './records'
import { type Kind, write } from './writing'

/** What each kind of file takes as it is. */
const PICTURES: Record<Kind, readonly string[]> = {
  dodo: Object.keys(EXT_BY_MIME),
  docx: ['image/png', 'image/jpeg', 'image/gif', 'image/bmp'],
  dotx: ['image/png', 'image/jpeg', 'image/gif', 'image/bmp'],
  odt: Object.keys(EXT_BY_MIME),
  rtf: ['image/png', 'image/jpeg'],
}

const bytesOf = async (file: Promise<Written>) => (await file).bytes

export const writeDodo = (input: SaveInput) => bytesOf(written('dodo', input))
export const writeWord = (kind: 'docx' | 'dotx', input: SaveInput) => writtenForWord(kind, input)
export const exportDocx = (input: SaveInput) => bytesOf(writeWord('docx', input))
/** These two take a document in its plain form. */
export const writeOdt = async (input: SaveInput) => bytesOf(written('odt', await withSeenBands(input)))
export const writeRtf = async (input: SaveInput) => bytesOf(written('rtf', await withSeenBands(input)))

/** Cropped pictures of an opened file's headers are drawn anew as they are seen, which only a page can do. */
async function withSeenBands(input: SaveInput): Promise<SaveInput> {
  const { carried } = input
  const pages = cleanCarriedPages(carried)
  if (!carried || !pages) return input
  const addressOf = addressesIn(carried)
  const bands = Object.entries(pages.shown).map(async ([part, content]) => {
    const seen = await bakePictures(mapImages({ type: 'doc', content }, addressOf))
    return [part, seen.content]
  })
  const shown = Object.fromEntries(await Promise.all(bands))
  return { ...input, carried: { ...carried, anchors: { ...pages, shown } } }
}

/** For a document that is written many times: its pictures as Word files take them, so that no copy works on them. */
export const withWordPictures = async (doc: SaveInput['doc']) =>
  embedPictures(await bakePictures(doc), PICTURES.docx)

/** One of many: however short each is, packing them all leaves garbage that stops the page for whole frames. */
export const exportDocxCopy = (input: SaveInput) => bytesOf(writtenForWord('docx', input, true))

async function writtenForWord(kind: Kind, input: SaveInput, isOneOfMany = false): Promise<Written> {
  const doc = await bakePictures(await withWordEquations(input.doc))
  const file = await written(kind, { ...input, doc }, isOneOfMany, input.doc)
  return { ...file, bytes: await writeSensitivity(file.bytes, cleanSensitivity(input.layout.sensitivity)) }
}

/** `shown` is the document before its pictures were drawn anew for the file. */
async function written(
  kind: Kind,
  input: SaveInput,
  isOneOfMany = false,
  shown = input.doc,
): Promise<Written> {
  // The native format keeps the settings as they are, also those of later versions; the others need sound numbers.
  const layout =
    kind === 'dodo'
      ? input.layout
      : withSheetLead(input.doc, { ...DEFAULT_LAYOUT, ...sanitizeLayout(input.layout) })
  const embedded = await embedPictures(input.doc, PICTURES[kind])
  const doc = input.carried?.original ? withFormerPictures(embedded, shown) : embedded
  const paged = LATIN_PAGES.includes(kind)
    ? { doc: referencesInLatin(doc, input), toc: contentsInLatin(input) }
    : { doc }
  const ready = { ...input, layout, ...paged }
  // Into the file that a document came from: that is read once more.
  const isHeavy = isOneOfMany || ready.carried?.original !== undefined || isLong(ready.doc)
  return typeof Worker !== 'undefined' && isHeavy ? inWorker(kind, ready) : write(kind, ready)
}

const LATIN_PAGES: readonly Kind[] = ['docx', 'dotx', 'rtf']

/** Each picture that is another one for the file also says what it was: so the file's own is known again. */
function withFormerPictures<Node extends NodeJson>(now: Node, before: NodeJson): Node {
  if (now === before) return now
  if (now.type === 'image' && now.attrs?.src !== before.attrs?.src)
    return { ...now, attrs: { ...now.attrs, was: before.attrs?.was ?? before.attrs } }
  return now.content
    ? { ...now, content: now.content.map((child, i) => withFormerPictures(child, before.content![i])) }
    : now
}

const LONG = 200_000 // letters of text and of picture addresses, which take about 20 ms

function isLong(doc: NodeJson): boolean {
  let length = 0
  const count = (node: NodeJson): boolean => {
    length += (node.text?.length ?? 0) + String(node.attrs?.src ?? '').length
    return length > LONG || Boolean(node.content?.some(count))
  }
  return count(doc)
}

export interface WriteMessage {
  kind: Kind
  input: SaveInput
}
export type WriteAnswer = Written | { error: string }

const background = new WarmWorker<WriteMessage, WriteAnswer>(
  () => new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' }),
)

async function inWorker(kind: Kind, input: SaveInput): Promise<Written> {
  const answer = await background.ask({ kind, input })
  if ('error' in answer) throw new Error(answer.error)
  return answer
}
