// The PDF editor's own steps in a real browser, on files made here and on files of other programs.

import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import {
  type PDFArray,
  PDFBool,
  PDFCheckBox,
  PDFDocument,
  type PDFForm,
  PDFHexString,
  PDFName,
  type PDFPage,
  PDFString,
  rgb,
  type SaveOptions,
  StandardFonts,
} from '@cantoo/pdf-lib'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { PageContent } from '../src/renderer/src/pdf/model/analysis'
import { runSync } from './outside'
import { type Drawing, drawPages, FILES, type PdfBench, startBench, tryFile } from './pdf/bench'

/**
 * One bench serves all the tests, so each test makes or picks its own document and opens it before
 * it edits anything.
 */
let bench: PdfBench
beforeAll(async () => {
  bench = await startBench()
})
// If startBench fails, bench is still undefined here, and the optional call keeps the teardown
// from adding a second error to the first.
afterAll(() => bench?.close())

/** Everything in the file, its streams unpacked. */
function unpacked(path: string): string {
  // The unpacked copy lies beside its source. It is read as latin1 because that maps each byte to
  // exactly one character, so binary parts survive and plain string search works on the whole
  // file.
  const out = `${path}.qdf`
  runSync('qpdf', ['--qdf', '--object-streams=disable', path, out])
  return readFileSync(out, 'latin1')
}

/** A text in every way that a PDF may write it. */
const spellings = (text: string) => {
  // For "Ab" the spellings are the text itself, 4162, the four-digit form 00410062 and A and b
  // with a zero byte between them. The upper-case forms matter where hex digits include letters.
  // Latin1 keeps one byte per letter, so the texts searched for here have to be Latin ones.
  const hex = Buffer.from(text, 'latin1').toString('hex')
  const wide = [...text].map(letter => letter.charCodeAt(0).toString(16).padStart(4, '0')).join('')
  return [text, hex, hex.toUpperCase(), wide, wide.toUpperCase(), [...text].join('\0')]
}

/**
 * One spelling found anywhere is enough. The letters must stand side by side, so where words are
 * drawn on a page, several tests also ask readingOrder what a reader gets.
 */
const holds = (path: string, text: string) => {
  const all = unpacked(path)
  return spellings(text).some(spelling => all.includes(spelling))
}

/**
 * NFKC turns joined Arabic presentation forms back into plain letters, so a lam-alef ligature
 * compares equal to the two letters typed in a test. The invisible direction marks are removed
 * because they would break up an expected phrase.
 */
const readingOrder = (path: string) =>
  runSync('pdftotext', [path, '-'])
    .normalize('NFKC')
    .replace(/[\u200e\u200f\u202a-\u202e]/g, '')

/** Opens a document that a test has made. */
async function openMade(doc: PDFDocument, name: string, options?: SaveOptions): Promise<void> {
  // The options go straight to pdf-lib's save. The form tests use them to switch off its own pass
  // over field appearances, which would interfere with the state that they set up by hand.
  const path = join(bench.folder, name)
  writeFileSync(path, await doc.save(options))
  await bench.open(path)
}

/**
 * The saved form is read by pdf-lib and not by the editor, so a wrong value cannot be hidden by
 * the editor reading back its own mistake.
 */
const formIn = async (path: string) => (await PDFDocument.load(readFileSync(path))).getForm()

/**
 * This describes the document that is open in the bench. To see what a save really wrote, a test
 * has to open the saved file first.
 */
const textsOf = async (index = 0) => (await bench.call<PageContent>('content', index)).texts

test('an Arabic line with lam-alef is edited, saved and edited again', async () => {
  const path = join(bench.folder, 'arabic.pdf')
  await bench.print('<p dir="rtl" style="font: 20px Amiri">هذه الكلمات الأولى لا غير</p>', path)
  await bench.open(path)
  // The new text comes first and the text to be replaced second, the reverse of the old-to-new
  // pairs that editWords takes.
  expect(await bench.call('editWord', 'الآمال والأحلام', 'الكلمات')).toBeTruthy()
  const saved = await bench.save('arabic-saved.pdf')
  // An empty list goes with words that were really replaced. Where old words can only be hidden,
  // as in the scan test below, the list holds an entry.
  expect(saved.covered).toEqual([])
  expect(readingOrder(saved.path)).toContain('هذه الآمال والأحلام الأولى لا غير')
  expect(readingOrder(saved.path)).not.toContain('الكلمات')
  await bench.open(saved.path)
  expect(await textsOf()).toMatchObject([{ text: 'هذه الآمال والأحلام الأولى لا غير', rtl: true }])
  // This edit starts from the editor's own output, so the letters written by the first save must
  // be readable as text and open to change once more.
  expect(await bench.call('editWord', 'السلام', 'الآمال')).toBeTruthy()
  const again = await bench.save('arabic-again.pdf')
  expect(readingOrder(again.path)).toContain('هذه السلام والأحلام الأولى لا غير')
})

test('a corrected line keeps its place in its column, and single words keep their look', async () => {
  const path = join(bench.folder, 'column.pdf')
  await bench.print(
    `<body style="margin: 0 0 0 40px; width: 240px; font: 12px Arimo; text-align: justify">
      <h1 style="font-size: 16px; text-align: center">Sale agreement</h1>
      <p>The buyer <b>Mona Haddad</b> pays a price of 900 euros <small>(net)</small> to the seller.`,
    path,
  )
  await bench.open(path)
  const [title, line] = await textsOf()
  // Each change starts from the untouched file, so the results do not build on one another. The
  // file is saved under the new word, opened again, and the line with that word is returned as the
  // saved file has it.
  const changeTo = async (change: string, word: string) => {
    await bench.open(path)
    await bench.call('editWord', change, word)
    await bench.open((await bench.save(`${change}.pdf`)).path)
    return (await textsOf()).find(({ text }) => text.includes(change))!
  }
  const longer = await changeTo('Purchase', 'Sale')
  // The middles of the old and the new title are compared, not their edges, because a centred
  // title grows to both sides. With zero digits of precision they may differ by less than half a
  // unit.
  expect(longer.x + longer.w / 2 - title!.x - title!.w / 2).toBeCloseTo(0, 0)
  // One name is longer than the old one and the other shorter, so the justified line has to take
  // in its blanks once and to widen them once.
  for (const name of ['Monika Haddad', 'M. Haddad']) {
    const { x, w, text, parts } = await changeTo(name, 'Mona Haddad')
    // Both the left edge and the width must stay within one unit. The name is passed as the
    // message, so a failure tells which of the two it was.
    expect(Math.max(Math.abs(x - line!.x), Math.abs(w - line!.w)), name).toBeLessThan(1)
    // The text of a part is trimmed because a bold part may take in a blank beside the name. The
    // name has to be one part, still bold.
    expect(parts.map(({ from, to, bold }) => [text.slice(from, to).trim(), bold])).toContainEqual([
      name,
      true,
    ])
  }
})

test('a slanted name is corrected again, narrow titles stay together, and page numbers below each other', async () => {
  const path = join(bench.folder, 'contents.pdf')
  await bench.print(
    `<body style="margin: 0 40px; font: 12px Vazirmatn">
      <h1 style="font: 24px Arimo; letter-spacing: -.5px">Travel and Expenses</h1>
      <p style="font-family: Arimo">Purpose${'.'.repeat(60)}2</p>
      <p>Signed by <i>Nadia Rahman</i> on 12 March</p>`,
    path,
  )
  await bench.open(path)
  const [title, entry] = await textsOf()
  // The pattern is tied to the end of the line, so only the page number after the dots changes,
  // from 2 to 3, and the whole line serves as the key of the edit below.
  const number = entry!.text.replace(/2$/, '3')
  await bench.call('editWords', { Travel: 'Trips', [entry!.text]: number, '12 March': '9 May' })
  await bench.open((await bench.save('contents-saved.pdf')).path)
  const [, other, signed] = await textsOf()
  expect(title!.isJustified).toBe(false) // else its blanks would be widened
  // Page numbers stand below each other only if the right edge stays put, so x plus w is compared
  // and not x alone.
  expect(Math.abs(entry!.x + entry!.w - other!.x - other!.w)).toBeLessThan(1)
  expect(signed!.text).toBe('Signed by Nadia Rahman on 9 May')
  // Exactly one italic part means that the slanted name was neither split up nor set upright,
  // although the date in the same line was changed.
  expect(signed!.parts.filter(({ italic }) => italic)).toHaveLength(1)
  // The saved file is still open here, so the slanted name is corrected in a line that has already
  // been rewritten once.
  await bench.call('editWord', 'Mona Haddad', 'Nadia Rahman')
  expect(readingOrder((await bench.save('contents-again.pdf')).path)).toContain(
    'Signed by Mona Haddad on 9 May',
  )
})

/** Each is written into a line; a reader must find all its words, letter by letter. */
const CORRECTIONS = [
  'لا',
  'الله',
  'كاملًا',
  'اعتبارًا',
  'الهوية',
  'بالشريك',
  'المقاولات',
  'الآن',
  'ولإجراء',
  'لأنّه',
  'أجّر',
  'مترًا',
  'كتابةً',
  'مُحَمَّدٌ',
  'العلاج',
  'بيروت',
  '(الأولى)',
  'رقم 1,250 دينار',
  'شركة (Al Noor Ltd) للمقاولات',
  'المادة [7] كاملةً',
]

test.each(['Amiri', 'Noto Naskh Arabic', 'Vazirmatn', 'Arimo', 'DejaVu Sans', 'Aref Ruqaa'])(
  'corrected Arabic words in %s are found by other readers, and edited again',
  async face => {
    const path = join(bench.folder, 'words.pdf')
    const lines = CORRECTIONS.map((_none, i) => `<p dir="rtl">هذا بند${i}ب من العقد</p>`).join('')
    await bench.print(`<style>p { font: 9px '${face}'; margin: 0; height: 14px }</style>${lines}`, path)
    runSync('qpdf', ['--check', path])
    await bench.open(path)
    await bench.call('editWords', Object.fromEntries(CORRECTIONS.map((text, i) => [`بند${i}ب`, text])))
    const saved = await bench.save('words-saved.pdf')
    expect(saved.covered).toEqual([])
    const expected = CORRECTIONS.map(text => `هذا ${text} من العقد`)
    // Words are runs of letters with their marks, or digits with commas, so 1,250 stays whole and
    // brackets are left out. Sorting makes the comparison independent of the order in which a
    // reader puts mixed Arabic and Latin runs.
    const words = (text: string) => text.match(/[\p{L}\p{M}]+|[\d,]+/gu)?.sort()
    // This drops the vowel signs and other combining marks first, so that only the base letters
    // are compared.
    const bare = (text: string) => words(text.replace(/\p{M}/gu, ''))
    const typed = expected.join(' ')
    for (const mode of ['-nopgbrk', '-layout'])
      expect(words(runSync('pdftotext', [mode, saved.path, '-'])), mode).toEqual(words(typed))
    // In this mode it prints a mark at a word's end ahead of the word, whatever the file.
    expect(bare(runSync('pdftotext', ['-raw', saved.path, '-'])), '-raw').toEqual(bare(typed))
    await bench.open(saved.path)
    // The same words are now asked of the renderer's own text layer, since it may put letters
    // together differently from pdftotext.
    expect(words(await bench.call<string>('textByRenderer', 0)), 'pdf.js').toEqual(words(typed))
    // Unlike the sorted comparisons above, this one is exact: every line with its order, brackets
    // and marks, as the editor reads them back.
    expect((await textsOf()).map(({ text }) => text)).toEqual(expected)
    // Sizes are rounded to one decimal, so that tiny differences in arithmetic do not count. A
    // later edit of a short word must leave the size of each line as it was, or repeated edits
    // would slowly shrink or enlarge the text.
    const sizes = async () => (await textsOf()).map(({ size }) => size.toFixed(1))
    const before = await sizes()
    await bench.call('editWord', 'هذه', 'هذا')
    await bench.open((await bench.save('words-again.pdf')).path)
    expect(await sizes()).toEqual(before)
  },
)

test('lines under words, colours behind them and links go where their words go', async () => {
  const path = join(bench.folder, 'marked.pdf')
  const lines = [
    'Read the <a href="https://example.org/terms">general terms</a> first.',
    'It costs <s>1,200</s> <u>1,150 JOD</u> a year.',
    'A <mark>marked phrase</mark> stands here.',
    'Write to <a href="https://example.org/us">our office</a>.',
  ]
  await bench.print(lines.map(line => `<p style="font: 14px Arimo">${line}</p>`).join(''), path)
  const marked = async () =>
    (await textsOf()).map(({ text, parts }) =>
      parts.map(({ from, to, under, isStruck, ground, links }) => {
        // The under value is compared with undefined, so even a zero would count as a line under
        // the words. The others count when they are truthy. A part then reads, for example, as
        // 1,150 JOD followed by under.
        const kinds = { under: under !== undefined, isStruck, ground, link: links }
        return [text.slice(from, to), ...Object.entries(kinds).flatMap(([kind, has]) => (has ? kind : []))]
      }),
    )
  await bench.open(path)
  const before = await marked()
  expect(before).toEqual([
    [['general terms', 'under', 'link']],
    [
      ['1,200', 'isStruck'],
      ['1,150 JOD', 'under'],
    ],
    [['marked phrase', 'ground']],
    [['our office', 'under', 'link']],
  ])
  // The first three edits lengthen what stands before the marked words and so push them to the
  // right. The fourth empties the words of a link, which leaves nothing for it to stand on.
  await bench.call('editWords', {
    'Read the': 'Before you sign, read the',
    'It costs': 'From the first of May on, it costs',
    'A marked': 'One more marked',
    'our office': '',
  })
  const saved = await bench.save('marked-saved.pdf')
  await bench.open(saved.path)
  // The first three lines must have the same marks on the same words as before, and the fourth no
  // marked part at all.
  expect(await marked()).toEqual([...before.slice(0, 3), []])
  expect(holds(saved.path, 'example.org/us')).toBe(false) // a link without words
})

test("a colleague's highlight stays on its words", async () => {
  const doc = await PDFDocument.create()
  const font = await doc.embedFont(StandardFonts.Helvetica)
  const page = doc.addPage([400, 300])
  page.drawText('Please check the fee here', { x: 40, y: 200, size: 12, font })
  // The edges of the highlight are measured with the font itself: the line starts at 40, and the
  // width of the text up to "the fee" and through its end is added to that.
  const [from, to] = ['Please check ', 'Please check the fee'].map(
    text => 40 + font.widthOfTextAtSize(text, 12),
  )
  const highlight = {
    Type: 'Annot',
    Subtype: 'Highlight',
    Rect: [from! - 2, 195, to! + 2, 212],
    QuadPoints: [from!, 210, to!, 210, from!, 197, to!, 197],
    C: [1, 1, 0],
    Contents: PDFString.of('Too much?'),
    F: 4,
  }
  // A page lists its annotations as an array, and the highlight is registered so that the array
  // can hold a reference to it.
  page.node.set(PDFName.of('Annots'), doc.context.obj([doc.context.register(doc.context.obj(highlight))]))
  const path = join(bench.folder, 'highlight.pdf')
  writeFileSync(path, await doc.save())
  const highlighted = async () => {
    // The cast states that the page has a single line of text. A highlight shows up in the same
    // links property of a part as a web link does.
    const [{ text, parts }] = (await textsOf()) as [PageContent['texts'][number]]
    return parts.filter(({ links }) => links).map(({ from, to }) => text.slice(from, to))
  }
  await bench.open(path)
  expect(await highlighted()).toEqual(['the fee'])
  // The longer beginning moves "the fee" to the right, so the highlight passes only if it moves
  // along.
  await bench.call('editWord', 'Would you kindly check', 'Please check')
  await bench.open((await bench.save('highlight-saved.pdf')).path)
  expect(await highlighted()).toEqual(['the fee'])
})

test('what was written on a line of strokes is corrected, and they stay uncovered', async () => {
  const doc = await PDFDocument.create()
  const page = doc.addPage([400, 300])
  const font = await doc.embedFont(StandardFonts.Helvetica)
  page.drawText('Place: ____________ Date: ____/____/____', { x: 50, y: 200, size: 12, font })
  // The word is drawn by a call of its own on the same baseline, over the first row of strokes, so
  // the strokes and the word are separate pieces of text in the file.
  page.drawText('Amman', { x: 103.34, y: 200, size: 12, font })
  await openMade(doc, 'strokes.pdf')
  // The strokes after "Place:" are left out of its text because they are a line to write on, while
  // those in the date, broken up by slashes, stay part of theirs.
  expect((await textsOf()).map(({ text }) => text)).toEqual(['Place:', 'Date: ____/____/____', 'Amman'])
  await bench.call('editWord', 'Irbid', 'Amman')
  const saved = await bench.save('strokes-saved.pdf')
  expect(saved.covered).toEqual([])
  // The string with the strokes has to survive in one piece. Rewriting that line, or cutting a gap
  // into it for the new word, would fail here.
  expect(holds(saved.path, 'Place: ____________ Date: ____/____/____')).toBe(true)
  expect(holds(saved.path, 'Amman')).toBe(false)
})

test('white words that grow stay on the dark box that they stand on', async () => {
  const doc = await PDFDocument.create()
  const page = doc.addPage([400, 300])
  const font = await doc.embedFont(StandardFonts.Helvetica)
  // The path runs downwards from its anchor at 150, 200, so the box reaches from 150 to 270 across
  // and from 200 down to 170. The limits at the end of the test are these two sides.
  page.drawSvgPath('M 10 0 H 110 Q 120 0 120 10 V 30 H 0 V 10 Q 0 0 10 0', {
    x: 150,
    y: 200,
    color: rgb(0.7, 0.1, 0.1),
  })
  page.drawText('Foundation', { x: 181, y: 181, size: 12, font, color: rgb(1, 1, 1) })
  await openMade(doc, 'box.pdf')
  await bench.call('editWord', 'Foundation for all of them', 'Foundation')
  const words = runSync('pdftotext', ['-bbox', (await bench.save('box-saved.pdf')).path, '-'])
  const edges = [...words.matchAll(/xMin="([\d.]+)".*xMax="([\d.]+)"/g)].flatMap(([, from, to]) => [
    +from!,
    +to!,
  ])
  // Five words with two edges each make ten numbers. Without this count, a missing word would not
  // be noticed by the check of the outermost edges.
  expect(edges).toHaveLength(10)
  expect([Math.min(...edges) > 150, Math.max(...edges) < 270]).toEqual([true, true])
})

test('replaced text is nowhere in the file, wherever it stood', async () => {
  const doc = await PDFDocument.create()
  const page = doc.addPage([400, 300])
  const font = await doc.embedFont(StandardFonts.Helvetica)
  page.drawText('Total Zanzibar 42', { x: 40, y: 200, size: 20, font })
  page.drawText('Stays here', { x: 40, y: 150, size: 20, font })
  const { context } = doc
  // The same words once more, as a reader for the blind would say them.
  const held = context.obj({ ActualText: PDFString.of('Total Zanzibar 42'), MCID: 0 })
  // The name P0 ties the property list to the /Span /P0 BDC operator that is put around the page's
  // content below.
  page.node.Resources()!.set(PDFName.of('Properties'), context.obj({ P0: held }))
  const [contents] = (page.node.Contents() as PDFArray).asArray()
  const around = (text: string) => context.register(context.stream(text))
  // The drawn text is enclosed by two small streams, one that opens the marked span and one that
  // closes it. The line breaks in them keep their operators apart from the content between.
  page.node.set(PDFName.of('Contents'), context.obj([around('/Span /P0 BDC\n'), contents!, around('\nEMC')]))
  page.node.set(PDFName.of('StructParents'), context.obj(0))
  // The root and its element point at each other, so a reference is reserved for the root first
  // and its object is assigned once the element exists.
  const root = context.nextRef()
  const element = context.register(
    context.obj({ Type: 'StructElem', S: 'P', P: root, K: 0, Alt: PDFString.of('Total Zanzibar 42') }),
  )
  // The page's StructParents value of 0 is the key in this tree, and the MCID of 0 is the position
  // in the array found there. Together they lead from the marked words to their element.
  context.assign(root, context.obj({ K: element, ParentTree: { Nums: [0, [element]] } }))
  doc.catalog.set(PDFName.of('StructTreeRoot'), root)
  // The outline and its bookmark also refer to each other, hence two references reserved ahead of
  // their objects.
  const [outlines, bookmark] = [context.nextRef(), context.nextRef()]
  const title = PDFString.of('1. Total Zanzibar 42')
  context.assign(
    bookmark,
    context.obj({ Title: title, Parent: outlines, Dest: [page.ref, 'XYZ', 0, 230, null] }),
  )
  context.assign(outlines, context.obj({ First: bookmark, Last: bookmark, Count: 1 }))
  doc.catalog.set(PDFName.of('Outlines'), outlines)
  const metadata = '<x><dc:title><rdf:li>Total Zanzibar 42</rdf:li></dc:title></x>'
  // The helper for content streams serves here, too, because the metadata is also a registered
  // stream.
  doc.catalog.set(PDFName.of('Metadata'), around(metadata))
  doc.setTitle('Total Zanzibar 42')
  doc.setSubject('A letter to Zanzibar')
  const path = join(bench.folder, 'secret.pdf')
  writeFileSync(path, await doc.save())
  // The word must be found before the edit. Otherwise the check at the end, that it is nowhere,
  // would pass even if the search could not see it.
  expect(holds(path, 'Zanzibar')).toBe(true)

  await bench.open(path)
  await bench.call('editWord', 'Berlin', 'Zanzibar')
  const saved = await bench.save('secret-saved.pdf')
  expect(saved.covered).toEqual([])
  expect(readingOrder(saved.path)).toMatch(/Total Berlin 42\s+Stays here/)
  // This covers the page, the spoken text, the structure element, the bookmark, the metadata and
  // the document's title and subject. The subject holds only the one word and not the whole line.
  expect(holds(saved.path, 'Zanzibar')).toBe(false)
  // A bookmark that only contains the line keeps its own number, so just the word inside it is
  // exchanged.
  expect(holds(saved.path, '1. Total Berlin 42')).toBe(true)
})

test('a value that a form was filled with is corrected on the page and in its field', async () => {
  const doc = await PDFDocument.create()
  const page = doc.addPage([400, 300])
  const font = await doc.embedFont(StandardFonts.Helvetica)
  page.drawText('Name', { x: 40, y: 205, size: 12, font })
  const field = doc.getForm().createTextField('name')
  field.setText('Zanzibar')
  field.acroField.dict.set(PDFName.of('DV'), PDFHexString.fromText('Zanzibar')) // what "Reset" brings back
  field.addToPage(page, { x: 90, y: 200, width: 200, height: 20 })
  await openMade(doc, 'form.pdf')
  await bench.call('editWord', 'محمد', 'Zanzibar')
  const saved = await bench.save('form-saved.pdf')
  expect(holds(saved.path, 'Zanzibar')).toBe(false)
  const form = await formIn(saved.path)
  expect(form.getTextField('name').getText()).toBe('محمد')
  await bench.open(saved.path)
  expect((await textsOf()).map(({ text }) => text)).toEqual(['Name', 'محمد'])
})

// The first case has a value without a drawn appearance of it, and the second a drawn text without
// a value. In both, the editor sees one text and has to put the answer into the field.
test.each([
  ['a value that the renderer writes itself reads as it was typed', 'عمّان', true, 'عمّان الغربية'],
  ['a hint in an empty field goes for what is written there', 'DD.MM.YYYY', false, '14.03.1988'],
])('%s', async (_name, shown, isValue, answer) => {
  const doc = await PDFDocument.create()
  const form = doc.getForm()
  const field = form.createTextField('answer')
  // A hint is made by filling the field and having it drawn, after which its value is deleted
  // below. What was drawn stays, and the field itself counts as empty.
  if (!isValue) field.setText(shown)
  field.addToPage(doc.addPage([400, 300]), { x: 90, y: 200, width: 200, height: 20 })
  form.updateFieldAppearances()
  // The Arabic value is set in the dictionary only after the appearances were drawn. The
  // appearance is therefore still that of an empty field, and the flag set below asks the renderer
  // to draw the value itself.
  if (isValue) field.acroField.dict.set(PDFName.of('V'), PDFHexString.fromText(shown))
  else field.acroField.dict.delete(PDFName.of('V'))
  if (isValue) form.acroForm.dict.set(PDFName.of('NeedAppearances'), PDFBool.True)
  await openMade(doc, 'answer.pdf', { updateFieldAppearances: false })
  expect((await textsOf()).map(({ text }) => text)).toEqual([shown])
  await bench.call('editWord', answer, shown)
  const saved = await bench.save('answer-saved.pdf')
  const filled = await formIn(saved.path)
  expect(filled.getTextField('answer').getText()).toBe(answer)
  expect(readingOrder(saved.path).trim()).toBe(answer)
})

// Each case adds its own fields. The boolean tells whether the saved form is expected to bring its
// own appearances, so that the request to draw them can be dropped.
test.each<[string, boolean, (form: PDFForm, page: PDFPage) => void]>([
  ['asks its readers to draw its values', true, () => undefined],
  [
    'asks them to draw an open list, too',
    true,
    (form, page) => {
      const list = form.createOptionList('list')
      list.setOptions(['One', 'Two'])
      list.select('One')
      list.addToPage(page, { x: 90, y: 100, width: 200, height: 60 })
    },
  ],
  [
    'asks them to draw buttons, too',
    true,
    (form, page) => {
      const signs = form.createCheckBox('signs')
      signs.addToPage(page, { x: 90, y: 100, width: 20, height: 20 })
      signs.check()
      const send = form.createButton('send')
      send.addToPage('Send', page, { x: 90, y: 50, width: 80, height: 20 })
      // Without their appearances, the checkbox and the button show nothing of their own, so
      // dropping the request is right only if they are drawn, too.
      for (const { acroField } of [signs, send]) acroField.getWidgets()[0]!.dict.delete(PDFName.of('AP'))
    },
  ],
  [
    'has to go on asking them',
    false,
    (form, page) => {
      const field = form.createTextField('rich')
      field.setText('rich')
      field.addToPage(page, { x: 90, y: 100, width: 200, height: 20 })
      // The field has a rich text value and no appearance. For this form the request has to stay,
      // since its readers are still needed to draw that field.
      field.acroField.dict.set(PDFName.of('RV'), PDFString.of('<b>rich</b>'))
      field.acroField.getWidgets()[0]!.dict.delete(PDFName.of('AP'))
    },
  ],
])('whatever a value is corrected to is kept in a form that %s', async (_name, isDrawn, add) => {
  const doc = await PDFDocument.create()
  const page = doc.addPage([400, 400])
  const form = doc.getForm()
  const club = form.createDropdown('club')
  club.setOptions(['None', 'Red'])
  club.select('None')
  club.addToPage(page, { x: 90, y: 300, width: 200, height: 20 })
  const notes = form.createTextField('notes')
  notes.enableMultiline()
  notes.setText('First\nSecond')
  notes.addToPage(page, { x: 90, y: 200, width: 200, height: 60 })
  form.updateFieldAppearances()
  add(form, page)
  const [shown] = notes.acroField.getWidgets()
  // The notes get an empty appearance while their value stays. This must come after
  // updateFieldAppearances, which could otherwise draw them again, and it means that only the
  // value tells what the page should show.
  shown!.setNormalAppearance(doc.context.register(doc.context.formXObject([])))
  form.acroForm.dict.set(PDFName.of('NeedAppearances'), PDFBool.True)
  await openMade(doc, 'asking.pdf', { updateFieldAppearances: false })
  // Rowing is not among the options of the dropdown, yet it has to be kept as the selected one. Of
  // the notes only the first line changes.
  await bench.call('editWords', { None: 'Rowing', First: 'أولا' })
  const saved = await bench.save('asking-saved.pdf')
  const filled = await formIn(saved.path)
  expect(filled.getTextField('notes').getText()).toBe('أولا\nSecond')
  expect(filled.getDropdown('club').getSelected()).toEqual(['Rowing'])
  expect(filled.acroForm.dict.has(PDFName.of('NeedAppearances'))).toBe(!isDrawn)
  // Where the request stays, the appearances are left to the reader, so the checks below do not
  // apply.
  if (!isDrawn) return
  for (const field of filled.getFields()) {
    expect(field.acroField.getWidgets()[0]!.dict.has(PDFName.of('AP'))).toBe(true)
    if (field instanceof PDFCheckBox) expect(field.isChecked()).toBe(true)
  }
  const read = readingOrder(saved.path)
  // Splitting at a text that occurs once gives two pieces. One piece would mean that it is
  // missing, three that it was drawn twice, for instance in the field and again on the page.
  for (const text of ['Rowing', 'أولا', 'Second']) expect(read.split(text)).toHaveLength(2)
  expect(read).not.toMatch(/None|First/)
})

test('a value that stands in several places is corrected in all, as large as it was written', async () => {
  const doc = await PDFDocument.create()
  const field = doc.getForm().createTextField('name')
  field.setText('Zanzibar')
  // One field is shown on two pages, in a wide and a narrow box, so a single edit has to redraw
  // both.
  for (const width of [300, 90])
    field.addToPage(doc.addPage([400, 300]), { x: 50, y: 200, width, height: 20 })
  await openMade(doc, 'places.pdf')
  await bench.call('editWord', 'Berlin', 'Zanzibar')
  const saved = await bench.save('places-saved.pdf')
  expect(holds(saved.path, 'Zanzibar')).toBe(false)
  const words = runSync('pdftotext', ['-bbox', saved.path, '-']).matchAll(
    /xMin="(.*?)".*xMax="(.*?)".*>Berlin</g,
  )
  const [wide, narrow, ...others] = [...words].map(([, from, to]) => Number(to) - Number(from))
  // The word is the same in both places, so equal widths mean equal sizes. They may differ by less
  // than 0.05.
  expect(narrow).toBeCloseTo(wide!, 1)
  expect(others).toEqual([])
})

test.each([
  ['words far apart', 'Ali      Cairo', false, { Ali: 'Omar' }, 'Omar      Cairo'],
  ['all parts of a value', 'Ali      Cairo', false, { Ali: 'Omar', Cairo: 'Tunis' }, 'Omar      Tunis'],
  [
    'a line that breaks elsewhere there',
    'Ali Ben Salah, 14 Harbour Road\nTunis',
    true,
    { 'Ali Ben Salah': 'Omar' },
    'Omar, 14 Harbour Road\nTunis',
  ],
])('wherever a value shows, it is as it was corrected: %s', async (_name, old, hasLines, changes, wanted) => {
  const doc = await PDFDocument.create()
  const field = doc.getForm().createTextField('name')
  if (hasLines) field.enableMultiline()
  field.setText(old)
  // In the third case, the first line is about 171 units long at size 12. It fits into the box of
  // 300 but breaks in the one of 110, so the lines on the two pages differ while the value is the
  // same.
  for (const width of [300, 110])
    field.addToPage(doc.addPage([400, 300]), { x: 50, y: 200, width, height: hasLines ? 70 : 20 })
  field.setFontSize(12)
  await openMade(doc, 'parts.pdf')
  await bench.call('editWords', changes)
  const saved = await bench.save('parts-saved.pdf')
  const form = await formIn(saved.path)
  expect(form.getTextField('name').getText()).toBe(wanted)
  const words = wanted.split(/\s+/)
  // The output of pdftotext has a form feed at the end of each page, so the first two pieces are
  // the two pages.
  const [wide, narrow] = readingOrder(saved.path).split('\f')
  // Splitting at any blank ignores where the lines break. The words and their order have to be
  // those of the wanted value on both pages.
  expect([wide, narrow].map(page => page!.trim().split(/\s+/))).toEqual([words, words])
  expect(holds(saved.path, 'Ali')).toBe(false)
})

test('of lines that are alike, the one that was touched is corrected', async () => {
  const doc = await PDFDocument.create()
  const field = doc.getForm().createTextField('hours')
  field.enableMultiline()
  field.setText('08:00\n08:00\n08:00')
  field.addToPage(doc.addPage([400, 300]), { x: 50, y: 200, width: 200, height: 70 })
  await openMade(doc, 'alike.pdf')
  // The text to be replaced would fit all three lines, so the line is named by its page and the id
  // of its text. Index 1 is the middle one.
  await bench.call('editLine', 0, (await textsOf())[1]!.id, '09:30')
  const saved = await bench.save('alike-saved.pdf')
  const form = await formIn(saved.path)
  expect(form.getTextField('hours').getText()).toBe('08:00\n09:30\n08:00')
})

/** A page with a field of ten boxes, one for each letter. */
async function letterBoxes(value?: string) {
  const doc = await PDFDocument.create()
  const page = doc.addPage([400, 300])
  const field = doc.getForm().createTextField('account')
  // The letter boxes divide the width of the field by this number: 200 by 10 gives 20 units each.
  // Box i thus starts at 100 plus 20 times i, which inkedBoxes and the tests below rely on.
  field.setMaxLength(10)
  if (value) field.setText(value)
  field.enableCombing()
  // The background is named as undefined so that pdf-lib does not fill the field with its default
  // colour, which could hide digits drawn on the page itself.
  field.addToPage(page, { x: 100, y: 200, width: 200, height: 20, backgroundColor: undefined })
  return { doc, page, font: await doc.embedFont(StandardFonts.Helvetica) }
}

/**
 * The page is 300 high and the field reaches from 200 to 220, which is 80 to 100 from the top. In
 * each box a square of 12 by 12 pixels is searched, starting 4 pixels in from the left and the
 * top, so that borders between boxes do not count as ink.
 */
async function inkedBoxes(path: string): Promise<number[]> {
  const [drawing] = await drawPages(path)
  const isInked = (box: number) =>
    Array.from({ length: 12 * 12 }, (_none, i) => [104 + 20 * box + (i % 12), 84 + Math.floor(i / 12)]).some(
      ([x, y]) => drawing!.gray[y! * drawing!.width + x!]! < 128,
    )
  return [...Array(10).keys()].filter(isInked)
}

test.each([
  ['a value', true],
  ['a text on the page', false],
])('in a field with a box for each letter, %s is corrected in the boxes', async (_name, isValue) => {
  const { doc, page, font } = await letterBoxes(isValue ? '1234567890' : undefined)
  // Digits on the page are drawn one by one, 20 units apart, so that each falls into its own box.
  // The two blanks in the middle leave boxes 3 and 4 empty, and still all of it has to be read as
  // one text.
  if (!isValue)
    for (const [i, digit] of [...'123  67890'].entries())
      page.drawText(digit, { x: 107 + 20 * i, y: 206, size: 12, font })
  await openMade(doc, `boxes-${isValue}.pdf`)
  const old = isValue ? '1234567890' : '123  67890'
  expect((await textsOf()).map(({ text }) => text)).toEqual([old])
  await bench.call('editWord', '98765', old)
  const saved = await bench.save(`boxes-${isValue}-saved.pdf`)
  // Five digits fill the first five boxes. Any ink in boxes 5 to 9 would be left over from the old
  // number.
  expect(await inkedBoxes(saved.path)).toEqual([0, 1, 2, 3, 4])
})

test('an Arabic name in letter boxes is one text when its file is opened again, and stays at their right end', async () => {
  const { doc } = await letterBoxes()
  await openMade(doc, 'boxes-name.pdf')
  await bench.call('fill', 'محمد علي')
  const filled = await bench.save('boxes-name-filled.pdf')
  // The name has eight characters with its blank, so it takes boxes 2 to 9 from the right end: the
  // first word in 9 to 6, the blank in 5 and the second word in 4 to 2.
  expect(await inkedBoxes(filled.path)).toEqual([2, 3, 4, 6, 7, 8, 9])
  await bench.open(filled.path)
  expect((await textsOf()).map(({ text }) => text)).toEqual(['محمد علي'])
  await bench.call('editWord', 'عمر', 'محمد علي')
  const saved = await bench.save('boxes-name-saved.pdf')
  // Three letters at the right end take boxes 9, 8 and 7. Starting where the longer name ended on
  // the left would give other boxes.
  expect(await inkedBoxes(saved.path)).toEqual([7, 8, 9])
})

/**
 * The tests stretch this picture to whatever rectangle they need: a rule and a letter of a scan,
 * or a bar over words.
 */
const BLACK_DOT =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAAAAAA6fptVAAAACklEQVR4nGNgAAAAAgABSK+kcQAAAABJRU5ErkJggg=='

// The first case hides the words by a text mode set ahead of the page's content, the second by
// drawing them with zero opacity. The visible letters belong to the picture, so replacing text
// cannot remove them.
test.each([
  ['unpainted', '3 Tr\n', 1],
  ['transparent', '', 0],
])(
  '%s words of a scan can only be covered, which is counted and leaves its rules',
  async (kind, mode, opacity) => {
    const doc = await PDFDocument.create()
    const page = doc.addPage([400, 300])
    const black = await doc.embedPng(BLACK_DOT)
    // The rule crosses the hidden word, which reaches from 40 to about 118 at this size. Covering
    // the word as one plain rectangle would therefore cut the rule.
    page.drawImage(black, { x: 105, y: 150, width: 1, height: 100 })
    page.drawImage(black, { x: 112, y: 201, width: 6, height: 12 }) // a letter
    const font = await doc.embedFont(StandardFonts.Helvetica)
    page.drawText('Zanzibar', { x: 40, y: 200, size: 20, font, opacity })
    const [contents] = (page.node.Contents() as PDFArray).asArray()
    const invisible = doc.context.register(doc.context.stream(mode))
    // The streams of a page are read as one, so a text mode set in the first still holds when the
    // second draws its words.
    page.node.set(PDFName.of('Contents'), doc.context.obj([invisible, contents!]))
    await openMade(doc, `scan-${kind}.pdf`)
    await bench.call('editWord', 'Berlin')
    const { path: saved, covered } = await bench.save(`scan-${kind}-saved.pdf`)
    expect(covered).toEqual([0])
    const [drawing] = await drawPages(saved)
    // The coordinates are those of the page, counted from the bottom, while rows of pixels count
    // from the top, hence 300 minus y.
    const isDark = (x: number, y: number) => drawing!.gray[(300 - y) * drawing!.width + x]! < 128
    // These 90 pixels go from 155 to 244, inside the rule's 150 to 250, so its ends do not disturb
    // the result. The point at 115, 207 lies in the drawn letter, which has to be gone.
    const rule = Array.from({ length: 90 }, (_none, i) => isDark(105, 155 + i))
    expect([rule.every(Boolean), isDark(115, 207)]).toEqual([true, false])
  },
)

test('a thin letter that the file draws itself, as a minus, is seen wherever it stands between the pixels', async () => {
  const doc = await PDFDocument.create()
  const { context } = doc
  const page = doc.addPage([100, 100])
  // The bar is 66 thousandths high, about 0.7 of a pixel at size 11. Between two rows of pixels it
  // is spread over both and looks paler than it is.
  const minus = context.register(context.stream('564 0 30 220 534 286 d1 30 220 504 66 re f'))
  const font = context.obj({
    ...{ Type: 'Font', Subtype: 'Type3', FontBBox: [0, 0, 999, 999], FontMatrix: [0.001, 0, 0, 0.001, 0, 0] },
    ...{ FirstChar: 45, LastChar: 45, Widths: [564], CharProcs: { minus } },
    Encoding: { Type: 'Encoding', Differences: [45, 'minus'] },
  })
  page.node.setFontDictionary(PDFName.of('F'), context.register(font))
  // The fractions 0, .25, .5 and .75 put the bar at different places between two rows of pixels.
  const heights = [10, 20.25, 30.5, 40.75]
  const drawn = heights.map(y => `BT /F 11 Tf 20 ${y} Td (-) Tj ET`).join(' ')
  page.node.set(PDFName.of('Contents'), context.register(context.stream(drawn)))
  await openMade(doc, 'minus.pdf')
  // Each place is 8 pixels high and ends at the baseline, counted from the top of a page 100 high.
  // The bar starts about 2.4 above the baseline and so lies inside it.
  const places = heights.map(y => ({ x: 22, y: 92 - Math.floor(y), w: 3, h: 8 }))
  // The largest value belongs to the palest of the four bars, so if that one is dark enough, the
  // others are, too.
  expect(Math.max(...(await bench.call<number[]>('darkest', 0, places)))).toBeLessThan(190)
})

test('stamps stand where they were put, on pages turned every way and cut by an offset box', async () => {
  const place = { x: 30, y: 50, w: 80, h: 40 }
  const black =
    'data:image/svg+xml;utf8,<svg xmlns="http://www.w3.org/2000/svg" width="80" height="40"><rect width="80" height="40"/></svg>'
  const doc = await PDFDocument.create()
  for (const rotation of [0, 90, 180, 270]) {
    const page = doc.addPage([500, 700])
    // The visible part is 300 by 400 and starts away from the page's corner, so a stamp placed
    // from the corner of the full page would land elsewhere.
    page.setCropBox(60, 110, 300, 400)
    page.node.set(PDFName.of('Rotate'), doc.context.obj(rotation))
  }
  await openMade(doc, 'turned.pdf')
  await bench.call('clear')
  for (let index = 0; index < 4; index++) await bench.call('stamp', index, place, black)
  const drawings = await drawPages((await bench.save('turned-saved.pdf')).path)
  // Left, top, right and bottom are 30, 50, 110 and 90 for each page, because the place is meant
  // as the page is seen after turning.
  const wanted = [place.x, place.y, place.x + place.w, place.y + place.h]
  for (const drawing of drawings) {
    const seen = darkBox(drawing)
    expect(seen.map((edge, i) => Math.abs(edge - wanted[i]!) <= 1)).toEqual([true, true, true, true])
  }
  // With no drawings at all, the loop above would check nothing and still pass.
  expect(drawings).toHaveLength(4)
})

test('words under a black picture are still in the file, which is counted', async () => {
  const doc = await PDFDocument.create()
  const font = await doc.embedFont(StandardFonts.Helvetica)
  doc.addPage([400, 300]).drawText('Paid by Zanzibar', { x: 40, y: 200, size: 12, font })
  await openMade(doc, 'bar.pdf')
  const coveredAt = async (y: number) => {
    // Clearing first removes the bar of the previous call, so the second answer depends on its own
    // bar alone.
    await bench.call('clear')
    await bench.call('stamp', 0, { x: 82, y, w: 60, h: 16 }, `data:image/png;base64,${BLACK_DOT}`)
    return (await bench.save('bar-saved.pdf')).covered
  }
  // The words stand on a baseline 100 from the top. A bar from 88 to 104 lies over them, while one
  // from 150 to 166 misses them and nothing is counted.
  expect([await coveredAt(88), await coveredAt(150)]).toEqual([[0], []])
})

test('what is put on a page lies over what was put there before, and only that counts as hidden', async () => {
  const path = join(bench.folder, 'stack.pdf')
  await bench.print('<p>Page', path)
  await bench.open(path)
  const place = { x: 100, y: 100, w: 100, h: 60 }
  // The steps are functions, so nothing is put on the page until they are called, and the same two
  // can run in either order.
  const put = [
    () => bench.call('stamp', 0, place, `data:image/png;base64,${BLACK_DOT}`),
    () => bench.call('write', 0, place, 'MMM'),
  ]
  const after = async (steps: typeof put) => {
    await bench.call('clear')
    for (const step of steps) await step()
    const { path, covered } = await bench.save('stack-saved.pdf')
    const [{ gray, width }] = (await drawPages(path)) as [Drawing]
    // The sample is 20 by 30 pixels in the middle of the place, away from its edges.
    const shown = Array.from({ length: 20 * 30 }, (_none, i) => [140 + (i % 20), 115 + Math.floor(i / 20)])
    return { covered, lightest: Math.max(...shown.map(([x, y]) => gray[y! * width + x!]!)) }
  }
  // The reversed list is a copy, so the order of put itself stays as it is.
  const [over, under] = [await after(put), await after(put.toReversed())]
  // A single light pixel shows that the writing lies on top. In the other order, even the lightest
  // pixel has to be dark, so nothing of the writing shows through.
  expect(over.lightest).toBeGreaterThan(200)
  expect(under.lightest).toBeLessThan(50)
  // Text over a picture hides no words, so nothing is counted. A picture over text does, and the
  // page is reported.
  expect([over.covered, under.covered]).toEqual([[], [0]])
})

/** Left, top, right and bottom of what is dark. */
function darkBox({ width, gray }: Drawing): number[] {
  // The start values are the wrong way round on purpose, so that the first dark pixel replaces all
  // four. On a page without any, they are returned as they are and match no real place.
  let [left, top, right, bottom] = [width, gray.length, 0, 0]
  for (const [i, value] of gray.entries()) {
    if (value > 128) continue
    const [x, y] = [i % width, Math.floor(i / width)]
    left = Math.min(left, x)
    // Right and bottom lie one past the last dark pixel: columns 30 to 109 give 30 and 110, so the
    // difference is the width.
    right = Math.max(right, x + 1)
    top = Math.min(top, y)
    bottom = Math.max(bottom, y + 1)
  }
  return [left, top, right, bottom]
}

/** Small ones of every sort: damaged, encrypted, turned, with forms, old fonts and other scripts. */
const SAMPLE = [
  'ArabicCIDTrueType.pdf',
  'tracemonkey_a11y.pdf',
  'alphatrans.pdf',
  '90ms_rksj_h_sample.pdf',
  'GHOSTSCRIPT-698804-1-fuzzed.pdf',
  'empty_protected.pdf',
]

// The test needs the folder of other programs' files and is skipped where that does not exist.
test.skipIf(!existsSync(FILES))(
  'a corrected line looks as large as a font drew it that fills its size less',
  async () => {
    await bench.open(join(FILES, 'issue11913.pdf'))
    const sizeOf = async (word: string) => (await textsOf()).find(({ text }) => text.includes(word))!.size
    const size = await sizeOf('delivered')
    await bench.call('editWord', 'handed down', 'delivered')
    await bench.open((await bench.save('judgment.pdf')).path)
    // The size is read from the saved file and compared with that of the old line. The ratio has
    // to lie within 0.05 of 0.85, so writing the new words at the old nominal size would fail.
    expect((await sizeOf('handed down')) / size).toBeCloseTo(0.85, 1)
  },
)

test.skipIf(!existsSync(FILES))(
  'files of other programs look as before, but for the edited word',
  async () => {
    const outcomes = []
    // The files are tried one after another because they share one bench.
    for (const name of SAMPLE) outcomes.push(await tryFile(bench, name, 5))
    // The whole outcomes are compared with an empty list, so a failure prints the entries
    // concerned and not just their number.
    expect(outcomes.filter(({ outcome }) => outcome === 'differs' || outcome === 'failed')).toEqual([])
    // Outcomes other than these are let through above, so at least three of the six files must
    // really have been edited and found the same.
    expect(outcomes.filter(({ outcome }) => outcome === 'same').length).toBeGreaterThanOrEqual(3)
  },
)
