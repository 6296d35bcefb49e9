// Pictures with a spot of their own on a page: placed, arranged, dragged, grouped.
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { NodeJson } from '../src/renderer/src/editor/schema'
import { note, paragraph, table, text } from '../src/renderer/src/editor/testing/pages/samples'
import { type Book, openBook } from './pages/book'

/**
 * What the page reports for one picture. The position in the document is what selectObject and
 * setObjectAttrs take, and page counts from 1. The spot is the corner of the picture as it is
 * seen, measured from its page: for an upright placed one it equals posX and posY, but one turned
 * by a quarter has the corner of its turned box.
 */
interface Picture {
  pos: number
  attrs: Record<string, unknown>
  page: number
  x: number
  y: number
}

/**
 * One book serves the whole file, so a test starts by showing content of its own, and a setting
 * changed on the way, such as the zoom, has to be put back before the next one.
 */
let book: Book
beforeAll(async () => {
  book = await openBook()
})
// When opening the book fails, the variable is still undefined here. The optional call then does
// nothing, so the first error isn't joined by a second one.
afterAll(() => book?.close())

/**
 * The drawing has a size of its own, 200 by 100, equal to the default attributes below. A picture
 * whose width and height are null can therefore be expected to come out at the same numbers.
 */
const svg =
  '<svg xmlns="http://www.w3.org/2000/svg" width="200" height="100"><rect width="99" height="99"/></svg>'
/**
 * The markup is percent-encoded because it holds quotes, spaces and angle brackets, which have no
 * place in a plain data address.
 */
const src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`
/**
 * The given attributes are spread last, so they win over the defaults. That is how a test gets a
 * picture without a size: it passes null for width and height.
 */
const picture = (attrs: object): NodeJson => ({
  type: 'image',
  attrs: { src, width: 200, height: 100, ...attrs },
})
/**
 * The words come first, so the pictures stand behind six letters of text in their paragraph. Other
 * inline nodes may be handed over as well and follow in the same order.
 */
const withPictures = (...pictures: NodeJson[]): NodeJson => ({
  type: 'paragraph',
  content: [...text('words '), ...pictures],
})
/**
 * Replaces the document and hands on what the book reports about its pages: tests read the number
 * of pages, the steps from page to page and the text each page starts with.
 */
const show = (content: NodeJson[], layout = {}) => book.open({ content: { type: 'doc', content }, layout })
const pictures = () => book.call<Picture[]>('pictures')
/**
 * Gives one entry for each picture, in order. Null stands both for a picture that has no entry and
 * for one whose entry has no spot. Some tests expect other keys in a spot than the type names,
 * such as posY or isOverTable.
 */
const seenSpots = async () => {
  const seen = await book.call<({ spot: { aside: number; below: number } } | null)[]>('seenInFile', 'image')
  return seen.map(one => one?.spot ?? null)
}
/**
 * Runs an editor tool by its name in the page. The result type is merely asserted by the caller.
 * Many of these tools work on the selection, which is why selectObject is so often called right
 * before them.
 */
const tool = <Result>(name: string, ...args: unknown[]) => book.call<Result>('tool', name, ...args)
/**
 * The stacking numbers in the order in which the pictures are reported, not sorted by height, so a
 * test can tell which picture has which number.
 */
const orders = async () => (await pictures()).map(({ attrs }) => attrs.z)

/**
 * Adds a picture to the picked ones, as Control keeps those that were picked before. The index
 * counts from 0 over elements with either mark, in document order.
 */
async function pick(at: number): Promise<void> {
  const frame = book.source.page.locator('[data-node="image"], [data-resize-container]').nth(at)
  await frame.click({ modifiers: ['Control'] })
}

test('a placed picture stands at its spot on its own page, and text keeps clear of it', async () => {
  const placed = { posX: 100, posY: 300, wrapType: 'square' }
  // Of the indexes 0 to 39, those with remainder 12 are 12, 25 and 38, so three pictures ask for
  // the same spot. They are far enough apart in the text to belong to three different pages.
  const long = Array.from({ length: 40 }, (_, i) =>
    i % 13 === 12 ? withPictures(picture(placed)) : paragraph('كلمات كثيرة '.repeat(45)),
  )
  const { steps } = await show(long)
  const found = await pictures()
  expect(found.map(({ x, y }) => [x, y])).toEqual(found.map(() => [100, 300]))
  // A set drops repeated page numbers, so its size equals the number of pictures just when no two
  // of them share a page.
  expect(new Set(found.map(({ page }) => page)).size).toBe(found.length)
  // The steps from page to page may differ from 1141 by 1.5 at most. Comparing the ones that don't
  // with an empty list makes a failure print the wrong steps themselves.
  expect(steps.filter(step => Math.abs(step - 1141) > 1.5)).toEqual([])
  expect(await book.call('hasTextBehind', 0)).toBe(false)
  // The turned picture goes in near the start, so index 0 now means this one. Turned by 60
  // degrees, its 200 by 100 take a box of about 187 by 223, and the text has to clear more height
  // than the attributes say.
  long.splice(2, 0, withPictures(picture({ ...placed, rotate: 60 })))
  await show(long)
  expect(await book.call('hasTextBehind', 0)).toBe(false)
})

// The paper is 794 wide with margins of 96. A picture 200 wide at 96 touches the left margin, and
// one at 498 ends at 698, right at the other margin. The bullets stand on the side of the picture
// in both cases.
test.each([
  ['left', 'item', 96],
  ['right', 'بند', 498],
])('a placed picture at the %s leaves room for the bullets beside it', async (_side, item, posX) => {
  const items = Array.from({ length: 9 }, () => ({ type: 'listItem', content: [paragraph(item)] }))
  await show([withPictures(picture({ posX, posY: 96 })), { type: 'bulletList', content: items }])
  // A range measures the words themselves, while the box of the paragraph could reach under the
  // picture. Of the two differences, the one for the side where the picture stands is positive
  // when they are clear of each other and the other is negative, so the larger one is the gap for
  // either direction.
  const gap = await book.source.page.evaluate(() => {
    const placed = document.querySelector('[data-object-placed]')!.getBoundingClientRect()
    const line = document.createRange()
    line.selectNodeContents(document.querySelector('.doc-content li p')!)
    const { left, right } = line.getBoundingClientRect()
    return Math.max(left - placed.right, placed.left - right)
  })
  // Words that merely clear the picture aren't enough: the bullet hangs between the two and needs
  // more than 30 pixels there.
  expect(gap).toBeGreaterThan(30)
})

test.each([
  ['ltr', 'word ', 60],
  ['rtl', 'كلمة ', 560],
])(
  'the number of an item (%s) stands by its words where they begin at the upper edge of a placed picture',
  async (dir, word, posX) => {
    // The lengths run through all of 6 to 25 words, as 7 and 20 share no factor: item 0 has 6,
    // item 1 has 13, item 3 has 7. Items of one and of several lines thus meet the edges of the
    // picture in a mixed order.
    const items = Array.from({ length: 20 }, (_, i) => ({
      type: 'listItem',
      content: [paragraph(word.repeat(6 + ((i * 7) % 20)), { dir })],
    }))
    const placed = picture({ posX, posY: 330, width: 180, height: 260, wrapType: 'square' })
    const first = { type: 'paragraph', attrs: { dir }, content: [placed, ...text(word.repeat(40))] }
    await show([first, { type: 'orderedList', content: items }])
    // Where the line begins at its top, the number stands.
    const apart = await book.source.page.evaluate(() => {
      const floats = [...document.querySelectorAll('.doc-content .pw-exclusion')].map(float =>
        float.getBoundingClientRect(),
      )
      return [...document.querySelectorAll('.doc-content li > p')].filter(line => {
        const { top, height } = line.getBoundingClientRect()
        const lineHeight = Number.parseFloat(getComputedStyle(line).lineHeight)
        return (
          height > 0 &&
          floats.some(float => float.width > 100 && float.top > top + 1 && float.top < top + lineHeight - 1)
        )
      }).length
    })
    expect(apart).toBe(0)
    expect(await book.call('judge')).toMatchObject({ faults: [] })
  },
)

// Both blocks are longer than one page, so the second page begins with their rest. A table and a
// list are tried because they break between pages in units of their own, rows and items.
test.each([
  ['the rows of a table', table(50, 2, r => `row ${r}`)],
  [
    'the items of a list',
    {
      type: 'bulletList',
      content: Array.from({ length: 60 }, () => ({ type: 'listItem', content: [paragraph('item')] })),
    },
  ],
])('a picture makes way for %s that go on from the page before', async (_name, long) => {
  // The asked height, 96, is where the rest of the table or list goes on. The picture has to give
  // way to it and ends below 150, on its own page still.
  const placed = picture({ posX: 300, posY: 96, wrapType: 'square' })
  const heading = { type: 'heading', content: [...text('Heading'), placed] }
  const { pages } = await show([long, heading, paragraph('words '.repeat(60))], { fullPages: true })
  expect(pages).toBe(2)
  const [{ page, y }] = await pictures()
  expect(page).toBe(2)
  expect(y).toBeGreaterThan(150)
  expect(await book.call('judge')).toMatchObject({ faults: [] })
  expect(await book.print()).toHaveLength(2)
})

test('a page ends right above or below a picture that stands between lines', async () => {
  // A case holds the number of lines above, the look of the picture and the attributes of its
  // paragraph. The number of lines decides how near to the end of the page the picture comes, so
  // changing it changes what is tested.
  const cases: [number, object, object][] = [
    [27, { wrapType: 'topBottom' }, {}],
    [29, { wrapType: 'topBottom' }, {}],
    [27, {}, { lineHeight: 2 }], // in the first line of the next page
    [25, { width: 640, rotate: 60 }, {}], // made smaller, to stand between the margins
  ]
  for (const [above, look, attrs] of cases) {
    const lines = (count: number) => Array.from({ length: count }, () => paragraph('a line'))
    const content = [...text('words '.repeat(60)), picture(look), ...text('words '.repeat(90))]
    const long = { type: 'paragraph', attrs: { noWidow: true, ...attrs }, content }
    await show([...lines(above), long, ...lines(30)])
    // The look is put into the message since a failure inside a loop would otherwise not tell
    // which case it belongs to.
    expect(await book.call('judge'), JSON.stringify(look)).toMatchObject({ faults: [] })
  }
})

test.each(['word ', 'كلمة '])(
  'a page that begins with a picture between lines is as high as its paper beside a placed picture: %s',
  async word => {
    const words = text(word.repeat(90))
    const alone = picture({ height: 300, wrapType: 'topBottom' })
    const placed = picture({ posX: 430, posY: 250, height: 260, wrapType: 'square' })
    await show([
      ...Array.from({ length: 24 }, () => paragraph('a line')),
      { type: 'paragraph', content: [...words, alone, ...words] },
      { type: 'paragraph', content: [placed, ...words] },
      ...Array.from({ length: 30 }, () => paragraph('a line')),
    ])
    // The two pictures overlap in height: the one between lines reaches from 104 to 404, the
    // placed one begins at 250. The page has to fit its paper with both at once, and neither may
    // be moved to get there.
    expect(await pictures()).toMatchObject([
      { page: 2, y: 104 },
      { page: 2, y: 250 },
    ])
    expect(await book.call('judge')).toMatchObject({ faults: [] })
  },
)

test('large pictures of one paragraph that fit no page together have one each', async () => {
  // Two of these need 960 of height, and a page has 931 between its margins, so no page can hold
  // two. They are 560 of 602 wide, which rules out standing side by side as well.
  const large = (look: object) => picture({ width: 560, height: 480, ...look })
  const square = { wrapType: 'square', wrap: 'left' }
  const alone = { wrapType: 'topBottom' }
  for (const looks of [
    [square, square],
    [square, alone, square],
    [alone, alone],
  ]) {
    const content = [...looks.map(large), ...text('words '.repeat(60))]
    await show([paragraph('a line'), { type: 'paragraph', content }, paragraph('a line')])
    expect(await book.call('judge'), JSON.stringify(looks)).toMatchObject({ faults: [] })
    // One sheet for each picture and no more: the lines before and after have to find room on the
    // same sheets.
    expect(await book.print()).toHaveLength(looks.length)
  }
})

test('so have those between and after the words of their paragraph', async () => {
  const few = text('words '.repeat(5))
  const line = text('words '.repeat(25))
  const none: NodeJson[] = []
  // Three amounts of text between the pictures: a few words, about a line or more, and nothing.
  // Two pictures of 450 alone would fit into 931, so here it is the text around them that decides
  // where a page ends.
  for (const [between, after] of [
    [few, few],
    [line, line],
    [none, none],
  ]) {
    const square = picture({ width: 600, height: 450, wrapType: 'square', wrap: 'left' })
    const content = [...line, square, ...between, square, ...between, square, ...after]
    const attrs = { textAlign: 'justify' }
    await show([paragraph('a line'), { type: 'paragraph', attrs, content }, paragraph('END')])
    // Without text between them the length 0 itself goes into the label; otherwise it is the
    // number of letters, 30 for five words and 150 for twenty-five.
    const label = `${between.length && between[0].text!.length} letters`
    expect(await book.call('judge'), label).toMatchObject({ faults: [] })
    // How many pages it takes depends on the text, so no number is written down. What has to hold
    // is that the printed sheets are as many as the pages on the screen.
    const { pages } = await book.call<{ pages: number }>('facts')
    expect(await book.print(), label).toHaveLength(pages)
  }
})

test('a page ends before pictures of one paragraph that leave too few lines beside them', async () => {
  const words = (count: number, word: string) => text(`${word} `.repeat(count))
  // Stands at one side with text beside it, on the left unless told otherwise.
  const square = (width: number, height: number, wrap = 'left') =>
    picture({ width, height, wrapType: 'square', wrap })
  // Keeps the lines above and below it, so it takes the full width whatever its own is. Mixed with
  // the ones beside the text, it forces them apart in height.
  const across = (width: number, height: number) =>
    picture({ width, height, wrapType: 'topBottom', wrap: 'inline' })
  // Arabic runs from right to left and its words have other widths, so lines break elsewhere and
  // begin at the other side of the same pictures.
  for (const word of ['word', 'كلمة']) {
    const few = words(20, word)
    // The keys serve as labels for failures. Heights are chosen against the 931 of a page: three
    // of 300 nearly fill one before any words between them are counted, while two of 700 can share
    // one just side by side.
    const cases = {
      'of one size': [square(400, 300), ...few, square(400, 300), ...few, square(400, 300), ...few],
      'at the end': [...few, square(150, 700, 'right'), ...words(120, word), square(150, 700)],
      'of all kinds': [square(450, 350), ...few, across(560, 450), ...few, square(560, 450), ...few],
      'above high ones in a line': [
        square(150, 700),
        ...words(120, word),
        picture({ width: 150, height: 700 }),
      ],
      'that face each other': [square(250, 350), square(250, 350, 'right'), ...few, square(250, 350), ...few],
    }
    for (const [label, content] of Object.entries(cases)) {
      // Words go in front of the pictures in each case, so the first picture isn't the very start
      // of its paragraph. The lines around it show whether the neighbours are still placed
      // properly.
      await show([
        paragraph('a line'),
        { type: 'paragraph', content: [...few, ...content] },
        paragraph('END'),
      ])
      expect(await book.call('judge'), `${label}, ${word}`).toMatchObject({ faults: [] })
      const { pages } = await book.call<{ pages: number }>('facts')
      expect(await book.print(), `${label}, ${word}`).toHaveLength(pages)
    }
  }
})

test('a page ends between a picture in the first line and one beside the text', async () => {
  // This picture is higher than the whole paper, 1338 against 1123, so it has to be made smaller
  // before it fits a page. How much width is then left for the other one depends on that.
  const high = picture({ width: 602, height: 1338 })
  const beside = picture({ width: 187, height: 416, wrapType: 'square', wrap: 'right' })
  const words = text('word '.repeat(80))
  // The order of the two is tried both ways, then without words, which leaves nothing to stand
  // beside them. The last case has a picture that fits as it is, so a shrunken one isn't the sole
  // reason for the page to end.
  for (const content of [
    [high, beside, ...words],
    [beside, high, ...words],
    [high, beside],
    [picture({ width: 600, height: 600 }), beside, ...words],
  ]) {
    await show([paragraph('a line'), { type: 'paragraph', content }, paragraph('END')])
    const { pages } = await book.call<{ pages: number }>('facts')
    expect(await book.call('judge')).toMatchObject({ faults: [] })
    expect(await book.print()).toHaveLength(pages)
  }
})

test('pictures that were never resized leave the same room as resized ones', async () => {
  // The file carries the size the attributes would have named. With those set to null, the size
  // can be had from the loaded picture alone.
  const drawn = (width: number, height: number) =>
    `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"/>`)}`
  // The text is 602 wide. The first picture leaves 102 of it, too little for the 420 of the
  // second, and the last one leaves 42.
  const looks = [
    { width: 500, height: 375, wrapType: 'square', wrap: 'left' },
    { width: 420, height: 308, wrapType: 'topBottom', wrap: 'inline' }, // finds no room beside the one above
    { width: 560, height: 411, wrapType: 'square', wrap: 'left' }, // leaves room for half a word
  ]
  const boxes: unknown[] = []
  for (const isResized of [true, false]) {
    const content = looks.flatMap(look => {
      // Spread last into the attributes, the nulls wipe out the width and height of the look,
      // while the source is still drawn with them.
      const size = isResized ? {} : { width: null, height: null }
      return [
        ...text('consideration '.repeat(9)),
        picture({ ...look, src: drawn(look.width, look.height), ...size }),
      ]
    })
    await show([{ type: 'paragraph', content: [...content, ...text('END')] }])
    expect(await book.call('judge')).toMatchObject({ faults: [] })
    // A strip of 42 pixels is too narrow for a long word, which has to go under the picture whole
    // instead of being split.
    expect(await book.call('brokenWords', 'p')).toEqual([])
    const images = await book.source.page.locator('[data-node="image"] img').all()
    const places = await Promise.all(images.map(image => image.boundingBox()))
    // Rounded places and sizes of the pictures, one list for each round: first with sizes in the
    // attributes, then without. The two lists must be equal, so the second round is measured by
    // the first, not by fixed numbers.
    boxes.push(places.map(box => Object.values(box!).map(side => Math.round(side))))
  }
  expect(boxes[1]).toEqual(boxes[0])
})

test('no page ends beside or right before a picture in a cell that is higher than its page', async () => {
  // Called without content it gives a cell with an empty paragraph, which fills the second column
  // of the row.
  const cell = (...content: NodeJson[]): NodeJson => ({
    type: 'tableCell',
    content: [{ type: 'paragraph', content }],
  })
  for (const word of ['consideration ', 'كلمة طويلة '])
    for (const width of [100, 250]) {
      const beside = picture({ width, height: 190, wrapType: 'square', wrap: 'left' })
      const high = cell(...text(word.repeat(100)), beside, ...text(word.repeat(160)))
      // Inside the loop this name hides the imported helper, as the row is built by hand to put a
      // picture into its first cell.
      const table = { type: 'table', content: [{ type: 'tableRow', content: [high, cell()] }] }
      // More lines above push the cell down, so the page ends at another place inside it, nearer
      // to its beginning. That brings the end of the page to different lines around the same
      // picture.
      for (const above of [8, 12]) {
        await show([...Array.from({ length: above }, () => paragraph('a line')), table])
        const label = `${word}${width} ${above}`
        expect(await book.call('judge'), label).toMatchObject({ faults: [] })
        const { pages } = await book.call<{ pages: number }>('facts')
        expect(await book.print(), label).toHaveLength(pages)
      }
    }
})

test('footnotes stay with their words where a page ends inside a line, before a picture', async () => {
  const square = picture({ width: 600, height: 480, wrapType: 'square', wrap: 'left' })
  for (const word of ['word ', 'كلمة ']) {
    // Two pictures of 480 need 960, more than the 931 of a page, so each goes to a page of its own
    // with its three words and its note. The words in front of the first one share its line of
    // text.
    const noted = [1, 2, 3].flatMap(i => [square, ...text(word.repeat(3)), note(`n${i}`, `note${i}`)])
    await show([{ type: 'paragraph', content: [...text(word), ...noted] }])
    expect(await book.call('judge'), word).toMatchObject({ faults: [] })
    const sheets = await book.print()
    // The notes found on each sheet, in order. The nested lists demand three sheets with exactly
    // one note each, so a note that slips to the neighbour of its words fails, and so does a sheet
    // too many.
    expect(sheets.map(sheet => sheet.match(/note\d/g))).toEqual([['note1'], ['note2'], ['note3']])
  }
})

test('words stay beside a picture as high as the page, and their footnotes stand on the next one', async () => {
  // Of the 931 on a page this picture leaves 11, which is no room for a footnote under it. The
  // notes of words beside it can stand on the following page at best.
  const photo = picture({ width: 400, height: 920, wrapType: 'square', wrap: 'left' })
  const words = (count: number) => text('word '.repeat(count))
  const noted = (id: string) => [...words(30), note(id, `below ${id}`)]
  // In each case the outer list holds paragraphs and the inner ones their content. Both notes
  // belong to words that fit beside the picture; what differs is whether these are in its
  // paragraph, in later ones, or in one that goes on below it.
  const cases: Record<string, NodeJson[][]> = {
    'in its own paragraph': [[photo, ...noted('n1')], words(30), words(30), noted('n2'), words(300)],
    'in those after it': [[photo, ...words(30)], noted('n1'), words(30), noted('n2'), words(300)],
    'in one that goes on under it': [[photo, ...noted('n1'), ...noted('n2'), ...words(500)]],
  }
  for (const [label, paragraphs] of Object.entries(cases)) {
    // Twenty words in front of the picture fill the first sheet, which the picture leaves as it
    // needs nearly a whole page. That is why the sheets are counted as 0, 0 and 2 notes.
    const content = [...words(20), ...paragraphs[0]]
    await show([content, ...paragraphs.slice(1)].map(content => ({ type: 'paragraph', content })))
    expect(await book.call('judge'), label).toMatchObject({ faults: [] })
    const sheets = await book.print()
    // A match without a hit gives null, not an empty list, so a sheet without notes is turned into
    // 0 here.
    const notes = sheets.map(sheet => sheet.match(/below/g)?.length ?? 0)
    expect(notes, label).toEqual([0, 0, 2])
    // Guards against the easy way out of moving the noted words along with their notes: more than
    // 200 words have to stay on the sheet of the picture.
    expect(sheets[1].match(/word/g)!.length, label).toBeGreaterThan(200)
  }
})

test('no page holds a line or two because the picture in the next one fills its page', async () => {
  const square = { wrapType: 'square', wrap: 'left' }
  // A case is its label, the look, the number of words before the picture and the text after it.
  // The counts are tuned to give one or two lines before it, so they depend on the width of the
  // words.
  const cases: [string, object, number, string][] = [
    ['single, beside the next line', { ...square, height: 900 }, 23, 'word '.repeat(30)],
    ['single, in Arabic', square, 17, ''],
    ['single, above the picture in line', {}, 17, 'word'],
    ['single, at the end of the text', {}, 17, ''],
    ['two, at the end of the text', {}, 30, ''],
  ]
  for (const [label, look, count, after] of cases) {
    // The label decides the script of the case. Rewording it without the word Arabic would
    // silently test the other one.
    const word = label.includes('Arabic') ? 'كلمة ' : 'word '
    // With 931 the picture is as high as the text area itself, so no line fits above it on its
    // page. The first case lowers that to 900 through its look.
    const photo = picture({ width: 405, height: 931, ...look })
    const content = [...text(word.repeat(count)), photo, ...text(after)]
    await show([paragraph('START'), { type: 'paragraph', content }])
    expect(await book.call('judge'), label).toMatchObject({ faults: [] })
    expect(await book.print(), label).toHaveLength(2)
  }
})

test('words at the end of the text go to the next page with their footnotes, which no page holds alone', async () => {
  const photo = picture({ width: 300, height: 920, wrapType: 'square', wrap: 'left' })
  await show([
    { type: 'paragraph', content: [photo, ...text('word '.repeat(60))] },
    { type: 'heading', attrs: { level: 2 }, content: text('HEADING') },
    { type: 'paragraph', content: [...text('word '.repeat(30)), note('n', 'below')] },
  ])
  expect(await book.call('judge')).toMatchObject({ faults: [] })
  // The rest of the list has to be empty, which means two sheets. A third would hold the footnote
  // without its words.
  const [first, last, ...others] = await book.print()
  expect(others).toEqual([])
  // Exactly 60 words are those of the first paragraph, so not one of the noted paragraph was left
  // behind on the sheet of the picture.
  expect(first.match(/word/g)).toHaveLength(60)
  // The flag lets the dot cross line breaks, as the heading and the footnote stand on different
  // lines of the printed text.
  expect(last).toMatch(/HEADING.*below/s)
})

test.each([
  ['the last lines', 'word ', 60],
  ['the last lines, in Arabic,', 'كلمة ', 60],
  ['the only line', 'word ', 3],
])('%s beside a high picture may go on with footnotes at the end of the text', async (label, word, count) => {
  const photo = picture({ width: 300, height: 900, wrapType: 'square', wrap: 'left' })
  const noted = { type: 'paragraph', content: [photo, ...text(word.repeat(count)), note('n', 'below')] }
  // Digits are dropped because the numbers of the footnotes are printed among the words and would
  // get in the way of comparing them. The pages are judged before they are printed.
  const sheets = async () => {
    expect(await book.call('judge')).toMatchObject({ faults: [] })
    return (await book.print()).map(sheet => sheet.replace(/\d/g, ''))
  }
  // The empty paragraph is where END is written later. START takes positions 0 to 7, then come the
  // opening of the second paragraph, the picture, the words, the note, its closing and the opening
  // of the last one: 12 plus the length of the words.
  await show([paragraph('START'), noted, { type: 'paragraph' }])
  const [start, beside, last, ...others] = await sheets()
  // The two sheets are joined before they are compared, since where the text breaks between them
  // isn't fixed. Together they must hold each word once, followed by the note.
  expect([start, beside + last, ...others]).toEqual(['START', `${word.trim().repeat(count)}below`])
  // Splitting gives one piece more than there are words. Between 3 and 19 of them may go along
  // with the note; where the text has 3 words, that means the whole line goes.
  const onLast = last.split(word.trim()).length - 1
  expect(onLast).toBeGreaterThan(2)
  expect(onLast).toBeLessThan(20)
  // Text behind them takes their place above the footnotes.
  await book.call('type', 'END', 'START'.length + word.length * count + 7)
  await book.call('settled')
  // With text behind them, the words have no need to leave the picture. The full count is back on
  // its sheet, and the last one holds the new text above the note.
  expect(await sheets(), label).toEqual(['START', word.trim().repeat(count), 'ENDbelow'])
})

test('a list or table that fills the last page leaves no blank sheet for the empty paragraph after it', async () => {
  const listOf = (count: number): NodeJson => ({
    type: 'bulletList',
    content: Array.from({ length: count }, () => ({ type: 'listItem', content: [paragraph('item')] })),
  })
  // Opens the document anew and gives its number of pages. The line at the start stands above
  // whatever is tried.
  const pagesOf = async (...content: NodeJson[]) => {
    await show([paragraph('START'), ...content])
    return ((await book.call('facts')) as { pages: number }).pages
  }
  for (const fill of [listOf, (count: number) => table(count, 2, () => 'cell')]) {
    // Looks for the size that just fills the page instead of naming one: it grows by one row or
    // item as long as a written paragraph still fits below. The first count that sends END to a
    // second page is the one for which an empty paragraph must not do so.
    let count = 34
    while ((await pagesOf(fill(count), paragraph('END'))) === 1) count++
    expect(await pagesOf(fill(count), { type: 'paragraph' })).toBe(1)
    expect(await book.call('judge')).toMatchObject({ faults: [] })
    expect(await book.print()).toHaveLength(1)
  }
})

test('an empty paragraph after a picture that fills the page gets a sheet once it is written in', async () => {
  const photo = picture({ width: 400, height: 920 })
  await show([paragraph('START'), { type: 'paragraph', content: [photo] }, { type: 'paragraph' }])
  expect(await book.call('judge')).toMatchObject({ faults: [] })
  // The picture takes 920 of the 931 on the second page, so no line fits under it. As long as the
  // paragraph there is empty, it gets no page.
  expect(await book.call('facts')).toMatchObject({ pages: 2 })
  expect(await book.print()).toHaveLength(2)
  // START ends at 7, the paragraph of the picture takes 7 to 10, and the empty one opens there, so
  // its inside is at 11, the length of START and 6. Waiting for the pages to settle has to come
  // before the judging.
  await book.call('type', 'END', 'START'.length + 6)
  await book.call('settled')
  expect(await book.call('judge')).toMatchObject({ faults: [] })
  expect(await book.call('facts')).toMatchObject({ pages: 3 })
})

test('text stands beside a picture that is made smaller for its page', async () => {
  // At its own width the picture would take the 602 of the text and leave nothing beside it. Made
  // lower to fit the page, it also becomes narrower, and the words go into the strip this frees.
  const screenshot = picture({ width: 602, height: 1338, wrapType: 'square', wrap: 'left' })
  await show([{ type: 'paragraph', content: [screenshot, ...text('word '.repeat(30))] }, paragraph('END')])
  expect(await book.call('judge')).toMatchObject({ faults: [] })
  expect(await book.call('facts')).toMatchObject({ pages: 1 })
})

// The expected sizes keep the proportions of 602 by 1338. Turned by a quarter, the long side lies
// across: it shrinks to the 602 of the text, and the other one to 602 times 602 through 1338,
// about 271.
test.each([
  ['in a box with its caption', 'box', { width: 373, height: 830 }],
  ['once it is turned', { rotate: 90 }, { width: 602, height: 271 }],
  ['with lines above and below', { wrapType: 'topBottom' }, { width: 397, height: 881 }],
  [
    'behind the text, where it may fill its sheet',
    { posX: 0, posY: 0, wrapType: 'behind', width: 794, height: 1123 },
    { width: 794, height: 1123 },
  ],
])('a high picture fits its page %s', async (_where, attrs, size) => {
  // For the case in a box there are no attributes, as the word box isn't an object: the condition
  // gives false, and spreading that adds nothing.
  const screenshot = picture({ width: 602, height: 1338, ...(attrs !== 'box' && (attrs as object)) })
  const line: NodeJson = { type: 'paragraph', content: [screenshot] }
  const box = { type: 'textBox', attrs: { float: 'left', width: 436 }, content: [line, paragraph('caption')] }
  await show([paragraph('above'), attrs === 'box' ? box : line, paragraph('word '.repeat(300))])
  const shown = (await book.source.page.locator('[data-node="image"] img').boundingBox())!
  // The box on the screen surrounds the picture as it is turned, so for the second case its width
  // is what was the height.
  expect([shown.width, shown.height].map(Math.round)).toEqual([size.width, size.height])
  expect(await book.call('judge')).toMatchObject({ faults: [] })
})

test('a heading stays with a paragraph that its picture leaves too little room', async () => {
  const across = picture({ posX: 100, posY: 100, height: 300, wrapType: 'topBottom' })
  const lines = Array.from({ length: 20 }, () => paragraph('consideration '.repeat(20)))
  const long = { type: 'paragraph', content: [across, ...text('paragraph '.repeat(400))] }
  const { starts } = await show([...lines, { type: 'heading', content: text('Heading') }, long, ...lines])
  // The start of a page shows both at once: the heading and, right behind it, the first word of
  // the long paragraph. One such page means the two moved together and neither stayed behind.
  expect(starts.filter(start => /^Heading paragraph/.test(start))).toHaveLength(1)
  expect(await book.call('judge')).toMatchObject({ faults: [] })
})

/**
 * The cells with many words are those where r is 2 and c isn't 0: they have 75, and the others
 * have one.
 */
const phones = table(3, 3, (r, c) => 'cell '.repeat(r === 2 && c ? 75 : 1))
// The helper makes cells of text, so the first cell of the second row is given its picture
// afterwards. The change is made once, when the file is loaded.
phones.content![1].content![0].content = [
  { type: 'paragraph', content: [picture({ width: 100, height: 500 })] },
]
test.each<[string, NodeJson[]]>([
  [
    'a picture with its caption beside the text',
    [
      {
        type: 'textBox',
        attrs: { float: 'right', width: 264 },
        content: [
          { type: 'paragraph', content: [picture({ width: 238, height: 500 })] },
          paragraph('caption'),
        ],
      },
      paragraph('below '.repeat(60)),
    ],
  ],
  ['a high picture in a table that would be higher than a page beside the one above', [phones]],
])('a heading stays with %s', async (_name, below) => {
  const long = picture({ width: 190, height: 900, wrap: 'left', wrapType: 'square' })
  const above = { type: 'paragraph', content: [long, ...text('above '.repeat(300))] }
  const heading = { type: 'heading', content: text('Heading') }
  const { starts } = await show([above, heading, ...below, paragraph('end')])
  // The second entry is the start of the second page. The heading must be there with what follows
  // it, not at the end of the first page beside the high picture.
  expect(starts[1]).toMatch(/^Heading/)
  expect(await book.call('judge')).toMatchObject({ faults: [] })
})

test('a heading stays with a high picture that leaves their page no room for its footnote', async () => {
  // The 870 of this picture leave 61 of the page, and the heading needs some of them. There is no
  // room left for the second footnote, which must not pull the picture away from the heading.
  const photo = picture({ width: 300, height: 870, wrapType: 'square', wrap: 'left' })
  await show([
    { type: 'paragraph', content: [...text('above '.repeat(90)), note('a', 'first')] },
    { type: 'heading', attrs: { level: 2 }, content: text('HEADING') },
    { type: 'paragraph', content: [photo, ...text('beside '.repeat(60)), note('b', 'second')] },
    paragraph('below '.repeat(300)),
  ])
  expect(await book.call('judge')).toMatchObject({ faults: [] })
  const sheets = await book.print()
  expect(sheets).toHaveLength(3)
  expect(sheets[1]).toMatch(/^HEADING.*beside.*below/s)
  // The footnote comes at the very end of the third sheet, after text that goes on from the second
  // one, although its words stand beside the picture.
  expect(sheets[2]).toMatch(/^below.*second$/s)
})

test('a picture beside the text stays there above a placed one', async () => {
  const words = text('consideration '.repeat(60))
  const beside = { type: 'paragraph', content: [picture({ wrap: 'right', wrapType: 'square' }), ...words] }
  const holder = {
    type: 'paragraph',
    content: [picture({ posX: 150, posY: 750, wrapType: 'square' }), ...words],
  }
  await show([
    paragraph('a line'),
    beside,
    holder,
    ...Array.from({ length: 12 }, () => paragraph('more '.repeat(90))),
  ])
  // The placed picture keeps exactly the height it asked for. The one in the text stays near the
  // top of the same page, below 160, instead of being pushed down or over by it.
  const [{ page, y }, placed] = await pictures()
  expect([page, placed.page, placed.y]).toEqual([1, 1, 750])
  expect(y).toBeLessThan(160)
  expect(await book.call('judge')).toMatchObject({ faults: [] })
})

// A row gives the words of each footnote, the spot and height of the picture and the index of the
// paragraph that holds it. In the first, the picture would end at 1040, below the text area, which
// ends at 1027; in the others it would end at 900, where long footnotes reach up to.
test.each([
  ['one line', 10, 940, 100, 1],
  ['many lines', 150, 700, 200, 1],
  ['more lines than the picture leaves room', 200, 400, 500, 9],
  ['many lines, be it nearly as high as a page', 150, 100, 800, 4],
])('no picture covers footnotes of %s', async (_name, words, posY, height, holder) => {
  for (const word of ['word ', 'كلمة ']) {
    // Paragraphs 0, 3, 6, 9 and 12 get a footnote. A holder with index 9 has one of its own, while
    // 1 and 4 stand between noted ones.
    const notes = (i: number) => (i % 3 ? [] : [note(`n${i}`, word.repeat(words))])
    const content = Array.from({ length: 14 }, (_, i) => ({
      type: 'paragraph',
      content: [...text(word.repeat(45)), ...notes(i)],
    }))
    // Put in front of the words once, before the inner loop, so both positions of the footnotes
    // are tried with the same document.
    content[holder].content.unshift(picture({ posX: 300, posY, height, wrapType: 'square' }))
    for (const footPosition of ['page', 'text']) {
      await show(content, { notes: { footPosition } })
      expect(await book.call('judge')).toMatchObject({ faults: [] })
    }
  }
})

test('a picture stands right above the footnotes, also where its first place there pushed some of them away', async () => {
  const noted = (i: number, words: number, lines: number): NodeJson => ({
    type: 'paragraph',
    content: [...text('words '.repeat(words)), note(`n${i}`, 'word '.repeat(lines * 20))],
  })
  // Asked for at 720 and 240 high, the picture would end at 960. The long notes of the paragraphs
  // around it claim that place, and how many of them stay on the page depends in turn on where the
  // picture ends up.
  const holder = withPictures(picture({ posX: 250, posY: 720, width: 450, height: 240, wrapType: 'square' }))
  await show([
    noted(1, 60, 14),
    holder,
    noted(2, 90, 18),
    ...Array.from({ length: 9 }, () => noted(3, 90, 1)),
  ])
  const gap = await book.source.page.evaluate(() => {
    const box = (selector: string) => document.querySelector(selector)!.getBoundingClientRect()
    // The distance from the lower edge of the picture to the first block of notes. Too small means
    // they touch; more than 15 means the picture kept away from notes that have since left the
    // page.
    return box('.pw-notes').top - box('[data-object-placed]').bottom
  })
  expect(gap).toBeGreaterThan(5)
  expect(gap).toBeLessThan(15)
  expect(await book.call('judge')).toMatchObject({ faults: [] })
})

test('files are told where pictures beside the text keep each other from their side, or under each other', async () => {
  const beside = (wrap: string, width: number, height: number) => ({
    type: 'paragraph',
    content: [picture({ wrap, wrapType: 'square', width, height }), ...text('words '.repeat(30))],
  })
  for (const side of ['left', 'right']) {
    // The first picture is 400 high and reaches down past the short paragraph after it, so the
    // second finds its side taken. The third is too wide for what is left beside it.
    await show([beside(side, 200, 400), beside(side, 150, 60), beside(side, 380, 60)])
    const [first, second, third] = await seenSpots()
    // The first one stands at its side by itself and needs no spot. The second gets a distance
    // from the side, a little more than the 200 of the picture it stands next to, and nothing
    // about its height.
    expect([first, second?.below]).toEqual([null, undefined])
    expect(second!.aside).toBeGreaterThan(205)
    expect(second!.aside).toBeLessThan(220)
    expect(third).toEqual({ below: expect.any(Number) })
    const [above, , under] = await pictures()
    // At least 400 lower is below the whole first picture, as that is its height.
    expect(under.y).toBeGreaterThanOrEqual(above.y + 400)
  }
})

test.each(['words', 'كلمات'])('files are told which pictures keep a table under them: %s', async words => {
  const rows = table(8, 4, r => `${words} ${r}`)
  // The paragraph starts with the words of the case, so the default ones at the front are cut off
  // and the picture is kept. Attributes given here win over the square wrapping.
  const placed = (posY: number, attrs = {}) => {
    const holder = withPictures(picture({ posX: 300, posY, wrapType: 'square', ...attrs }))
    return { ...holder, content: [...text(words), ...holder.content!.slice(1)] }
  }
  const isOver = [{ isOverTable: true }]
  // The table counts as kept down when the picture claims its place. A picture in front of the
  // text claims none, one at 600 is below the table, and in the last case 150 words come between,
  // so the table begins under the picture anyway.
  for (const [content, seen] of [
    [[placed(200), rows], isOver],
    [[placed(100), rows], isOver],
    [[placed(200, { wrapType: 'front' }), rows], [null]],
    [[placed(600), rows], [null]], // under the table
    [[placed(100), paragraph(`${words} `.repeat(150)), rows], [null]],
  ] as const) {
    await show([...content, paragraph(words)])
    expect(await seenSpots()).toEqual(seen)
  }
})

test('two pictures make room for long footnotes together, neither over the other', async () => {
  // The upper picture ends at 580 and the lower one begins at 600, so there are 20 pixels between
  // them. Once the notes push the lower one up by more than that, the upper one has to move as
  // well.
  const spots = [
    { posY: 330, height: 250 },
    { posY: 600, height: 300 },
  ]
  const holder = withPictures(...spots.map(spot => picture({ posX: 300, wrapType: 'square', ...spot })))
  holder.content!.push(...text('words '.repeat(30)), note('n', 'word '.repeat(500)))
  await show([holder, ...Array.from({ length: 9 }, () => paragraph('words '.repeat(60)))])
  const [upper, lower] = await pictures()
  expect([upper.page, lower.page]).toEqual([1, 1])
  expect(lower.y).toBeLessThan(600)
  // The upper picture is 250 high, so a smaller distance would put the lower one on top of it.
  expect(lower.y - upper.y).toBeGreaterThanOrEqual(250)
  const seen = [upper, lower].map(({ y }) => ({ posY: Math.round(y) }))
  expect(await seenSpots()).toEqual(seen) // as files have them
  expect(await book.call('judge')).toMatchObject({ faults: [] })
})

test('pages keep their height when lines beside a text box break elsewhere by themselves, as spelling marks make them', async () => {
  const box = {
    type: 'textBox',
    attrs: { float: 'left', width: 260 },
    content: [paragraph('box '.repeat(20))],
  }
  const words = Array.from({ length: 12 }, () => paragraph('consideration '.repeat(60)))
  await show([box, { type: 'heading', attrs: { level: 3 }, content: text('heading '.repeat(60)) }, ...words])
  // The style widens the letters without any change to the document, so lines break elsewhere and
  // no edit tells the pages about it.
  await book.source.page.addStyleTag({ content: '.doc-content h3 { letter-spacing: 2px }' })
  // Asked again and again for up to 30 seconds, since nothing says when the pages have noticed the
  // new line breaks.
  await expect.poll(() => book.call('judge'), { timeout: 30_000 }).toMatchObject({ faults: [] })
})

test('pages keep their height when text stands beside the text box of a list', async () => {
  const box = {
    type: 'textBox',
    attrs: { float: 'right', width: 260 },
    content: [paragraph('box'), paragraph('box')],
  }
  const items = ['one', 'two'].map(item => ({ type: 'listItem', content: [paragraph(item)] as NodeJson[] }))
  // The box goes into the second item, after its paragraph. This is done before the content is
  // built, as the forty lists share these same items.
  items[1].content.push(box)
  const words = 'a few words more than one line beside it has room for, and then some others. '
  const content = Array.from({ length: 40 }, () => [{ type: 'bulletList', content: items }, paragraph(words)])
  const { steps } = await show(content.flat())
  expect(steps.length).toBeGreaterThan(2)
  expect(steps.filter(step => Math.abs(step - 1141) > 1.5)).toEqual([])
})

test('a picture that hangs over the paper is as wide as on it', async () => {
  // The paper is 794 wide. The first picture hangs over the left edge by 100, the last one ends at
  // 1000 and hangs over the right one by 206, and the middle one lies fully on the paper for
  // comparison.
  const spots = [-100, 200, 700].map(posX => picture({ posX, posY: 200, width: 300, wrapType: 'square' }))
  for (const dir of ['rtl', 'ltr']) {
    await show([{ ...withPictures(...spots), attrs: { dir } }, paragraph('x')])
    const widths = await book.source.page
      .locator('[data-object-placed] img')
      .evaluateAll(shown => shown.map(image => image.getBoundingClientRect().width))
    expect(widths).toEqual([300, 300, 300])
  }
})

test.each([
  ['words', 'left'],
  ['كلمات', 'right'],
])('text runs around a picture that stands where its line begins: %s', async (words, side) => {
  // The picture stands first in its paragraph, where the line begins. The direction is left to the
  // words, so the side has to be found from them.
  await show([{ type: 'paragraph', attrs: { dir: 'auto' }, content: [picture({}), ...text(words)] }])
  await book.source.page.locator('.doc-content').evaluate((pages: HTMLElement) => {
    pages.style.direction = 'ltr' // as in the English interface
  })
  await tool('selectObject', (await pictures())[0].pos)
  await tool('setWrap', 'square')
  // Since the pages are set to run from left to right, the right side for the Arabic words can't
  // come from the surroundings.
  expect((await pictures())[0].attrs.wrap).toBe(side)
})

test('a seal goes along with its paragraph, until it has a spot on the page', async () => {
  // With fromParagraph the spot counts from the paragraph, so -20 means 20 above it, not above the
  // page.
  const seal = picture({ wrapType: 'behind', posX: 300, posY: -20, fromParagraph: true })
  const signed = [{ type: 'paragraph', content: [seal, ...text('The Mayor')] }, paragraph('x')]
  const seen = async (lines: number) => {
    await show([...Array.from({ length: lines }, () => paragraph('words')), ...signed])
    return (await pictures())[0]
  }
  // The same seal under 2 and under 12 lines: its distance from the side stays at 300 while it
  // goes down with the text. The second document is still open afterwards, which makes its
  // position valid for the selection below.
  const [high, low] = [await seen(2), await seen(12)]
  expect([high.x, high.page]).toEqual([300, 1])
  expect(low.y - high.y).toBeGreaterThan(150)
  await tool('selectObject', low.pos)
  await tool('setWrap', 'square')
  const [{ attrs, y }] = await pictures()
  expect(attrs.fromParagraph).toBe(false)
  // The height that was counted from the paragraph is now counted from the page. Adding both
  // differences lets the attribute and the seen spot be off by less than 3 in total, so the seal
  // doesn't visibly jump.
  expect(Math.abs(Number(attrs.posY) - low.y) + Math.abs(y - low.y)).toBeLessThan(3)
})

test('wrapping, order and alignment', async () => {
  await show([withPictures(picture({}), picture({}), picture({})), paragraph('x')], { gutter: 40 })
  const select = async (at: number) => tool('selectObject', (await pictures())[at].pos)
  await select(0)
  await tool('setWrap', 'behind')
  await select(1)
  await tool('setWrap', 'front')
  await select(2)
  await tool('setWrap', 'front')
  // Behind the text the numbers are negative and in front of it positive, with the one placed last
  // on top.
  expect(await orders()).toEqual([-1, 1, 2])
  await tool('sendBackward')
  // The third picture, still selected, goes under the second: 2 against 3. The numbers of the
  // others are written anew as well, but the first keeps its sign and so stays behind the text.
  expect(await orders()).toEqual([-3, 3, 2])
  await book.call('change', {})
  await tool('setPosition', { ...(await book.call<object>('layoutOf')) }, 'bottom-left')
  const last = (await pictures())[2].attrs
  // The left margin of 96 and the gutter of 40 give 136. From the bottom, 1123 less the margin of
  // 96 and the 100 of the picture give 927.
  expect([last.posX, last.posY]).toEqual([136, 1123 - 96 - 100])
  await tool('rotateObject', 'left')
  // A quarter to the left of 0 is written as 270, so the angle doesn't become negative.
  expect((await pictures())[2].attrs.rotate).toBe(270)
})

test('a picture that its column holds smaller is as large at a spot of its own, and comes back by one step', async () => {
  const large = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="3000" height="2000"/>')}`
  const words = (times: number) => paragraph('كلمات كثيرة '.repeat(times))
  // The drawing is far larger than a page and by default has no size in the attributes, so the
  // column decides how large it is shown. Selecting it gives it the frame that the helpers below
  // measure and drag.
  const open = async (attrs: object, layout = {}) => {
    const held = { type: 'image', attrs: { src: large, ...attrs } }
    await show([words(60), { type: 'paragraph', content: [held] }, words(90)], layout)
    await tool('selectObject', (await pictures())[0].pos)
    await book.call('settled')
  }
  const frame = () => book.source.page.locator('[data-resize-container]')
  const size = async () => {
    const box = (await frame().locator('img').first().boundingBox())!
    return [box.width, box.height].map(Math.round)
  }
  const drag = async () => {
    const { mouse } = book.source.page
    const box = (await frame().boundingBox())!
    await mouse.move(box.x + 100, box.y + 100)
    await mouse.down()
    await mouse.move(box.x + 140, box.y + 40, { steps: 3 })
    await mouse.up()
  }
  const twoColumns = { columns: { count: 2 } }
  const beside = { wrapType: 'square', wrap: 'right' }
  const layoutOf = () => book.call<object>('layoutOf')
  // Four ways to a spot of its own: by a named position, by wrapping, by alignment and by hand.
  // The attributes and the layout make the column hold the picture smaller in each, be it by its
  // width or by a second column.
  const ways: [string, object, object, () => Promise<unknown>][] = [
    ['position', {}, twoColumns, async () => tool('setPosition', await layoutOf(), 'top-left')],
    ['front', { width: 900, height: 600 }, {}, () => tool('setWrap', 'front')],
    ['align', {}, twoColumns, async () => tool('alignObjects', await layoutOf(), 'bottom', 'margin')],
    ['drag', beside, {}, drag],
  ]
  for (const [way, attrs, layout, place] of ways) {
    await open(attrs, layout)
    const [seen, before] = [await size(), (await pictures())[0].attrs]
    await place()
    await book.call('settled')
    const [width, height] = await size()
    // Out of the column nothing holds the picture down any more, so the size it was seen at has to
    // be written into its attributes; otherwise it would jump to a larger one.
    expect([width, height], way).toEqual(seen)
    expect((await pictures())[0].attrs, way).toMatchObject({ width, height, posX: expect.any(Number) })
    expect(await book.call('judge'), way).toMatchObject({ faults: [] })
    // One step back has to bring the old attributes back in full. If the size and the spot were
    // written as separate steps, the size would be left over here.
    await book.call('run', 'undo')
    await book.call('settled')
    expect((await pictures())[0].attrs, way).toEqual(before)
    expect(await book.call('judge'), `${way}, undone`).toMatchObject({ faults: [] })
  }
  // Documents made earlier may hold placed ones without a size.
  await open({ posX: 96, posY: 300, wrapType: 'square' }, twoColumns)
  // 602 is the paper of 794 without its two margins. A placed picture is held to that width
  // although the text stands in two narrower columns.
  expect((await size())[0]).toBe(602)
  expect(await book.call('judge')).toMatchObject({ faults: [] })
})

test('the text makes room for a turned picture that was never resized', async () => {
  await show([paragraph('above'), withPictures(picture({ width: null, height: null })), paragraph('below')])
  await tool('selectObject', (await pictures())[0].pos)
  await tool('rotateObject', 'right')
  // Turning needs a known size, so the one of the drawing is written into the attributes along
  // with the angle.
  expect((await pictures())[0].attrs).toMatchObject({ rotate: 90, width: 200, height: 100 })
  expect(await book.call('hasTextBehind', 0, '[data-node="image"]')).toBe(false)
})

test('a placed picture that came into a list stands in its text, which makes room once it is turned', async () => {
  // From 300, 500 the picture covers 200 by 100. Turned by a quarter about its centre, it covers
  // 350 to 450 across and 450 to 650 down, so lines above and below the old place have to make
  // room.
  const held = withPictures(picture({ posX: 300, posY: 500, wrapType: 'square' }))
  const items = [paragraph('above'), held, paragraph('below')]
  await show([{ type: 'bulletList', content: items.map(item => ({ type: 'listItem', content: [item] })) }])
  await tool('selectObject', (await pictures())[0].pos)
  await tool('rotateObject', 'right')
  expect((await pictures())[0].attrs.rotate).toBe(90)
  expect(await book.call('hasTextBehind', 0, '[data-node="image"]')).toBe(false)
})

test('a picture behind the text is taken beside its lines, and by two clicks where no letter stands', async () => {
  // The picture covers 96 to 596 across and 60 to 460 down, so the items of the list lie on it and
  // there is still some of it below them.
  const behind = picture({ posX: 96, posY: 60, width: 500, height: 400, wrapType: 'behind', z: -1 })
  const item = { type: 'listItem', content: [paragraph('word')] }
  await show([withPictures(behind), { type: 'orderedList', content: [item, item] }])
  const { page } = book.source
  const { x, y, width } = (await page.locator('.doc-content li p').first().boundingBox())!
  // Gives true when the click selected a node, otherwise the text that is selected. One list of
  // mixed values can then tell the three outcomes apart: picture, words or just a caret.
  const taken = async (left: number, top: number, clickCount = 1) => {
    await page.mouse.click(left, top, { clickCount })
    const isTaken = (await page.locator('.ProseMirror-selectednode').count()) > 0
    return isTaken || page.evaluate(() => String(getSelection()))
  }
  // In order: a click in a line beside its word gives a caret, one below the lines takes the
  // picture, two clicks on the word select it, two in the same line where no letter is take the
  // picture. They run one after the other, each from the state the last one left.
  expect([
    await taken(x + width / 2, y + 8),
    await taken(x + width / 2, y + 250),
    await taken(x + 8, y + 8, 2),
    await taken(x + width / 2, y + 8, 2),
    await taken(x - 8, y + 8, 3), // at the number, which once took the whole list
  ]).toEqual(['', true, 'word', true, 'word'])
})

test('a picture behind the text is pulled through its lines while it is in hand, and a click goes to them', async () => {
  const behind = picture({ posX: 96, posY: 60, width: 500, height: 400, wrapType: 'behind', z: -1 })
  await show([withPictures(behind), paragraph('word')])
  const { page } = book.source
  // The match must be exact, because the paragraph that holds the picture begins with a longer
  // form of the same word.
  const { x, y } = (await page.getByText('word', { exact: true }).boundingBox())!
  // Takes the picture where no line lies over it. With that done, the press on the word below
  // pulls the picture, by 40 and 30, instead of selecting text.
  await page.mouse.click(x + 200, y + 250)
  await page.mouse.move(x + 8, y + 8)
  await page.mouse.down()
  await page.mouse.move(x + 48, y + 38, { steps: 3 })
  await page.mouse.up()
  expect((await pictures())[0].attrs).toMatchObject({ posX: 136, posY: 90 })
  // After the drag, a click on the text lets go of the picture and goes to the words, though the
  // picture still lies under them.
  await page.mouse.click(x + 45, y + 8)
  expect(await page.locator('.ProseMirror-selectednode').count()).toBe(0)
})

test('a drag moves a picture by as much as the pointer', async () => {
  await show([withPictures(picture({ posX: 200, posY: 200, wrapType: 'front', z: 1 })), paragraph('x')])
  const { mouse } = book.source.page
  const box = await book.source.page.locator('[data-object-placed]').boundingBox()
  if (!box) throw new Error('no picture')
  await mouse.move(box.x + 50, box.y + 50)
  await mouse.down()
  await mouse.move(box.x + 80, box.y + 70, { steps: 3 })
  await mouse.up()
  expect((await pictures())[0].attrs).toMatchObject({ posX: 230, posY: 220 })
  // The picture has moved by 30 and 20, as has the pointer, so it is gripped at the same point as
  // before.
  await mouse.move(box.x + 80, box.y + 70)
  await mouse.down()
  await mouse.move(box.x + 80 - 600, box.y + 70, { steps: 3 })
  await mouse.up()
  // 600 to the left would put it at -370, far off the paper. It stops where 24 of its pixels are
  // left on the page: 24 less its width of 200 is -176.
  expect((await pictures())[0].attrs.posX).toBe(24 - box.width) // it can still be taken hold of
})

test.each([
  ['upright', {}],
  ['turned', { rotate: 90 }],
  ['mirrored', { flipH: true }],
  ['turned and mirrored', { rotate: 30, flipV: true }],
])(
  'a corner of a placed picture follows the pointer, and the one across from it stays: %s',
  async (_name, look) => {
    await show([
      withPictures(picture({ posX: 300, posY: 300, wrapType: 'front', z: 1, ...look })),
      paragraph('x'),
    ])
    const { page } = book.source
    await tool('selectObject', (await pictures())[0].pos)
    // The corners are found by their handles, so the same steps work however the picture is turned
    // or mirrored and wherever the named handle then stands on the screen.
    const centre = async (handle: string) => {
      const box = (await page.locator(`[data-resize-handle="${handle}"]`).boundingBox())!
      return { x: box.x + box.width / 2, y: box.y + box.height / 2 }
    }
    const [held, across] = [await centre('top-left'), await centre('bottom-right')]
    // Along the diagonal, as the proportions stay.
    const wanted = { x: held.x + (held.x - across.x) / 5, y: held.y + (held.y - across.y) / 5 }
    // Within 3 pixels counts as there, as the middle of a handle need not fall on a whole pixel.
    const isAt = async (handle: string, { x, y }: { x: number; y: number }) => {
      const now = await centre(handle)
      return Math.hypot(now.x - x, now.y - y) < 3
    }
    const stands = async () => [await isAt('top-left', wanted), await isAt('bottom-right', across)]
    await page.mouse.move(held.x, held.y)
    await page.mouse.down()
    await page.mouse.move(wanted.x, wanted.y, { steps: 3 })
    // Checked while the button is held and again after the release: the preview and the written
    // attributes are separate results, and both must keep the far corner in place. A fifth more of
    // the diagonal makes 240 by 120 out of 200 by 100.
    expect(await stands()).toEqual([true, true])
    await page.mouse.up()
    await book.call('settled')
    expect(await stands()).toEqual([true, true])
    expect((await pictures())[0].attrs).toMatchObject({ width: 240, height: 120 })
  },
)

test('picked pictures are moved and deleted together, until something else is chosen', async () => {
  const spots = [100, 350].map(posX => picture({ posX, posY: 200, wrapType: 'front' }))
  await show([withPictures(...spots), paragraph('x')])
  const { mouse, keyboard } = book.source.page
  const places = async () => (await pictures()).map(({ attrs }) => [attrs.posX, attrs.posY])
  const frame = book.source.page.locator('[data-object-placed]').first()
  // Grips the first picture alone, though both are expected to move. The key is pressed before the
  // button is let go, while the drag is still under way.
  const drag = async (key?: string) => {
    const { x, y } = (await frame.boundingBox())!
    await mouse.move(x + 50, y + 50)
    await mouse.down()
    await mouse.move(x + 80, y + 70, { steps: 3 })
    if (key) await keyboard.press(key)
    await mouse.up()
  }
  await pick(0)
  await pick(1)
  // Escape gives the drag up, so both spots stay as they were; the drag after it shows that the
  // pictures are still picked.
  await drag('Escape')
  expect(await places()).toEqual([
    [100, 200],
    [350, 200],
  ])
  await drag()
  expect(await places()).toEqual([
    [130, 220],
    [380, 220],
  ])
  // One step brings both back, so moving several pictures has to be a single change.
  await book.call('run', 'undo')
  expect(await places()).toEqual([
    [100, 200],
    [350, 200],
  ])
  await keyboard.press('Delete')
  expect(await places()).toEqual([])
  await book.call('run', 'undo')
  await pick(0)
  await pick(1)
  // A plain click, without Control, chooses one picture and ends the picking of both.
  await frame.click()
  expect(await tool('pickedPositions')).toEqual([])
})

test('words that are dragged leave their old place', async () => {
  await show([paragraph('one two three'), paragraph('end')])
  await book.call('select', 1, 4)
  const lines = book.source.page.locator('.doc-content > p')
  // The events are made by hand and share one data transfer, so what the start puts into it is
  // there for the drop. They bubble, as they begin at the text inside the line, while the editor
  // may listen further up.
  await lines.first().evaluate(line => {
    // The point lies in the next line, near its right end and past its last letter, which is why
    // the word is expected behind END, not before it.
    const { right, top } = line.nextElementSibling!.getBoundingClientRect()
    const dataTransfer = new DataTransfer()
    const point = { bubbles: true, cancelable: true, dataTransfer, clientX: right - 5, clientY: top + 8 }
    const words = document.createTreeWalker(line, NodeFilter.SHOW_TEXT).nextNode()! // the browser names these
    for (const type of ['dragstart', 'drop']) words.dispatchEvent(new DragEvent(type, point))
  })
  expect(await lines.allInnerTexts()).toEqual([' two three', 'endone'])
})

test('the page and the caret hold still under a dragged picture whose paragraph is out of sight', async () => {
  const held = withPictures(picture({ posX: 200, posY: 900, wrapType: 'square' }), ...text('first'))
  // The helper is defined further down, which works because this body runs after the whole file
  // has been loaded.
  await show([held, ...manyLines(60, 30)])
  await book.call('select', 3)
  const { page: tab } = book.source
  const scrolled = () => tab.evaluate(() => window.scrollY)
  await tab.locator('[data-object-placed]').evaluate(element => element.scrollIntoView({ block: 'start' }))
  const [from, box] = [await scrolled(), (await tab.locator('[data-object-placed]').boundingBox())!]
  // The picture is at 900 of its page while its paragraph is at the top, so scrolling to it by
  // more than 600 leaves the caret above the window. An editor that scrolls to its caret on a
  // change would show it here.
  expect(from).toBeGreaterThan(600)
  await tab.mouse.move(box.x + 20, box.y + 20)
  await tab.mouse.down()
  await tab.mouse.move(box.x + 20, box.y + 50)
  await tab.mouse.move(box.x + 20, box.y + 80, { steps: 10 })
  expect(await scrolled()).toBe(from)
  expect(await book.call('state')).toMatchObject({ from: 3, to: 3 })
  await tab.mouse.up()
  // The pointer went down by 80 from the corner after gripping it at 20, so the picture moved by
  // 60, from 900 to 960.
  expect((await pictures())[0].attrs).toMatchObject({ posX: 200, posY: 960 })
})

test.each([
  ['ltr', 'word '],
  ['rtl', 'كلمة '],
])('a picture that comes between %s lines leaves none half empty above it', async (dir, word) => {
  const alone = picture({ wrapType: 'topBottom' })
  const content = [...text(word.repeat(40)), alone, ...text(word.repeat(60))]
  await show([{ type: 'paragraph', attrs: { dir }, content }])
  // Position 1 is the start of the paragraph, and forty words of five letters and spaces follow,
  // so the picture is at 201.
  await tool('selectObject', 1 + 40 * word.length)
  await tool('goUnderLine')
  const [{ pos }] = await pictures()
  const [line, width] = await book.source.page.evaluate(() => {
    const paragraph = document.querySelector('.ProseMirror > p')!
    const above = document.createRange()
    above.selectNodeContents(paragraph)
    above.setEndBefore(paragraph.querySelector('.img-wrap-block')!)
    const boxes = [...above.getClientRects()]
    // Boxes on the last line above the picture are those that reach more than 5 below the top of
    // the last box. A line may consist of several boxes, so its width is taken from the outermost
    // edges.
    const line = boxes.filter(({ bottom }) => bottom > boxes.at(-1)!.top + 5)
    const [left, right] = [line.map(box => box.left), line.map(box => box.right)]
    return [Math.max(...right) - Math.min(...left), paragraph.clientWidth]
  })
  // The line may lack less than 60 pixels, about what a word that no longer fits leaves open.
  expect(line).toBeGreaterThan(width - 60)
  // The picture is still the selection, one position long, and the hundred words around it are
  // unchanged: it moved within the text and took none of it along.
  expect(await book.call('state')).toMatchObject({ from: pos, to: pos + 1, text: word.repeat(100) })
})

/** Drags a picture until its corner stands at a spot on another page, which the wheel brings into view on large pages. */
async function dragToPage(
  at: number,
  page: number,
  [x, y]: readonly [number, number],
  zoom = 1,
): Promise<void> {
  // Renamed, because page is the number of the wanted page here.
  const { page: tab } = book.source
  const frame = tab.locator('[data-node="image"], [data-resize-container]').nth(at)
  await frame.evaluate(element => element.scrollIntoView({ block: 'center' }))
  const box = (await frame.boundingBox())!
  // The picture is gripped 20 pixels in from its corner, so the same 20 are added to the target
  // later. The short move starts the drag before the window scrolls.
  await tab.mouse.move(box.x + 20, box.y + 20)
  await tab.mouse.down()
  await tab.mouse.move(box.x + 40, box.y + 40)
  const header = tab.locator('.pw-header').nth(page - 1)
  // Brings the wanted spot to 200 pixels below the top of the window while the picture is in hand.
  // On small pages both are expected to be in view already, and scrolling would just move the
  // target.
  if (zoom === 1)
    await header.evaluate(
      (element, below) => window.scrollBy(0, element.getBoundingClientRect().top + below - 200),
      y,
    )
  const corner = (await header.boundingBox())!
  // The spot is in pixels of the page and shrinks with the zoom, while the grip is in pixels of
  // the screen and doesn't. At 0.3, a spot of 400, 200 is 120, 60 from the corner of the page.
  await tab.mouse.move(corner.x + x * zoom + 20, corner.y + y * zoom + 20, { steps: 3 })
  await tab.mouse.up()
  await book.call('settled')
}

/**
 * The number at the front makes each line unlike the others, so a test can find one by its text
 * and see which paragraph comes after a moved picture.
 */
const manyLines = (count: number, words: number) =>
  Array.from({ length: count }, (_, i) => paragraph(`${i} ${'كلمات كثيرة '.repeat(words)}`))

test.each([
  ['paragraphs', manyLines(40, 45), {}, 'square'],
  ['short lines, which move up to where it was', manyLines(110, 2), {}, 'topBottom'],
  ['two columns', manyLines(60, 30), { columns: 2 }, 'square'],
])('a picture is dragged to the next page and the one before: %s', async (_name, lines, layout, wrapType) => {
  // Picks the first paragraph past 45 percent of the lines: of 110 that is index 50, the first
  // above 49.5. Its page must have one before and one after it, which the check on the page number
  // below makes sure of in part.
  const held = lines.findIndex((_, i) => i > lines.length * 0.45)
  const placed = picture({ posX: 120, posY: 300, height: 300, wrapType })
  const line = { ...lines[held], content: [...lines[held].content!, placed] }
  await show([...lines.slice(0, held), line, ...lines.slice(held + 1)], layout)
  const [{ page: own }] = await pictures()
  expect(own).toBeGreaterThan(1)
  const before = await book.call('json')
  await pick(0)
  for (const [page, spot] of [
    [own + 1, [400, 110]],
    [own, [130, 600]],
    [own - 1, [300, 700]],
  ] as const) {
    await dragToPage(0, page, spot)
    // Read anew after each drag, as going to another page may move the picture into another
    // paragraph and so change its position. The picked one has to follow to the new position.
    const [{ pos, page: shown, x, y, attrs }] = await pictures()
    expect(await tool('pickedPositions')).toEqual([pos])
    // What is seen and what is written must agree exactly; how near both are to the wanted spot is
    // allowed up to 2 pixels.
    expect([shown, attrs.posX, attrs.posY, attrs.wrapType]).toEqual([page, x, y, wrapType])
    expect(Math.max(Math.abs(x - spot[0]), Math.abs(y - spot[1]))).toBeLessThan(2)
    expect(await book.call('judge')).toMatchObject({ faults: [] })
  }
  // Three drags and three steps back: this works out if each drag, also one across pages, is a
  // single change.
  for (let step = 0; step < 3; step++) await book.call('run', 'undo')
  expect(await book.call('json')).toEqual(before)
})

/**
 * A box a little wider than its picture, 226 against 200. It is a function so that each use gets
 * nodes of its own.
 */
const withCaption = (): NodeJson => ({
  type: 'textBox',
  attrs: { fill: 'transparent', border: 'transparent', width: 226, float: 'left' },
  content: [
    { type: 'paragraph', content: [picture({})] },
    { type: 'paragraph', attrs: { caption: 'شكل' }, content: text('caption') },
  ],
})

test.each([
  ['square', withPictures(picture({ posX: 120, posY: 300, wrapType: 'square' }))],
  ['in front', withPictures(picture({ posX: 120, posY: 300, wrapType: 'front' }))],
  ['beside the text', withPictures(picture({ wrapType: 'square', wrap: 'left' }))],
  ['with its caption', withCaption()],
  ['between lines', withPictures(picture({ wrapType: 'topBottom' }))],
])('a picture that is held while the wheel turns stands where it is let go: %s', async (name, held) => {
  const lines = manyLines(120, 45)
  await show([...lines.slice(0, 61), held, ...lines.slice(61)])
  await tool('selectObject', (await pictures())[0].pos) // a page that was never written in scrolls to its caret
  const before = await book.call('json')
  const { page: tab } = book.source
  const frame = tab.locator('[data-node="image"], [data-resize-container]').first()
  const topOf = async () => (await frame.boundingBox())!.y
  const scrolled = () => tab.evaluate(() => window.scrollY)
  await tab.addStyleTag({ content: 'html, body { overflow-anchor: none }' }) // like the program's own view
  // Up by less than a page, up by about two, and down by more than one. Each round is undone at
  // its end, so all of them start from the same document.
  for (const way of [-900, -2200, 1300]) {
    await frame.evaluate(element => element.scrollIntoView({ block: 'center' }))
    const [from, box] = [await scrolled(), (await frame.boundingBox())!]
    await tab.mouse.move(box.x + 30, box.y + 30)
    await tab.mouse.down()
    await tab.mouse.wheel(0, way)
    // The wheel takes effect a little later, so the window is asked until it has arrived. The
    // exact sum also shows that nothing else scrolled it.
    await expect.poll(scrolled).toBe(from + way)
    // The page runs past under the pointer, and the picture has to stay where it is on the screen,
    // at the height it was gripped.
    await expect.poll(topOf).toBeCloseTo(box.y, 0)
    // Taken before the button is let go, since the drop may change the pages. The number of
    // headers above the middle of the picture is the number of the page under it: three above mean
    // page 3.
    const tops = await tab
      .locator('.pw-header')
      .evaluateAll(all => all.map(one => one.getBoundingClientRect().top))
    await tab.mouse.up()
    await book.call('settled')
    const [{ page }] = await pictures()
    expect(page, `${way}`).toBe(tops.filter(top => top < box.y + box.height / 2).length)
    // Between paragraphs or lines, it stands at the nearest one.
    const isInText = name === 'with its caption' || name === 'between lines'
    expect(Math.abs((await topOf()) - box.y)).toBeLessThan(isInText ? 120 : 2)
    expect(await scrolled()).toBe(from + way)
    expect(await book.call('judge')).toMatchObject({ faults: [] })
    await book.call('run', 'undo')
    await book.call('settled')
    expect(await book.call('json')).toEqual(before)
  }
})

test.each([
  ['a placed one', withPictures(picture({ posX: 100, posY: 300, wrapType: 'square' }))],
  ['one with its caption', withCaption()],
])('a picture stays as it was where no text begins on the other page: %s', async (_name, held) => {
  // The table fills the second page from its start to its end, so there is no paragraph on it that
  // a dropped picture could belong to.
  await show([held, table(90, 2, r => `row ${r}`)])
  const before = await book.call('json')
  // So small that both pages fit into the window and the drag needs no scrolling. It goes back to
  // 1 right after, as later tests measure in the same book.
  await book.call('zoom', 0.3)
  await dragToPage(0, 2, [400, 200], 0.3)
  await book.call('zoom', 1)
  expect(await book.call('json')).toEqual(before)
})

test('a picture stays on its page where its text moves to the one before', async () => {
  const lines = (count: number) => Array.from({ length: count }, () => paragraph('a line'))
  const placed = picture({ posX: 96, posY: 850, width: 400, wrapType: 'square' })
  const content = [placed, ...text('words '.repeat(120))]
  await show([...lines(26), { type: 'paragraph', attrs: { keepLines: true }, content }, ...lines(20)])
  expect((await pictures())[0].page).toBe(2)
  // Moved up to 300, the picture no longer claims the place at 850, and its paragraph may fit on
  // the page before. The spot was chosen on page 2, though, so it has to stay there and not follow
  // the words.
  await dragToPage(0, 2, [96, 300])
  expect((await pictures())[0]).toMatchObject({ page: 2, x: 96, y: 300 })
  expect(await book.call('judge')).toMatchObject({ faults: [] })
})

test('a drag takes a picture beside the text to another place in it, with its caption', async () => {
  const lines = Array.from({ length: 12 }, (_, i) => paragraph(`${i} ${'كلمات كثيرة '.repeat(30)}`))
  const caption = { type: 'paragraph', attrs: { caption: 'شكل' }, content: text('caption') }
  await show([
    ...lines.slice(0, 2),
    { type: 'paragraph', content: [picture({})] },
    caption,
    ...lines.slice(2),
  ])
  // The picture and its caption start as two paragraphs. Wrapping joins them into one text box,
  // and that box is what is measured and dragged afterwards.
  await tool('selectObject', (await pictures())[0].pos)
  await tool('setWrap', 'square')
  await book.call('settled')
  const box = (await book.source.page.locator('.text-box').boundingBox())!
  const sixth = (await book.source.page.getByText(/^6 /).boundingBox())!
  const { mouse } = book.source.page
  await mouse.move(box.x + 50, box.y + 50)
  await mouse.down()
  // The box is moved by 350 towards the other side, whichever it stands at, so the drag crosses
  // the middle of the text and the side it floats at must change too.
  const toSide = box.x > 600 ? -350 : 350
  await mouse.move(box.x + 50 + toSide, sixth.y + 60, { steps: 5 })
  await mouse.up()
  const { content } = await book.call<{ content: NodeJson[] }>('json')
  const at = content.findIndex(({ type }) => type === 'textBox')
  // The drop was aimed into the paragraph with number 6, and the box lands right before it as a
  // block of its own.
  expect(content[at + 1].content![0].text).toMatch(/^6 /)
  expect(content[at].content).toMatchObject([{ content: [{ type: 'image' }] }, caption])
  expect(content[at].attrs!.float).toBe(toSide < 0 ? 'left' : 'right')
})

test('a picture whose margin alone reached the next paragraph leaves its page full when it is dragged away', async () => {
  const below = Array.from({ length: 40 }, () => paragraph('below '.repeat(60)))
  const open = (height: number, count: number) => {
    const photo = picture({ width: 300, height, wrapType: 'square', wrap: 'left' })
    const first = { type: 'paragraph', content: [photo, ...text('beside '.repeat(32))] }
    return show([first, paragraph('words '.repeat(count)), ...below])
  }
  await open(60, 60)
  // The distance from the top of the picture to the next paragraph, measured with a low picture so
  // that the words beside it decide where that paragraph begins.
  const room = await book.source.page.evaluate(() => {
    const [first, next] = document.querySelectorAll('.ProseMirror > p')
    const { top } = first.querySelector('.img-wrap-left')!.getBoundingClientRect()
    return next.getBoundingClientRect().top - top
  })
  // Tries 60, 62 and 64 words, which shifts where the following lines fall and so what stands at
  // the end of the page.
  for (let count = 60; count < 66; count += 2) {
    // Two pixels less than that distance: the picture itself ends above the next paragraph, and
    // just the margin under it reaches in. The lines there are narrowed by the margin and must be
    // measured again once it is gone.
    await open(room - 2, count)
    await dragToPage(0, 1, [200, 800])
    await dragToPage(0, 2, [260, 96])
    expect(await book.call('judge'), `${count}`).toMatchObject({ faults: [] })
  }
})

test.each([
  ['in Arabic', 'كلمات كثيرة ', 1],
  ['in English', 'many words ', 1],
  ['in two columns in Arabic', 'كلمات كثيرة ', 2],
  ['in two columns in English', 'many words ', 2],
])('ten pages hold their sheets while five pictures are dragged about, %s', async (_name, words, count) => {
  const wraps = [
    { posX: 100, posY: 300, wrapType: 'square' },
    { posX: 420, posY: 700, wrapType: 'square' },
    { posX: 300, posY: 850, wrapType: 'topBottom' },
    { wrap: 'right', wrapType: 'square' },
    { posX: 200, posY: 100, wrapType: 'front' },
  ]
  // Paragraphs 4, 14, 24, 34 and 44 hold a picture, and taking 4 off and dividing by ten gives its
  // look, 0 to 4. The content is written anew to put the picture in front of the words.
  const long = Array.from({ length: 50 }, (_, i) =>
    i % 10 === 4
      ? {
          ...withPictures(picture(wraps[(i - 4) / 10])),
          content: [picture(wraps[(i - 4) / 10]), ...text(words.repeat(70))],
        }
      : paragraph(words.repeat(75)),
  )
  const columns = { count, equal: true, spacing: 40, line: false }
  const { pages } = await show(long, { columns })
  expect(pages).toBeGreaterThanOrEqual(10)
  const { mouse } = book.source.page
  const moves = [
    [250, 420],
    [-280, 200],
    [120, -500],
    [-150, 60],
    [0, 640],
  ]
  // The moves belong to the pictures in order, the first to the first. They run on one document,
  // so each drag starts from pages the earlier ones have changed.
  for (const [at, [x, y]] of moves.entries()) {
    const before = (await pictures())[at]
    const frame = book.source.page.locator('[data-node="image"], [data-resize-container]').nth(at)
    // A window that scrolls brings other text under the pointer: it does so to the caret, and for a pointer outside.
    await tool('selectObject', before.pos)
    // For a move down the picture is brought to the top of the window and for one up to the
    // bottom, so that up to 640 pixels of the way stay inside it.
    await frame.evaluate((element, down) => element.scrollIntoView({ block: down ? 'start' : 'end' }), y > 0)
    const box = (await frame.boundingBox())!
    await mouse.move(box.x + 50, box.y + 50)
    await mouse.down()
    await mouse.move(box.x + 50 + x, box.y + 50 + y, { steps: 5 })
    await mouse.up()
    await book.call('settled')
    const after = (await pictures())[at]
    // Counted from where the picture was seen, not from its attributes: the fourth one stands
    // beside the text and has no spot of its own before it is dragged.
    expect(after.attrs).toMatchObject({ posX: before.x + x, posY: before.y + y })
    const { faults } = await book.call<{ faults: string[] }>('judge')
    expect(faults).toEqual([])
    const shown = await book.call<{ pages: number }>('facts')
    expect(await book.print()).toHaveLength(shown.pages)
  }
})

test('a group comes apart into the pictures that went in', async () => {
  const looks = [
    { crop: '{"l":25,"t":0,"r":25,"b":0}', name: 'first', posX: 100, posY: 150, wrapType: 'front', z: 2 },
    { fx: '{"brightness":30}', flipH: true, rotate: 90, posX: 400, posY: 200, wrapType: 'front', z: 1 },
  ]
  await show([withPictures(...looks.map(picture)), paragraph('x')])
  const before = await pictures()
  await pick(0)
  await pick(1)
  expect(await tool('pickedPositions')).toHaveLength(2)
  // Grouping tells by true that it was done. What had been two pictures is then one, at the left
  // edge of the first.
  expect(await tool('groupObjects')).toBe(true)
  const [group, ...others] = await pictures()
  expect(others).toEqual([])
  expect(group.attrs).toMatchObject({ posX: 100, wrapType: 'front' })
  // The members are kept as text in an attribute of the group. Their sources are pictures with the
  // looks worked in, so the first differs from the plain drawing; the originals have to come back
  // when it is taken apart.
  const spec = JSON.parse(String(group.attrs.drawing))
  for (const { src: shown } of spec.items) expect(shown).toMatch(/^data:image\//)
  expect(spec.items[0].src).not.toBe(src)

  expect(await tool('ungroupObject')).toBe(true)
  const after = (await pictures()).map(({ attrs }) => attrs)
  const kept = ['src', 'crop', 'fx', 'flipH', 'rotate', 'name', 'width', 'height', 'posX', 'posY']
  // The order is turned round because the members come back from the lowest up: the second has z 1
  // and the first z 2. Just the named attributes are compared, as the stacking may be numbered
  // anew.
  const wanted = before
    .toReversed()
    .map(({ attrs }) => Object.fromEntries(kept.map(name => [name, attrs[name]])))
  expect(after).toMatchObject(wanted)
})

test('seals that went along with their paragraph stay where they are when their group comes apart', async () => {
  // The heights of -20 and 30 give 130 and 430 across. At a width of 200 the seals don't overlap,
  // so either can be clicked to pick it.
  const seals = [-20, 30].map(posY =>
    picture({ wrapType: 'front', posX: 250 + 6 * posY, posY, fromParagraph: true }),
  )
  await show([...Array.from({ length: 9 }, () => paragraph('above')), withPictures(...seals)])
  // What is compared is the spot on the page, not the attributes, which may be counted from the
  // paragraph before and from the page after.
  const spots = async () => (await pictures()).map(({ x, y }) => [x, Math.round(y)])
  const before = await spots()
  await pick(0)
  await pick(1)
  await tool('groupObjects')
  await tool('ungroupObject')
  expect(await spots()).toEqual(before)
})

test('the members of a group stay where they are seen when it was resized, turned and mirrored', async () => {
  const spots = [
    { posX: 100, posY: 200, wrapType: 'front', z: 1 },
    { posX: 400, posY: 400, wrapType: 'front', z: 2, rotate: 90 },
  ]
  await show([withPictures(...spots.map(picture)), paragraph('x')])
  await pick(0)
  await pick(1)
  await tool('groupObjects')
  const [{ pos, attrs }] = await pictures()
  // The first picture covers 100 to 300 by 200 to 300, and the second, turned, 450 to 550 by 350
  // to 550. The group is therefore 450 by 350 and becomes 225 by 175, with its centre at 212.5,
  // 287.5.
  const size = { width: Number(attrs.width) / 2, height: Number(attrs.height) / 2 }
  await tool('setObjectAttrs', pos, { ...size, rotate: 90, flipH: true })
  await tool('ungroupObject')
  // The centre of the second member was 175 right of and 75 below that of the group. Halved,
  // mirrored and turned, this is 37.5 left and 87.5 up, so its centre is at 175, 200 and its
  // corner at 125, 175. Mirroring makes its 90 degrees -90, and the quarter of the group brings
  // them to 0.
  expect((await pictures()).map(({ x, y, attrs }) => [x, y, attrs.rotate])).toEqual([
    [250, 300, 90],
    [125, 175, 0],
  ])
})
