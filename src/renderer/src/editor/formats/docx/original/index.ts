// Saving into the Word file that a document came from: all that nobody changed goes back as it was.
//
// What was changed is told by what the reader made of the file when it was opened (`firstReading.ts`). The file is read
// again to know which XML each block came from: equal blocks and words keep theirs letter for letter, and so do the
// package's lists of parts where they still hold. What was changed takes the looks of its neighbours, what the file has
// none like comes with the styles, lists and notes that it needs, and another design, watermark or page setup goes into
// its styles, theme, headers and sections.
import { highest } from '../../../../../../common/longLists'
import {
  type Archive,
  attribute,
  type Carried,
  type CarriedWhole,
  elementsIn,
  openWhole,
  PACKAGE_ROOT,
  PackageWriter,
  partNamed,
  readContentTypes,
  readDataUrl,
  relationshipsOf,
  signOf,
  type XmlElement,
} from '../../../../office'
import { DEFAULT_LAYOUT, type DocLayout } from '../../../pageLayout/model'
import { changedSources } from '../../../references/model/wordSources'
import type { DocumentJson, NodeJson } from '../../../schema/json'
import { isParagraph, type Side, withDirections } from '../../../schema/sides'
import { withStyleAlignment } from '../../../styles/model'
import { withClosedTops } from '../../pageTops'
import type { SaveInput, Written } from '../../records'
import { withNarrowTables, withStylesOnCells } from '../../tableLooks'
import { withResultFields, withResultTexts } from '../../tableResults'
import { withoutBoxNotes } from '../boxNotes'
import { embedFonts } from '../fonts'
import { type FileWithSources, lineLists, readAgain, readWithSources, sourceParts } from '../read'
import { withFieldsOnce } from '../read/repeatedFields'
import { addSpares } from '../spares/add'
import { addSourcesPart, docxPackage, newContext } from '../write'
import { numberIn } from '../write/comments'
import { MAIN_PART, TextPart, usualRoom, wordType } from '../write/context'
import { withFigures } from '../write/properties'
import { withOwnTargets, withoutLostTargets, withoutStruckTwins } from '../write/references'
import { withUsualMain } from './archives'
import { BlockPatch } from './blocks'
import { withLinesInBookmarks } from './bookmarks'
import { withRoomOfPictures } from './columnPictures'
import { CommentPatch, withoutHollowChanges } from './comments'
import { CommentsInWay, Comparison, ListInWay, Unpatchable } from './compare'
import { holds } from './content'
import { DESIGN_FIELDS, leaveRulesToDesign, withDesign } from './design'
import { firstNumber, withFirstNumber } from './firstNumber'
import {
  type FirstReading,
  isSameReading,
  onReading,
  openFirstReading,
  todaysReading,
  withoutUnread,
} from './firstReading'
import { DeeperLevels } from './levels'
import { LineLooks } from './lineLooks'
import { LineRooms } from './lineRooms'
import { withoutLostReferences } from './lostReferences'
import { withLowPages } from './lowPages'
import { OwnBlocks } from './newBlocks'
import { withRisingNotes } from './noteIds'
import { hasOtherHeadings } from './pageShifts'
import { changedPart, changedXml } from './parts'
import { Pictures } from './pictures'
import { withReplaced } from './replacedElements'
import { SetupPatch } from './setup'
import { withWordsOfFile } from './shownWords'

type Kind = 'document' | 'template'
type KeptFile = CarriedWhole & Pick<Carried, 'asRead'>

/** Writes into the kept file what was changed; where there is none, or no sound way, the whole file anew. */
export async function savedDocx(given: SaveInput, kind: Kind = 'document'): Promise<Written> {
  const input = { ...given, doc: withResultFields(withoutBoxNotes(withoutStruckTwins(given.doc))) }
  const { parts, original, asRead } = input.carried ?? {}
  if (parts && original) {
    try {
      const doc = withStyleAlignment(withLowPages(input), input.layout.namedStyles ?? [])
      const patched = await patchedFile({ parts, original, asRead }, { ...input, doc }, kind)
      return { ...patched, isOriginal: true }
    } catch (error) {
      if (!(error instanceof Unpatchable)) console.warn('[docx]', error)
      else console.info('[docx] written anew:', error.message)
    }
  }
  const pack = docxPackage({ ...input, doc: withNarrowTables(input.doc) }, kind)
  await embedFonts(pack)
  addSpares(pack)
  return { bytes: pack.finish() }
}

async function patchedFile(
  carried: KeptFile,
  input: SaveInput,
  kind: Kind,
  anew: Anew = { comments: new Set(), lists: new Set() },
): Promise<Written> {
  try {
    return await patchedOnce(carried, input, kind, anew)
  } catch (error) {
    const comments = new Set([...anew.comments, ...(error instanceof CommentsInWay ? error.comments : [])])
    const lists = new Set([...anew.lists, ...(error instanceof ListInWay ? [error.list] : [])])
    if (comments.size === anew.comments.size && lists.size === anew.lists.size) throw error
    return patchedFile(carried, input, kind, { comments, lists })
  }
}

/** What could not be written like its neighbours in the file: Word's numbers of comments, and keys of lists. */
interface Anew {
  comments: ReadonlySet<string>
  lists: ReadonlySet<string>
}

async function patchedOnce(carried: KeptFile, stored: SaveInput, kind: Kind, anew: Anew): Promise<Written> {
  const pictures = new Pictures(stored.doc)
  const kept = openWhole(carried, sign => pictures.withSign(sign), MISSING)
  const { archive: carriedFile, about } = kept
  const usual = withUsualMain(carriedFile)
  // The same file may have been opened by several versions of the reader.
  const sign = [carried.original, carried.asRead].map(bytes => bytes && signOf(bytes)).join()
  const known = await readOnce(sign, usual, pictures)
  const opened = known.file
  known.opening ??= openingOf(carried.asRead, about)
  const today = onTodaysReading(stored, opened, known.opening, pictures)
  const { citationStyle = DEFAULT_LAYOUT.citationStyle } = known.opening.reading ?? stored.layout
  const isRestyled = citationStyle !== stored.layout.citationStyle
  const shown = withWordsOfFile(today.doc, opened.content, isRestyled)
  const given = { ...today, doc: withOwnTargets(withoutLostTargets(shown, opened.content), opened.content) }
  const rooms = new LineRooms(opened, given)
  const fitted = withRoomOfPictures(given, rooms.sections)
  const input = { ...given, doc: withStylesOnCells(withDirections(fitted, given.home, isTurned)) }
  const designed = withDesign(opened, input.layout)
  const designSign = JSON.stringify(
    [...DESIGN_FIELDS, 'hyphenation' as const].map(field => input.layout[field]),
  )
  const begun = withFirstNumber(opened, designed ?? opened.archive, input.doc)
  const other = begun ?? designed
  const otherSign = [sign, designSign, begun && firstNumber(input.doc)].join()
  const read = other ? await readOnce(otherSign, other, pictures) : known
  if (designed) leaveRulesToDesign(read.file.content, input.layout)
  read.written ??= asWritten(read.file)
  const file = read.written
  const { archive } = file
  const main = file.nameOf('officeDocument')
  if (main !== MAIN_PART) throw new Unpatchable(main)
  if (!file.document.children.includes(file.body)) throw new Unpatchable('several texts in one')
  const free = { ...freeNames(archive), last: lastNumber(file) }
  const pack = new PackageWriter(free.prefix)
  const context = newContext(input, pack, free)
  context.numbering.ofFile = lineLists(file.reading)
  const setup = new SetupPatch(file, context, rooms)
  const comments = new CommentPatch(file, context, known.opening.ids, free.first, anew.comments)
  const isOther = hasOtherHeadings(file.content, input, designed !== null)
  const comparison = new Comparison(comments.kept, pictures.signedAddress, isOther)
  const own = new OwnBlocks(file, context, comparison)
  const part = new TextPart(pack, main)
  const scope = { context, part, page: usualRoom(input), comments: comments.ranges }
  const change = {
    ...{ comparison, own, scope },
    looks: new LineLooks(comparison),
    sources: file.sources,
    levels: new DeeperLevels(file, context.numbering),
    hasOtherHeadings: isOther,
    rooms,
    goneComments: comments.gone,
    newLists: anew.lists,
  }
  const patch = new BlockPatch(change, file.reading)
  const closed = withClosedTops(input.doc, input.layout)
  const text = textNow(file, closed)
  rooms.open(file.content.content, text)
  const body = patch.body(file.body, file.content.content, text)
  const whole = comments.text(withReplaced(file.document, new Map([[file.body, body]])))
  const referred = withoutLostReferences(file.document, setup.text(whole, input.doc))
  const settled = withLinesInBookmarks(file.document, referred)
  const isSame = settled === file.document
  const once =
    isSame || !file.reading.dialect.repeatsFields ? settled : withFieldsOnce(settled, file.document)
  const document = isSame ? settled : withoutHollowChanges(once)
  const again = await readAgain(file, document)
  if (!holds(withResultTexts(again), { ...input, doc: withResultTexts(input.doc) }))
    throw new Error('the changed file reads otherwise')
  const astray = comments.astray(again)
  if (astray.length) throw new CommentsInWay(astray)
  const source = archive.text(main)!
  const { document: numbered, noteIds } = withRisingNotes(file, document)
  const xml = changedXml(source, file.document, comments.beyondNotes(numbered))
  pack.addPart(main, xml === source ? archive.bytes(main)! : xml, wordType(`${kind}.main`))
  const sources = sourcesPart(file, input.layout)
  if (!sources) addSourcesPart(pack, input.layout, free.item)
  const figures = xml === source ? [] : figuresPart(file, input)
  const parts = [
    ...[...setup.parts(document), ...comments.parts(own), ...own.parts(xml, noteIds)],
    ...[...figures, ...(sources ?? [])],
  ]
  putBack(pack, archive, xml, new Map(parts))
  const isBegunHere = file.reading.dialect.stylesNameBlocks
  if (xml !== source || parts.length) await embedFonts(pack, isBegunHere ? undefined : usual)
  if ((xml !== source || parts.length) && isBegunHere) addSpares(pack)
  return { bytes: pack.finish(archive), gone: [...kept.gone, ...own.gone] }
}

/** A line of digits runs as those around it: in the file from the left, unless it says otherwise. */
const isTurned = ({ type }: NodeJson, side: Side) => side === 'rtl' && isParagraph(type)

/** How long the text is now, where the file says how long it was. */
function figuresPart(file: FileWithSources, { figures }: SaveInput): [string, string][] {
  const properties = figures && file.part('extended-properties')
  if (!properties) return []
  return [changedPart(file, file.nameOf('extended-properties'), withFigures(properties, figures))]
}

/** With the sources of today; null for a file that has none yet. */
function sourcesPart({ archive }: FileWithSources, layout: DocLayout): [string, string][] | null {
  const part = sourceParts(archive).at(-1)?.name
  if (!part) return null
  const xml = archive.text(part)!
  const { importedSources, citationStyle } = layout
  return importedSources ? [[part, changedSources(xml, importedSources, citationStyle)]] : []
}

interface KnownFile {
  sign: string
  file: FileWithSources
  /** The same with the looks of its tables on their cells. */
  written?: FileWithSources
  opening?: Opening
}

/** The document leaves to a table's style what the file says on each cell, where the style itself gives nothing. */
function asWritten(file: FileWithSources): FileWithSources {
  const content = withStylesOnCells(file.content)
  file.sources.addCopy(file.content, content)
  return { ...file, content }
}

/** What is known of the time when the file was opened. */
interface Opening {
  /** Documents from before it was kept have none. */
  reading?: FirstReading
  /** Those that its comments got, in their order. */
  ids: readonly string[]
  /** Today's reader makes the same of the file. */
  isAsToday: boolean
}

function openingOf(asRead: Uint8Array | undefined, about: unknown): Opening {
  const reading = openFirstReading(asRead)
  const ids = reading?.comments.map(({ id }) => id) ?? (Array.isArray(about) ? about.map(String) : [])
  return { reading, ids, isAsToday: false }
}

/** The last ones read: whoever saves a long text often is not to wait for its file each time. */
let recent: KnownFile[] = []

async function readOnce(sign: string, archive: Archive, pictures: Pictures): Promise<KnownFile> {
  const known = recent.find(one => one.sign === sign)
  if (known) return known
  const read = { sign, file: await readWithSources(archive) }
  // An undone deletion finds its picture in it. A file is read a second time where it has another design.
  if (!pictures.lacksAny) recent = [read, ...recent].slice(0, 2)
  return read
}

/** The changes that were made here since the file was opened, on what today's reader makes of it. */
function onTodaysReading(
  input: SaveInput,
  file: FileWithSources,
  opening: Opening,
  { signedAddress }: Pictures,
): SaveInput {
  if (opening.isAsToday) return input
  const today = todaysReading(file, opening.ids)
  const { reading } = opening
  if (!reading) {
    const { was, input: known } = withoutUnread(input, today)
    return was === today ? input : onReading(known, was, today, signedAddress)
  }
  opening.isAsToday = isSameReading(reading, today, signedAddress)
  return opening.isAsToday ? input : onReading(input, reading, today, signedAddress)
}

/** A picture of one point, in the place of those that were deleted here: their paragraphs count as changed. */
const MISSING = readDataUrl('data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAACAkQBADs=')!.bytes

const FIRST_ADDED = 500_000

/** Those that nothing in the file has, which may have been saved here before. */
function freeNames(archive: Archive) {
  const texts = (names: RegExp) =>
    archive.names.filter(name => names.test(name)).map(name => archive.text(name))
  const known = [...archive.names, ...texts(/\.rels$/)].join()
  let time = 1
  while (known.includes(`added${time}-`)) time++
  let first = FIRST_ADDED
  for (const text of texts(/^word\/(document|comments)\.xml$/)) {
    for (const [, id] of (text ?? '').matchAll(/\bid="(\d{6,9})"/g)) first = Math.max(first, Number(id) + 1)
    for (const [, paragraph] of (text ?? '').matchAll(/\bparaId="(\w+)"/g)) {
      const number = numberIn(paragraph)
      if (number < 2 * FIRST_ADDED) first = Math.max(first, number + 1)
    }
  }
  let item = 1
  while (archive.has(`customXml/item${item}.xml`)) item++
  return { prefix: `added${time}-`, first, item }
}

/** Of all lists and notes. */
function lastNumber({ part }: FileWithSources): number {
  const elements = ['numbering', 'footnotes', 'endnotes'].flatMap(kind => elementsIn(part(kind) ?? NO_PART))
  const numbers = elements.flatMap(one =>
    ['numId', 'abstractNumId', 'id'].map(name => Number(attribute(one, name))),
  )
  return Math.max(1, highest(numbers.filter(Boolean)))
}

const NO_PART: XmlElement = { name: '', local: '', attributes: {}, children: [] }

/** The editor ends every text with a paragraph, which the file may not have. */
function textNow({ content }: FileWithSources, doc: DocumentJson): DocumentJson['content'] {
  const isText = (node?: NodeJson) => node?.type === 'paragraph' && !!node.content?.length
  const [before, last] = doc.content.slice(-2)
  const was = content.content.at(-1)
  // So also where its last lines became a heading or a list. A table needs one after it.
  const isExtra = was?.type !== 'paragraph' || (isText(was) && /^heading$|List$/.test(before?.type ?? ''))
  return isExtra && last?.type === 'paragraph' && !isText(last) ? doc.content.slice(0, -1) : doc.content
}

/** Relationships that the text names where it needs them: they go with what was deleted. The others hold for all of it. */
const NAMED =
  `image hyperlink header footer chart oleObject package control aFChunk subDocument printerSettings diagramData
  diagramLayout diagramQuickStyle diagramColors`.split(/\s+/)

/** The other parts, but for what was deleted from the text: nobody is to find it in the file. */
function putBack(
  pack: PackageWriter,
  archive: Archive,
  xml: string,
  changed: ReadonlyMap<string, string>,
): void {
  const typeOf = readContentTypes(archive)
  const found = new Set([PACKAGE_ROOT])
  const names = (text: string, id: string) => text.includes(`"${id}"`) || text.includes(`'${id}'`)
  const before = archive.text(MAIN_PART)!
  const isDeleted = (id: string) => names(before, id) && !names(xml, id)
  for (const part of found) {
    if (part && part !== MAIN_PART)
      pack.addPart(part, changed.get(part) ?? archive.bytes(part)!, typeOf(part))
    for (const { id, type, target, external } of relationshipsOf(archive, part)) {
      const kind = type.slice(type.lastIndexOf('/') + 1)
      if (part === MAIN_PART && NAMED.includes(kind) && isDeleted(id)) continue
      pack.relate(part, type, target, { id, external })
      if (!external) found.add(partNamed(part, target)) // the loop comes to it as well
    }
  }
}
