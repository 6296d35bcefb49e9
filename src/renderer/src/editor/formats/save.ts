// Saving: a document becomes the bytes of the kind of file that the chosen name asks for.

import { extensionOf } from '../../lib/fileNames'
import { bakePictures, turnPictures } from '../../pictures'
import { controlsAsText } from '../developer/model/controls'
import { withSheetLead } from '../mailings/model/labels'
import { withDirections } from '../paragraph/sides'
import { acceptedDoc } from '../review/resolve'
import { flattenNamedStyles, withStyleAlignment } from '../styles/model'
import { withPlacedFormulas } from './formulas'
import { withItemSides } from './listSides'
import { lossesIn } from './losses'
import { withShownMarks } from './numbers'
import { withClosedTops } from './pageTops'
import { withDrawnLetters } from './pictures'
import type { OnLost, SaveInput, Written } from './records'
import { withSeenSpots } from './seenPictures'
import { withCellLooks, withFittedTables, withTablesInColumns } from './tableLooks'
import { writeTxt } from './textFile'
import { HTML_KEEPS, writeHtml } from './webPage'
import { fieldsAsText, RICH_KEEPS, withoutHidden } from './withoutFields'
import { writeDodo, writeOdt, writeRtf, writeWord } from './writers'

type Writer = (input: SaveInput) => Uint8Array | Promise<Uint8Array | Written>

/** For files that know no revisions, fields, controls or styles: each shows as what it shows on screen. */
async function plainForm(input: SaveInput, kept: readonly string[] = []): Promise<SaveInput> {
  // What a field shows is text from here on, and no line runs by it.
  const directed = withDirections(withoutHidden(acceptedDoc(input.doc)), input.home)
  const words = controlsAsText(fieldsAsText(directed, kept))
  const styled = withCellLooks(await bakePictures(words))
  const styles = input.layout.namedStyles ?? []
  const doc = flattenNamedStyles(withStyleAlignment(styled, styles), styles)
  return { ...input, doc }
}

/** For files that hold pictures only as they stand. */
async function richForm(input: SaveInput, kept: readonly string[]): Promise<SaveInput> {
  const plain = await plainForm(input, kept)
  return { ...plain, doc: withItemSides(withPlacedFormulas(await turnPictures(plain.doc), input.layout)) }
}

async function officeForm(input: SaveInput): Promise<SaveInput> {
  const doc = withTablesInColumns(input.doc, input.tablesInColumns)
  const rich = await richForm({ ...input, doc }, RICH_KEEPS)
  return { ...rich, doc: withClosedTops(withShownMarks(rich.doc)) }
}

const WRITERS: Record<string, Writer> = {
  dodo: writeDodo,
  docx: input => writeWord('docx', input),
  dotx: input => writeWord('dotx', input),
  rtf: async input => writeRtf(await officeForm(input)),
  odt: async input => writeOdt(await officeForm(input)),
  html: async input => {
    const ready = await richForm(input, HTML_KEEPS)
    const layout = withSheetLead(ready.doc, ready.layout)
    return writeHtml({ ...ready, layout, doc: await withDrawnLetters(ready.doc) })
  },
  txt: async input => writeTxt(await plainForm(input)),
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
  // An opened file has its own widths, and this program's files find them anew.
  const isOpened = input.carried?.original !== undefined
  const seen = extension === 'dodo' ? input.doc : withSeenSpots(input.doc, input.seenSpots, isOpened)
  const keepsFit = extension === 'dodo' || isOpened
  const doc = keepsFit ? seen : withFittedTables(seen, input.fittedWidths)
  const file = await WRITERS[extension]({ ...input, doc })
  const { bytes, isOriginal = false, gone = [] } = file instanceof Uint8Array ? { bytes: file } : file
  onLost?.({ ...lossesIn(extension, { ...input, doc: seen }, isOriginal), gone })
  return bytes
}
