// What the PDF tests do inside the page: the editor's own steps, without its screen.
import { analyzePage, type PageContent } from '../../src/renderer/src/pdf/model/analysis'
import { newKey, type PdfEdit } from '../../src/renderer/src/pdf/model/edits'
import { framed } from '../../src/renderer/src/pdf/model/framed'
import { type Box, boxOnly, toPdfRect } from '../../src/renderer/src/pdf/model/geometry'
import { grownInFrame, newTextIn } from '../../src/renderer/src/pdf/model/newText'
import { retyped } from '../../src/renderer/src/pdf/model/parts'
import { textEditOf } from '../../src/renderer/src/pdf/view/blockEdits'
import { type LoadedPdf, loadPdf } from '../../src/renderer/src/pdf/view/document'
import { shownBox } from '../../src/renderer/src/pdf/view/draw'
import { saveHelp } from '../../src/renderer/src/pdf/view/saveHelp'
import { actualTextsOf } from '../../src/renderer/src/pdf/work/actualTexts'
import { work } from '../../src/renderer/src/pdf/work/work'

/**
 * Supplied to the page from outside. Its answer is base64, which `save` turns back into bytes.
 */
declare const printOverlay: (html: string, width: number, height: number) => Promise<string>

const fromBase64 = async (text: string) =>
  new Uint8Array(await (await fetch(`data:application/pdf;base64,${text}`)).arrayBuffer())

const toBase64 = (bytes: Uint8Array) =>
  new Promise<string>(resolve => {
    const reader = new FileReader()
    // A data URL has its base64 after the first comma; the part before it names the type and is
    // dropped.
    reader.onload = () => resolve((reader.result as string).split(',')[1] ?? '')
    reader.readAsDataURL(new Blob([bytes as BlobPart]))
  })

export interface Opened {
  pages: number
  editable: number // pages that can be rewritten; 0 for files that are only read
  error?: string
}

/**
 * `open` replaces both of these, and the functions below read them, so it has to be called first.
 * `shown` is the loaded document; `data` holds the bytes that `work` and `actualTextsOf` are
 * given.
 */
let data = new Blob()
let shown: LoadedPdf | null = null

export async function open(address: string, password?: string): Promise<Opened> {
  // The old document is let go before the new one is loaded, so a load that fails leaves `shown`
  // null and not the file before.
  shown?.destroy()
  shown = null
  data = await (await fetch(address)).blob()
  try {
    let asked = 0
    // The first request gets the password and later ones get null, so a wrong password is not
    // offered again and again.
    shown = await loadPdf(data, async () => (asked++ ? null : (password ?? null)))
  } catch (error) {
    return { pages: 0, editable: 0, error: String(error) }
  }
  return { pages: shown.pdf.numPages, editable: (await work('examine', [data])).pages }
}

/**
 * Indexes here start at 0, those of the renderer at 1. At scale 1 a canvas pixel is one unit of
 * the viewport; what lies beyond 4000 is cut off, not shrunk.
 */
async function drawn(index: number) {
  const page = await shown!.pdf.getPage(index + 1)
  const viewport = page.getViewport({ scale: 1 })
  const canvas = document.createElement('canvas')
  canvas.width = Math.min(4000, Math.ceil(viewport.width))
  canvas.height = Math.min(4000, Math.ceil(viewport.height))
  await page.render({ canvas, viewport }).promise
  return { page, canvas, viewport }
}

/** Of 0 to 255, the darkest place of each of these boxes as the page is shown. */
export async function darkest(index: number, boxes: readonly Box[]): Promise<number[]> {
  // Boxes are in pixels of the page at scale 1. Every fourth value is alpha and is left out, as it
  // says nothing about darkness. A box without width or height makes `getImageData` throw.
  const context = (await drawn(index)).canvas.getContext('2d')!
  return boxes.map(({ x, y, w, h }) =>
    Math.min(...context.getImageData(x, y, w, h).data.filter((_value, i) => i % 4 < 3)),
  )
}

export async function content(index: number): Promise<PageContent> {
  await drawn(index)
  return analyzePage(shown!.pdf, index, () => actualTextsOf(data, index))
}

export interface WordEdit {
  /**
   * The whole line as it read before the change, not just the word.
   */
  old: string
  page: number
  place: Box
}

/**
 * What `save` writes. `editLine`, `fill` and `editWords` replace the list, while `stamp` and
 * `write` add to it, so these two have to come after the others.
 */
let edits: PdfEdit[] = []

/** Types a line of the page anew, as the screen does. Answers where it stands now. */
export async function editLine(index: number, id: string, text: string): Promise<Box> {
  const { page, canvas } = await drawn(index)
  const { texts } = await analyzePage(shown!.pdf, index, () => actualTextsOf(data, index))
  // The page is analysed anew here, so an id taken from `content` has to come out the same in both
  // analyses.
  const block = texts.find(other => other.id === id)!
  const box = shownBox(page)
  const edit = textEditOf(block, toPdfRect(box, block), { index, width: box.width, canvas, lines: texts })
  const typed = framed(retyped(edit, text), box.width)
  edits = [typed]
  return boxOnly(typed)
}

/** Changes the first line with a word in it, on the first page that has one. */
export async function editWord(change = 'Xyz', wanted?: string, pages = 5): Promise<WordEdit | null> {
  edits = []
  for (let index = 0; index < Math.min(pages, shown!.pdf.numPages); index++) {
    const { texts } = await content(index)
    const block = texts.find(({ text }) => (wanted ? text.includes(wanted) : /\p{L}{3}/u.test(text)))
    if (!block) continue
    // Takes the whole run of letters, not just three: "No. 12 Total due" gives "Total", since "No"
    // is too short.
    const old = wanted ?? /\p{L}{3,}/u.exec(block.text)![0]
    await editLine(index, block.id, block.text.replace(old, change))
    return { old: block.text, page: index, place: boxOnly(block) }
  }
  return null
}

/** Changes a word in each of several lines of the first page. */
export async function editWords(changes: Record<string, string>): Promise<void> {
  const { texts } = await content(0)
  const all: PdfEdit[] = []
  for (const [word, change] of Object.entries(changes)) {
    // Lines are read as the file has them, without earlier edits. Each word therefore needs a line
    // of its own: two words of one line would give two edits of it, each with one change.
    const { id, text } = texts.find(block => block.text.includes(word))!
    await editLine(0, id, text.replace(word, change))
    // Gathered after each call, because the next `editLine` replaces `edits`.
    all.push(...edits)
  }
  edits = all
}

/** Types into the first field of the first page. */
export async function fill(text: string): Promise<void> {
  const { fields } = await content(0)
  edits = [framed(grownInFrame(newTextIn(0, fields[0]!), text, true), 0)]
}

/** The text of a page as the renderer's own viewer searches it. */
export async function textByRenderer(index: number): Promise<string> {
  const { items } = await (await shown!.pdf.getPage(index + 1)).getTextContent()
  // Items without `str` mark the structure of the content and hold no text.
  return items.map(item => ('str' in item ? item.str + (item.hasEOL ? '\n' : '') : '')).join('')
}

export function stamp(index: number, box: Box, src: string): void {
  edits = [...edits, { kind: 'stamp', key: newKey('stamp'), page: index, ...box, src, what: 'picture' }]
}

/** White, so that it shows only on something dark. */
export function write(index: number, place: Box, text: string): void {
  const look = {
    size: place.h,
    family: 'Arimo',
    bold: true,
    italic: false,
    color: '#ffffff',
    bg: 'transparent',
  }
  const edit = { kind: 'text', key: newKey('text'), page: index, ...place, text, cover: null } as const
  edits = [...edits, { ...edit, ...look, pdfRect: null, rtl: false }]
}

export const clear = () => {
  edits = []
}

export async function save(): Promise<{ bytes: string; covered: number[] }> {
  // Just the printing is replaced: the overlay is printed outside the page and comes back as
  // base64. The rest of the help is the editor's own.
  const help = {
    ...saveHelp(shown!),
    print: async (html: string, width: number, height: number) =>
      fromBase64(await printOverlay(html, width, height)),
  }
  // The edits go onto the file as it was opened, and the list is not emptied here, so a second
  // save would carry the same edits again.
  const { bytes, covered } = await work('save', [data, edits], help)
  return { bytes: await toBase64(bytes), covered }
}
