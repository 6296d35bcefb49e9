/*
 * Checks what happens to a document when its pages are deleted, moved, copied, inserted, turned or
 * merged with those of others. Small files are built in memory, handed as bytes to an operation,
 * and the bytes that come back are opened again, so that only what was really written counts.
 * Helpers then tell each page by its word and width, each bookmark by the place it leads to, and
 * leftovers by searching the text of all the objects. Most operations also give a map from the old
 * places of pages to the new ones, which is compared too.
 */
import {
  PDFArray,
  PDFDict,
  PDFDocument,
  PDFHexString,
  PDFName,
  PDFNull,
  PDFRef,
  PDFString,
  StandardFonts,
} from '@cantoo/pdf-lib'
import { expect, test } from 'vitest'
import { contentText } from './content'
import { boxOf, openDocument, pagesOf, writeDocument } from './document'
import { labelsOf } from './labels'
import { moveOrder } from './moving'
import { decodeStream, toLatin1 } from './objects'
import {
  deletePages,
  extractPages,
  insertBlankPage,
  insertFiles,
  mergeFiles,
  reorderPages,
  rotatePages,
} from './pages'
import type { ValueHelp } from './printed'

/**
 * Lets the tests do without a browser: printing ignores the markup and gives one empty page of the
 * size asked for, and texts come back as they went in.
 */
const HELP: ValueHelp = {
  print: (_html, width, height) => PDFDocument.create().then(doc => doc.addPage([width, height]).doc.save()),
  setInFrames: async texts => [...texts],
}

/** Pages with a word each; every page links to the next, and a bookmark and a name lead to each. */
async function book(...words: string[]): Promise<Uint8Array> {
  const doc = await PDFDocument.create({ updateMetadata: false })
  const { context } = doc
  const font = await doc.embedFont(StandardFonts.Helvetica)
  const pages = words.map((word, i) => {
    // Each page is one point wider than the one before, so that a page that got the box of another
    // is found out: Ada has 200, Bob 201, Cid 202.
    const page = doc.addPage([200 + i, 300])
    page.drawText(word, { x: 20, y: 200, size: 20, font })
    return page
  })
  // The numbers are set aside before the bookmarks exist, because the outline names the first and
  // last of them and each names its neighbours.
  const bookmarks = pages.map(() => context.nextRef())
  const outlines = context.register(
    context.obj({ First: bookmarks[0], Last: bookmarks.at(-1), Count: pages.length }),
  )
  for (const [i, page] of pages.entries()) {
    // The last page links back to the first, and a book of one page links to itself.
    const next = pages[(i + 1) % pages.length]!
    // The note carries the word of the page that the link stands on, not of the one it leads to:
    // "to Ada" is on Ada's page and leads to Bob's.
    const link = {
      Type: 'Annot',
      Subtype: 'Link',
      Rect: [0, 0, 9, 9],
      Contents: PDFString.of(`to ${words[i]}`),
    }
    page.node.set(
      PDFName.of('Annots'),
      context.obj([context.register(context.obj({ ...link, Dest: [next.ref, 'Fit'] }))]),
    )
    context.assign(
      bookmarks[i]!,
      context.obj({
        Title: PDFString.of(`mark ${words[i]}`),
        Parent: outlines,
        Dest: [page.ref, 'Fit'],
        ...(i ? { Prev: bookmarks[i - 1] } : {}),
        ...(bookmarks[i + 1] ? { Next: bookmarks[i + 1] } : {}),
      }),
    )
  }
  doc.catalog.set(PDFName.of('Outlines'), outlines)
  doc.catalog.set(PDFName.of('OpenAction'), context.obj([pages[0]!.ref, 'Fit']))
  return doc.save({ useObjectStreams: false })
}

/** What each page says, and how wide it is. */
async function look(bytes: Uint8Array): Promise<string[]> {
  const doc = await openDocument(bytes)
  return pagesOf(doc).map(({ dict }) => {
    // The word is expected as a hexadecimal string in front of the first Tj. A page without one
    // gives an empty word, so a blank page reads as a space and its width.
    const hex = /<([0-9A-F]+)> Tj/i.exec(contentText(doc.context, dict))?.[1] ?? ''
    return `${Buffer.from(hex, 'hex')} ${boxOf(doc.context, dict).width}`
  })
}

/**
 * Goes through every numbered object, also those that no page leads to any more, so that remains
 * of a deleted page cannot hide.
 */
const objectsOf = async (bytes: Uint8Array) =>
  (await openDocument(bytes)).context
    .enumerateIndirectObjects()
    .map(([, object]) => String(object))
    .join()

/** The bookmarks, and the places of the pages that they lead to. */
async function marksIn(bytes: Uint8Array): Promise<string[]> {
  // References to the same object are one and the same in the library, so they can be compared by
  // identity below. A bookmark whose page is not in the document shows up as -1.
  const doc = await openDocument(bytes)
  const refs = pagesOf(doc).map(({ ref }) => ref)
  const marks: string[] = []
  const outlines = doc.catalog.lookup(PDFName.of('Outlines'), PDFDict)
  let mark = outlines.lookupMaybe(PDFName.of('First'), PDFDict)
  for (; mark; mark = mark.lookupMaybe(PDFName.of('Next'), PDFDict)) {
    const place = mark.lookup(PDFName.of('Dest'), PDFArray).get(0)
    const title = mark.lookup(PDFName.of('Title'), PDFString).decodeText()
    marks.push(`${title}: ${refs.findIndex(ref => ref === place)}`)
  }
  // The bookmarks here have no children, so the count in the outline must equal the length of the
  // chain just followed.
  expect(String(outlines.get(PDFName.of('Count')))).toBe(String(marks.length))
  return marks
}

/**
 * A function, so that each use gets a file built afresh.
 */
const ABC = () => book('Ada', 'Bob', 'Cid')

test('a deleted page leaves nothing: no text, bookmark, link or name', async () => {
  // A place that is given twice deletes one page only. In the map, null stands for the deleted
  // page, and Cid moves from 2 to 1.
  const { bytes, map } = await deletePages(await ABC(), [1, 1])
  expect(map).toEqual([0, null, 1])
  expect(await look(bytes)).toEqual(['Ada 200', 'Cid 202'])
  const all = await objectsOf(bytes)
  expect(all).toContain('mark Cid')
  expect(all).not.toMatch(/Bob/)
  expect(all).not.toContain('to Ada') // the link that led to it
  // Two pages are left by now, and deleting both would empty the document.
  await expect(deletePages(bytes, [0, 1])).rejects.toThrow('last_page')
})

test('a form no longer works out a field that went with its page', async () => {
  const doc = await PDFDocument.create()
  // Each field gets a page of its own, so that deleting the second page takes "rest" and leaves
  // "sum".
  const fields = ['sum', 'rest'].map(name => {
    const field = doc.getForm().createTextField(name)
    field.addToPage(doc.addPage([200, 300]))
    return field.ref
  })
  // CO lists the fields in the order in which they are worked out. A reference left in it would
  // name a field that is gone.
  doc.getForm().acroForm.dict.set(PDFName.of('CO'), doc.context.obj(fields))
  const { bytes } = await deletePages(await doc.save(), [1])
  const left = (await openDocument(bytes)).getForm()
  expect(left.acroForm.dict.lookup(PDFName.of('CO'), PDFArray).size()).toBe(1)
  expect(left.getFields().map(field => field.getName())).toEqual(['sum'])
})

test('a file counts the objects that it has, and none that went with a page', async () => {
  const doc = await openDocument(await ABC())
  const { largestObjectNumber } = doc.context
  // Nothing refers to these nine. If they were written with the rest, the largest number would be
  // at least nine higher than before.
  for (let i = 0; i < 9; i++) doc.context.register(PDFString.of('of no use'))
  const { context } = await openDocument(await writeDocument(doc))
  expect(context.largestObjectNumber).toBeLessThan(largestObjectNumber + 9)
})

test('what a file names and does not have stays nothing when it is written', async () => {
  const doc = await openDocument(await ABC())
  const { largestObjectNumber } = doc.context
  // These are the very numbers that the next new objects would get, so a reference to nothing
  // could come to mean something else when the file is written.
  const missing = [1, 2, 3, 4].map(i => PDFRef.of(largestObjectNumber + i))
  doc.catalog.set(PDFName.of('Own'), doc.context.obj({ first: missing[0], all: missing }))
  const { catalog } = await openDocument(await writeDocument(doc))
  const own = catalog.lookup(PDFName.of('Own'), PDFDict)
  const all = own.lookup(PDFName.of('all'), PDFArray)
  // In the array each lost reference must read as null, for the places of the others to hold; the
  // entry in the dictionary reads as if it were not there.
  expect([own.lookup(PDFName.of('first')), ...missing.map((_, i) => all.lookup(i))]).toEqual([
    undefined,
    ...missing.map(() => PDFNull),
  ])
})

test('pages in a new order keep their own boxes', async () => {
  // The order lists old places by new ones, and the map is its inverse: [2, 0, 1] puts Cid first,
  // so old page 0 is now at 1, 1 at 2 and 2 at 0.
  const { bytes, map } = await reorderPages(await ABC(), [2, 0, 1])
  expect([await look(bytes), map]).toEqual([
    ['Cid 202', 'Ada 200', 'Bob 201'],
    [1, 2, 0],
  ])
  // An order must name each page once: the first of these has a page twice, the second leaves one
  // out.
  await expect(reorderPages(bytes, [0, 0, 1])).rejects.toThrow('bad_order')
  await expect(reorderPages(bytes, [0, 1])).rejects.toThrow('bad_order')
})

test('bookmarks stand in the order of their pages, also of moved and inserted ones', async () => {
  const { bytes } = await insertFiles(await ABC(), 1, [await book('Dan')], HELP)
  expect(await marksIn(bytes)).toEqual(['mark Ada: 0', 'mark Dan: 1', 'mark Bob: 2', 'mark Cid: 3'])
  // The pages were Ada, Dan, Bob, Cid. The chain of bookmarks has to be linked anew, as its order
  // is compared along with the places.
  const moved = await reorderPages(bytes, [3, 0, 2, 1])
  expect(await marksIn(moved.bytes)).toEqual(['mark Cid: 0', 'mark Ada: 1', 'mark Bob: 2', 'mark Dan: 3'])
})

test('copied pages come without those that their links point to', async () => {
  const one = await extractPages(await ABC(), [1])
  expect(await look(one)).toEqual(['Bob 201'])
  expect((await objectsOf(one)).match(/mark \w+/g)).toEqual(['mark Bob'])
  expect(pagesOf(await openDocument(one))).toHaveLength(1)
  // Bob's link leads to Cid, whose page could be copied along without being listed among the
  // pages. So the page objects themselves are counted; the line break after the name keeps /Pages
  // out.
  expect(
    (await openDocument(one)).context
      .enumerateIndirectObjects()
      .filter(([, o]) => String(o).includes('/Page\n')),
  ).toHaveLength(1)
  const { bytes } = await mergeFiles([one, await ABC()], HELP)
  expect(await look(bytes)).toEqual(['Bob 201', 'Ada 200', 'Bob 201', 'Cid 202'])
  expect(await marksIn(bytes)).toEqual(['mark Bob: 0', 'mark Ada: 1', 'mark Bob: 2', 'mark Cid: 3'])
})

/** A sum to fill in on each page, in the form's own letters, and a word on a hidden layer and on one that shows. */
async function form(...values: string[]): Promise<Uint8Array> {
  const doc = await PDFDocument.create({ updateMetadata: false })
  const { context } = doc
  // Draft is switched off in the settings below and Final is not. Pages refer to them by the names
  // B and L1 in their resources.
  const layers = ['Draft', 'Final'].map(name =>
    context.register(context.obj({ Type: 'OCG', Name: PDFString.of(name) })),
  )
  const fields = values.map((value, i) => {
    const page = doc.addPage([200, 300])
    const Properties = { B: layers[0], L1: layers[1] }
    page.node.set(PDFName.of('Resources'), context.obj({ Properties }))
    page.node.set(PDFName.of('Contents'), context.register(context.stream('/OC /B BDC EMC /OC /L1 BDC EMC')))
    const field = context.register(
      context.obj({
        Type: 'Annot',
        Subtype: 'Widget',
        FT: 'Tx',
        T: PDFString.of(`Sum${i}`),
        V: PDFString.of(value),
        Rect: [10, 10, 90, 30],
        P: page.ref,
        AA: {
          C: { S: 'JavaScript', JS: PDFString.of('AFSimple_Calculate("SUM", new Array ("Sum0", "Other"))') },
        },
      }),
    )
    page.node.set(PDFName.of('Annots'), context.obj([field]))
    return field
  })
  const font = context.register(context.obj({ Type: 'Font', Subtype: 'Type1', BaseFont: 'Courier' }))
  // The font and size stand on the form as a whole, not on the fields, so a field that moves to
  // another form has to bring them along.
  const look = { DA: PDFString.of('/Own 9 Tf 0 g'), DR: { Font: { Own: font } } }
  doc.catalog.set(PDFName.of('AcroForm'), context.obj({ Fields: fields, NeedAppearances: true, ...look }))
  const state = { Order: layers, OFF: [layers[0]] }
  doc.catalog.set(PDFName.of('OCProperties'), context.obj({ OCGs: layers, D: state }))
  return doc.save({ useObjectStreams: false })
}

test('copied forms can be filled, each field by its own name, and hidden layers stay hidden', async () => {
  const one = await extractPages(await form('first', 'secret'), [0])
  expect(await objectsOf(one)).toContain('first')
  expect(await objectsOf(one)).not.toContain('secret')
  // The copied page must still say which layer its marked content belongs to, or the hidden word
  // would have nothing to hide it.
  expect(await objectsOf(one)).toMatch(/\/Properties <<\s+\/B \d/)
  // Both forms have a field Sum0 and a font Own. Two fields of one name would share a value, so
  // the added ones are expected under new names.
  const { bytes } = await insertFiles(one, 1, [await form('third')], HELP)
  const doc = await PDFDocument.load(bytes)
  const filled = doc
    .getForm()
    .getFields()
    .map(field => [field.getName(), doc.getForm().getTextField(field.getName()).getText()])
  expect(filled).toEqual([
    ['Sum0', 'first'],
    ['Sum0_2', 'third'],
  ])
  const added = doc.getForm().getTextField('Sum0_2').acroField.dict
  // The field had no look of its own before. It must now carry that of its old form, with the font
  // under its new name.
  expect(String(added)).toContain('/Own_2 9 Tf')
  expect(String(doc.getForm().acroForm.dict)).toContain('/Own_2')
  const script = added
    .lookup(PDFName.of('AA'), PDFDict)
    .lookup(PDFName.of('C'), PDFDict)
    .lookup(PDFName.of('JS'))
  // The script follows the renamed field, while "Other", which is no field of the inserted file,
  // stays as it is.
  expect((script as PDFHexString).decodeText()).toContain('("Sum0_2", "Other")')
  const layers = doc.catalog.lookup(PDFName.of('OCProperties'), PDFDict)
  const state = layers.lookup(PDFName.of('D'), PDFDict)
  const namesOf = (list: PDFArray) =>
    list.asArray().map(layer => String(doc.context.lookup(layer, PDFDict).get(PDFName.of('Name'))))
  // Layers of the same name from two files stay apart, and both drafts must be off, or inserting
  // would bring hidden content to light.
  expect(namesOf(layers.lookup(PDFName.of('OCGs'), PDFArray))).toEqual([
    '(Draft)',
    '(Final)',
    '(Draft)',
    '(Final)',
  ])
  expect(namesOf(state.lookup(PDFName.of('OFF'), PDFArray))).toEqual(['(Draft)', '(Draft)'])
})

test('the fields of an Arabic row are filled in from the right also after a merge', async () => {
  const doc = await PDFDocument.create({ updateMetadata: false })
  doc.setProducer('LibreOffice 24.8')
  const { context } = doc
  // Field 0 stands farthest to the right, at 100, and field 2 farthest to the left, at 20.
  const row = [100, 60, 20].map((x, i) => {
    const look = {
      Type: 'Annot',
      Subtype: 'Widget',
      FT: 'Tx',
      T: PDFString.of(`${i}`),
      Rect: [x, 9, x + 30, 20],
    }
    return context.register(context.obj(look))
  })
  // The page lists its fields from the left, 2, 1, 0, while the form lists them from the right.
  // After the merge the page's own list is expected from the right as well.
  doc.addPage().node.set(PDFName.of('Annots'), context.obj(row.toReversed()))
  doc.catalog.set(PDFName.of('AcroForm'), context.obj({ Fields: row }))
  const { bytes } = await mergeFiles([await ABC(), await doc.save()], HELP)
  const merged = await PDFDocument.load(bytes)
  // The three pages of the first file come before it.
  const listed = merged.getPage(3).node.Annots()!.asArray()
  expect(listed.map(field => String(merged.context.lookup(field, PDFDict).get(PDFName.of('T'))))).toEqual([
    '(0)',
    '(1)',
    '(2)',
  ])
})

test('attached files go along with a whole document, also two of one name, and with none of its pages alone', async () => {
  const withFile = async (text: string) => {
    const doc = await PDFDocument.load(await ABC())
    // Both files are attached under the same name with different contents, so that one taking the
    // place of the other would be noticed.
    await doc.attach(new TextEncoder().encode(text), 'list.csv', { mimeType: 'text/csv' })
    return doc.save()
  }
  const attached = async (bytes: Uint8Array) =>
    (await PDFDocument.load(bytes)).getAttachments().map(({ data }) => new TextDecoder().decode(data))
  const merged = await mergeFiles([await ABC(), await withFile('one')], HELP)
  expect(await attached(merged.bytes)).toEqual(['one'])
  const { bytes } = await insertFiles(merged.bytes, 1, [await withFile('two')], HELP)
  expect(await attached(bytes)).toEqual(['one', 'two'])
  // The attachments belong to the document and not to a page, so a single page comes without them.
  expect(await attached(await extractPages(bytes, [0]))).toEqual([])
})

test('a page keeps its number in the list wherever it goes', async () => {
  const doc = await openDocument(await book('Ada', 'Bob', 'Cid', 'Dan'))
  // Roman numbers from the first page and decimal ones from the third, which start again at 1: the
  // four pages are r1, r2, D1, D2.
  const ranges = doc.context.obj({ Nums: [0, { S: 'r' }, 2, { S: 'D' }] })
  doc.catalog.set(PDFName.of('PageLabels'), ranges)
  const bytes = await doc.save()
  const labels = async (bytes: Uint8Array) => {
    const doc = await openDocument(bytes)
    return labelsOf(doc, pagesOf(doc).length).map(label => label && `${label.style}${label.number}`)
  }
  const one = await extractPages(bytes, [3])
  expect(await labels(one)).toEqual(['D2'])
  expect(await labels((await deletePages(bytes, [0])).bytes)).toEqual(['r2', 'D1', 'D2'])
  expect(await labels((await reorderPages(bytes, [2, 0, 1, 3])).bytes)).toEqual(['D1', 'r1', 'r2', 'D2'])
  // The blank page has no number to bring along and gets that of its place: it is the fourth, so
  // D4, between D1 and D2.
  expect(await labels((await insertBlankPage(bytes, 3)).bytes)).toEqual(['r1', 'r2', 'D1', 'D4', 'D2'])
  // The file that takes the page in has no numbering, so its own pages count by place: Bob moves
  // from second to third and is D3. Dan's D2 fits where it lands.
  expect(await labels((await insertFiles(await ABC(), 1, [one], HELP)).bytes)).toEqual([
    'D1',
    'D2',
    'D3',
    'D4',
  ])
  // Where none of the files numbers its pages, merging must not bring in a numbering.
  expect(await objectsOf((await mergeFiles([await ABC(), await ABC()], HELP)).bytes)).not.toContain(
    'PageLabels',
  )
})

test('inserted pages, blank ones and turned ones', async () => {
  const inserted = await insertFiles(await ABC(), 1, [await book('Dan'), await book('Eva', 'Fay')], HELP)
  // Three pages go in behind Ada, so Bob and Cid move from 1 and 2 to 4 and 5.
  expect([inserted.added, inserted.map]).toEqual([3, [0, 4, 5]])
  expect(await look(inserted.bytes)).toEqual([
    'Ada 200',
    'Dan 200',
    'Eva 200',
    'Fay 201',
    'Bob 201',
    'Cid 202',
  ])
  const turned = await rotatePages(await ABC(), [2], -90)
  // Turned by a quarter, the page of 202 by 300 is shown 300 wide.
  expect((await look(turned))[2]).toBe('Cid 300')
  // The blank page at the end has no word and is as wide as the turned page before it is shown,
  // not as its unturned box.
  expect((await look((await insertBlankPage(turned, 3)).bytes))[3]).toBe(' 300')
})

// Moved pages go in the order of the document and not in that of the list: 3 and 1 arrive as 1, 3.
// A target beyond the end, such as 9 of 5, means the end.
test.each([
  [5, [3, 1], 0, [1, 3, 0, 2, 4]],
  [5, [0], 9, [1, 2, 3, 4, 0]],
  [8, [2, 5], 1, [0, 2, 5, 1, 3, 4, 6, 7]],
])('moving pages of %i: %j to %i', (count, pages, to, order) => {
  expect(moveOrder(count, pages, to)).toEqual(order)
})

test('a form that leaves its looks to the readers takes none from another that is merged with it', async () => {
  const filled = async (name: string, value: string, look: string, asks: boolean) => {
    const doc = await PDFDocument.create()
    const { context } = doc
    const field = doc.getForm().createTextField(name)
    field.addToPage(doc.addPage([400, 300]), { x: 90, y: 200, width: 200, height: 20 })
    const shown = context.stream(look, { Type: 'XObject', Subtype: 'Form', BBox: [0, 0, 200, 20] })
    field.acroField.dict.set(PDFName.of('V'), PDFHexString.fromText(value))
    // Takes the place of the look that the library drew when the field was put on the page.
    field.acroField.getWidgets()[0]!.dict.set(PDFName.of('AP'), context.obj({ N: context.register(shown) }))
    if (asks) doc.getForm().acroForm.dict.set(PDFName.of('NeedAppearances'), context.obj(true))
    // Keeps the library from drawing the fields again on saving, so that the looks given above
    // reach the file.
    return doc.save({ updateFieldAppearances: false })
  }
  const arabic = await filled('name', 'سلمى', '/Tx BMC (drawn) Tj EMC', false) // Arabic data: a value of a form
  const framed = await filled('name', 'Salma', '0 0 200 20 re S /Tx BMC (drawn) Tj EMC', false)
  // This one has an empty look and asks the reader to draw it from the value. That wish counts for
  // a whole form, so in a merged one it would reach the fields of the other file too.
  const asking = await filled('rent', '780.00', '/Tx BMC EMC', true)
  // Both orders are tried, because the form may come from the file that asks or be joined by it.
  for (const files of [
    [arabic, asking],
    [asking, arabic],
    [framed, asking],
  ]) {
    const doc = await PDFDocument.load((await mergeFiles(files, HELP)).bytes)
    expect(doc.getForm().acroForm.dict.has(PDFName.of('NeedAppearances'))).toBe(false)
    const lookOfField = (name: string) => {
      const [widget] = doc.getForm().getTextField(name).acroField.getWidgets()
      return toLatin1(
        decodeStream(widget!.dict.lookup(PDFName.of('AP'), PDFDict).lookup(PDFName.of('N')) as never),
      )
    }
    // The field with a look of its own keeps it. The one that left it to the reader must have got
    // one, painted between its marks, since the wish is gone.
    expect(lookOfField('name')).toContain('(drawn)')
    expect(lookOfField('rent')).toMatch(/\/Tx BMC q .* Do Q EMC/)
  }
})
