import { PDFDocument, PDFName, PDFString, StandardFonts } from '@cantoo/pdf-lib'
import { expect, test } from 'vitest'
import { contentText } from './content'
import { boxOf, openDocument, pagesOf } from './document'
import { moveOrder } from './moving'
import { toLatin1 } from './objects'
import {
  deletePages,
  extractPages,
  insertBlankPage,
  insertFiles,
  mergeFiles,
  reorderPages,
  rotatePages,
} from './pages'

/** Pages with a word each; every page links to the next, and a bookmark and a name lead to each. */
async function book(...words: string[]): Promise<Uint8Array> {
  const doc = await PDFDocument.create({ updateMetadata: false })
  const { context } = doc
  const font = await doc.embedFont(StandardFonts.Helvetica)
  const pages = words.map((word, i) => {
    const page = doc.addPage([200 + i, 300])
    page.drawText(word, { x: 20, y: 200, size: 20, font })
    return page
  })
  const bookmarks = pages.map(() => context.nextRef())
  const outlines = context.register(
    context.obj({ First: bookmarks[0], Last: bookmarks.at(-1), Count: pages.length }),
  )
  for (const [i, page] of pages.entries()) {
    const next = pages[(i + 1) % pages.length]!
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
    const hex = /<([0-9A-F]+)> Tj/i.exec(contentText(doc.context, dict))?.[1] ?? ''
    return `${Buffer.from(hex, 'hex')} ${boxOf(doc.context, dict).width}`
  })
}

const ABC = () => book('Ada', 'Bob', 'Cid')

test('a deleted page leaves nothing: no text, bookmark, link or name', async () => {
  const { bytes, map } = await deletePages(await ABC(), [1, 1])
  expect(map).toEqual([0, null, 1])
  expect(await look(bytes)).toEqual(['Ada 200', 'Cid 202'])
  const doc = await openDocument(bytes)
  const all = doc.context
    .enumerateIndirectObjects()
    .map(([, object]) => String(object))
    .join()
  expect(all).toContain('mark Cid')
  expect(all).not.toMatch(/Bob/)
  expect(all).not.toContain('to Ada') // the link that led to it
  await expect(deletePages(bytes, [0, 1])).rejects.toThrow('last_page')
})

test('pages in a new order keep their own boxes', async () => {
  const { bytes, map } = await reorderPages(await ABC(), [2, 0, 1])
  expect([await look(bytes), map]).toEqual([
    ['Cid 202', 'Ada 200', 'Bob 201'],
    [1, 2, 0],
  ])
  await expect(reorderPages(bytes, [0, 0, 1])).rejects.toThrow('bad_order')
  await expect(reorderPages(bytes, [0, 1])).rejects.toThrow('bad_order')
})

test('copied pages come without those that their links point to', async () => {
  const one = await extractPages(await ABC(), [1])
  expect(await look(one)).toEqual(['Bob 201'])
  expect(toLatin1(one)).not.toContain('mark')
  expect(pagesOf(await openDocument(one))).toHaveLength(1)
  expect(
    (await openDocument(one)).context
      .enumerateIndirectObjects()
      .filter(([, o]) => String(o).includes('/Page\n')),
  ).toHaveLength(1)
  expect(await look(await mergeFiles([one, await ABC()]))).toEqual([
    'Bob 201',
    'Ada 200',
    'Bob 201',
    'Cid 202',
  ])
})

test('inserted pages, blank ones and turned ones', async () => {
  const inserted = await insertFiles(await ABC(), 1, [await book('Dan'), await book('Eva', 'Fay')])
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
  expect((await look(turned))[2]).toBe('Cid 300')
  expect((await look((await insertBlankPage(turned, 3)).bytes))[3]).toBe(' 300')
})

test.each([
  [5, [3, 1], 0, [1, 3, 0, 2, 4]],
  [5, [0], 9, [1, 2, 3, 4, 0]],
  [8, [2, 5], 1, [0, 2, 5, 1, 3, 4, 6, 7]],
])('moving pages of %i: %j to %i', (count, pages, to, order) => {
  expect(moveOrder(count, pages, to)).toEqual(order)
})
