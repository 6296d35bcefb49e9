// Pages of a text document: what stands on screen is what comes out of the printer, and nobody notices the gaps.
import type { Editor } from '@tiptap/core'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import type { NodeJson } from '../src/renderer/src/editor/schema'
import { note, paragraph, table, text } from '../src/renderer/src/editor/testing/pages/samples'
import { runSync } from './outside'
import { type Book, openBook, type PageFacts } from './pages/book'
import { lettersOf } from './pages/paper'

/**
 * One book serves all tests, each of which opens content of its own in it. What a test sets on the
 * page itself, beyond the document, can outlast it, so tests that need a fresh page reload it
 * first.
 */
let book: Book
beforeAll(async () => {
  book = await openBook()
})
afterAll(() => book?.close())

/**
 * The number behind each word makes it findable on a sheet: `words(3, 'w')` gives «w0 w1 w2». Each
 * call counts from 0 again, and a count of 0 gives an empty text.
 */
const words = (count: number, word = 'كلمة') =>
  Array.from({ length: count }, (_, i) => `${word}${i}`).join(' ')
/**
 * Eight paragraphs of 30 words, put above or below a block so that it does not begin at the top of
 * a page or end the document. Many tests share the same objects, so a test must not change them.
 */
const filler = Array.from({ length: 8 }, () => paragraph(words(30)))
/**
 * Opens the blocks as a whole document and returns the facts of its layout: `pages` is their
 * count, `starts` the text with which each page begins, and `steps` the distances from one page to
 * the next.
 */
const openContent = (content: NodeJson[], layout = {}) =>
  book.open({ content: { type: 'doc', content }, layout })

/** A list, a table or a paragraph with the same parts. */
function blockOf(what: string, parts: readonly string[]): NodeJson {
  const listItem = (part: string) => ({ type: 'listItem', content: [paragraph(part)] })
  if (what === 'a list') return { type: 'bulletList', content: parts.map(listItem) }
  // The parts stand in the second column, beside a fixed word in the first. Any name but the two
  // above gives a single paragraph, whose parts are joined without a space, so callers end each
  // part with one of their own.
  if (what === 'a table') return table(parts.length, 2, (r, c) => (c ? parts[r] : 'word'))
  return paragraph(parts.join(''))
}

/** Letters joined to others may be read from a PDF in either order. */
function hasWord(sheet: string, word: string): boolean {
  // `sheet` must be in the form that `lettersOf` makes, as printed sheets are. The whole word is
  // compared in both directions, so a word with its letters in a different order altogether is not
  // found.
  const letters = lettersOf(word)
  return sheet.includes(letters) || sheet.includes([...letters].reverse().join(''))
}

/** With margins of 150 px inside and 60 px outside: the pages on which text reaches into them. */
const pagesOutside = () =>
  book.source.page.evaluate(() => {
    // The header bands serve as rulers, since each page has one at its top. A piece of text
    // belongs to the last band that begins at or above it. Widgets are left out, because they are
    // the gaps between pages and not text of the document.
    const bands = [...document.querySelectorAll('.pw-header')].map(band => band.getBoundingClientRect())
    const outside = new Set<number>()
    const range = document.createRange()
    const walker = document.createTreeWalker(document.querySelector('.doc-content')!, NodeFilter.SHOW_TEXT)
    while (walker.nextNode()) {
      if (walker.currentNode.parentElement!.closest('.ProseMirror-widget')) continue
      range.selectNodeContents(walker.currentNode)
      for (const { left, right, top } of range.getClientRects()) {
        const page = bands.findLastIndex(band => band.top <= top)
        // `page` counts from 0 here, so an even one is a right-hand start with 150 px before the
        // text, and an odd one has 60. Both sides are measured from the first band, with 2 px of
        // tolerance. Text that begins 100 px from the left is within bounds on the second page and
        // outside on the first.
        const [before, after] = page % 2 ? [60, 150] : [150, 60]
        const { left: start, right: end } = bands[0]
        if (left < start + before - 2 || right > end - after + 2) outside.add(page + 1)
      }
    }
    return [...outside]
  })

/**
 * Used with the layout's defaults for the rest. Tests that need other counts or widths spread it
 * and replace single fields.
 */
const TWO_COLUMNS = { count: 2, equal: true, spacing: 48, line: true }

describe('on paper as on screen', () => {
  // Each case has a name, a generated sample, a layout, and the least number of pages. The last
  // keeps a case from passing because its sample became so short that hardly any page end was left
  // to test.
  test.each<[string, object, object, number]>([
    ['60 pages of Arabic', { blocks: 670, notes: 9, tables: 31, pictures: 37 }, {}, 60],
    ['Letter', { blocks: 90, notes: 9 }, { size: 'Letter' }, 5],
    ['landscape A3', { blocks: 150, tables: 31 }, { size: 'A3', orientation: 'landscape' }, 5],
    ['text at the foot of its pages', { blocks: 90, tables: 11 }, { vAlign: 'bottom' }, 5],
    [
      'lines as high as their font makes them',
      { blocks: 90, notes: 9, tables: 11, english: true },
      { fontLines: true },
      5,
    ],
    ['Arabic lines too', { blocks: 90, notes: 9, tables: 11 }, { fontLines: true, arabicFontLines: true }, 5],
    ['two columns', { blocks: 90, notes: 9, pictures: 37 }, { columns: TWO_COLUMNS }, 5],
    [
      'margins that face each other',
      { blocks: 90 },
      { mirrorMargins: true, marginLeft: 150, marginRight: 60 },
      5,
    ],
    [
      'a header and a footer that reach out of their margins',
      { blocks: 90 },
      { marginTop: 20, marginBottom: 20, headerDistance: 60, footerDistance: 60, headerLine: true },
      4,
    ],
  ])('%s', async (_name, sample, layout, least) => {
    const { pages, starts, steps } = await book.open({
      sample,
      layout: { ...layout, header: 'HEADER', pageNumbers: true, footer: 'footer' },
    })
    // Screen and paper are laid out by different means, so they are compared page by page: the
    // same count, the right number in each footer, and the first three words of each screen page
    // on the sheet with the same index. A page end that differs by one line already fails there.
    const sheets = await book.print()
    expect(pages).toBeGreaterThanOrEqual(least)
    expect(sheets).toHaveLength(pages)
    // Pages may differ by rounding, but a spread of 3 px or more means that one of the gaps was
    // reckoned wrongly.
    expect(Math.max(...steps) - Math.min(...steps)).toBeLessThan(3)
    sheets.forEach((sheet, i) => {
      expect(sheet).toContain('HEADER')
      expect(sheet).toContain(`footer${i + 1}`)
      const first = starts[i].split(' ').slice(0, 3)
      expect(first.filter(word => !hasWord(sheet, word))).toEqual([])
    })
  })

  test('a footer stands as far down, where the last note may be right above it', async () => {
    await book.open({ sample: { blocks: 60, notes: 5 }, layout: { header: 'HEADER', footer: 'FOOTER' } })
    const { page } = book.source
    // The distance from the header's words to the footer's is taken on each page, so neither the
    // gaps between pages on screen nor the place of a page matters for the comparison.
    const onScreen = await page.evaluate(() => {
      const [headers, footers] = ['header', 'footer'].map(kind =>
        [...document.querySelectorAll(`.pw-${kind} .pw-words`)].map(word => word.getBoundingClientRect().top),
      )
      return headers.map((top, i) => footers[i] - top)
    })
    const input = await page.pdf({ preferCSSPageSize: true, printBackground: true })
    const printed = runSync('pdftotext', ['-bbox', '-', '-'], { input }).toString()
    // `pdftotext -bbox` gives the place of each word in points, from the top of its own page.
    // Dividing by 0.75 makes CSS pixels of them: 75 points are 100 px.
    const topsOf = (word: string) =>
      [...printed.matchAll(new RegExp(`yMin="([\\d.]+)"[^>]*>${word}<`, 'g'))].map(
        ([, top]) => Number(top) / 0.75,
      )
    const tops = topsOf('HEADER')
    const onPaper = topsOf('FOOTER').map((top, i) => top - tops[i])
    expect(onPaper).toHaveLength(onScreen.length)
    expect(Math.max(...onPaper.map((distance, i) => Math.abs(distance - onScreen[i])))).toBeLessThan(2)
  })

  test.each([0, 2])(
    'a footer keeps its place %i px below a text box that stands beside the text',
    async room => {
      // The document is opened twice. The first time, 500 above the box, the free space between
      // the box with its margin and the footer is measured. The second time that space is added
      // above, less `room`: with 120 px free and a room of 2, the paragraph gets 618, and the box
      // ends 2 px above the footer.
      const open = (spaceBefore: number) =>
        openContent(
          [
            { ...paragraph('above'), attrs: { spaceBefore } },
            { type: 'textBox', attrs: { float: 'left', width: 272 }, content: [paragraph(words(20))] },
            paragraph('beside'),
            { ...paragraph('next'), attrs: { pageBreakBefore: true } },
          ],
          { footer: 'FOOTER' },
        )
      const { page } = book.source
      await open(500)
      const below = await page.evaluate(() => {
        const [box, footer] = ['.text-box', '.pw-footer'].map(name => document.querySelector(name)!)
        const margin = Number.parseFloat(getComputedStyle(box).marginBottom)
        return footer.getBoundingClientRect().top - box.getBoundingClientRect().bottom - margin
      })
      const { pages } = await open(500 + below - room)
      const input = await page.pdf({ preferCSSPageSize: true })
      const printed = runSync('pdftotext', ['-bbox', '-', '-'], { input }).toString()
      // Both pages have the same footer, so its left edge must be the same on both sheets. A
      // footer pushed aside by the floating box on the first page would give two different values.
      const sides = Array.from(printed.matchAll(/xMin="([\d.]+)"[^>]*>FOOTER</g), ([, side]) => side)
      expect([pages, sides.length, new Set(sides).size]).toEqual([2, 2, 1])
    },
  )

  test('a table of 1,000 rows repeats its header and shows every row once', async () => {
    // Row 0 is the header, so the numbered rows run from 1 to 1000. Comparing the whole sequence
    // finds a row that is missing, one that is printed twice at a page end, and one out of order.
    const rows = table(1001, 2, (r, c) => (r ? `row${r}x${c}` : `HEAD${c}`))
    const { pages } = await openContent([...filler, rows])
    const sheets = await book.print()
    expect(sheets).toHaveLength(pages)
    for (const sheet of sheets) expect(sheet).toContain('HEAD0')
    const seen = sheets.join('').match(/row\d+x0/g) ?? []
    expect(seen.map(name => Number.parseInt(name.slice(3), 10))).toEqual(
      Array.from({ length: 1000 }, (_, i) => i + 1),
    )
  })

  test.each([
    ['low rows', 2],
    ['rows cut through, as they are higher than a page', 1500],
  ])('no page ends at rows that the view leaves out: %s', async (_name, count) => {
    const rows = table(60, 2, (r, c) => (r % 20 === 10 ? words(count) : `row${r}x${c}`))
    // The header row and each fourth one from row 3 on are marked as deleted. They stay in the
    // document and only the view hides them, so the layout must not count their height or end a
    // page at them.
    for (const [r, row] of rows.content!.entries())
      if (!r || r % 4 === 3)
        row.attrs = { trackBlock: JSON.stringify({ kind: 'del', author: 'ليلى', date: '' }) }
    await openContent([...filler, rows])
    await book.source.page.evaluate(() => {
      // Changing the class goes past the editor, so the facts from the opening no longer hold. The
      // layout has to settle again before they are read.
      document.querySelector('.doc-content')!.classList.add('rev-display-none')
    })
    await book.call('settled')
    const { pages, steps } = await book.call<PageFacts>('facts')
    expect(Math.max(...steps) - Math.min(...steps)).toBeLessThan(3)
    const sheets = await book.print()
    expect(sheets).toHaveLength(pages)
    const seen = sheets.join('').match(/row\d+x0/g) ?? []
    // The hidden rows are left out, row 0 among them, and so are rows 10, 30 and 50, which have
    // words in place of their label. The sequence begins 1, 2, 4, 5, 6, 8, 9, 12.
    const shown = Array.from({ length: 60 }, (_, r) => r).filter(r => r && r % 4 !== 3 && r % 20 !== 10)
    expect(seen.map(name => Number.parseInt(name.slice(3), 10))).toEqual(shown)
  })

  // `isHeld` says which rows stay with the next one, and `mayEnd` which row may be the last on a
  // page. In the first case rows 0, 5, 10 and so on are held. In the second each row is held, but
  // the table is higher than a page, so the rule must give way and any row may end one.
  test.each([
    ['the title of a clause', (r: number) => r % 5 === 0, (last: number) => last % 5 !== 0],
    ['all rows of a table that is higher than a page', () => true, () => true],
  ])('no page ends under a row that stays with the next one: %s', async (_name, isHeld, mayEnd) => {
    const rows = table(120, 2, (r, c) => `row${r}x${c}`)
    for (const [r, row] of rows.content!.entries()) {
      row.attrs = {}
      // The wish belongs to the paragraphs, not to the row, so it is set on each line of each
      // cell.
      for (const cell of row.content!) for (const line of cell.content!) line.attrs = { keepNext: isHeld(r) }
    }
    // Each paragraph more above the table moves the page ends to other rows, so that a held row
    // meets the foot of a page in some of the rounds.
    for (const above of [0, 1, 2, 3]) {
      const { pages } = await openContent([...filler.slice(0, above), rows])
      const sheets = await book.print()
      expect(sheets).toHaveLength(pages)
      const shown = sheets.map(sheet =>
        (sheet.match(/row\d+x0/g) ?? []).map(name => Number.parseInt(name.slice(3), 10)),
      )
      expect(shown.flat()).toEqual(Array.from({ length: 120 }, (_, r) => r))
      for (const sheet of shown.slice(0, -1)) expect(mayEnd(sheet.at(-1)!)).toBe(true)
    }
  })

  test.each(['ltr', 'rtl'])('header rows that stand again stand over their columns: %s', async dir => {
    const rows = table(60, 3, (r, c) => `row${r}x${c}`)
    rows.attrs = { ...rows.attrs, dir }
    // The repeated header rows stand in tables of their own, so the first row of each table is
    // measured. More than one table proves that a header was repeated, and the left edges must be
    // equal to the fraction of a pixel.
    await openContent([rows])
    const lefts = await book.source.page.evaluate(() =>
      [...document.querySelectorAll<HTMLTableElement>('.doc-content table')].map(({ rows: [row] }) =>
        [...row.cells].map(cell => cell.getBoundingClientRect().left),
      ),
    )
    expect(lefts.length).toBeGreaterThan(1)
    for (const copy of lefts) expect(copy).toEqual(lefts[0])
  })

  test('rows that leave their upper line to those above them have it at the top of a page too', async () => {
    const rows = table(60, 2, (r, c) => `row${r}x${c}`)
    // A row without an upper line relies on the lower line of the row above. At the top of a page
    // there is no such row, so the break has to draw it: the first break cell has no lower line,
    // and the second has the red one of 3 px.
    const borders = { top: { s: 'none' }, bottom: { s: 'solid', w: 3, c: '#ff0000' } }
    for (const row of rows.content!) {
      row.attrs = {} // no header
      for (const one of row.content!) one.attrs = { ...one.attrs, borders }
    }
    await openContent([rows])
    const lines = await book.source.page.evaluate(() =>
      [...document.querySelectorAll('.doc-content .pw-row-break > td')].map(
        cell => getComputedStyle(cell).borderBottom,
      ),
    )
    expect(lines.slice(0, 2)).toEqual([expect.stringContaining('none'), '3px solid rgb(255, 0, 0)'])
  })

  test.each<[string, (i: number) => NodeJson]>([
    ['paragraphs in one box', i => ({ ...paragraph(`part${i}`), attrs: { border: 'box' } })],
    [
      'points on two levels',
      i => ({ ...blockOf('a list', [`part${i}`]), attrs: { indent: i % 2 ? 24 : null } }),
    ],
  ])('a page that an edit ends between %s is as high as the others', async (_name, part) => {
    // The space above fills the page nearly to its foot. With the manual break deleted, the five
    // parts move up and the page has to end somewhere among them.
    const above = { ...paragraph('above'), attrs: { spaceBefore: 840 } }
    await openContent([above, { type: 'pageBreak' }, ...[0, 1, 2, 3, 4].map(part)])
    // Block 1 is the page break, which takes up one position, so deleting from its start to the
    // next position removes it alone.
    const pos = await book.call<number>('startOf', 1)
    await book.call('run', 'deleteRange', { from: pos, to: pos + 1 })
    await book.call('settled')
    const { steps, starts } = await book.call<PageFacts>('facts')
    // A page that began with part0 would have ended above the parts and not between two of them,
    // which is what this test is about.
    expect(starts.at(-1)).toMatch(/^part[1-4]/)
    expect(await book.print()).toHaveLength(2)
    expect(steps[0]).toBeCloseTo(1141, 0)
  })

  test('footnotes stand on the page of their reference, and endnotes fill sheets of the same height', async () => {
    const content = Array.from({ length: 272 }, (_, i) => ({
      type: 'paragraph',
      content: [
        ...text(`ref${i}x ${words(60)}`),
        ...(i % 4 ? [] : [note(`n${i}`, `note${i}x ${words(15)}`)]),
      ],
    }))
    // The endnotes have 100 words and more each, so they run over several sheets at the end. Their
    // doubled spaces give the text a form that a simple count of words would not foresee.
    const endnotes = Array.from({ length: 24 }, (_, i) =>
      note(`e${i}`, words(100 + i).replaceAll(' ', '  '), 'endnote'),
    )
    const ending = { type: 'paragraph', content: endnotes }
    const { pages, steps } = await openContent([...content, ending], { vAlign: 'center' })
    const sheets = await book.print()
    expect(Math.max(...steps) - Math.min(...steps)).toBeLessThan(3)
    expect(pages).toBeGreaterThanOrEqual(30)
    expect(sheets).toHaveLength(pages)
    const pageOf = (word: string) => sheets.findIndex(sheet => sheet.includes(word))
    // The index is compared along with the page, so that a failure tells which note went astray.
    for (let i = 0; i < content.length; i += 4)
      expect([i, pageOf(`note${i}x`)]).toEqual([i, pageOf(`ref${i}x`)])
  })
})

test('documents that were joined count their pages, notes and captions by themselves, until their break is deleted', async () => {
  // Each part has one of everything that is counted: a field with the number of pages, a footnote,
  // an endnote and a caption. Their numbers show whether the count began anew.
  const letter = (name: string, blocks: number): NodeJson[] => [
    {
      type: 'paragraph',
      content: [
        ...text(name),
        { type: 'docField', attrs: { kind: 'pages', format: '' } },
        ...text('pages'),
        ...[note(`${name}f`, `foot${name}`), note(`${name}e`, `end${name}`, 'endnote')],
      ],
    },
    { type: 'paragraph', content: [...text('Figure'), { type: 'seqField', attrs: { label: 'Figure' } }] },
    ...filler.slice(0, blocks),
  ]
  const anew = { type: 'pageBreak', attrs: { numbersAnew: true } }
  // The empty paragraph with a break before it gives the first part a second page. Its endnotes
  // must stand at the end of that page and not behind the second part.
  const first = [...letter('Ali', 1), paragraph('', { pageBreakBefore: true })]
  const layout = { pageNumbers: true, pageNumberFormat: 'pageOfPages', pageNumberWords: 'en' }
  await openContent([...first, anew, ...letter('Mona', 1)], layout)
  const expectSheets = async (sheets: readonly string[], labels: string) => {
    await book.call('settled')
    // The labels come in the order of the document: footnote, endnote, caption. «1 i 1» twice
    // means that each part counts for itself, and «1 i 1 2 ii 2» that the second one goes on.
    const shown = await book.source.page.evaluate(() =>
      [...document.querySelectorAll('.note-ref, .seq-field')].map(({ textContent }) => textContent).join(' '),
    )
    expect(shown).toBe(labels)
    const printed = await book.print()
    const words = /(Ali|Mona)\dpages|end(Ali|Mona)|Page\dof\d/g
    // The matches of a sheet are sorted, because a PDF does not promise the order in which its
    // text is read. The expected strings must therefore have their words in sorted order too.
    expect(printed.map(sheet => sheet.match(words)?.sort().join(' '))).toEqual(sheets)
  }
  const apart = ['Ali2pages Page1of2', 'Page2of2 endAli', 'Mona1pages Page1of1 endMona']
  await expectSheets(apart, '1 i 1 1 i 1')

  const { content } = await book.call<{ content: NodeJson[] }>('json')
  const from = await book.call<number>(
    'startOf',
    content.findIndex(({ attrs }) => attrs?.numbersAnew),
  )
  // Without the break, both parts are one document: the second moves up onto page 2, both fields
  // show 2 pages, and both endnotes stand at the end. Undo must bring back the separate counts.
  await book.call('run', 'deleteRange', { from, to: from + 1 })
  await expectSheets(['Ali2pages Page1of2', 'Mona2pages Page2of2 endAli endMona'], '1 i 1 2 ii 2')
  await book.call('run', 'undo')
  await expectSheets(apart, '1 i 1 1 i 1')
})

test('the height of lines counts from that of their font, in new documents alone', async () => {
  // `look` becomes a mark on the text, such as its font or size, and `attrs` belong to the
  // paragraph, such as the height of its lines. Tests need both to tell the height of a font from
  // that of a line.
  const line = (words: string, look?: object, attrs?: object): NodeJson => ({
    type: 'paragraph',
    attrs,
    content: [{ type: 'text', text: words, ...(look && { marks: [{ type: 'textStyle', attrs: look }] }) }],
  })
  const times = { fontFamily: 'Times New Roman' }
  const content = [
    line('Calibri'),
    line('Double', undefined, { lineHeight: 2 }),
    line('Times', times),
    line('Small', { ...times, fontSize: '8pt' }),
    {
      ...line('Both '),
      content: [...line('Both ').content!, ...line('sizes', { fontSize: '8pt' }).content!],
    },
    line('Exact', undefined, { lineHeight: 1.82, exactLine: '20/1.82' }),
    line('سطر محدد', { fontFamily: 'Amiri', fontSize: '15pt' }, { lineHeight: 1.33, exactLine: '20/1.33' }),
    line('سطر'),
  ]
  const heights = async (fontLines?: boolean) => {
    await openContent(content, { fontLines })
    return book.source.page.evaluate(() =>
      [...document.querySelectorAll('.ProseMirror > p')].map(
        p => (p as HTMLElement).getBoundingClientRect().height * 0.75,
      ),
    )
  }
  const [now, before] = [await heights(true), await heights()]
  // Each height is size times line spacing times the factor of the font, in points. The default is
  // 11 at 1.15 with 1.22, and Times has 1.15 as its factor: 11 × 1.15 × 1.15 is about 14.5. In a
  // line of two sizes the larger one decides, and an exact line is 20 whatever its font.
  const points = [
    11 * 1.15 * 1.22,
    11 * 2 * 1.22,
    11 * 1.15 * 1.15,
    8 * 1.15 * 1.15,
    11 * 1.15 * 1.22,
    20,
    20,
  ]
  // Heights are compared to within half a point. The last line, in Arabic, is opened along with
  // the others but not compared here.
  expect(now.slice(0, 7)).toEqual(points.map(height => expect.closeTo(height, 0)))
  // Without `fontLines` the factor of the font does not count: the height is size times spacing
  // alone, 12.65 points for the first line and 22 for the double one.
  expect(before[0]).toBeCloseTo(11 * 1.15, 0)
  expect(before[1]).toBeCloseTo(11 * 2, 0)
})

test('Arabic lines are as high as the face that draws them, from the first letter on', async () => {
  // An empty string gives a paragraph without content, since the editor's schema allows no empty
  // text. Such a line has no letter from which a font could be chosen.
  const line = (words: string, look?: object, attrs?: object): NodeJson => ({
    type: 'paragraph',
    attrs,
    ...(words && {
      content: [{ type: 'text', text: words, ...(look && { marks: [{ type: 'textStyle', attrs: look }] }) }],
    }),
  })
  const amiri = { fontFamily: 'Amiri' }
  const mixed = line('سطر ')
  mixed.content!.push(...line('أميري', amiri).content!)
  const rtl = { dir: 'rtl' }
  const content = [
    line('سطر'),
    line('', undefined, rtl),
    line('12', undefined, rtl),
    line('سطر', amiri),
    mixed,
  ]
  const heights = async (arabicFontLines?: boolean) => {
    await openContent(content, { fontLines: true, arabicFontLines })
    return book.source.page.evaluate(() =>
      [...document.querySelectorAll('.ProseMirror > p')].map(
        p => ((p as HTMLElement).getBoundingClientRect().height * 0.75) / (11 * 1.15),
      ),
    )
  }
  // The empty line and the one with digits are as high as the Arabic one, so a line does not jump
  // when its first letter is typed. Where two fonts share a line, the higher factor, 1.76,
  // decides.
  expect(await heights(true)).toEqual([1.56, 1.56, 1.56, 1.76, 1.76].map(line => expect.closeTo(line, 1)))
  expect((await heights())[0]).toBeCloseTo(1.45, 1)
})

test('figures that run from the right, as a Word file has them, stand beside the words of their row', async () => {
  const cell = (words: string, dir = 'auto') => ({
    type: 'tableCell',
    content: [{ ...paragraph(words), attrs: { dir } }],
  })
  const row = (...content: NodeJson[]): NodeJson => ({ type: 'tableRow', content })
  const rows = [row(cell('ZR-01'), cell('3.20', 'rtl')), row(cell('بئر'), cell('3.20', 'rtl'))]
  // The first row stands in a table alone and then again above a row with an Arabic word. Alone,
  // both of its cells have the factor 1.22, although its figure runs from the right. In the second
  // table all four cells have 1.56.
  const tables = [[rows[0]], rows].map(content => ({ type: 'table', attrs: { dir: 'rtl' }, content }))
  await openContent([paragraph('نص'), ...tables], { fontLines: true, arabicFontLines: true })
  const heights = await book.source.page.evaluate(() =>
    [...document.querySelectorAll('.ProseMirror td > p')].map(
      p => ((p as HTMLElement).getBoundingClientRect().height * 0.75) / (11 * 1.15),
    ),
  )
  const lines = [1.22, 1.22, 1.56, 1.56, 1.56, 1.56]
  expect(heights).toEqual(lines.map(line => expect.closeTo(line, 1)))
})

test('a row is as high with a list in it as with its lines alone', async () => {
  const item = { type: 'listItem', content: [paragraph('line')] }
  const cells: NodeJson[] = [
    paragraph('line'),
    { type: 'orderedList', content: [item] },
    { type: 'bulletList', content: [item] },
  ]
  // The same line stands in three rows: plain, in a numbered list and in a bulleted one. Neither a
  // list's own margins nor its marker may make a row higher, with either way of reckoning lines.
  const rows = cells.map(line => ({ type: 'tableRow', content: [cell([line])] }))
  for (const fontLines of [true, undefined]) {
    await openContent([{ type: 'table', content: rows }, paragraph('end')], { fontLines })
    const heights = await book.source.page.evaluate(() =>
      [...document.querySelectorAll('.ProseMirror tr')].map(row => row.getBoundingClientRect().height),
    )
    expect(heights).toEqual(Array(3).fill(expect.closeTo(heights[0], 0)))
  }
})

test('tables and lists add no distance to that of their paragraphs where lines are as high as their font', async () => {
  // The paragraphs have no space after them, so any distance that is measured comes from the list
  // or the table itself.
  const last = { ...paragraph('last'), attrs: { spaceAfter: 0 } }
  const list = { type: 'bulletList', content: [{ type: 'listItem', content: [last] }] }
  const below = { ...paragraph('below'), attrs: { spaceAfter: 0 } }
  const gaps = async (fontLines?: boolean) => {
    await openContent([below, list, below, table(1, 1, () => 'cell'), paragraph('end')], { fontLines })
    return book.source.page.evaluate(() => {
      // Finds five boxes in the order of the document: paragraph, list, paragraph, table,
      // paragraph. The four gaps between them are rounded to whole pixels.
      const blocks = [...document.querySelectorAll('.ProseMirror > :is(ul, p), .ProseMirror table')]
      const boxes = blocks.map(block => block.getBoundingClientRect())
      return boxes.slice(1).map(({ top }, i) => Math.round(top - boxes[i].bottom))
    })
  }
  expect(await gaps(true)).toEqual([0, 0, 0, 0])
  // Without `fontLines`, the gaps after the list and around the table are still there. The first
  // one, above the list, is left out of this comparison.
  expect(Math.min(...(await gaps()).slice(1))).toBeGreaterThan(0)
})

test('pages end inside lists and paragraphs with footnotes where a document has full pages', async () => {
  const list = {
    type: 'bulletList',
    content: Array.from({ length: 20 }, (_, i) => ({
      type: 'listItem',
      content: [paragraph(`item${i}x ${words(22)}`)],
    })),
  }
  const noted = { type: 'paragraph', content: [...text(words(420)), note('late', 'NOTE'), ...text(' end')] }
  // The sixteen paragraphs above fill most of the first page, so `last` begins near its foot.
  // Whether it is cut there or moves on as a whole is what `fullPages` decides.
  const sheetsOf = async (last: NodeJson, fullPages?: boolean, mirrorMargins?: boolean) => {
    const { pages } = await openContent([...filler, ...filler, last], { fullPages, mirrorMargins })
    const sheets = await book.print()
    expect(sheets).toHaveLength(pages)
    return sheets
  }
  const items = (sheet: string) => (sheet.match(/item\d+x/g) ?? []).length
  // With full pages more than two items stay on the first sheet and the rest go to the second,
  // with facing margins too. Without them the list moves on whole, which gives 0 and 20.
  for (const isFacing of [false, true]) {
    const [first, second] = (await sheetsOf(list, true, isFacing)).map(items)
    expect([first > 2, first + second]).toEqual([true, 20])
  }
  expect((await sheetsOf(list)).map(items)).toEqual([0, 20])

  // The paragraph is cut, and its footnote follows the reference, which stands near the end of the
  // text and so on the second sheet. Without full pages not even word 40 is on the first one.
  const [above, below] = await sheetsOf(noted, true)
  expect([hasWord(above, 'كلمة40'), above.includes('NOTE'), below.includes('NOTE')]).toEqual([
    true,
    false,
    true,
  ])
  expect(hasWord((await sheetsOf(noted))[0], 'كلمة40')).toBe(false)
})

test('what stands between the pages of a justified item is aligned as between any others', async () => {
  // Long enough for several page ends inside one item. The widgets between its pages are inside
  // the justified paragraph and would take over its alignment, last line included, if they did not
  // set their own.
  const line = { ...paragraph(words(1600)), attrs: { textAlign: 'justify' } }
  await openContent([{ type: 'orderedList', content: [{ type: 'listItem', content: [line] }] }])
  const last = await book.source.page.evaluate(() =>
    [...document.querySelectorAll('li .page-widget')].map(between => getComputedStyle(between).textAlignLast),
  )
  expect([...new Set(last)]).toEqual(['auto'])
})

const item = (i: number) => ({ type: 'listItem', content: [paragraph(`بند ${i} ${words(25)}`)] })
const cell = (content: NodeJson[]): NodeJson => ({ type: 'tableCell', content })
/**
 * Each paragraph has a name of its own, as «line0x». The closing x keeps «line1x» from being found
 * in «line11x».
 */
const lines = (count: number) => Array.from({ length: count }, (_, i) => paragraph(`line${i}x`))
/**
 * Builds a table whose first row has two cells, the first of them merged down over all `rows`. The
 * later rows have their line alone, as the merged cell takes up their first column. Rows and lines
 * have the same count, so the lines on the sheets can be counted.
 */
const mergedDown = (rows: number, merged: NodeJson[]): NodeJson => ({
  type: 'table',
  content: lines(rows).map((line, r) => ({
    type: 'tableRow',
    content: [...(r ? [] : [{ ...cell(merged), attrs: { rowspan: rows } }]), cell([line])],
  })),
})
/**
 * One block for each way of being too high for a page. The keys serve as names in the results, and
 * the table and row blocks are used by other tests too, so their counts of lines matter: the row
 * through all cells has 90.
 */
const TALL: Record<string, NodeJson> = {
  paragraph: paragraph(words(1600)),
  heading: { type: 'heading', attrs: { level: 2 }, content: text(words(700)) },
  list: { type: 'orderedList', content: Array.from({ length: 45 }, (_, i) => item(i)) },
  'list item with single spacing': {
    type: 'bulletList',
    content: [{ type: 'listItem', content: [{ ...paragraph(words(1600)), attrs: { lineHeight: 1 } }] }],
  },
  quotation: { type: 'blockquote', content: Array.from({ length: 25 }, () => paragraph(words(40))) },
  code: { type: 'codeBlock', content: text(Array.from({ length: 130 }, (_, i) => `line ${i}`).join('\n')) },
  control: {
    type: 'controlBlock',
    attrs: { kind: 'rich' },
    content: Array.from({ length: 30 }, () => paragraph(words(40))),
  },
  'row through all its cells': {
    type: 'table',
    content: [{ type: 'tableRow', content: [cell([paragraph(words(700))]), cell(lines(90))] }],
  },
  'rows beside a merged cell': mergedDown(70, [paragraph('group')]),
  'rows beside a merged cell with much text': mergedDown(70, [paragraph(words(330))]),
  'merged cell that is higher than its rows': mergedDown(3, [paragraph(words(600))]),
  'justified text in colour': {
    type: 'paragraph',
    attrs: { textAlign: 'justify' },
    content: [
      { type: 'text', text: words(900), marks: [{ type: 'textStyle', attrs: { color: '#c00000' } }] },
    ],
  },
  'paragraph with its notes': {
    type: 'paragraph',
    content: Array.from({ length: 24 }, (_, i) => [
      ...text(`${words(60)} `),
      note(`N${i}`, words(12)),
    ]).flat(),
  },
}

describe('a block higher than a page is cut', () => {
  test(Object.keys(TALL).join(', '), async () => {
    // All blocks stand in one document, each between two markers of its own, so each begins at a
    // height that depends on those before it. A block was really cut if its END is on a later
    // sheet than its START.
    const marked = Object.values(TALL).flatMap((block, i) => [
      paragraph(`START${i}x`),
      block,
      paragraph(`END${i}x`),
    ])
    const { pages, steps } = await openContent([...filler, ...marked])
    // Gives the number and the height of each page that is more than 1.5 px off, so that a failure
    // shows where to look. An empty list means that every step is right.
    expect(steps.flatMap((step, i) => (Math.abs(step - 1141) > 1.5 ? [[i + 1, step]] : []))).toEqual([])
    const sheets = await book.print()
    expect(sheets).toHaveLength(pages)
    const pageOf = (word: string) => sheets.findIndex(sheet => sheet.includes(word))
    const spans = Object.keys(TALL).map((name, i) => [name, pageOf(`END${i}x`) > pageOf(`START${i}x`)])
    expect(spans).toEqual(Object.keys(TALL).map(name => [name, true]))
  })

  test('header rows stand again above rows that are merged or higher than a page', async () => {
    // Puts one more row in front of the given table. `table` makes its first row a header, so this
    // row is the one that must stand again on each page.
    const headed = (name: string, { content }: NodeJson): NodeJson => ({
      type: 'table',
      content: [...table(1, 2, (_r, c) => `${name}${c}`).content!, ...content!],
    })
    const { pages, steps } = await openContent([
      ...filler,
      headed('MERGED', mergedDown(90, [paragraph(words(330))])),
      { type: 'pageBreak' },
      headed('TALL', TALL['row through all its cells']),
    ])
    expect(steps.filter(step => Math.abs(step - 1141) > 1.5)).toEqual([])
    const sheets = await book.print()
    expect(sheets).toHaveLength(pages)
    const withLines = sheets.filter(sheet => /line\d+x/.test(sheet))
    expect(withLines.length).toBeGreaterThan(4)
    // Exactly one header on each sheet with lines: none would mean that it was not repeated, and
    // two that a copy was left in the middle of a page. The 180 lines are the 90 of each table, so
    // no row was lost or doubled.
    for (const sheet of withLines) expect(sheet.match(/(MERGED|TALL)0/g)).toHaveLength(1)
    expect(sheets.join('').match(/line\d+x/g)).toHaveLength(180)
  })

  test('header rows stand again above cells that are merged down from them', async () => {
    // The merged cell begins in the header row itself and reaches down through the body. The
    // header keeps that cell and has its own line replaced by the name, so 69 of the 70 lines are
    // left in each table.
    const fromHeader = (name: string, merged: NodeJson): NodeJson => {
      const [first, ...rest] = mergedDown(70, [merged]).content!
      const content = [first.content![0], cell([paragraph(name)])]
      return { type: 'table', content: [{ ...first, attrs: { repeatHeader: true }, content }, ...rest] }
    }
    const { pages, steps } = await openContent([
      ...filler,
      fromHeader('SHORT', paragraph('label')),
      { type: 'pageBreak' },
      fromHeader('LONG', paragraph(words(330, 'w'))),
    ])
    expect(steps.filter(step => Math.abs(step - 1141) > 1.5)).toEqual([])
    const sheets = await book.print()
    expect(sheets).toHaveLength(pages)
    const withLines = sheets.filter(sheet => /line\d+x/.test(sheet))
    expect(withLines.length).toBeGreaterThan(4)
    for (const sheet of withLines) expect(sheet.match(/SHORT|LONG/g)).toHaveLength(1)
    // Twice 69 lines make 138. The 330 words of the merged cell must be there once in all,
    // although the header row in which the cell begins stands again on further pages.
    expect(sheets.join('').match(/line\d+x/g)).toHaveLength(138)
    expect(sheets.join('').match(/w\d+/g)).toHaveLength(330)
  })

  // Takes rows of cells of blocks, so a table can be put into a cell of another by nesting the
  // calls.
  const tableOf = (...rows: NodeJson[][][]): NodeJson => ({
    type: 'table',
    content: rows.map(row => ({ type: 'tableRow', content: row.map(cell) })),
  })
  // Both inner tables have 90 lines, one in 90 rows and the other in a single row, so all cases
  // below can share the same count at the end. The words beside the lines vary in number, so the
  // rows differ in height.
  const manyRows = tableOf(...lines(90).map((line, r) => [[line], [paragraph(words(1 + (r % 7)))]]))
  const tallRow = tableOf([[paragraph(words(200))], lines(90)])

  test.each<[string, NodeJson]>([
    ['between its rows', tableOf([[manyRows]])],
    ['beside text', tableOf([[paragraph(words(500))], [paragraph('above'), manyRows, paragraph('below')]])],
    ['through its row', tableOf([[tallRow], [paragraph(words(300))]])],
    ['two deep', tableOf([[paragraph('a')], [tableOf([[tallRow]], [[paragraph('b')]])]])],
    ['in a quotation', { type: 'blockquote', content: [tallRow] }],
  ])('a nested table: %s', async (_name, block) => {
    const { pages, steps } = await openContent([...filler, block, paragraph('END')])
    expect(pages).toBeGreaterThan(2)
    expect(steps.filter(step => Math.abs(step - 1141) > 1.5)).toEqual([])
    const sheets = await book.print()
    expect(sheets).toHaveLength(pages)
    expect(sheets.join('').match(/line\d+x/g)).toHaveLength(90)
  })

  test('a row is not cut through the picture that begins one of its cells', async () => {
    const picture = (height: number): NodeJson => {
      const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="200" height="${height}"></svg>`
      const attrs = { src: `data:image/svg+xml,${encodeURIComponent(svg)}`, width: 200, height }
      return { type: 'paragraph', content: [{ type: 'image', attrs }] }
    }
    const row = { type: 'tableRow', content: [cell(lines(60)), cell([picture(300)])] }
    const { starts } = await openContent([picture(750), { type: 'table', content: [row] }])
    expect(starts[1]).toMatch(/^line0x/)
  })

  test('the table of contents, between its lines', async () => {
    // The contents have a line for each of the 90 headings, more than one page holds. The first
    // sheet must have the first line and not the last, and the second sheet the last one.
    const headings = Array.from({ length: 90 }, (_, i) => [
      { type: 'heading', attrs: { level: 1 }, content: text(`Chapter${i}x`) },
      paragraph(words(60)),
    ]).flat()
    const { pages } = await openContent([{ type: 'tableOfContents' }, ...headings])
    const sheets = await book.print()
    expect(sheets).toHaveLength(pages)
    expect(sheets[0]).toContain('Chapter0x')
    expect(sheets[0]).not.toContain('Chapter89x')
    expect(sheets[1]).toContain('Chapter89x')
  })

  describe('contents that fit a page, line by line like paragraphs', () => {
    const chapters = (count: number) =>
      Array.from({ length: count }, (_, i) => [
        { type: 'heading', attrs: { level: 1 }, content: text(`Chapter${i}x`) },
        paragraph(words(60)),
      ]).flat()
    /** Of each line of the contents: its page, and whether it stands in the second half of that. */
    const places = () =>
      book.source.page.evaluate(() => {
        // The answer for a line is the page, with a «b» when the line stands in the second column:
        // «1», «1b», «2». The page is the last one whose top lies above the line, with 2 px of
        // tolerance.
        const sheets = [...document.querySelectorAll('.pw-header')].map(band => band.getBoundingClientRect())
        return [...document.querySelectorAll('.toc-title, .toc-row')].map(line => {
          const { left, top } = line.getBoundingClientRect()
          const page = sheets.findLastIndex(sheet => sheet.top < top + 2)
          const isAside = left > sheets[page].left + sheets[page].width / 2
          return `${page + 1}${isAside ? 'b' : ''}`
        })
      })
    const contents = (title = 'Contents') => ({ type: 'tableOfContents', attrs: { title } })
    const count = (found: readonly string[], place: string) => found.filter(one => one === place).length

    test.each<[string, number, object, string, string]>([
      ['on the next page', 20, {}, '1', '2'],
      ['with facing margins', 20, { mirrorMargins: true, marginLeft: 150, marginRight: 60 }, '1', '2'],
      ['in the next column', 20, { columns: TWO_COLUMNS }, '1', '1b'],
    ])('%s', async (_name, above, layout, first, next) => {
      // Twenty lines above leave room for some of the contents on the first page but not for all.
      // More than three lines must stand on each side of the cut, and the title with its 30 rows
      // makes 31 in all, so no line may stand anywhere else.
      const lines = Array.from({ length: above }, (_, i) => paragraph(`line${i}`, { dir: 'ltr' }))
      const { steps } = await openContent([...lines, contents(), ...chapters(30)], layout)
      const found = await places()
      expect(count(found, first)).toBeGreaterThan(3)
      expect(count(found, next)).toBeGreaterThan(3)
      expect(count(found, first) + count(found, next)).toBe(31)
      expect(steps.filter(step => Math.abs(step - 1141) > 1.5)).toEqual([])
      expect((await book.call<{ faults: string[] }>('judge')).faults).toEqual([])
    })

    test('with facing margins, the line of a new heading stands in the margins of its page too', async () => {
      const lines = Array.from({ length: 20 }, (_, i) => paragraph(`line${i}`, { dir: 'ltr' }))
      const layout = { mirrorMargins: true, marginLeft: 150, marginRight: 60 }
      await openContent([...lines, contents(), ...chapters(30)], layout)
      await book.source.page.evaluate(() => {
        const { editor } = document.querySelector('.doc-content.ProseMirror') as unknown as { editor: Editor }
        const content = [{ type: 'text', text: 'Appendix' }]
        // The heading goes to the very end of the document, so its row is the 31st, at index 30.
        // It must come to stand at the same left edge as the row before it. The layout follows the
        // edit a little later, which is why the difference is polled.
        editor.commands.insertContentAt(editor.state.doc.content.size, { type: 'heading', content })
      })
      const rows = book.source.page.locator('.toc-row')
      await rows.getByText('Appendix').waitFor()
      const leftOf = async (at: number) => (await rows.nth(at).boundingBox())!.x
      await expect.poll(async () => (await leftOf(30)) - (await leftOf(29))).toBe(0)
    })

    test('their title is never the last line of its page', async () => {
      const seen = new Set<string>()
      // Seven heights move the title across the foot of the page line by line. In each, the title
      // and the first row must share a page. Seeing both pages in `seen` proves that the critical
      // height was among them.
      for (let above = 27; above < 34; above++) {
        const lines = Array.from({ length: above }, (_, i) => paragraph(`line${i}`, { dir: 'ltr' }))
        await openContent([...lines, contents(), ...chapters(6)])
        const [title, line] = await places()
        expect(line).toBe(title)
        seen.add(title)
      }
      expect([...seen]).toEqual(['1', '2'])
    })

    test('a view without pages shows none of their ends', async () => {
      await openContent([...filler, ...filler.slice(4), contents(), ...chapters(30)])
      // Pauses or resumes the pages through the editor's storage and counts the page ends inside
      // the contents. Paused, there must be none; resumed, the one cut comes back. Without
      // `refresh` the change of the flag would not be looked at.
      const ends = (isPaused: boolean) =>
        book.source.page.evaluate(async isPaused => {
          const { editor } = document.querySelector('.doc-content.ProseMirror') as unknown as {
            editor: Editor
          }
          const { pagination } = editor.storage as unknown as {
            pagination: { paused: boolean; refresh: () => void }
          }
          pagination.paused = isPaused
          pagination.refresh()
          await new Promise(resolve => setTimeout(resolve, 300))
          return document.querySelectorAll('.toc .pw-turn').length
        }, isPaused)
      expect([await ends(true), await ends(false)]).toEqual([0, 1])
    })

    test('no page moves while a heading is being written', async () => {
      await openContent([...filler, ...filler.slice(4), contents(), ...chapters(30)])
      // The contents must be cut by a page end at the start, or the test would say nothing about
      // pages that move.
      const before = await places()
      expect(new Set(before).size).toBe(2)
      const heights = await book.source.page.evaluate(() => {
        const { editor } = document.querySelector('.doc-content.ProseMirror') as unknown as { editor: Editor }
        const heightNow = () => document.querySelector('.toc')!.getBoundingClientRect().height
        const height = heightNow()
        // Two edits in one task: a word near the end of the text, then words in the last heading.
        // The height is read directly afterwards, with no frame in between, so it shows what a
        // writer sees at that moment.
        editor.commands.insertContentAt(editor.state.doc.content.size - 400, 'word')
        let end = 0
        editor.state.doc.forEach((node, pos) => {
          // The last heading wins, as each one overwrites `end`. The node's size less one is the
          // position behind its last letter, still inside the heading.
          if (node.type.name === 'heading') end = pos + node.nodeSize - 1
        })
        editor.view.dispatch(editor.state.tr.insertText('and more', end))
        return [height, heightNow()]
      })
      expect(heights[1]).toBe(heights[0])
      expect(await book.source.page.locator('.toc-row').last().textContent()).toContain('and more')
    })
  })

  test('also in columns, with facing margins and beside a wrapped picture', async () => {
    const picture: NodeJson = {
      type: 'image',
      attrs: { src: 'data:,', width: 100, height: 100, posX: 100, posY: 200, wrapType: 'square' },
    }
    // The same long paragraph in three surroundings. The picture case has its image in the first
    // paragraph and has to keep clear of it on one page while the cuts are reckoned on all.
    const cases: [object, NodeJson][] = [
      [{ columns: TWO_COLUMNS }, filler[0]],
      [{ mirrorMargins: true, marginLeft: 150, marginRight: 60 }, filler[0]],
      [{}, { type: 'paragraph', content: [picture] }],
    ]
    for (const [layout, first] of cases) {
      const { pages, steps } = await openContent([first, paragraph(words(1600)), paragraph('END')], layout)
      expect(pages).toBeGreaterThan(2)
      expect(steps.filter(step => Math.abs(step - 1141) > 1.5)).toEqual([])
    }
  })
})

test('with facing margins, the text of a cut row stays within its lines', async () => {
  const row = { type: 'tableRow', content: [cell([paragraph(words(700))]), cell(lines(90))] }
  await openContent([{ type: 'table', content: [row] }], { mirrorMargins: true, marginLeft: 150 })
  const starts = await book.source.page.evaluate(() =>
    [...document.querySelectorAll('.doc-content td:last-child > p')].map(line => {
      const text = document.createRange()
      text.selectNodeContents(line)
      return text.getBoundingClientRect().left - line.parentElement!.getBoundingClientRect().left
    }),
  )
  expect(starts).toHaveLength(90)
  expect(Math.max(...starts) - Math.min(...starts)).toBeLessThan(1)
})

test.each([
  [177, 377],
  [377, 177],
])('a section with columns of %i and %i px begins where the text before it ends', async (...widths) => {
  // The two columns and the space between them make 177 + 48 + 377 = 602 px, the width of the
  // text. They are tried in both orders, as text that is moved from a narrow column to a wide one
  // needs another height than the other way round.
  const columns = { count: 2, equal: false, widths, spacings: [48] }
  const numbers = Array.from({ length: 300 }, (_, i) => `w${i}x`)
  const long = [numbers.slice(0, 180), numbers.slice(180)].map(part => paragraph(part.join(' ')))
  const end = { type: 'sectionBreak', attrs: { kind: 'continuous' } }
  const { pages } = await openContent([paragraph(words(250)), end, ...long, paragraph('END')], { columns })
  expect(pages).toBe(1)
  expect(await book.call('judge')).toMatchObject({ faults: [] })
  const covered = await book.source.page.evaluate(
    () =>
      [...document.querySelectorAll('.doc-content > p')].filter(line => {
        line.scrollIntoView({ block: 'center' })
        const words = document.createRange()
        words.selectNodeContents(line)
        // Keeps the boxes of single lines: small fragments and the large box of a gap are dropped
        // by their size. If a widget is found 4 px inside one of the rest, it lies over the words.
        const boxes = [...words.getClientRects()].filter(
          ({ width, height }) => width > 9 && height > 9 && height < 30,
        )
        return boxes.some(({ left, top }) =>
          document.elementFromPoint(left + 4, top + 4)?.closest('.page-widget'),
        )
      }).length,
  )
  expect(covered).toBe(0)
  const [sheet] = await book.print()
  // Each of the 300 words must be printed exactly once. Both sides are sorted as text, because
  // columns may be read in another order than they are written.
  expect(sheet.match(/w\d+x/g)?.sort()).toEqual(numbers.sort())
})

test('a heading stays with merged rows that fit a page, but not under it', async () => {
  const heading = { type: 'heading', content: text('HEADING') }
  // Around these counts the merged rows just fit a page or just fail to, together with the heading
  // above them. The first cell spans all rows, so the table offers no row at which it could be
  // parted cleanly.
  for (const count of [30, 31, 32, 33]) {
    const rows = table(count, 2, r => `row${r}x`)
    // The first row's cell gets the span, and every other row loses its first cell, whose place
    // the span takes.
    rows.content!.forEach(({ content: cells = [] }, r) => {
      if (r) cells.shift()
      else cells[0].attrs = { ...cells[0].attrs, rowspan: count }
    })
    await openContent([paragraph('START'), heading, rows, paragraph('END')])
    expect(await book.call('judge')).toMatchObject({ faults: [] })
    const sheets = await book.print()
    const sheet = sheets.find(sheet => sheet.includes('HEADING'))
    // The heading must be on the sheet where row 0 stands. The count of rows is given as a
    // message, as the loop would otherwise not tell which round failed.
    expect(sheet, `${count} rows`).toContain('row0x')
  }
})

test('in columns, a heading stays with a high table that no other column takes', async () => {
  const rows = table(40, 2, r => words(9 + (r % 3)))
  rows.content!.forEach(({ content: cells = [] }, r) => {
    // All but the first row are merged downwards.
    if (r === 1) cells[0].attrs = { ...cells[0].attrs, rowspan: 39 }
    else if (r) cells.shift()
  })
  const heading = { type: 'heading', content: text('HEADING') }
  // With 20 words above, the table begins high in the first column; with 700, far down in the
  // text. Moving to another column would not help in either case, as the table is too high for any
  // of them.
  for (const above of [20, 700]) {
    await openContent([paragraph(words(above)), heading, rows, paragraph('END')], { columns: TWO_COLUMNS })
    expect(await book.call('judge')).toMatchObject({ faults: [] })
    const sheets = await book.print()
    const sheet = sheets.find(sheet => sheet.includes('HEADING'))!
    // More than 200 letters after the heading mean that the table begins on its sheet and was not
    // sent on without it.
    expect(sheet.slice(sheet.indexOf('HEADING')).length, `${above}`).toBeGreaterThan(200)
  }
})

test('a list in columns begins under its heading where the columns have room for it', async () => {
  // A section break carries the columns of the section that it ends. So what stands above has one
  // column, and the two columns of the layout hold for the list below.
  const end = { type: 'sectionBreak', attrs: { kind: 'continuous', columns: JSON.stringify({ count: 1 }) } }
  const items = Array.from({ length: 48 }, () => ({ type: 'listItem', content: [paragraph('item')] }))
  const heading = { type: 'heading', content: text('Heading') }
  const above = Array.from({ length: 6 }, () => paragraph('above'))
  const list = { type: 'bulletList', content: items }
  const { pages } = await openContent([...above, heading, end, list], { columns: TWO_COLUMNS })
  expect(pages).toBe(1)
})

test('a heading goes to the next page with a long list in columns whose first item has no room under it', async () => {
  const end = { type: 'sectionBreak', attrs: { kind: 'continuous', columns: JSON.stringify({ count: 1 }) } }
  const list = blockOf('a list', Array(14).fill(words(60, 'word')))
  // The space leaves room for the heading at the foot of the page but none for the first item,
  // which has 60 words in a narrow column. The heading must then open the second page instead of
  // staying behind alone.
  const above = { ...paragraph('above'), attrs: { spaceBefore: 730 } }
  const heading = { type: 'heading', content: text('HEADING') }
  const { starts } = await openContent([above, heading, end, list], { columns: TWO_COLUMNS })
  expect(starts[1]).toMatch(/^HEADING/)
})

test('a list goes on in columns of different widths, and from there on the next page', async () => {
  const columns = { count: 2, equal: false, widths: [177, 377], spacings: [48] }
  const items = Array.from({ length: 90 }, (_, i) => `w${i}x ${words(5 + (i % 9), 'word')}`)
  const list = {
    type: 'orderedList',
    content: items.map(item => ({ type: 'listItem', content: [paragraph(item)] })),
  }
  const { pages } = await openContent([paragraph(words(40)), list, paragraph('END')], { columns })
  expect(await book.call('judge')).toMatchObject({ faults: [] })
  const widths = await book.source.page.evaluate(() => [
    ...new Set([...document.querySelectorAll<HTMLElement>('.doc-content li')].map(item => item.offsetWidth)),
  ])
  // The set keeps the order in which widths are first met: the narrow column, then the wide one.
  // They differ by 377 − 177 = 200 px, and an item that kept the width of the other column would
  // spoil the difference.
  expect(widths[1] - widths[0]).toBe(200)
  const sheets = await book.print()
  expect([pages, sheets.length]).toEqual([2, 2])
  expect(sheets.join('').match(/w\d+x/g)?.sort()).toEqual(items.map(item => item.split(' ')[0]).sort())
})

test.each([5, 11])(
  'paragraphs in columns are pointed at where they stand (%i words more each)',
  async more => {
    const lines = Array.from({ length: 15 }, (_, i) => paragraph(`w${i} ${words(60 + more * i, 'word')}`))
    await openContent(lines, { columns: TWO_COLUMNS })
    // For each paragraph its first line is scrolled to 200 px below the top of the window, and the
    // page is asked what lies there. The answer must be that paragraph and not something drawn
    // over it, or a click would go to the wrong place.
    const missed = await book.source.page.evaluate(() =>
      [...document.querySelectorAll('.doc-content p')].filter(line => {
        const range = document.createRange()
        range.selectNodeContents(line)
        scrollBy(0, range.getClientRects()[0].top - 200)
        const { left, top, height } = range.getClientRects()[0]
        return line.textContent && !line.contains(document.elementFromPoint(left + 5, top + height / 2))
      }),
    )
    expect(missed).toEqual([])
  },
)

test('a table goes on in the next column and on the next page, its header with it', async () => {
  const line = { s: 'solid', w: 0.75, c: '#808080' }
  const cellOf = (content: string, attrs = {}) => ({
    type: 'tableCell',
    attrs: { borders: { top: line, bottom: line, left: line }, ...attrs },
    content: [paragraph(content)],
  })
  // The header is row 0. Each ninth row, from row 5 on, has its first two cells joined, so rows
  // with two cells and with three must line up in both columns.
  const row = (i: number) => ({
    type: 'tableRow',
    attrs: { repeatHeader: i === 0 },
    content:
      i % 9 === 5
        ? [cellOf(`w${i}x`, { colspan: 2 }), cellOf('merged')]
        : [cellOf(i ? `w${i}x` : 'HEAD'), cellOf(words(1 + (i % 8), 'word')), cellOf(`${i}`)],
  })
  const rows = { type: 'table', content: Array.from({ length: 110 }, (_, i) => row(i)) }
  const content = [paragraph(words(40)), rows, paragraph(words(50)), paragraph('END')]
  const { pages } = await openContent(content, { columns: TWO_COLUMNS })
  const before = await book.call<{ places: string; faults: string[] }>('judge')
  expect(before.faults).toEqual([])
  const edges = await book.source.page.evaluate(() => {
    // Only rows with three cells are compared, since joined ones have other edges. Each column of
    // the page gives one pattern of left edges, so two patterns mean that the rows keep the same
    // widths wherever they stand.
    const wide = [...document.querySelectorAll('.tableWrapper tr')].filter(row => row.children.length === 3)
    const lefts = wide.map(row =>
      [...row.children].map(cell => Math.round(cell.getBoundingClientRect().left)),
    )
    return [...new Set(lefts.map(String))].length // one for each column of the page
  })
  expect(edges).toBe(2)
  const sheets = await book.print()
  expect(sheets).toHaveLength(pages)
  const text = sheets.join('')
  expect(text.match(/w\d+x/g)).toHaveLength(109)
  // A full page has two columns, and the header must stand again in each. Three pages would need
  // more than four.
  expect(text.match(/HEAD/g)!.length).toBeGreaterThan(2 * (pages - 1))
  // The edit above the table moves its cuts, and undo must bring back the very same places, not
  // merely a layout without faults.
  await book.call('apply', { do: 'write', at: 0, words: words(60) })
  await book.call('settled')
  expect(await book.call('judge')).toMatchObject({ faults: [] })
  await book.call('apply', { do: 'undo' })
  await book.call('settled')
  expect(await book.call('judge')).toEqual(before)

  await book.source.page.locator('.doc-content td', { hasText: 'w40x' }).click()
  await book.source.page.keyboard.type(words(20, 'typed'))
  await book.call('settled')
  const edited = await book.call('judge')
  expect(edited).toMatchObject({ faults: [] })
  // After typing, only a part of the layout may have been reckoned anew. Opening the same content
  // afresh must give the same places, or what a reader sees would depend on how the text was
  // written.
  await book.open({ content: await book.call('json'), layout: { columns: TWO_COLUMNS } })
  expect(await book.call('judge')).toEqual(edited)
})

test.each([
  ['rtl', 20, 'Arabic'],
  ['ltr', 330, 'English, from the second column on'],
])(
  'rows with cells merged downwards go on in the next column (%s, %i words above: %s)',
  async (dir, above) => {
    const cellOf = (content: string, attrs = {}) => ({
      type: 'tableCell',
      attrs,
      content: [paragraph(content)],
    })
    const word = dir === 'rtl' ? 'كلمة' : 'word'
    // The rows come in groups of five. In row 2 the first cell spans two rows, so row 3 has cells
    // for the second and third columns alone. In row 4 the second cell spans two, so row 5 has the
    // first and third. Row 6 has all three. Rows 0 and 1 are the header, with spans in both
    // directions.
    const row = (i: number) => {
      const cells = [cellOf(`w${i}x`), cellOf(words(1 + (i % 8), word)), cellOf(`${i}`)]
      if (i === 0) return [cellOf('HEAD', { rowspan: 2 }), cellOf('both', { colspan: 2 })]
      if (i === 1) return cells.slice(1)
      // Groups of two, and between them rows with the second cells merged.
      if (i % 5 === 2) return [cellOf(`w${i}x group`, { rowspan: 2 }), ...cells.slice(1)]
      if (i % 5 === 3) return [cellOf(`w${i}x`), cells[2]]
      if (i % 5 === 4) return [cells[0], cellOf(words(9, word), { rowspan: 2 }), cells[2]]
      if (i % 5 === 0) return [cells[0], cells[2]]
      return cells
    }
    const content = Array.from({ length: 60 }, (_, i) => ({
      type: 'tableRow',
      attrs: { repeatHeader: i < 2 },
      content: row(i),
    }))
    const rows = { type: 'table', attrs: { dir }, content }
    const layout = { columns: TWO_COLUMNS }
    await openContent([paragraph(words(above, word)), rows, paragraph(words(50, word))], layout)
    const before = await book.call<{ places: string; faults: string[] }>('judge')
    expect(before.faults).toEqual([])
    // The cells that begin a group are in the first column of the table. Two different left edges
    // mean that groups stand in both columns of the page.
    const lefts = () =>
      book.source.page
        .locator('.doc-content td', { hasText: /^w\d+x group/ })
        .evaluateAll(cells => new Set(cells.map(cell => Math.round(cell.getBoundingClientRect().left))).size)
    expect(await lefts()).toBe(2)
    const sheets = (await book.print()).join('')
    // Sixty rows less the two of the header, which carry no such name, make 58. A row that was
    // repeated or dropped at a cut would change the count.
    expect(sheets.match(/w\d+x/g)).toHaveLength(58)
    expect(sheets.match(/HEAD/g)!.length).toBeGreaterThan(2)

    // Nothing of the rows in the next column lies over the text in this one.
    await book.source.page.locator('.doc-content > p').first().click()
    await book.source.page.locator('.doc-content td', { hasText: 'w32x' }).click()
    await book.source.page.keyboard.type(words(9, 'typed'))
    await book.call('settled')
    const edited = await book.call('judge')
    expect(edited).toMatchObject({ faults: [] })
    // The typed words must really have moved something; otherwise the comparison with a fresh
    // opening would prove nothing.
    expect(edited).not.toEqual(before)
    await book.open({ content: await book.call('json'), layout })
    expect(await book.call('judge')).toEqual(edited)
  },
)

/** Two groups of rows, each beside a merged cell; into the first one paragraphs are typed. */
const materials = (word: string, typed: number, repeatHeader = false): NodeJson => ({
  type: 'table',
  content: Array.from({ length: 13 }, (_, r) => {
    // Rows 1 and 7 begin with a merged cell that spans six rows, 1 to 6 and 7 to 12. Row 0 is the
    // header. The typed paragraphs go into the cell of row 1 alone, which can make it much higher
    // than the six rows beside it.
    const cells = [cell([paragraph(`w${r}x`)]), cell([paragraph(words(1 + (r % 4), word))])]
    if (!r)
      return { type: 'tableRow', attrs: { repeatHeader }, content: [cell([paragraph('HEAD')]), ...cells] }
    const more = Array.from({ length: r === 1 ? typed : 0 }, (_, i) => paragraph(`t${i}x ${words(11, word)}`))
    const merged = { ...cell([paragraph('group'), ...more]), attrs: { rowspan: 6 } }
    return { type: 'tableRow', content: r % 6 === 1 ? [merged, ...cells] : cells }
  }),
})

// The numbers are the columns, the paragraphs in the merged cell, and the most pages that the
// table may take. The upper limit matters: a layout without faults could still waste columns by
// moving the tall cell on.
test.each<[string, number, number, boolean, string, number]>([
  ['most of a column', 2, 6, false, 'كلمة', 1],
  ['higher than a column', 2, 16, false, 'كلمة', 3],
  ['in English, with a header row that stands again', 2, 20, true, 'word', 6],
  ['in one column', 1, 45, false, 'كلمة', 4],
])('rows beside a merged cell with much text: %s', async (_name, count, typed, hasHead, word, most) => {
  const layout = { columns: { ...TWO_COLUMNS, count } }
  const noted = { type: 'paragraph', content: [...text(words(9, word)), note('n', 'NOTE')] }
  const { pages } = await openContent([noted, materials(word, typed, hasHead), paragraph('END')], layout)
  expect(pages).toBeLessThanOrEqual(most)
  expect(await book.call('judge')).toMatchObject({ faults: [] })
  const sheets = await book.print()
  expect(sheets).toHaveLength(pages)
  expect(sheets.join('').match(/t\d+x/g)).toHaveLength(typed)

  // Thirty words and a new paragraph are typed into the middle of the tall cell. The places
  // reckoned during the edit must be those of the same content opened afresh.
  await book.source.page.locator('.doc-content td p', { hasText: 't2x' }).click()
  await book.source.page.keyboard.type(words(30, 'typed'))
  await book.source.page.keyboard.press('Enter')
  await book.call('settled')
  const edited = await book.call('judge')
  expect(edited).toMatchObject({ faults: [] })
  await book.open({ content: await book.call('json'), layout })
  expect(await book.call('judge')).toEqual(edited)
})

// `own` are the widths that the file gives, 440 and 432 px in all, while a column has (602 − 48) /
// 2 = 277. The table has to shrink. With three columns there is room for each word; with six there
// is not, and breaking words is then allowed.
test.each([
  ['no word broken where all find room', 'rtl', [60, 300, 80], '1,250.00', 0],
  ['long words broken where they find none', 'ltr', [72, 72, 72, 72, 72, 72], '1,250.00', 1],
])('a table wider than its column stands in it, with %s', async (_name, dir, own, price, broken) => {
  const rows = table(70, own.length, (r, c) => (c ? (c === 1 ? words(1 + (r % 5)) : price) : `w${r}x`))
  for (const { content: cells = [] } of rows.content!)
    for (const [i, cell] of cells.entries()) cell.attrs = { colwidth: [own[i]] }
  const content = [paragraph(words(40)), { ...rows, attrs: { dir } }, paragraph(words(90))]
  await openContent(content, { columns: TWO_COLUMNS })
  // Gives the room of the column, then the width of each cell in the first row that has more than
  // two. Rows that are not part of the table itself have fewer cells and must not be measured.
  const drawn = () =>
    book.source.page.evaluate(() => {
      const [wrapper] = document.querySelectorAll<HTMLElement>('.doc-content .tableWrapper')
      const cells = [...wrapper.querySelectorAll('tr')]
        .map(row => row.cells)
        .find(({ length }) => length > 2)!
      return [wrapper.clientWidth, ...[...cells].map(cell => Math.round(cell.getBoundingClientRect().width))]
    })
  const sum = (widths: readonly number[]) => widths.reduce((all, width) => all + width, 0)
  const before = await book.call<{ places: string; faults: string[] }>('judge')
  expect(before.faults).toEqual([])
  const [room, ...widths] = await drawn()
  expect(Math.abs(sum(widths) - room)).toBeLessThan(4)
  // The sign makes 0 or 1 of the count: what matters is whether any word was broken, not how many
  // were.
  expect(Math.sign((await book.call<string[]>('brokenWords', 'td p')).length)).toBe(broken)
  const lefts = await book.source.page
    .locator('.doc-content td', { hasText: /^w\d+x/ })
    .evaluateAll(cells => cells.map(cell => Math.round(cell.getBoundingClientRect().left)))
  expect(new Set(lefts).size).toBe(2) // it goes on in the next column
  // A set is compared, so a row that is read twice at a cut does not count twice, but each of the
  // 70 has to be there.
  expect(new Set((await book.print()).join('').match(/w\d+x/g)).size).toBe(70)

  // A longer word takes its room from the other columns at once, as if the document were opened anew.
  await book.source.page.locator('.doc-content td', { hasText: 'w9x' }).click()
  await book.source.page.keyboard.type('longer')
  await book.call('settled')
  const edited = await book.call('judge')
  expect(edited).toMatchObject({ faults: [] })
  const wider = await drawn()
  await book.open({ content: await book.call('json'), layout: { columns: TWO_COLUMNS } })
  expect([await book.call('judge'), await drawn()]).toEqual([edited, wider])

  // The shrinking is a matter of the drawing. With one column the table has its own widths again,
  // which shows that the document still holds them.
  await book.call('change', { columns: { ...TWO_COLUMNS, count: 1 } })
  await book.call('settled')
  expect((await drawn()).slice(1)).toEqual(own)

  await book.call('change', { columns: TWO_COLUMNS })
  await book.call('settled')
  const { mouse } = book.source.page
  const { x, y, width } = (await book.source.page.locator('.doc-content td').first().boundingBox())!
  // The line to drag is the inner edge of the first cell: on its left where the table runs from
  // the right, on its right otherwise. The mouse moves 12 px away from the cell in either case, so
  // the first column grows by 12 and the second gives up as much.
  const line = dir === 'rtl' ? x + 1 : x + width - 1
  await mouse.move(line, y + 5)
  await mouse.down()
  await mouse.move(line + (dir === 'rtl' ? -12 : 12), y + 5, { steps: 3 })
  const dragged = await drawn()
  expect(dragged).toEqual([room, wider[1] + 12, wider[2] - 12, ...wider.slice(3)])
  // The widths are compared during the drag and again after it. The first shows what the hand
  // sees, the second what was written to the document and laid out from there.
  await mouse.up()
  await book.call('settled')
  expect(await drawn()).toEqual(dragged)
})

test('all lines below are numbered anew when a row with numbered lines is deleted', async () => {
  const rows = table(6, 1, () => 'clause')
  for (const row of rows.content!) {
    row.attrs = {}
    // The format names the level, the kind of number and its form: here level 0 in Roman numerals
    // with a full stop. Such numbers differ in width from row to row, so the indent of a line
    // tells which number it has.
    row.content![0].content![0].attrs = { numbered: '0|upperRoman|%1.' }
  }
  await openContent([rows])
  // Longer numbers push their text further in.
  const [before, after] = await book.source.page.evaluate(async () => {
    const surface = document.querySelector('.doc-content.ProseMirror') as HTMLElement & { editor: Editor }
    surface.style.counterReset = 'heading0'
    const indents = async () => {
      await new Promise(resolve => setTimeout(resolve, 300))
      return [...surface.querySelectorAll('[data-numbered]')].map(line => {
        const range = document.createRange()
        range.selectNodeContents(line)
        return Math.round(range.getBoundingClientRect().left - line.getBoundingClientRect().left)
      })
    }
    const all = await indents()
    const { state, view } = surface.editor
    // The table begins at position 0, so its first row begins at 1, and the second one at 1 plus
    // the size of the first. The deletion takes that whole row.
    const second = state.doc.firstChild!.child(0).nodeSize + 1
    view.dispatch(state.tr.delete(second, second + state.doc.firstChild!.child(1).nodeSize))
    return [all, await indents()]
  })
  expect(new Set(before).size).toBeGreaterThan(3)
  // The rows below move up by one number each. Five rows are left, and they must have the indents
  // that the first five had before. More than three different indents make sure that a wrong
  // number would show.
  expect(after).toEqual(before.slice(0, -1))
})

test('a number shows the first one of a level above that no line stands on', async () => {
  const forms = ['lowerLetter', 'upperRoman']
  // For each form there are three lines, on levels 1, 0 and 1. The first stands below a level on
  // which no line has been yet, and must show that level's first number, as the third does after a
  // real line. The repeated %1 makes the width tell the difference.
  const clauses = forms.flatMap(form =>
    [1, 0, 1].map(level =>
      paragraph('clause', {
        numbered: level ? `1|${form},${form}|%1%1%1%2` : `0|${form}|%1`,
        numberList: form,
      }),
    ),
  )
  await openContent(clauses)
  const indents = await book.source.page.evaluate(names => {
    const surface = document.querySelector<HTMLElement>('.doc-content.ProseMirror')!
    // The counters are set to zero by hand here, one pair for each list, as the lines are shown
    // outside the screen that would do so.
    surface.style.counterReset = names.map(name => `${name}-0 ${name}-1`).join(' ')
    return [...surface.querySelectorAll('[data-numbered]')].map(line => {
      const range = document.createRange()
      range.selectNodeContents(line)
      return Math.round(range.getBoundingClientRect().left - line.getBoundingClientRect().left)
    })
  }, forms)
  const above = (i: number) => indents.filter((_, at) => at % 3 === i)
  // The indents are sorted by their place in the group of three. The first and the third must be
  // equal, and the second differs, which proves that the width does follow the number.
  expect(above(0)).toEqual(above(2))
  expect(above(0)).not.toEqual(above(1))
})

test('a column of a received file that is as wide as its numbers keeps them whole beside thick lines', async () => {
  const line = { s: 'double', w: 0.25, c: '#808080' }
  const borders = { top: line, bottom: line, left: line, right: line }
  const prices = (width: number) => {
    // Three rows of two equal prices. With 200 px each there is ample room, so the first opening
    // gives the natural width of a price.
    const price = table(3, 2, () => '1,258.85')
    for (const { content: cells = [] } of price.content!)
      for (const cell of cells) cell.attrs = { colwidth: [width], borders }
    return [price, paragraph(words(9))]
  }
  await openContent(prices(200))
  const width = await book.source.page
    .locator('.doc-content td p')
    .first()
    .evaluate(line => {
      const range = document.createRange()
      range.selectNodeContents(line)
      return Math.ceil(range.getBoundingClientRect().width)
    })
  const margins = 14
  // The column has exactly the width of its number and of the cell's margins, 14 px. The thick
  // double lines take some of that, so the number breaks at first. With `cellLines` the lines no
  // longer take room from the text, and it stays whole.
  await openContent(prices(width + margins))
  expect(await book.call('brokenWords', 'td p')).not.toEqual([])
  await openContent(prices(width + margins), { cellLines: true })
  expect(await book.call('brokenWords', 'td p')).toEqual([])
  expect(await book.call('judge')).toMatchObject({ faults: [] })
})

test('a table as long as its line keeps its numbers whole between wider margins, on all of its pages', async () => {
  const prices = table(90, 4, (_r, c) => (c ? '1,258.85' : words(9)))
  // These widths add up to 602 px, the default width of the text. The prices have little room to
  // spare in their 80 px.
  const widths = [362, 80, 80, 80]
  for (const { content: cells = [] } of prices.content!)
    cells.forEach((cell, c) => {
      cell.attrs = { colwidth: [widths[c]] }
    })
  const content = [{ ...prices, attrs: { fit: 'window' } }, paragraph(words(9))]
  const width = () =>
    book.source.page
      .locator('.doc-content table')
      .first()
      .evaluate(one => one.getBoundingClientRect().width)
  await openContent(content)
  expect(Math.abs((await width()) - 602)).toBeLessThan(2)
  await openContent(content, { marginLeft: 192, marginRight: 192 })
  // The paper is 794 px wide, so margins of 192 on both sides leave 410. The table must shrink to
  // that, and the column with words has to give way so that the prices are not broken.
  expect(Math.abs((await width()) - 410)).toBeLessThan(2)
  expect(await book.call('brokenWords', 'td p')).toEqual([])
  expect(await book.call('judge')).toMatchObject({ faults: [] })
  // 254 and 130 together are 384 again, so the width is the same 410 but the margins change sides
  // from page to page.
  await openContent(content, { mirrorMargins: true, marginLeft: 254, marginRight: 130 })
  expect(await book.call('brokenWords', 'td p')).toEqual([])
  expect(await book.call('judge')).toMatchObject({ faults: [] })
})

// Twelve columns of 80 px make 960, far more than the paper has, so the table is drawn in to the
// 602 px of the text. Twelve of 52 make 624, which reaches 22 px into the margin and is left as it
// is.
test.each([
  ['from wider paper ends with its line, on all of its pages', 80, 602],
  ['that only reaches into the margin stays so wide', 52, 624],
])('a table %s', async (_name, column, wanted) => {
  const months = table(70, 12, (r, c) => `${r} ${c}`)
  for (const { content: cells = [] } of months.content!)
    for (const cell of cells) cell.attrs = { colwidth: [column] }
  await openContent([months, paragraph(words(9))])
  const width = await book.source.page
    .locator('.doc-content table')
    .first()
    .evaluate(one => one.getBoundingClientRect().width)
  expect(Math.abs(width - wanted)).toBeLessThan(2)
  expect(await book.call('judge')).toMatchObject({ faults: [] })
})

test('a pasted table that is wider than the page keeps its numbers whole', async () => {
  await openContent([paragraph('')])
  // The pasted widths are 500 and five times 60, so 800 px in all, too much for the page. Making
  // each column smaller in proportion would break the prices, which have little room already.
  const cells = [words(2), ...Array(5).fill('1,258.85')]
  const row = cells.map((cell, i) => `<td colwidth="${i ? 60 : 500}"><p>${cell}</p></td>`).join('')
  await book.call('paste', `<table><tr>${row}</tr><tr>${row}</tr></table>`)
  await book.call('settled')
  expect(await book.source.page.locator('.doc-content td').count()).toBe(12)
  expect(await book.call('brokenWords', 'td p')).toEqual([])
})

test('a table as wide as its contents is no wider than the page in a file', async () => {
  // The first table has more words than a line holds, so its width ends at that of the page. The
  // second is narrow, and its width comes from its words alone.
  const wide = table(3, 4, (_r, c) => words(c ? 3 : 12))
  const narrow = table(3, 2, () => 'word')
  await openContent(
    [wide, paragraph('between'), narrow].map(node => ({ ...node, attrs: { fit: 'contents' } })),
  )
  const tables = await book.call<{ fitted: number[] }[]>('seenInFile', 'table')
  // `fitted` holds the widths of the columns that are written into a file, and their sum is the
  // table's. The wide one must be as drawn, and the narrow one more than 15 percent wider.
  const [fromPage, fromWords] = tables.map(({ fitted }) => fitted.reduce((sum, width) => sum + width, 0))
  const drawn = await book.source.page
    .locator('.doc-content table')
    .evaluateAll(tables => tables.map(one => one.getBoundingClientRect().width))
  expect(Math.abs(fromPage - drawn[0])).toBeLessThan(1)
  expect(fromWords).toBeGreaterThan(drawn[1] * 1.15) // other programs may have wider letters
})

test('a table as wide as its contents goes on beside its picture with its header rows', async () => {
  const src = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg"></svg>')}`
  const attrs = { src, width: 240, height: 300, posX: 80, posY: 200, wrapType: 'square', z: 1 }
  const held = { type: 'paragraph', content: [{ type: 'image', attrs }, ...text('word')] }
  // The cells have 0 to 7 words in a mixed order, empty ones among them, so the widths of the
  // columns depend on rows that stand on different pages.
  const rows = table(60, 3, (r, c) => words((r * 7 + c * 5) % 8))
  const { pages } = await openContent([held, { ...rows, attrs: { fit: 'contents' } }, ...filler])
  expect(await book.call('judge')).toMatchObject({ faults: [] })
  expect(await book.print()).toHaveLength(pages)
})

test('a footnote written into a table that goes on in columns stands on the page of its row', async () => {
  const rows = table(140, 2, (r, c) => `w${r}x${c}`)
  await openContent([rows, paragraph('END')], { columns: TWO_COLUMNS })
  const insert = async (at: string, id: string) => {
    await book.source.page.locator('.doc-content td', { hasText: at }).click()
    await book.call('run', 'insertContent', note(id, `note${id}`))
    await book.call('settled')
  }
  // The later note is inserted first, far down in the table, and the other one then above it. The
  // second insertion changes the numbers and the room of what was laid out already.
  await insert('w120x0', 'late')
  await insert('w9x0', 'early')
  const sheets = await book.print()
  const sheetOf = (word: string) => sheets.findIndex(sheet => sheet.includes(word))
  expect(sheetOf('w120x0')).toBeGreaterThan(0)
  // The late row has to be beyond the first sheet, or both notes would stand on the same one and
  // the comparison would say little.
  expect([sheetOf('notelate'), sheetOf('noteearly')]).toEqual([sheetOf('w120x0'), 0])
})

test.each([
  ['right', 280],
  ['left', 300],
])(
  'with facing margins, two boxes at the %s of %i px stand on every page as on the first',
  async (float, width) => {
    const box = (count: number) => ({
      type: 'textBox',
      attrs: { float, width },
      content: [paragraph(words(count))],
    })
    const part = [paragraph(words(60)), box(8), box(30), paragraph(words(200)), { type: 'pageBreak' }]
    await openContent([...part, ...part, ...part], { mirrorMargins: true, marginLeft: 130, marginRight: 70 })
    expect(await book.call('judge')).toMatchObject({ faults: [] })
    const places = await book.source.page.evaluate(() => {
      const pages = [...document.querySelectorAll('.pw-header')].map(page => page.getBoundingClientRect())
      return [...document.querySelectorAll('.text-box')].map((element, i) => {
        const { left, top } = element.getBoundingClientRect()
        // There are two boxes on each page, so boxes 0 and 1 belong to page 0, and 2 and 3 to page
        // 1. The places are measured from the page itself.
        const page = pages[i >> 1]
        return [Math.round(left - page.left), Math.round(top - page.top)]
      })
    })
    const [first, second] = places
    // On the second page the inner margin of 130 and the outer one of 70 have changed places, so
    // both boxes stand 60 px further left and just as high. The third page is like the first
    // again.
    const facing = [first, second].map(([left, top]) => [left - 60, top])
    expect(places).toEqual([first, second, ...facing, first, second])
  },
)

test.each(['ltr', 'rtl'])(
  'with facing margins, pages change sides in an interface that runs %s',
  async dir => {
    const { page } = book.source
    const line = (word: string) => paragraph(`${word} `.repeat(40), { dir: word === 'كلمة' ? 'rtl' : 'ltr' })
    const content = Array.from({ length: 40 }, (_, i) => line(i % 2 ? 'كلمة' : 'word'))
    await openContent(content, { mirrorMargins: true, marginLeft: 70, marginRight: 130 })
    const sides = await page.evaluate(dir => {
      // The direction is set on the surface, as an interface in that language would do. Inner and
      // outer sides belong to the paper, so they must not turn with it.
      document.querySelector<HTMLElement>('.doc-content')!.style.direction = dir
      const pages = [...document.querySelectorAll('.pw-header')].map(each => each.getBoundingClientRect())
      const lines = [...document.querySelectorAll('.doc-content > p')].map(each =>
        each.getBoundingClientRect(),
      )
      return pages.slice(0, 3).map(({ top, left }, i) => {
        // The lines of a page lie between its own top and that of the next; the last page has no
        // next one, hence the infinite end. A single left edge for each page is expected: 70, 130,
        // 70.
        const own = lines.filter(line => line.top > top && line.top < (pages[i + 1]?.top ?? Infinity))
        return [...new Set(own.map(line => Math.round(line.left - left)))]
      })
    }, dir)
    expect(sides).toEqual([[70], [130], [70]])
  },
)

test('with facing margins, a box finds the same room beside a placed picture on every page', async () => {
  const src = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAACAkQBADs='
  const layout = { mirrorMargins: true, marginLeft: 130, marginRight: 70 }
  // Beside the picture there are 385 px for a box and the room around it.
  for (const [side, float, width] of [
    ['left', 'left', 368],
    ['left', 'left', 390],
    ['right', 'right', 368],
    ['right', 'left', 368],
  ] as const) {
    // `margin` is the left margin of the page on which the part will stand, so the picture is
    // placed at the same edge of the text on both. The text is 594 px wide, and a picture of 200
    // at its right begins 394 px in.
    const part = (margin: number) => {
      const posX = margin + (side === 'left' ? 0 : 394)
      const attrs = { src, posX, posY: 130, wrapType: 'square', width: 200, height: 200 }
      const box = { type: 'textBox', attrs: { float, width }, content: [paragraph(words(20))] }
      const holder = { type: 'paragraph', content: [{ type: 'image', attrs }, ...text('a line')] }
      return [holder, box, paragraph(words(60)), paragraph(words(200)), { type: 'pageBreak' }]
    }
    await openContent([...part(130), ...part(70), paragraph('END')], layout)
    const label = `${float} of ${width} px, picture at the ${side}`
    expect(await book.call('judge'), label).toMatchObject({ faults: [] })
    const places = await book.source.page.evaluate(() => {
      const pages = [...document.querySelectorAll('.pw-header')].map(page => page.getBoundingClientRect())
      return [...document.querySelectorAll('.text-box')].map((element, i) => {
        const { left, top } = element.getBoundingClientRect()
        // The second page begins 60 px further left than the first, which is added again here.
        // Boxes that found the same room then have equal places, whether they fit beside the
        // picture, with 368 px, or not, with 390.
        return [Math.round(left - pages[i].left) + 60 * i, Math.round(top - pages[i].top)]
      })
    })
    expect(places[1], label).toEqual(places[0])
  }
})

test.each([
  ['left', 260, 840],
  ['right', 1, 1120],
])(
  'with facing margins, text keeps clear of a picture at the %s that came to the next page',
  async (wrap, before, long) => {
    const src = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="250" height="220"></svg>'
    const image = { type: 'image', attrs: { src, width: 250, height: 220, wrapType: 'square', wrap } }
    // The picture stands behind a long text, so its line comes to the second page, where the
    // margins have changed sides. Text that is set by the margins of the first page would run into
    // it.
    const cut = { type: 'paragraph', content: [...text(words(long)), image, ...text(words(24))] }
    const after = [80, 120, 120, 900].map(count => paragraph(words(count)))
    const layout = { mirrorMargins: true, marginLeft: 130, marginRight: 70 }
    await openContent([paragraph(words(before)), cut, ...after], layout)
    expect(await book.call('judge')).toMatchObject({ faults: [] })
  },
)

test('with facing margins, lists and paragraphs go on in the next column and on the next page as without', async () => {
  const item = (i: number) => ({ type: 'listItem', content: [paragraph(`w${i}x ${words(5 + (i % 9))}`)] })
  const list = { type: 'bulletList', content: Array.from({ length: 70 }, (_, i) => item(i)) }
  const content = [paragraph(words(40)), list, paragraph(words(500)), paragraph('END')]
  // Margins of 105 on both sides take as much as 150 and 60 together, so the lines are equally
  // long. The facts of the two layouts must then be identical, page starts and heights included.
  const plain = await openContent(content, { columns: TWO_COLUMNS, marginLeft: 105, marginRight: 105 })
  const facing = { columns: TWO_COLUMNS, mirrorMargins: true, marginLeft: 150, marginRight: 60 }
  expect(await openContent(content, facing)).toEqual(plain)
  expect(await book.call('judge')).toMatchObject({ faults: [] })
  expect(await pagesOutside()).toEqual([])
})

test('text stands in its columns again after a view without pages', async () => {
  const content = [8, 90, 70, 200, 130, 60].map((count, i) => paragraph(`w${i}x ${words(count)}`))
  const before = await openContent(content, { columns: TWO_COLUMNS })
  const showPages = async (isShown: boolean) => {
    await book.source.page.evaluate(async isShown => {
      const { editor } = document.querySelector('.doc-content') as unknown as { editor: Editor }
      const { pagination } = editor.storage
      pagination.paused = !isShown
      pagination.refresh()
      await new Promise(resolve => setTimeout(resolve, 200)) // the observer of heights tells of them after a frame
    }, isShown)
  }
  // The view without pages takes away columns and gaps, and the way back has to find the same page
  // starts as the first opening did. An item that kept its place from either view would show as a
  // fault.
  await showPages(false)
  await showPages(true)
  await book.call('settled')
  expect((await book.call<{ starts: string[] }>('facts')).starts).toEqual(before.starts)
  expect(await book.call('judge')).toMatchObject({ faults: [] })
})

test('pages end in their place inside a list in columns, some of whose items stood in another one', async () => {
  const line = (count: number, ...more: NodeJson[]) => ({
    type: 'paragraph',
    content: [...text(words(count, 'word')), ...more],
  })
  const noted = (id: string, count: number) => note(id, words(count, 'note'))
  const item = (id: string, i: number, ...inner: NodeJson[]) => ({
    type: 'listItem',
    content: [line(8 + ((i * 7) % 30), ...(i % 3 === 1 ? [noted(`${id}.${i}`, 18 + i * 7)] : [])), ...inner],
  })
  // The outer list is numbered, and each second of its items has a bulleted list of three below
  // it. Footnotes of growing length hang on some of the items. So a page can end between items,
  // inside one, or before a note that needs its room.
  const list = (id: string, count: number, isOuter = true): NodeJson => ({
    type: isOuter ? 'orderedList' : 'bulletList',
    content: Array.from({ length: count }, (_, i) =>
      item(id, i, ...(isOuter && i % 2 ? [list(`${id}.${i}`, 3, false)] : [])),
    ),
  })
  const src = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="190" height="140"></svg>'
  const attrs = { src, width: 190, height: 140, posX: 300, posY: 420, wrapType: 'square', z: 1 }
  const between = Array.from({ length: 8 }, (_, i) =>
    line(60 + ((i * 40) % 130), ...(i % 2 ? [noted(`between${i}`, 15 + i * 5)] : [])),
  )
  // A list stands above and another below the picture, with footnotes everywhere. Items that were
  // first put into one column have to move to another when the notes and the picture take their
  // room.
  await openContent(
    [
      line(3),
      line(50, noted('one', 25)),
      line(240, noted('two', 12), noted('three', 30)),
      list('above', 6),
      line(30, { type: 'image', attrs }),
      ...between,
      list('below', 9),
      line(60),
    ],
    { columns: TWO_COLUMNS },
  )
  expect(await book.call('judge')).toMatchObject({ faults: [] })
})

test.each([
  ['a list', 1, TWO_COLUMNS],
  ['a paragraph', 3, { ...TWO_COLUMNS, count: 3 }],
  ['paragraphs', 1, TWO_COLUMNS],
  ['a list', 1, { count: 2, equal: false, widths: [350, 204], spacings: [48] }],
])(
  '%s with footnotes, too long for a page: the columns of each one are full',
  async (what, every, columns) => {
    // One part is a run of words, a reference, and for each `every`-th part a footnote with the
    // same number. Later the pairs are looked up on the sheets, as a note must not leave the page
    // of its reference.
    const noted = (i: number): NodeJson[] => [
      ...text(`${words(18 + (i % 20), 'word')} ref${i}x`),
      ...(i % every ? [] : [note(`n${i}`, `note${i}x ${words(4 + (i % 30), 'more')}`)]),
      ...text(' '),
    ]
    const parts = Array.from({ length: 130 }, (_, i) => noted(i))
    // Joins the parts into paragraphs of at most `most` each. With all of them in one, the text is
    // a single paragraph over several pages; with one, it gives the items of the list.
    const inParagraphs = (most: number) =>
      Array.from({ length: Math.ceil(parts.length / most) }, (_, i) => ({
        type: 'paragraph',
        content: parts.slice(i * most, (i + 1) * most).flat(),
      }))
    const items = inParagraphs(1).map(line => ({ type: 'listItem', content: [line] }))
    const list = { type: 'orderedList', content: items }
    const blocks = what === 'a list' ? [list] : inParagraphs(what === 'a paragraph' ? parts.length : 8)
    const { pages } = await openContent([paragraph(words(60)), ...blocks, paragraph('END')], { columns })
    expect(await book.call('judge')).toMatchObject({ faults: [] })
    const sheets = await book.print()
    expect(sheets).toHaveLength(pages)
    const pageOf = (word: string) => sheets.findIndex(sheet => sheet.includes(word))
    for (let i = 0; i < parts.length; i += every)
      expect([i, pageOf(`note${i}x`)]).toEqual([i, pageOf(`ref${i}x`)])
    // All but the last are about as full.
    const letters = sheets.slice(0, -1).map(sheet => sheet.length)
    // The number of letters stands for how full a sheet is. The emptiest must have more than 70
    // percent of the fullest, so a column that ended early to make room for a note would be
    // noticed.
    expect(Math.min(...letters) / Math.max(...letters)).toBeGreaterThan(0.7)
  },
)

test('around a picture, columns on the last page end at about the same height', async () => {
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="150" height="100"></svg>'
  const src = `data:image/svg+xml,${encodeURIComponent(svg)}`
  const attrs = { src, width: 150, height: 100, posX: 500, posY: 300, wrapType: 'square', z: 1 }
  const held = { ...paragraph(words(30)), content: [{ type: 'image', attrs }, ...text(words(30))] }
  await openContent([held, ...filler], { columns: TWO_COLUMNS })
  const lefts = await book.source.page.evaluate(() =>
    [...document.querySelectorAll('.doc-content > p')].map(line => line.getBoundingClientRect().left),
  )
  // Paragraphs with the left edge of the first one are in its column. Of the nine, four to six
  // must be there, so the columns share the text evenly although the picture takes room from one
  // of them.
  const inFirst = lefts.filter(left => left === lefts[0]).length
  expect(inFirst).toBeGreaterThanOrEqual(4)
  expect(inFirst).toBeLessThanOrEqual(6)
})

test.each([
  ['a list', 100],
  ['a paragraph', 190],
  ['a table', 100],
])('beside a placed picture, %s goes on in the next column and on the next page', async (what, count) => {
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="260" height="180"></svg>'
  const src = `data:image/svg+xml,${encodeURIComponent(svg)}`
  // At the top of the second column.
  const attrs = { src, width: 260, height: 180, posX: 100, posY: 96, wrapType: 'square', z: 1 }
  const held = { ...paragraph(words(30)), content: [{ type: 'image', attrs }, ...text(words(30))] }
  // Each part begins with a name of its own and ends with a space, since `blockOf` joins the parts
  // of a paragraph directly.
  const parts = Array.from({ length: count }, (_, i) => `w${i}x ${words(6)} `)
  const block = blockOf(what, parts)
  const { pages } = await openContent([held, block, paragraph('END')], { columns: TWO_COLUMNS })
  expect(await book.call('judge')).toMatchObject({ faults: [] })
  const sheets = await book.print()
  expect(sheets).toHaveLength(pages)
  const found = sheets.map(sheet => sheet.match(/w\d+x/g) ?? [])
  // Sorted sets show that no part is missing, whichever way the columns were read.
  expect([...new Set(found.flat())].sort()).toEqual(parts.map(part => part.split(' ')[0]).sort())
  // Both columns of the first page are full, but for the picture.
  expect(found[0].length / found[1].length).toBeGreaterThan(0.7)
})

test.each([
  [2, 295],
  [3, 185],
])(
  'in %i columns, a long paragraph with a picture stays on its page with a footnote further on',
  async (count, length) => {
    const src = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg"></svg>')}`
    // In the last column, and the text fills the first one.
    const attrs = { src, width: 200, height: 200, posX: 110, posY: 400, wrapType: 'square', z: 1 }
    // The picture is anchored at the end of a long text, though its place is far from there. The
    // footnote in the next paragraph takes room at the foot of the columns, and the layout must
    // not answer that by sending the long paragraph away.
    const held = { type: 'paragraph', content: [...text(words(length)), { type: 'image', attrs }] }
    const noted = { type: 'paragraph', content: [...text(words(40)), note('n', words(60))] }
    await openContent([held, noted, paragraph(words(30))], {
      columns: { ...TWO_COLUMNS, count, spacing: 40 },
    })
    expect(await book.call('judge')).toMatchObject({ faults: [] })
  },
)

test.each([
  ['a list', 115],
  ['a paragraph', 130],
  ['a table', 36],
])('columns in which %s goes on from the page before stand around a placed picture', async (what, count) => {
  const parts = Array.from({ length: count }, (_, i) => `w${i}x ${words(6)} `)
  const block = blockOf(what, parts)
  const src = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg"></svg>')}`
  // At the top and in the middle of the column in which the block goes on, and over both columns.
  for (const [posX, posY, width] of [
    [590, 96, 105],
    [480, 250, 105],
    [250, 200, 300],
  ]) {
    const attrs = { src, width, height: 105, posX, posY, wrapType: 'square', z: 1 }
    const held = { type: 'paragraph', content: [...text(words(20)), { type: 'image', attrs }] }
    const heading = { type: 'heading', attrs: { level: 2 }, content: text('HEADING') }
    // The block fills the first page and ends on the second, where the heading and the anchor of
    // the picture follow it. The picture can therefore lie over a part of the block that stands
    // before its anchor.
    const { pages } = await openContent([block, heading, held, ...filler], { columns: TWO_COLUMNS })
    expect(await book.call('judge')).toMatchObject({ faults: [] })
    const sheets = await book.print()
    expect(sheets).toHaveLength(pages)
    expect(sheets[1]).toContain('HEADING')
    const found = sheets.flatMap(sheet => sheet.match(/w\d+x/g) ?? [])
    expect([...new Set(found)].sort()).toEqual(parts.map(part => part.split(' ')[0]).sort())
  }
})

test.each([
  ['in Arabic', 'كلمة', 2],
  ['in English', 'word', 2],
  ['in three columns', 'word', 3],
])('a picture dropped onto a table leaves its rows on the page, %s', async (_name, word, count) => {
  const src = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg"></svg>')}`
  const columns = { ...TWO_COLUMNS, count, spacing: 30 }
  // Above and under the table's first rows, and on its last ones; in the first column, between two, and in the last.
  for (const posY of [400, 560, 800]) {
    // Nine places in all, tried with two columns or three. The place is given as the message of
    // each check, so that a failure names it.
    for (const posX of [110, 320, 560]) {
      const attrs = { src, width: 120, height: 160, posX, posY, wrapType: 'square', z: 1 }
      const held = { type: 'paragraph', content: [{ type: 'image', attrs }, ...text(words(60, word))] }
      const heading = { type: 'heading', attrs: { level: 2 }, content: text('HEADING') }
      const rows = table(34, 2, (r, c) => (c ? words(3 + (r % 4), word) : `w${r}x`))
      const { pages } = await openContent([held, heading, rows, ...filler.slice(4)], { columns })
      const place = `${posX}, ${posY}`
      expect(await book.call('judge'), place).toMatchObject({ faults: [] })
      const sheets = await book.print()
      expect(sheets, place).toHaveLength(pages)
      expect(sheets[0], place).toContain('HEADING')
      // More than twelve rows have to be on the first sheet. A layout that moved the whole table
      // behind the picture or to the next page would pass the check for faults but not this one.
      expect(sheets[0].match(/w\d+x/g)?.length, place).toBeGreaterThan(12)
    }
  }
})

test('a table begins above a picture in the second column, whatever stands beside the text in the first', async () => {
  const src = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg"></svg>')}`
  const picture = (posX: number, posY: number) => ({
    type: 'image',
    attrs: { src, width: 160, height: 160, posX, posY, wrapType: 'square', z: 1 },
  })
  const held = {
    type: 'paragraph',
    content: [picture(100, 300), picture(460, 750), ...text(words(40, 'word'))],
  }
  const above = Array.from({ length: 3 }, () => paragraph(words(40, 'word')))
  const rows = table(12, 3, (r, c) => (c ? words(10, 'word') : `w${r}x`))
  // The column break puts the table at the top of the second column, where one picture stands far
  // below it. The other picture, in the first column, is no reason to begin the table lower or on
  // the next page.
  const content = [held, ...above, { type: 'columnBreak' }, rows, ...above]
  const { pages } = await openContent(content, { columns: TWO_COLUMNS })
  expect(await book.call('judge')).toMatchObject({ faults: [] })
  const sheets = await book.print()
  expect(sheets).toHaveLength(pages)
  expect(sheets[0].match(/w\d+x/g)?.length).toBeGreaterThan(2)
})

test.each([
  ['left', 80],
  ['right', 470],
])(
  'a table with a picture at its %s keeps its place on the later pages of a PDF, and theirs',
  async (_side, posX) => {
    const src = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg"></svg>')}`
    const spot = { posX, posY: 200, wrapType: 'square', z: 1 }
    const picture = { type: 'image', attrs: { src, width: 240, height: 300, ...spot } }
    // The cells are numbered through: row 3 has w6x and w7x. Sixty rows give 120 names, which are
    // counted as a set at the end.
    const rows = table(60, 2, (r, c) => `w${2 * r + c}x`)
    for (const cell of rows.content!.flatMap(row => row.content!)) cell.attrs = { colwidth: [120] }
    const content = [{ type: 'paragraph', content: [picture, ...text(words(60, 'word'))] }, rows, ...filler]
    const { pages } = await openContent(content, { headerLeft: 'START' })
    const sheets = await book.print()
    expect(sheets).toHaveLength(pages)
    // The header stands at the left of each later page. A table that was shifted by the picture on
    // the first page would spoil the place of what follows it on paper, the header included.
    for (const sheet of sheets) expect(sheet).toContain('START')
    expect(new Set(sheets.join('').match(/w\d+x/g)).size).toBe(120)
  },
)

test.each([
  ['in Arabic', 'كلمة', false],
  ['in English', 'word', false],
  ['under text beside another one, and with footnotes', 'word', true],
])('in one column, a table goes on under a picture dropped onto it, %s', async (_name, word, hasMore) => {
  const src = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg"></svg>')}`
  // How many rows there are, and how many of them at least stand on the first page.
  for (const [posY, count, least] of [
    [400, 8, 8],
    [500, 60, 20],
    [850, 60, 20],
  ]) {
    const attrs = { src, width: 200, height: 120, posX: 300, posY, wrapType: 'square', z: 1 }
    // The second picture stands higher and further to the right, beside the text above the table.
    // It is added together with a footnote in the fourth row, so both take room while the cut
    // around the first picture is sought.
    const above = { type: 'image', attrs: { ...attrs, posX: 560, posY: 100, height: 60 } }
    const pictures = [{ type: 'image', attrs }, ...(hasMore ? [above] : [])]
    const held = { type: 'paragraph', content: [...pictures, ...text(words(60, word))] }
    const heading = { type: 'heading', attrs: { level: 2 }, content: text('HEADING') }
    const rows = table(count, 3, (r, c) => (c ? words(2, word) : `w${r}x`))
    if (hasMore) rows.content![3].content![1].content![0].content!.push(note('n', words(20)))
    const { pages } = await openContent([held, heading, rows, ...filler.slice(4)])
    expect(await book.call('judge'), `${posY}`).toMatchObject({ faults: [] })
    // Three things are measured: where the heading ends, where the first placed picture begins,
    // and where each row ends. Rows that are only a break have no `td` of their own level and are
    // skipped by the selector, if they lack one.
    const [headingEnd, pictureTop, ...ends] = await book.source.page.evaluate(() => {
      const boxOf = (selector: string) => document.querySelector(selector)!.getBoundingClientRect()
      const rows = [...document.querySelectorAll('.doc-content tr:has(> td)')]
      const ends = rows.map(row => row.getBoundingClientRect().bottom)
      return [boxOf('.doc-content h2').bottom, boxOf('[data-object-placed]').top, ...ends]
    })
    // The first row must follow its heading closely, and the last row above the picture must end
    // less than 70 px from it. So the table neither waits below the picture nor leaves a large
    // hole above it.
    expect(ends[0] - headingEnd, `${posY}`).toBeLessThan(70)
    expect(pictureTop - ends.findLast(end => end < pictureTop)!, `${posY}`).toBeLessThan(70)
    const sheets = await book.print()
    expect(sheets, `${posY}`).toHaveLength(pages)
    expect(sheets[0].match(/w\d+x/g)?.length, `${posY}`).toBeGreaterThanOrEqual(least)
  }
})

test.each([
  ['of one width', TWO_COLUMNS],
  ['of different widths', { ...TWO_COLUMNS, equal: false, widths: [177, 377], spacings: [48] }],
])('the caret finds its way through a paragraph in columns %s', async (_name, columns) => {
  await openContent([paragraph(words(40)), paragraph(words(500))], { columns })
  const { page } = book.source
  const text = page.locator('.doc-content')
  const caret = () => text.evaluate((dom: any) => dom.editor.state.selection.head as number)
  // Finds the position at which the paragraph enters the next column. It goes on letter by letter
  // until one stands more than 40 px higher than the one before, which cannot happen within a
  // column.
  const turn = await text.evaluate((dom: any) => {
    const { view, state } = dom.editor
    const top = (pos: number) => view.coordsAtPos(pos, 1).top
    let pos = state.doc.firstChild.nodeSize + 2
    while (pos < state.doc.content.size - 1 && top(pos) > top(pos - 1) - 40) pos++
    return pos as number
  })
  // From eight letters before the turn, the arrow down must cross it; from eight behind it, the
  // arrow up must lead back. Each way the caret may land at most 90 letters from the turn, so it
  // cannot have skipped a good part of the column.
  for (const [at, key, across] of [
    [turn - 8, 'ArrowDown', 1],
    [turn + 8, 'ArrowUp', -1],
  ] as const) {
    const letter = await text.evaluate((dom: any, pos) => {
      // The letter is brought to the middle of the window first, as a click can only reach what is
      // in view. The caret must then be exactly there before the key is pressed.
      const { view } = dom.editor
      scrollBy(0, view.coordsAtPos(pos, 1).top - innerHeight / 2)
      const { left, top, bottom } = view.coordsAtPos(pos, 1)
      return { x: left, y: (top + bottom) / 2 }
    }, at)
    await page.mouse.click(letter.x, letter.y)
    expect(await caret()).toBe(at)
    await page.keyboard.press(key)
    const moved = (await caret()) - turn
    // The half makes the turn itself count as the second column: 0 gives 1, and −1 gives −1.
    expect(Math.sign(moved + 0.5)).toBe(across)
    expect(Math.abs(moved)).toBeLessThan(90)
  }
})

test('what is selected by Page Down goes on behind the end of a page inside a paragraph', async () => {
  await openContent([...lines(26), paragraph(words(400)), ...filler])
  const { page } = book.source
  const text = page.locator('.doc-content')
  const head = () => text.evaluate((dom: any) => dom.editor.state.selection.head as number)
  await text.evaluate((dom: any) => {
    const { editor } = dom
    editor.commands.focus(
      editor.state.doc.content.content
        .slice(0, 26)
        .reduce((sum: number, line: any) => sum + line.nodeSize, 1),
    )
  })
  // The second press begins where the first one ended. The caret must move on both times; a
  // selection that got stuck at the gap would keep its head in place.
  for (let press = 0; press < 2; press++) {
    const last = await head()
    await page.keyboard.press('Shift+PageDown')
    await expect.poll(head).toBeGreaterThan(last)
  }
})

describe('a picture with text beside it', () => {
  const src = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg"></svg>')}`
  const picture = { type: 'image', attrs: { src, width: 100, height: 250, wrap: 'left', wrapType: 'square' } }

  // The number of lines above decides how much room is left at the foot of the first page. The
  // pattern tells what must open the second one: «short» along with its picture, or a word other
  // than the first, number 0, which means that the paragraph was cut and began on the page before.
  test.each<[string, number, NodeJson[], RegExp]>([
    ['goes to the next page with a short text', 27, [picture, ...text('short')], /^short/],
    ['leaves the text above it behind', 22, [...text(words(120)), picture], /^كلمة[1-9]/],
    ['keeps the page from ending beside it', 24, [picture, ...text(words(400))], /^كلمة[1-9]/],
  ])('%s', async (_name, above, content, start) => {
    const { pages, steps, starts } = await openContent([
      ...lines(above),
      { type: 'paragraph', content },
      ...filler,
    ])
    // Moving a picture of 250 px on leaves a hole at the foot of the page, which the gap has to
    // make up for, so that the page keeps its height.
    expect(steps.filter(step => Math.abs(step - 1141) > 1.5)).toEqual([])
    expect(await book.print()).toHaveLength(pages)
    expect(starts[1]).toMatch(start)
  })

  test('breaks no word in a deeper list, nor between two that face each other', async () => {
    const wide = (wrap: string, width: number, height = 250) => ({
      type: 'image',
      attrs: { ...picture.attrs, wrap, width, height },
    })
    const list = (...content: NodeJson[]): NodeJson => ({
      type: 'bulletList',
      content: [{ type: 'listItem', content }],
    })
    const word = 'consideration'
    // In each place the pictures or boxes leave little width: beside 440 px two levels deeper in a
    // list, between 300 and 250, and between boxes of 272 and 276. The long word must go below
    // them rather than be broken.
    await openContent([
      list(
        { type: 'paragraph', content: [wide('right', 440), ...text('short')] },
        list(paragraph(word), list(paragraph(word))),
      ),
      ...lines(10),
      { type: 'paragraph', content: [wide('left', 300, 100), wide('right', 250), ...text(word)] },
      { type: 'pageBreak' },
      { type: 'paragraph', content: [wide('left', 300), ...text(word)] },
      { type: 'paragraph', content: [wide('right', 250), ...text(word)] },
      { type: 'pageBreak' },
      { type: 'textBox', attrs: { float: 'left', width: 272 }, content: [paragraph('box')] },
      { type: 'textBox', attrs: { float: 'right', width: 276 }, content: [paragraph('box')] },
      paragraph(word),
    ])
    expect(await book.call('brokenWords', 'p')).toEqual([])
    expect(await book.call('judge')).toMatchObject({ faults: [] })
    // Under the shorter one, lines have room again.
    const [above, below] = await book.source.page.evaluate(() => {
      const held = [...document.querySelectorAll('.doc-content > p:has(.img-wrap-right)')][0]
      const line = document.createRange()
      line.selectNode(held.lastChild!)
      const [left, right] = [...held.querySelectorAll('img[src^="data"]')].map(
        img => img.getBoundingClientRect().bottom,
      )
      const { top, bottom } = line.getBoundingClientRect()
      // The line has to begin below the left picture, which is 100 px high, and to end above the
      // foot of the right one, which is 250. Both differences are positive then: the word went
      // down only as far as it had to.
      return [top - left, right - bottom]
    })
    expect(Math.min(above, below)).toBeGreaterThan(0)
  })

  test('leaves room for the bullets of a list that follows, and the pages keep their height', async () => {
    const small = (wrap: string, width: number) => ({
      type: 'image',
      attrs: { ...picture.attrs, wrap, width, height: 60 },
    })
    const item = { type: 'listItem', content: [paragraph('item')] }
    await openContent(
      Array.from({ length: 24 }, (_, i) => [
        {
          type: 'paragraph',
          content: [small('left', 300), small('right', 60), ...text('words '.repeat(28 + i))],
        },
        { type: 'bulletList', content: [item] },
      ]).flat(),
    )
    expect(await book.call('judge')).toMatchObject({ faults: [] })
  })

  test('stays with its text above a placed one, also next to that of the paragraph before', async () => {
    const small = (wrap: string, width: number, height: number) => ({
      type: 'image',
      attrs: { ...picture.attrs, wrap, width, height },
    })
    // This picture is placed at 750 px from the top, and text flows around it. The wrapped
    // pictures of the two paragraphs above have to stay on the same page with their short texts
    // and must not be pushed past it.
    const place = { posX: 200, posY: 750, wrap: 'inline', wrapType: 'square', z: 1 }
    const placed = { type: 'image', attrs: { ...picture.attrs, width: 200, height: 150, ...place } }
    await openContent([
      paragraph(words(60)),
      { type: 'paragraph', content: [small('left', 200, 150), ...text('short')] },
      { type: 'paragraph', content: [small('right', 250, 100), ...text(words(30))] },
      { type: 'paragraph', content: [placed, ...text(words(30))] },
      ...lines(20),
    ])
    const shown = await book.call<{ page: number; y: number }[]>('pictures')
    expect(shown.map(({ page }) => page)).toEqual([1, 1, 1])
    // The second picture begins less than 100 px below the first, which is 150 high, so they stand
    // side by side at opposite edges and not one under the other.
    expect(shown[1].y).toBeLessThan(shown[0].y + 100)
    expect(await book.call('judge')).toMatchObject({ faults: [] })
  })

  test('stands as high as its text in every column', async () => {
    const block = { type: 'paragraph', content: [picture, ...text('short')] }
    // The same block opens both columns. Their pictures must have the same top, so nothing at the
    // head of the second column, such as the gap, may push its picture down.
    await openContent([block, { type: 'columnBreak' }, block], { columns: TWO_COLUMNS })
    const tops = await book.source.page.evaluate(() =>
      [...document.querySelectorAll('.doc-content [data-node="image"] img')].map(img =>
        Math.round(img.getBoundingClientRect().top),
      ),
    )
    expect(tops).toEqual([tops[0], tops[0]])
  })
})

test('with facing margins, the rows of a table stand with their lines in the margins of their own page', async () => {
  await openContent([table(70, 2, (r, c) => `${r}.${c}`)], {
    mirrorMargins: true,
    marginLeft: 150,
    marginRight: 40,
  })
  const [first, last] = await book.source.page.evaluate(() => {
    const rows = [
      ...document.querySelectorAll('.doc-content .tableWrapper > table > tbody > tr:not(.pw-turn)'),
    ]
    return [rows[0], rows.at(-1)!].map(row => {
      const text = document.createRange()
      text.selectNodeContents(row.querySelector('p')!)
      return [row.firstElementChild!, text].map(part => Math.round(part.getBoundingClientRect().right))
    })
  })
  // The right edges of the cell and of its text both move by 150 − 40 = 110 px. A difference in
  // one of them alone would mean that the words had left their lines.
  expect(first.map((right, i) => right - last[i])).toEqual([110, 110])
})

test('with facing margins, lists and the table of contents stand in the margins of their own page', async () => {
  const items = (count: number, inner?: () => NodeJson): NodeJson => ({
    type: 'orderedList',
    content: Array.from({ length: count }, (_, i) => ({
      type: 'listItem',
      content: [paragraph(words(20 + i, 'word'), { dir: 'ltr' }), ...(inner && i % 2 ? [inner()] : [])],
    })),
  })
  const heading = { type: 'heading', attrs: { level: 1, dir: 'ltr' }, content: text('Chapter') }
  const headings = Array.from({ length: 90 }, () => heading)
  const layout = { mirrorMargins: true, marginLeft: 150, marginRight: 40 }
  for (const content of [
    [items(60)],
    [items(40, () => items(4))],
    [{ type: 'tableOfContents' }, ...headings],
  ])
    for (const before of [[], [paragraph('word'), { type: 'pageBreak' }]]) {
      await openContent([...before, ...content], layout)
      expect((await book.call<{ faults: string[] }>('judge')).faults).toEqual([])
      const lefts = await book.source.page.evaluate(() => {
        const sheets = [...document.querySelectorAll('.pw-header')].map(band => band.getBoundingClientRect())
        const parts = [...document.querySelectorAll('.doc-content > ol > li, .toc-row')]
        const found = parts.map(part => {
          const { left, top } = part.getBoundingClientRect()
          const page = sheets.findLastIndex(sheet => sheet.top < top + 2)
          // Each left edge is taken from its page less the inner margin on pages with an even
          // index and the outer one on the others. All parts must give the same remainder.
          return Math.round(left - sheets[page].left - (page % 2 ? 40 : 150))
        })
        return [...new Set(found)]
      })
      expect(lefts).toHaveLength(1)
    }
})

test('the change bar of a paragraph that goes on over facing pages stands beside its text on each', async () => {
  const marks = [{ type: 'insertion', attrs: { author: 'A', date: '' } }]
  const long = { type: 'paragraph', content: [{ type: 'text', text: words(900), marks }] }
  const layout = { mirrorMargins: true, fullPages: true, marginLeft: 150, marginRight: 60 }
  expect((await openContent([...filler, long], layout)).pages).toBe(2)
  const bars = () =>
    book.source.page.evaluate(() =>
      [...document.querySelectorAll('.pw-bars > .rev-changed')].map(bar => {
        // For each bar: how far it is from the right edge of its page, and whether it lies between
        // the header's words and the foot of the paper, 1123 px down. The right margin is 60 on
        // the first page and 150 on the second.
        const [box, page] = [bar, bar.closest('.pw-header')!].map(one => one.getBoundingClientRect())
        return [Math.round(page.right - box.right), box.top > page.top + 60, box.bottom < page.top + 1123]
      }),
    )
  await expect.poll(bars).toEqual([
    [60, true, true],
    [150, true, true],
  ])
  await book.source.page.evaluate(() => {
    const { editor } = document.querySelector('.doc-content.ProseMirror') as unknown as { editor: Editor }
    const { tr, doc, schema } = editor.state
    // Without the insertion there is no change left to mark, so both bars have to go.
    editor.view.dispatch(tr.removeMark(0, doc.content.size, schema.marks.insertion))
  })
  await expect.poll(bars).toEqual([])
})

test('in the simple display, the change bar of a paragraph after a deleted one stands beside each of its parts, too', async () => {
  const marks = [{ type: 'deletion', attrs: { author: 'A', date: '' } }]
  // The paragraph itself is marked as deleted, not just its words, so in the simple display it is
  // gone, and the one after it stands for the change.
  const deleted = {
    type: 'paragraph',
    attrs: { trackBlock: JSON.stringify({ kind: 'del', author: 'A', date: '' }) },
    content: [{ type: 'text', text: 'gone', marks }],
  }
  await openContent([
    ...filler,
    deleted,
    { type: 'paragraph', content: [{ type: 'text', text: words(900) }] },
  ])
  const bars = (isSimple: boolean) =>
    book.source.page.evaluate(isSimple => {
      const view = document.querySelector('.doc-content.ProseMirror')!
      view.classList.toggle('rev-display-simple', isSimple)
      const isShown = (element: Element) => {
        // The bar is drawn as an `::after` with empty content. It counts as shown when it has that
        // content and is displayed.
        const { content, display } = getComputedStyle(element, '::after')
        return content === '""' && display !== 'none'
      }
      const long = [...view.children].find(({ textContent }) => textContent!.length > 900)!
      return [isShown(long), ...[...view.querySelectorAll('.pw-bars > *')].map(isShown)]
    }, isSimple)
  // The long paragraph does not show a bar of its own, which would run through the gap between the
  // pages. Instead each of its two parts has one. Outside the simple display none is shown.
  await expect.poll(() => bars(true)).toEqual([false, true, true])
  expect(await bars(false)).not.toContain(true)
})

test('with facing margins, text above a placed picture stands in the margins of its own page', async () => {
  const src = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAACAkQBADs='
  // The picture stands on the second page at 500 px, and the paragraph «two» well above it. That
  // text has to follow the margins of its page, whatever was reckoned for the picture.
  const attrs = { src, posX: 300, posY: 500, wrapType: 'square', width: 200, height: 150 }
  const placed = { type: 'image', attrs }
  const { pages } = await openContent(
    [
      paragraph('one'),
      { type: 'pageBreak' },
      paragraph('two'),
      { type: 'paragraph', content: [placed, ...text(words(30))] },
    ],
    { mirrorMargins: true, marginLeft: 150, marginRight: 60 },
  )
  expect(pages).toBe(2)
  const [one, two] = await book.source.page.evaluate(() =>
    [...document.querySelectorAll('.doc-content > p')].slice(0, 2).map(line => {
      const letters = document.createRange()
      letters.selectNodeContents(line)
      return Math.round(letters.getBoundingClientRect().left)
    }),
  )
  // The first page begins its text at 150 px and the second at 60, so the lines must differ by 90.
  expect(one - two).toBe(90)
})

test('with facing margins, a long paragraph goes on in its place beside pictures, whatever page it begins on', async () => {
  const src = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="200" height="150"></svg>'
  const picture = { src, width: 200, height: 150, posX: 300, wrapType: 'square', z: 1 }
  const at = (posY: number) => ({ type: 'image', attrs: { ...picture, posY } })
  // After one word the long paragraph begins on the first page; after 950 it begins on a later
  // one, on the other side of the paper. Its cuts and the room beside the pictures have to be
  // right in both cases.
  for (const above of [1, 950]) {
    const long = { type: 'paragraph', content: [at(300), ...text(words(1900))] }
    const content = [paragraph(words(above)), long, { type: 'paragraph', content: [at(500), ...text('END')] }]
    const { pages } = await openContent(content, { mirrorMargins: true, marginLeft: 150, marginRight: 60 })
    expect(pages).toBeGreaterThan(2)
    expect(await book.call('judge')).toMatchObject({ faults: [] })
    expect(await pagesOutside()).toEqual([])
  }
})

test('with facing margins, a text box keeps its width, and the page border stands around the text', async () => {
  const box = { type: 'textBox', attrs: { float: 'right', width: 200 }, content: [paragraph('BOX')] }
  const sides = { top: true, right: true, bottom: true, left: true }
  // The border is measured from the text and not from the paper, so it has to move with the
  // margins as they change sides.
  const pageBorder = { setting: 'box', style: 'single', sides, applyTo: 'all', offsetFrom: 'text', offset: 9 }
  const { pages, steps } = await openContent(
    [
      paragraph(words(30)),
      { type: 'pageBreak' },
      box,
      paragraph(words(300)),
      { type: 'pageBreak' },
      filler[0],
    ],
    { mirrorMargins: true, marginLeft: 150, marginRight: 60, pageBorder },
  )
  expect(pages).toBe(3)
  expect(steps.filter(step => Math.abs(step - 1141) > 1.5)).toEqual([])
  const { width, gaps } = await book.source.page.evaluate(() => {
    const leftOf = (element: Element) => element.getBoundingClientRect().left
    // The border consists of lines, and the leftmost of them gives its left edge. The difference
    // to the text is taken page by page.
    const borders = [...document.querySelectorAll('.pw-page-border')].map(border =>
      Math.min(...[...border.querySelectorAll('line')].map(leftOf)),
    )
    const texts = [...document.querySelectorAll('.doc-content > p')].map(leftOf)
    return {
      width: document.querySelector<HTMLElement>('.text-box')!.offsetWidth,
      gaps: texts.map((left, page) => Math.round(left - borders[page])),
    }
  })
  expect(width).toBe(200)
  // The offset of 9 points is 12 px, the same on all three pages.
  expect(gaps).toEqual([12, 12, 12])
})

test('every line has its number in the margin of its column', async () => {
  // The columns are 180 and 380 px wide with 42 between them, so the second begins 222 px right of
  // the first. The numbers of its lines must be exactly that far from those of the first column.
  const columns = JSON.stringify({ count: 2, equal: false, widths: [180, 380], spacings: [42] })
  const list = { type: 'bulletList', content: [{ type: 'listItem', content: [paragraph('item')] }] }
  await openContent(
    [
      list,
      { type: 'sectionBreak', attrs: { kind: 'continuous', columns: JSON.stringify({ count: 1 }) } },
      paragraph(words(150, 'word')),
      { type: 'sectionBreak', attrs: { kind: 'continuous', columns } },
      paragraph('end', { indent: 60 }),
    ],
    { lineNumbers: { mode: 'continuous', start: 1, countBy: 1, distance: 0 } },
  )
  const numbers = () =>
    book.source.page.evaluate(() =>
      [...document.querySelectorAll('.pw-line-number')].map(number => ({
        text: Number(number.textContent),
        right: Math.round(number.getBoundingClientRect().right),
        top: number.getBoundingClientRect().top,
      })),
    )
  await expect.poll(async () => (await numbers()).length).toBeGreaterThan(20)
  const shown = await numbers()
  expect(shown.map(({ text }) => text)).toEqual(shown.map((_number, i) => i + 1))
  const [first] = shown
  const second = shown.filter(({ right }) => right !== first.right)
  expect(new Set(second.map(({ right }) => right - first.right))).toEqual(new Set([222]))
  // The last paragraph is indented by 60, yet its number has the same right edge as the first one:
  // numbers belong to the column and not to the start of the line.
  expect(shown.at(-1)!.right).toBe(first.right)
  // The first number is that of the list, so the second belongs to the top line of the paragraph
  // in columns. The top line of the second column must be level with it.
  expect(second[0].top).toBeCloseTo(shown[1].top, 0)
})

test('empty lines have their numbers too, level with those of written ones', async () => {
  const broken = { type: 'hardBreak' }
  // This paragraph has four lines: «one», an empty one, «three», and another empty one after the
  // last break. The empty paragraph is the fifth line and «six» the sixth, so six numbers are
  // expected.
  const content = [...text('one'), broken, broken, ...text('three'), broken]
  await openContent([{ type: 'paragraph', content }, { type: 'paragraph' }, paragraph('six')], {
    lineNumbers: { mode: 'continuous' },
  })
  const tops = () =>
    book.source.page.evaluate(() =>
      [...document.querySelectorAll('.pw-line-number')].map(number => number.getBoundingClientRect().top),
    )
  await expect.poll(async () => (await tops()).length).toBe(6)
  const [first, second, third, fourth, fifth, sixth] = await tops()
  // The distances between neighbours are compared, not fixed heights, so an empty line whose
  // number sat too high or too low would show in two of them.
  for (const height of [third - second, fourth - third]) expect(height).toBeCloseTo(second - first, 0)
  expect(sixth - fifth).toBeCloseTo(fifth - fourth, 0)
})

test.each([29, 30, 31])(
  'pages are as high as all others where one ends at an empty line inside a paragraph (%i lines above)',
  async count => {
    const broken = { type: 'hardBreak' }
    // Two breaks in a row leave an empty line in the middle of the paragraph. The three counts of
    // lines above move the foot of the page over it and its neighbours.
    const content = [...text(words(30)), broken, broken, ...text(words(30))]
    const above = Array.from({ length: count }, () => paragraph('one'))
    const { pages, steps } = await openContent([
      ...above,
      { type: 'paragraph', attrs: { lineHeight: 2 }, content },
      ...filler,
      ...filler,
      ...filler,
    ])
    // Each step is rounded and compared with 1141, in a list as long as there are steps, so a
    // failure shows which page is off.
    expect(steps.map(Math.round)).toEqual(steps.map(() => 1141))
    expect(await book.print()).toHaveLength(pages)
  },
)

test.each([1, 1.5, 2])('numbers as 1.1 stand on the line of their words %f lines apart', async lineHeight => {
  const item = (words: string, ...below: NodeJson[]) => ({
    type: 'listItem',
    content: [{ type: 'paragraph', attrs: { lineHeight }, content: text(words) }, ...below],
  })
  const list = (listStyle: string | null, ...content: NodeJson[]) => ({
    type: 'orderedList',
    attrs: { listStyle },
    content,
  })
  // An item of the first level with a list of two items below it, which gives the numbers of two
  // levels, as 1 and 1.1, on three lines.
  await openContent([list('multilevel', item('Motion', list(null, item('Speed'), item('Force'))))])
  const input = await book.source.page.pdf({ preferCSSPageSize: true })
  const found = runSync('pdftotext', ['-bbox', '-', '-'], { input })
  // Finds the lower edges of the printed words that contain one of the letters, each height once.
  // The numbers and the words «Motion», «Speed» and «Force» must give the same three heights, or a
  // number would stand above or below its line.
  const feet = (letters: string) => {
    const words = found.matchAll(new RegExp(`yMax="([\\d.]+)">[^<]*[${letters}]`, 'g'))
    return [...new Set(Array.from(words, ([, end]) => Math.round(Number(end))))]
  }
  expect(feet('\\d')).toEqual(feet('MSF'))
  expect(feet('MSF')).toHaveLength(3)
})

test('files are told which lists no page holds', async () => {
  const list = (count: number) => blockOf('a list', Array(count).fill('one'))
  const { pages } = await openContent([list(3), ...filler, ...filler, list(20), list(150)])
  expect(pages).toBeGreaterThan(4)
  const seen = () => book.call('seenInFile', 'bulletList')
  // A list that could stand on a page gives null, even where a page end might fall into it. The
  // one of 150 items is too long for any page and is marked as cut.
  expect(await seen()).toEqual([null, null, { isCut: true }])
  // Where no pages are shown, what is deleted above leads a short list over the start of an earlier one.
  await book.source.page.evaluate(() => {
    const { editor } = document.querySelector('.doc-content.ProseMirror') as unknown as { editor: Editor }
    ;(editor.storage as unknown as { pagination: { paused: boolean } }).pagination.paused = true
  })
  expect(await seen()).toEqual([null, null, { isCut: true }])
  // Block 0 is the short list and blocks 1 to 16 are the paragraphs, so the range lies inside the
  // text between the first two lists. It is deleted in steps of 50, and the answer for the short
  // lists may not change at any of them.
  const from = Number(await book.call('startOf', 1)) + 1
  const to = Number(await book.call('startOf', 17)) - 1
  for (let left = to - from; left > 50; left -= 50) {
    await book.call('run', 'deleteRange', { from, to: from + 50 })
    expect(await seen()).toMatchObject({ 0: null, 1: null })
  }
})

test.each([
  ['ltr', 'Speed', '(2 points)'],
  ['rtl', 'السرعة', '(نقطتان)'],
])('a tab leads to the same stop in a list as in other lines: %s', async (dir, question, points) => {
  const line = {
    type: 'paragraph',
    attrs: { dir, tabStops: '500 right' },
    content: text(`${question}\t${points}`),
  }
  const list = (...content: NodeJson[]) => ({ type: 'orderedList', content })
  const item = (...content: NodeJson[]) => ({ type: 'listItem', content })
  // The same line stands alone, in an item, and in an item one level deeper. The stop at 500
  // counts from the edge of the text, so the indents of the lists must not move it.
  await openContent([line, list(item(line, list(item(line))))])
  const places = () =>
    book.source.page.evaluate(() =>
      Array.from({ length: 3 }, (_, i) => document.querySelectorAll('.doc-content p')[i]).map(line => {
        const range = document.createRange()
        // The last child is what follows the tab, so its box shows where the words behind the stop
        // begin and end.
        range.selectNode(line.lastChild!)
        const { left, right, height } = range.getBoundingClientRect()
        return [left, right, height].map(Math.round)
      }),
    )
  const [first, ...others] = await places()
  expect(others).toEqual([first, first])
  await book.call('select', 2)
  // The first line becomes an item of a list as well. Its tab has to be reckoned anew for the new
  // indent, and the words must stay where they were.
  await book.call('run', 'toggleBulletList')
  await book.call('settled')
  expect(await places()).toEqual([first, first, first])
})

test('the caret is on no sheet', async () => {
  await openContent([paragraph('one')])
  const printed = async () => {
    const input = await book.source.page.pdf({ preferCSSPageSize: true })
    // The pictures of the pages are compared as text. What they hold does not matter here, just
    // whether the two prints are the same.
    return runSync('pdftoppm', ['-r', '100', '-'], { input })
  }
  const without = await printed()
  await book.call('select', 2)
  expect(await printed()).toBe(without)
})

test('lines beside a large first letter have their numbers too', async () => {
  const large = { ...paragraph(words(80, 'word')), attrs: { dropCap: 'drop' } }
  // The first letter is several lines high and stands in a box of its own, so the lines beside it
  // have to be found from the rest of the text.
  await openContent([large], { fontLines: true, lineNumbers: { mode: 'continuous' } })
  const tops = () =>
    book.source.page.evaluate(() =>
      [...document.querySelectorAll('.pw-line-number')].map(number => number.getBoundingClientRect().top),
    )
  await expect.poll(async () => (await tops()).length).toBeGreaterThan(4)
  const [first, ...others] = await tops()
  others.forEach((top, i) => {
    // The first distance is taken as the measure: the third number must be twice as far down as
    // the second, and so on. A line beside the letter that was skipped, or counted twice, would
    // break the even steps.
    expect(Math.abs(top - first - (i + 1) * (others[0] - first))).toBeLessThan(2)
  })
})

test('three exact lines stand beside a large first letter', async () => {
  const attrs = { dropCap: 'drop', lineHeight: 1.8, exactLine: '18/1.8' }
  await openContent([{ ...paragraph(words(80, 'word')), attrs }], { fontLines: true })
  const starts = await book.source.page.locator('.ProseMirror p').evaluate(text => {
    const rest = document.createRange()
    rest.selectNodeContents(text)
    // The range begins behind the first letter, so the large letter itself is not measured with
    // the lines.
    rest.setStart(document.createTreeWalker(text, NodeFilter.SHOW_TEXT).nextNode()!, 1)
    const { left, top } = text.getBoundingClientRect()
    const lines: number[] = []
    for (const part of rest.getClientRects()) {
      // An exact line of 18 points is 24 px high, so the middle of a piece of text divided by 24
      // gives its line. For each line the leftmost piece is kept.
      const line = Math.floor(((part.top + part.bottom) / 2 - top) / 24)
      lines[line] = Math.min(lines[line] ?? Infinity, Math.round(part.left - left))
    }
    return lines
  })
  expect(starts.map(start => start > 20)).toEqual([true, true, true, ...starts.slice(3).map(() => false)])
  expect(starts.length).toBeGreaterThan(3)
})

test('Home and End keep to the line beside a large first letter', async () => {
  await openContent([{ ...paragraph(words(80, 'word')), attrs: { dropCap: 'drop' } }])
  const { page } = book.source
  // The click lands in the first line, to the right of the large letter. Home must lead before
  // that letter, and End to the end of this line and not of the paragraph.
  await page.locator('.ProseMirror p').click({ position: { x: 200, y: 8 } })
  for (const key of ['Home', 'a', 'Home', 'End', 'b']) await page.keyboard.press(key)
  const written = await page.locator('.ProseMirror p').textContent()
  // The «a» has to be the very first letter, and the «b» must stand between two words in the
  // middle of the text.
  expect(written).toMatch(/^aword0 .* ?b ?word\d+ .*word79$/)
})

test.each(['بين عامي 2005', 'بين عامي 2005 they came'])(
  'Home leads before "%s" in an English line',
  async words => {
    await openContent([{ ...paragraph(words), attrs: { dir: 'ltr' } }])
    const { page } = book.source
    await page.locator('.ProseMirror p').click()
    // The line runs from the left but begins with Arabic words, whose first letter is not at the
    // left edge. Home must still go to the start of the text, so the typed letter comes before
    // everything.
    for (const key of ['End', 'Home', 'x']) await page.keyboard.press(key)
    expect(await page.locator('.ProseMirror p').textContent()).toBe(`x${words}`)
  },
)

test('an empty page before a section that begins on an odd one has no header or footer', async () => {
  // The next section has to begin on an odd page, and the first one ends on page 1, so page 2
  // stays empty. It is counted and printed, but has neither header nor footer, and the numbers on
  // the others are 1 and 3.
  const end = { type: 'sectionBreak', attrs: { kind: 'oddPage', columns: JSON.stringify({ count: 1 }) } }
  const { pages } = await openContent([paragraph('one'), end, paragraph('three')], {
    header: 'HEADER',
    footer: 'footer',
    pageNumbers: true,
  })
  expect([pages, await book.print()]).toEqual([3, ['HEADERonefooter1', '', 'HEADERthreefooter3']])
})

test('tabs of a long document reach their stops on its last page too', async () => {
  const attrs = { dir: 'ltr', tabStops: '500 right dot' }
  await openContent(
    Array.from({ length: 400 }, () => ({ type: 'paragraph', attrs, content: text('One\t9') })),
  )
  const ends = await book.source.page.evaluate(() =>
    [...document.querySelectorAll('.tab-leader')].map(tab => {
      // The leader ends where the last figure begins, just before the stop at 500. The least of
      // the 400 is compared, so a single tab that was not reckoned fails the test, on the last
      // page as well as on the first.
      const { right } = tab.getBoundingClientRect()
      return Math.round(right - tab.parentElement!.getBoundingClientRect().left)
    }),
  )
  expect(ends).toHaveLength(400)
  expect(Math.min(...ends)).toBeGreaterThan(480)
  const height = await book.source.page
    .locator('.tab-leader')
    .first()
    .evaluate(tab => {
      const { fontSize } = getComputedStyle(tab)
      return (
        Number.parseFloat((tab as HTMLElement).style.getPropertyValue('--baseline')) / parseFloat(fontSize)
      )
    })
  expect(height).toBeGreaterThan(0.8) // the dots stand where letters do, not across them
})

test.each([
  ['justified clauses', { textAlign: 'justify', indent: 45, textIndent: -45 }, {}],
  ['those of a justified style', {}, { namedStyles: [{ id: 'p', name: 'Normal', align: 'justify' }] }],
])('%s begin under each other behind their numbers', async (_name, look, layout) => {
  const attrs = { dir: 'ltr', ...look }
  // The words differ in length, so each paragraph would stretch its spaces by another amount. The
  // gap behind the number must not take part in that, or the clauses would begin at different
  // places.
  const clauses = ['of the deposit', 'concerning', 'a'].map(word => text(`2.1\t${`${word} `.repeat(60)}`))
  await openContent(
    clauses.map(content => ({ type: 'paragraph', attrs, content })),
    layout,
  )
  const starts = await book.source.page.evaluate(() =>
    [...document.querySelectorAll('.ProseMirror p')].map(clause => {
      const range = document.createRange()
      const words = [...clause.childNodes].at(-1) as Text
      // The letter behind the tab is measured in the last text node, as the number and the tab may
      // be followed by nodes that the layout puts in.
      const first = words.data.indexOf('\t') + 1
      range.setStart(words, first)
      range.setEnd(words, first + 1)
      return Math.round(range.getBoundingClientRect().left - clause.getBoundingClientRect().left)
    }),
  )
  expect(new Set(starts).size).toBe(1)
})

test('vowel marks stand on their letters, whatever language the window is in', async () => {
  await openContent([paragraph('كُلُّ الطَّرَف')])
  const widths = await book.source.page.evaluate(() => {
    const words = document.querySelector<HTMLElement>('.ProseMirror p')!
    // A font with Arabic letters at 40 px, and a box as wide as its words, make the width of the
    // text measurable. Marks that stood beside their letters and not on them would make it wider.
    words.style.cssText = 'font: 40px "Markazi Text"; width: max-content'
    return ['ar', 'en'].map(language => {
      document.documentElement.lang = language
      return words.getBoundingClientRect().width
    })
  })
  expect(widths[1]).toBe(widths[0])
  // Text in another language has the letters of that one.
  const shaped = await book.source.page.evaluate(() => {
    const words = document.querySelector<HTMLElement>('.ProseMirror p')!
    return ['ar', 'fa', 'tr'].map(language => {
      words.lang = language
      return getComputedStyle(words).getPropertyValue('font-language-override')
    })
  })
  // The override holds for Arabic and is lifted for Persian and Turkish, whose letters the font is
  // to draw in their own way.
  expect(shaped).toEqual(['"ARA"', 'normal', 'normal'])
})

test('a picture higher than its page is shown on one page', async () => {
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="300" height="2000"></svg>'
  const attrs = { src: `data:image/svg+xml,${encodeURIComponent(svg)}`, width: 300, height: 2000 }
  const picture = { type: 'paragraph', content: [{ type: 'image', attrs }] }
  const { pages } = await openContent([paragraph('one'), picture, paragraph('three')])
  // The picture takes a page of its own between the two paragraphs. Neither the screen nor the
  // printer may cut it or leave an empty sheet behind it.
  expect([pages, (await book.print()).length]).toEqual([3, 3])
})

test.each([
  ['one column', {}],
  ['two columns', { columns: TWO_COLUMNS }],
])('a placed picture that leaves its text less than a line adds no sheet: %s', async (_name, layout) => {
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="349" height="896"></svg>'
  const src = `data:image/svg+xml,${encodeURIComponent(svg)}`
  // No text may stand beside a picture of this kind, and its 896 px leave very little above and
  // below. The text has to go on to the next page, and the strip that is too low for a line must
  // not make a page of its own.
  const attrs = { src, width: 349, height: 896, posX: 223, posY: 114, z: 1, wrapType: 'topBottom' }
  const { content } = paragraph(words(110, 'two'))
  const holder = { type: 'paragraph', content: [{ type: 'image', attrs }, ...content!] }
  const { pages, steps } = await openContent([paragraph(words(60, 'one')), holder], layout)
  expect([pages, (await book.print()).length]).toEqual([3, 3])
  expect(Math.max(...steps) - Math.min(...steps)).toBeLessThan(3)
})

describe('in the surface of the editing screen', () => {
  /** Its style sheets ask for the element around the text. */
  const openOnScreen = async (options: object) => {
    // The reload removes what earlier tests left on the page. The class and the view have to be
    // set before the document is opened, so that it is measured with the styles of the screen from
    // the start.
    await book.source.page.reload()
    await book.source.page.evaluate(() => {
      document.body.className = 'workspace'
      document.body.dataset.view = 'pages'
    })
    await book.call('open', options)
  }

  test('a manual page break stands on the page that it ends, and leaves no trace when it goes', async () => {
    const lines = Array.from({ length: 60 }, (_, i) => paragraph(`line${i}`))
    await openOnScreen({ content: { type: 'doc', content: lines } })
    // The document is first opened without a break to learn where the second page begins by
    // itself. The break is then put exactly there, where the page is full, and must not add a
    // page.
    const second = (await book.call<{ starts: string[] }>('facts')).starts[1].split(' ')[0]
    const last = lines.findIndex(({ content }) => content?.[0].text === second) - 1
    const content = [...lines.slice(0, last + 1), { type: 'pageBreak' }, ...lines.slice(last + 1)]
    await openOnScreen({ content: { type: 'doc', content } })
    const { pages, starts } = await book.call<{ pages: number; starts: string[] }>('facts')
    expect([pages, starts[1].split(' ')[0]]).toEqual([2, second])
    await book.source.page.evaluate(() => {
      const { editor } = document.querySelector('.doc-content') as unknown as { editor: Editor }
      const { state, view } = editor
      state.doc.forEach(({ type, nodeSize }, pos) => {
        // Deletes the break as a user would. The page still has to end at the same place, now by
        // itself, and nothing of the mark may be left over.
        if (type.name === 'pageBreak') view.dispatch(state.tr.delete(pos, pos + nodeSize))
      })
    })
    await book.call('settled')
    expect((await book.call<{ faults: string[] }>('judge')).faults).toEqual([])
  })

  test('a new paragraph restyles none of the text above it', async () => {
    await openOnScreen({ sample: { blocks: 600 } })
    await book.call('toMiddle')
    await book.call('settled')
    const { page } = book.source
    // The browser's own trace tells how many elements each change of style touched. That cannot be
    // read from the page itself.
    const browser = page.context().browser()!
    await browser.startTracing(page, { categories: ['devtools.timeline'] })
    await page.keyboard.press('Enter')
    await book.call('settled')
    const { traceEvents } = JSON.parse((await browser.stopTracing()).toString())
    const restyled = traceEvents.map(
      ({ args }: { args: { elementCount?: number } }) => args.elementCount ?? 0,
    )
    // Some event must have a count above zero, or the trace recorded nothing and the limit below
    // would mean nothing. With 600 blocks, restyling the text above would go far beyond 200.
    expect(Math.max(...restyled)).toBeGreaterThan(0)
    expect(Math.max(...restyled)).toBeLessThan(200)
  })
})

test('a manual page break holds when a floating text box follows it', async () => {
  const box = { type: 'textBox', attrs: { float: 'left' }, content: [paragraph('box')] }
  const { pages, starts } = await openContent([
    paragraph('one'),
    { type: 'pageBreak' },
    box,
    paragraph('two'),
  ])
  // The page begins with the box, which floats, and the paragraph beside it. The break must not be
  // lost because the first block behind it takes no room in the flow.
  expect([pages, starts[1]]).toEqual([2, 'box two'])
})

test('the table of contents has the right pages also after typing that leaves all pages where they are', async () => {
  const heading = (words: string) => ({ type: 'heading', attrs: { level: 1 }, content: text(words) })
  const title = paragraph('Title')
  await openContent([title, { type: 'tableOfContents' }, heading('A'), { type: 'pageBreak' }, heading('B')])
  const { page } = book.source
  // Position 6 is the end of «Title», as its letters begin at position 1. Backspace and the three
  // letters keep it on one line, so no page moves, and the contents must keep their numbers after
  // each key.
  await book.call('select', 6)
  for (const key of ['Backspace', 'x', 'y', 'z']) {
    await page.keyboard.press(key)
    await book.call('settled')
    expect([key, await page.locator('.toc-row').allTextContents()]).toEqual([key, ['A1', 'B2']])
  }
})

test('the table of contents has the numbers that stand on the pages', async () => {
  const heading = (words: string) => ({ type: 'heading', attrs: { level: 1 }, content: text(words) })
  const content = [{ type: 'tableOfContents' }, heading('A'), { type: 'pageBreak' }, heading('B')]
  // The count starts at 4, so the headings stand on 4 and 5, written in the form of each format.
  // Where the pages show their total as well, the contents give the number alone.
  const shown = async (pageNumberFormat: string) => {
    await openContent(content, { pageNumberFormat, pageNumberStart: 4, pageNumbers: true })
    return book.source.page.locator('.toc-page').allTextContents()
  }
  expect(await shown('arabic')).toEqual(['٤', '٥'])
  expect(await shown('roman')).toEqual(['iv', 'v'])
  expect(await shown('pageOfPages')).toEqual(['4', '5'])
})

test('a picture as wide as the text stands in the indented line that it begins', async () => {
  const src = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="900" height="300"></svg>'
  const image = { type: 'image', attrs: { src, width: 900, height: 300 } }
  // The image is wider than the text, so it has to be made smaller. It gets the width of the line
  // less the indent of 40 and stays on the first line; with the full width it would be pushed down
  // to a second one.
  await openContent([{ type: 'paragraph', attrs: { textIndent: 40 }, content: [image] }])
  const [line, picture] = await book.source.page.evaluate(() =>
    ['.doc-content > p', '.doc-content img[src]'].map(one => {
      const { top, right, width } = document.querySelector(one)!.getBoundingClientRect()
      return { top, right, width }
    }),
  )
  expect(picture.top).toBe(line.top)
  expect(picture.width).toBeCloseTo(line.width - 40)
})

test('a picture fills a narrow cell however far its first line is indented', async () => {
  const src = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="900" height="300"></svg>'
  const image = { type: 'image', attrs: { src, width: 900, height: 300 } }
  const line = { type: 'paragraph', attrs: { textIndent: 48 }, content: [image] }
  const cell = (width: number) => ({ type: 'tableCell', attrs: { colwidth: [width] }, content: [line] })
  // In cells of 100 and 45 px the indent of 48 would leave the picture little room or none, so it
  // is given up there. In the one of 300 it is kept, and the picture is 48 px narrower than its
  // line.
  await openContent([{ type: 'table', content: [{ type: 'tableRow', content: [100, 45, 300].map(cell) }] }])
  const lacking = await book.source.page.evaluate(() =>
    [...document.querySelectorAll('.doc-content td img[src]')].map(picture => {
      const [line, own] = [picture.closest('p')!, picture].map(one => one.getBoundingClientRect().width)
      return Math.round(line - own)
    }),
  )
  expect(lacking).toEqual([0, 0, 48])
})

test('no page ends inside a reference that goes on in the next line', async () => {
  const place = { type: 'bookmark', attrs: { name: 'place' } }
  const reference = { type: 'crossRef', attrs: { target: 'place', show: 'text' } }
  const heading = { type: 'heading', attrs: { level: 1 }, content: [place, ...text(words(9, 'long'))] }
  // The reference shows the whole text of the heading, nine long words, and so often runs over the
  // end of a line. Twelve of them stand between ordinary words.
  const parts = Array.from({ length: 12 }, () => [...text(`${words(17, 'word')} `), reference, ...text(' ')])
  const long = { type: 'paragraph', content: parts.flat() }
  // Ten heights let the page end fall on different lines of the paragraph, some of them in the
  // middle of a reference.
  for (let lines = 20; lines < 30; lines++) {
    const { pages } = await openContent([
      heading,
      ...Array.from({ length: lines }, () => paragraph('x')),
      long,
    ])
    const room = await book.source.page.evaluate(() => {
      // Looks at what stands directly before the page end. If it is a text, there is nothing to
      // measure and 0 is returned. If it is an element, the room to the right of its last piece
      // is: much of it would mean that the page ended within the line.
      const before = document.querySelector('.doc-content > p .pw-turn')?.previousSibling
      if (!(before instanceof HTMLElement)) return 0
      return before.parentElement!.getBoundingClientRect().right - [...before.getClientRects()].at(-1)!.right
    })
    expect(room, `left in the last line above the end of page 1, with ${lines} lines`).toBeLessThan(60)
    expect(await book.print()).toHaveLength(pages)
  }
})

test('pages keep their height when a reference in a moved paragraph grows', async () => {
  const lines = Array.from({ length: 90 }, (_, i) => paragraph(`line${i}`))
  const reference = { type: 'crossRef', attrs: { target: 'place', show: 'text' } }
  await openContent([
    {
      type: 'heading',
      attrs: { level: 1 },
      content: [{ type: 'bookmark', attrs: { name: 'place' } }, ...text('A')],
    },
    ...lines,
    { type: 'paragraph', content: [...text('see '), reference] },
  ])
  await book.source.page.evaluate(() => {
    const { editor } = document.querySelector('.doc-content') as unknown as { editor: Editor }
    const { state, view } = editor
    const last = state.doc.lastChild!
    const from = state.doc.content.size - last.nodeSize
    // The last paragraph is moved up behind the heading. The insertion point lies before the
    // deleted range, so the deletion does not shift it.
    view.dispatch(state.tr.delete(from, from + last.nodeSize).insert(state.doc.firstChild!.nodeSize, last))
  })
  await book.call('settled')
  // Position 3 is behind the «A» of the heading, after the bookmark and the letter. The sixty
  // words make the reference longer, though the paragraph that holds it is not edited itself.
  await book.call('type', words(60, 'word'), 3, 0)
  await book.call('settled')
  const { pages, steps } = await book.call<{ pages: number; steps: number[] }>('facts')
  expect(pages).toBeGreaterThan(2)
  expect(Math.max(...steps) - Math.min(...steps)).toBeLessThan(1)
})

/**
 * The answer of the book's `state`: the selection in positions of the document, the whole text,
 * and the count of pages. `head` is the end that moves with the keys.
 */
interface EditorState {
  from: number
  head: number
  text: string
  pages: number
}
/**
 * A page end inside a paragraph: the position at which the next page begins, and the text before
 * it. Tests compare both after an edit and its undo.
 */
interface CutInText {
  pos: number
  page: number
  before: string
}

describe('writing where a page ends inside a paragraph', () => {
  const LONG = { sample: { blocks: 30, words: 150 } }
  const state = () => book.call<EditorState>('state')
  // The sample's paragraphs of 150 words make sure that a page ends inside one of them. Each test
  // asks for the first such place anew, as every edit can move it.
  const firstCut = async () => (await book.call<CutInText[]>('cutsInText'))[0]

  test('arrow keys and End pass the gap', async () => {
    await book.open(LONG)
    const { keyboard } = book.source.page
    const { pos } = await firstCut()
    await book.call('select', pos - 5)
    const press = async (key: string) => {
      await keyboard.press(key)
      return (await state()).head
    }
    const below = await press('ArrowDown')
    // The line below is on the next page, so the caret has to land at the cut or behind it, but
    // within a line or two of it. The way up must lead back to nearly the same letter.
    expect(below).toBeGreaterThanOrEqual(pos)
    expect(below).toBeLessThan(pos + 200)
    expect(Math.abs((await press('ArrowUp')) - (pos - 5))).toBeLessThan(3)
    // End stops at the last place before the cut. The text is Arabic, so the left arrow goes
    // forward, and one press leads over the gap to the first position of the next page.
    expect(await press('End')).toBe(pos - 1)
    expect(await press('ArrowLeft')).toBe(pos)
  })

  test('typing, deleting, copying and undo leave what one line of text would', async () => {
    await book.open(LONG)
    const { keyboard } = book.source.page
    const { text, pages } = await state()
    const { pos, before } = await firstCut()
    await book.call('select', pos)
    await keyboard.type('word ')
    await book.call('settled')
    // Five letters more and nothing else: the gap is no part of the text, and typing at it must
    // not add a break. After five deletions the text, the pages and the cut are as before.
    expect((await state()).text).toHaveLength(text.length + 5)
    for (let i = 0; i < 5; i++) await keyboard.press('Backspace')
    await book.call('settled')
    expect(await state()).toMatchObject({ text, pages })
    expect(await firstCut()).toMatchObject({ pos, before })

    // With less text above, the words below the gap come up.
    await book.source.page.waitForTimeout(600) // a step of its own in the history
    await book.call('select', pos - 60, pos - 30)
    await keyboard.press('Delete')
    await book.call('settled')
    // Thirty letters are gone above the cut, so the same words would now be at `pos - 30`. A cut
    // further on means that words from the next page have come up to fill the room.
    expect((await firstCut()).pos).toBeGreaterThan(pos - 30)
    await keyboard.press('Control+z')
    await book.call('settled')
    expect(await state()).toMatchObject({ text, pages })
    // The range goes ten letters to either side of the cut. What is copied has to be the plain
    // text between the two positions, without anything from the gap.
    await book.call('select', pos - 10, pos + 10)
    expect(await book.call('copied', pos - 10, pos + 10)).toBe(
      await book.call('textBetween', pos - 10, pos + 10),
    )
  })

  test('two people see the same text and the same pages', async () => {
    await book.open(LONG)
    // Opens a second editor that shares the document of the first. The last number in the calls
    // below says which of the two is meant.
    await book.call('open', { shareWith: 0 })
    const { pos } = await firstCut()
    // Both write in turn, one just before the cut and the other behind it, with short pauses, so
    // that changes of one arrive while the other is still laying out its own.
    for (let i = 0; i < 6; i++) {
      await book.call('type', 'هنا ', pos - 3, 0)
      await book.call('type', 'there ', pos + 40, 1)
      await new Promise(resolve => setTimeout(resolve, 20))
    }
    await book.call('settled', 0)
    await book.call('settled', 1)
    const [a, b] = [await book.call<EditorState>('state', 0), await book.call<EditorState>('state', 1)]
    expect(a.text).toBe(b.text)
    expect(a.pages).toBe(b.pages)
    expect(await book.call('cutsInText', 0)).toEqual(await book.call('cutsInText', 1))
  })
})

test('keys go to the end of a long document while only its first pages are shown', async () => {
  const { page } = book.source
  await page.reload()
  // The rest is laid out after a frame, or after 250 ms in a window that draws none.
  await page.evaluate(() => {
    // The real functions are kept, and those of the window replaced: frames and waits of exactly
    // 250 ms are held back, while other waits go through. So the document stays at its first pages
    // until `release` puts the functions back and runs what was held.
    const { requestAnimationFrame: draw, setTimeout: wait } = window
    const held: (() => void)[] = []
    const hold = (run: unknown) => held.push(run as () => void)
    const release = () => {
      Object.assign(window, { requestAnimationFrame: draw, setTimeout: wait })
      for (const run of held) run()
    }
    const setTimeout = (run: () => void, delay: number) => (delay === 250 ? hold(run) : wait(run, delay))
    Object.assign(window, { requestAnimationFrame: hold, setTimeout, release })
  })
  const content = Array.from({ length: 300 }, (_, i) => paragraph(`line ${i} `))
  // The promise is not awaited here, as the opening cannot end before the held work is released.
  // The click and the keys come while only the first pages are there.
  const opening = book.call('open', { content: { type: 'doc', content } })
  await page.locator('[data-opening] > .pw-first').first().click()
  await page.keyboard.press('Control+End')
  await page.keyboard.type('the end')
  await page.evaluate(() => (window as unknown as { release: () => void }).release())
  await opening
  // The words must stand behind the last line of the whole document. They may not have gone to the
  // start, nor to the end of the part that was shown when the key was pressed.
  expect(await book.call<string>('textBetween', 0, 30)).not.toContain('the end')
  expect((await book.call<EditorState>('state')).text).toMatch(/line 299 the end$/)
})
