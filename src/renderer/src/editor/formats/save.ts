// Saving: a document becomes the bytes of the kind of file that the chosen name asks for. For each kind a list says, from top
// to bottom, what becomes of the document on the way.

import { extensionOf } from '../../lib/fileNames'
import { bakePictures, turnPictures } from '../../pictures'
import { controlsAsText } from '../developer/model/controls'
import { withSheetLead } from '../mailings/model/labels'
import { acceptedDoc } from '../review/resolve'
import type { DocumentJson } from '../schema/json'
import { withDirections, withEmptySides } from '../schema/sides'
import { flattenNamedStyles, withStyleAlignment } from '../styles/model'
import { LOST_IN_WORD } from './docx/losses'
import { withShownFirstLines } from './firstLines'
import { withPlacedFormulas } from './formulas'
import { referencesInLatin } from './latinPages'
import { lineNumbersAsText, withBegunNumbers } from './lineNumbers'
import { withItemSides } from './listSides'
import { type LossTable, lostIn } from './losses'
import { withShownMarks } from './numbers'
import { LOST_IN_ODT } from './odt/losses'
import { withClosedTops } from './pageTops'
import { withDrawnLetters } from './pictures'
import type { OnLost, SaveInput, Written } from './records'
import { LOST_IN_RTF } from './rtf/losses'
import { withoutRivals, withoutSeen, withSeenSpots } from './seen'
import { withCellLooks, withFittedTables, withNarrowTables } from './tableLooks'
import { withResultFields } from './tableResults'
import { LOST_IN_TEXT, writeTxt } from './textFile'
import { HTML_KEEPS, writeHtml } from './webPage'
import { LOST_IN_WEB_PAGES } from './webPage/losses'
import { withWholeLines } from './wholeBlocks'
import { fieldsAsText, RICH_KEEPS, withoutHidden } from './withoutFields'
import { writeDodo, writeOdt, writeRtf, writeWord } from './writers'

type Step = (doc: DocumentJson, input: SaveInput) => DocumentJson | Promise<DocumentJson>

const SEEN: readonly Step[] = [
  withSeenSpots,
  // An opened file has its own widths.
  (doc, { carried }) => (carried?.original ? doc : withFittedTables(doc)),
]

const OF_WORD: readonly Step[] = [...SEEN, doc => withBegunNumbers(doc)]

const stylesIn = ({ layout }: SaveInput) => layout.namedStyles ?? []

/** For files that know no revisions, fields, controls or styles: each shows as what it shows on screen. */
const plainly = (kept: readonly string[]): readonly Step[] => [
  doc => withoutRivals(doc),
  acceptedDoc,
  withoutHidden,
  (doc, input) => withStyleAlignment(doc, stylesIn(input)),
  // What a field shows is text from here on, and no line runs by it.
  (doc, { home }) => withDirections(doc, home),
  doc => lineNumbersAsText(withBegunNumbers(doc)),
  doc => fieldsAsText(doc, kept),
  controlsAsText,
  doc => bakePictures(doc),
  withCellLooks,
  (doc, input) => flattenNamedStyles(doc, stylesIn(input)),
]

/** For files that hold pictures only as they stand. */
const STANDING: readonly Step[] = [
  doc => turnPictures(doc),
  (doc, { layout }) => withPlacedFormulas(doc, layout),
  doc => withItemSides(doc),
  doc => withShownFirstLines(doc),
]

const OF_OFFICE: readonly Step[] = [
  ...SEEN,
  withNarrowTables,
  ...plainly(RICH_KEEPS),
  (doc, { home }) => withEmptySides(doc, home),
  ...STANDING,
  doc => withShownMarks(doc),
  (doc, { layout }) => withClosedTops(doc, layout),
  (doc, { layout }) => withWholeLines(doc, layout),
  doc => withResultFields(doc, range => range !== null),
]

interface FileWriter {
  steps: readonly Step[]
  write: (input: SaveInput) => Uint8Array | Promise<Uint8Array | Written>
  lost?: LossTable
  /** Other programs may show some of such a file otherwise. */
  isShownOtherwise?: true
}

const WRITERS: Record<string, FileWriter> = {
  dodo: { steps: [withoutSeen], write: writeDodo },
  docx: { steps: OF_WORD, write: input => writeWord('docx', input), lost: LOST_IN_WORD },
  dotx: { steps: OF_WORD, write: input => writeWord('dotx', input), lost: LOST_IN_WORD },
  rtf: {
    steps: [referencesInLatin, ...OF_OFFICE],
    write: writeRtf,
    lost: LOST_IN_RTF,
    isShownOtherwise: true,
  },
  odt: { steps: OF_OFFICE, write: writeOdt, lost: LOST_IN_ODT, isShownOtherwise: true },
  html: {
    steps: [...SEEN, ...plainly(HTML_KEEPS), ...STANDING, withDrawnLetters],
    write: input => writeHtml({ ...input, layout: withSheetLead(input.doc, input.layout) }),
    lost: LOST_IN_WEB_PAGES,
    isShownOtherwise: true,
  },
  txt: { steps: plainly([]), write: writeTxt, lost: LOST_IN_TEXT },
}

/**
 * The file's bytes; "pdf" when the caller has to print, null for a kind that is not written. `onLost` is told what
 * becomes of the document in such a file.
 */
export async function renderFile(
  path: string,
  input: SaveInput,
  onLost?: OnLost,
): Promise<Uint8Array | 'pdf' | null> {
  const extension = extensionOf(path)
  if (extension === 'pdf') return 'pdf'
  if (!Object.hasOwn(WRITERS, extension)) return null
  const { steps, write, lost = {}, isShownOtherwise = false } = WRITERS[extension]
  let { doc } = input
  for (const step of steps) doc = await step(doc, input)
  const file = await write({ ...input, doc })
  const { bytes, isOriginal = false, gone = [] } = file instanceof Uint8Array ? { bytes: file } : file
  onLost?.({ lost: lostIn(lost, input, isOriginal), isShownOtherwise, isOriginal, gone })
  return bytes
}
