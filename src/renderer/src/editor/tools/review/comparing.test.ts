/*
 * Builds small documents as JSON, puts them through `comparedDocument` or a step around it, and
 * checks which differences count as changes and which only come from a file being written and read
 * again. The result is read either as JSON that is searched for insertions and deletions, or as a
 * document of the real schema whose revisions `collectRevisions` lists. The side builders return
 * new objects on each call, so a test may change its sides without touching those of another.
 * `citing` also lends its fields to tests that replace its content or layout.
 */
import { expect, test } from 'vitest'
import { asReturned } from '../../formats/returned'
import { PICTURE } from '../../formats/testing/everything'
import { DEFAULT_LAYOUT, type DocLayout } from '../../pageLayout/model'
import { settingsNow } from '../../pageLayout/model/carried'
import { emptySource } from '../../references'
import { resolvedDoc } from '../../review/resolve'
import { collectRevisions } from '../../review/revisions'
import { documentSchema, type NodeJson } from '../../schema'
import { LineNumbers } from '../../schema/lineNumbers'
import { differingBands } from './comparedBands'
import { comparedDocument, type Side, withPicturesOf } from './comparing'

/**
 * The tag is A whatever the title, so two sides made here cite different works under the same tag.
 */
const citing = (title: string): Side => ({
  name: title,
  content: {
    type: 'doc',
    content: [{ type: 'paragraph', content: [{ type: 'citation', attrs: { tag: 'A' } }] }],
  },
  layout: { importedSources: [{ ...emptySource(), tag: 'A', title }] },
})

const says = (text: string, createdAt: number) => ({ author: 'ليلى', text, createdAt })
/**
 * The comment has the same words and time whatever its id. Sides made with `a` and `b` thus hold
 * one comment under two ids, as when a file gives it a new one on its return.
 */
const commented = (id: string, ...replies: ReturnType<typeof says>[]): Side => ({
  name: id,
  content: {
    type: 'doc',
    content: [
      {
        type: 'paragraph',
        content: [{ type: 'text', text: 'one', marks: [{ type: 'comment', attrs: { id } }] }],
      },
    ],
  },
  layout: { protection: { mode: 'readOnly', formatting: false, hash: 'x', salt: '' } },
  comments: [{ ...says('why?', 5000), id, resolved: false, replies }],
})

// Ids alone would mislead here: `a` is the old comment on the first side and a new one on the
// second, while the old one came back as `b`. Author, text and time are what the two copies share.
test('the comments of both sides are there, and one that came back with a reply is there once', () => {
  const back = commented('b', says('because', 9000))
  back.content.content.push({
    type: 'paragraph',
    content: [{ type: 'text', text: 'new', marks: [{ type: 'comment', attrs: { id: 'a' } }] }],
  })
  back.comments = [...back.comments!, { ...says('good', 7000), id: 'a', resolved: false, replies: [] }]
  const { content, comments, layout } = comparedDocument('combine', commented('a'), back, 'سامي')
  const marked = content.content.map(
    ({ content: [word] = [] }) => word.marks!.find(({ type }) => type === 'comment')!.attrs!.id,
  )
  // Threads are looked up by the ids that the marks have in the result, so this also fails if a
  // comment gets a new id and its mark in the text does not.
  const threads = marked.map(id => comments!.find(thread => thread.id === id)!)
  expect(comments).toHaveLength(2)
  expect(threads.map(({ text, replies }) => [text, replies.length])).toEqual([
    ['why?', 1],
    ['good', 0],
  ])
  // Both sides are read-only, but the document that compares them must not be.
  expect(layout.protection?.mode).toBe('')
})

test('headers and footers that say something else are told, wherever their words stand', () => {
  const side = (layout: Partial<DocLayout>): Side => ({ ...citing(''), layout })
  const own = side({ headerLeft: 'Contract 114', footer: '{date} — سري', pageNumbers: true })
  // Left and middle count alike, because texts are matched by header or footer and not by place.
  // The direction marks and the double blank are evened out, `{date}` is dropped as a field, and
  // the dash goes as a word without a letter or digit.
  expect(differingBands(own, side({ header: '\u200eContract  114\u200e', footer: 'سري' }))).toBeNull()
  expect(differingBands(own, side({ headerRight: 'Contract 141' }))).toEqual({
    was: ['Contract 114', 'سري'],
    now: ['Contract 141'],
  })
  // A side whose header comes from the carried parts of its file and not from its layout. The
  // address is in the header for first pages, which counts only where the section has `hasFirst`.
  const opened = (address: string, hasFirst = true): Side => {
    const shown = { first: [{ type: 'paragraph', content: [{ type: 'text', text: address }] }] }
    const sections = { a: { header: { first: 'first' }, footer: {}, hasFirst, setup: [] } }
    const anchors = { sections, last: 'a', shown, was: settingsNow(DEFAULT_LAYOUT) }
    return { ...side({}), carried: { parts: new Uint8Array(), anchors } }
  }
  expect(differingBands(opened('Beirut'), opened('Tyre'))).toEqual({ was: ['Beirut'], now: ['Tyre'] })
  // The addresses still differ in the parts, but no page shows them, so there is nothing to tell.
  expect(differingBands(opened('Beirut', false), opened('Tyre', false))).toBeNull()
})

test('one tag for two works: accepting cites the revised work, rejecting the original', () => {
  const { content, layout } = comparedDocument('compare', citing('old'), citing('new'), 'سامي')
  const cited = (accept: boolean) =>
    resolvedDoc(content, accept).content[0].content!.map(
      ({ attrs }) => layout.importedSources!.find(({ tag }) => tag === attrs!.tag)?.title,
    )
  // The title is found through the tag that is left after resolving. `find` takes the first source
  // with that tag, so if both works kept A, accepting and rejecting would give the same title.
  expect([cited(false), cited(true)]).toEqual([['old'], ['new']])
})

test('a drawing that comes back as its picture is no change, and another picture in its place is one', () => {
  const text = (src: string, drawing?: string) => ({
    type: 'doc' as const,
    content: [
      {
        type: 'paragraph',
        content: [{ type: 'image', attrs: { src, width: 340, height: 130, ...(drawing && { drawing }) } }],
      },
    ],
  })
  // `signature` is the drawing in the original and `written` the picture that a file holds in its
  // place. `withPicturesOf` takes them in that order, and then the text that came back.
  const [signature, written] = [text('data:drawn', '{"kind":"signature"}'), text('data:written')]
  const revisions = (src: string) => {
    const content = withPicturesOf(signature, written, text(src))
    const side = { name: '', layout: {} }
    const result = comparedDocument('compare', { ...side, content: signature }, { ...side, content }, 'ليلى')
    return JSON.stringify(result.content).match(/"(insertion|deletion)"/g)?.length ?? 0
  }
  // The same source as the written picture brings the original drawing back, so nothing is marked.
  // Another source counts twice: one deletion of the drawing and one insertion of the new picture.
  expect([revisions('data:written'), revisions('data:signed')]).toEqual([0, 2])
  // A formula comes back with the size of the Latin letters of an Arabic line.
  const small = text('data:written')
  small.content[0].content[0] = {
    ...small.content[0].content[0],
    ...{ marks: [{ type: 'textStyle', attrs: { fontSize: '12pt' } }] },
  }
  // The size mark must go along with the picture, or the original drawing, which has no marks,
  // would still differ from it by its looks.
  expect(withPicturesOf(signature, written, small).content[0].content![0].marks).toEqual([])
})

test('a picture that only got the size of its place is no change, and one that was resized is one', () => {
  const text = (size: object) => ({
    type: 'doc' as const,
    content: [{ type: 'paragraph', content: [{ type: 'image', attrs: { src: 'data:photo', ...size } }] }],
  })
  // The size that the picture has in the file. It is half of 554 by 316, as for a picture that was
  // made to fit a narrower column.
  const returned = text({ width: 277, height: 158 })
  // One that is wider than its column is as wide as that in the file.
  for (const size of [{}, { width: 554, height: 316 }]) {
    const compared = (width: number, height: number) =>
      withPicturesOf(text(size), returned, text({ width, height })).content[0].content![0].attrs!.width
    // What came back is measured against the size in the file, not the original's own. 277 by 158
    // is therefore untouched and gives the original width again, 554 or undefined where it has
    // none; 140 by 80 was set by hand and stays.
    expect([compared(277, 158), compared(140, 80)]).toEqual([size.width, 140])
  }
})

test('a picture has the size of its place in a file, whether its own is empty or absent', async () => {
  const sizeOf = async (own: object) => {
    const content = [{ type: 'paragraph', content: [{ type: 'image', attrs: { src: PICTURE, ...own } }] }]
    const { width, height } = (await asReturned({ type: 'doc', content }, DEFAULT_LAYOUT)).content[0]
      .content![0].attrs!
    return [width, height]
  }
  // Null has to be treated like a size that is not there. Taken as a value, it would leave the
  // picture without the 2 by 2 that it has in the file.
  for (const own of [{}, { width: null, height: null }]) expect(await sizeOf(own)).toEqual([2, 2])
})

test('a line that begins a page, and comes back with a break of its own before it, is no change', () => {
  const chapter = (attrs = {}): NodeJson => ({
    type: 'heading',
    attrs: { level: 1, ...attrs },
    content: [{ type: 'text', text: 'Chapter' }],
  })
  const side = (...content: NodeJson[]): Side => ({ name: '', content: { type: 'doc', content }, layout: {} })
  const original = side(chapter({ pageBreakBefore: true }))
  const compared = comparedDocument('compare', original, side({ type: 'pageBreak' }, chapter()), 'سامي')
  // A `trackBlock` that is null is followed by no quotation mark, so the pattern only finds blocks
  // that are really marked as changed.
  expect(JSON.stringify(compared.content)).not.toMatch(/trackBlock":"|insertion|deletion/)
})

test('a section that comes back in two pieces is no change, and a table in it is compared by its cells', () => {
  const words = (text: string): NodeJson => ({ type: 'paragraph', content: [{ type: 'text', text }] })
  const cell = (text: string): NodeJson => ({ type: 'tableCell', content: [words(text)] })
  const table = (text: string): NodeJson => ({
    type: 'table',
    content: [{ type: 'tableRow', content: [cell('M1'), cell(text)] }],
  })
  // A break ends the section above it, and its columns are stored as JSON in a string. The count
  // thus belongs to the blocks before the break.
  const end = (count: number): NodeJson => ({
    type: 'sectionBreak',
    attrs: { kind: 'continuous', columns: `{"count":${count}}` },
  })
  const side = (...content: NodeJson[]): Side => ({ name: '', content: { type: 'doc', content }, layout: {} })
  const original = side(
    words('Before'),
    end(2),
    words('Table 1'),
    table('33.0'),
    end(1),
    words('After'),
    end(2),
  )
  // The section with one column is cut between the caption and its table by a second `end(1)`.
  // Both pieces have the columns of the whole, so the cut changes nothing that a reader sees.
  const revised = side(
    ...[words('Before'), end(2), words('Table 1'), end(1)],
    ...[table('33.4'), end(1), words('After'), end(2)],
  )
  const { content } = comparedDocument('combine', original, revised, 'سامي')
  const changes = collectRevisions(documentSchema().nodeFromJSON(content))
  // The cell M1 is not listed, nor is a break. Had the extra break kept the tables from being
  // paired, the whole table would be told as deleted and inserted.
  expect(changes.map(({ kind, text }) => `${kind} ${text}`)).toEqual(['del 33.0', 'ins 33.4'])
  // Others come back with an empty one before and behind an index.
  const index = [words('Index'), end(1), words('Lime, 11'), end(2), words('End')]
  // The slices give Index, end(1), end(1), Lime, end(2), end(1), End: one section without any
  // blocks before the entries, and another behind them.
  const returned = [...index.slice(0, 2), end(1), ...index.slice(2, 4), end(1), index[4]]
  const compared = comparedDocument('compare', side(...index), side(...returned), 'سامي')
  expect(collectRevisions(documentSchema().nodeFromJSON(compared.content))).toEqual([])
})

test('the headings of a table that are bold by its look and by hand are no change where a file has the look alone', () => {
  const cell = (text: string, marks: { type: string }[]): NodeJson => ({
    type: 'tableCell',
    content: [{ type: 'paragraph', content: [{ type: 'text', text, marks }] }],
  })
  // Two rows of one cell each, the heading above the body. Both are plain `tableCell` nodes, so
  // the heading is bold by the table's style or by its marks, not by its type.
  const side = (attrs: object, head: { type: string }[], body: { type: string }[]): Side => {
    const rows = [cell('Cause', head), cell('No beans', body)]
    const content = rows.map(one => ({ type: 'tableRow', content: [one] }))
    return { ...citing(''), content: { type: 'doc', content: [{ type: 'table', attrs, content }] } }
  }
  const bold = [{ type: 'bold' }]
  const changes = (attrs: object, ...now: [typeof bold, typeof bold]) =>
    collectRevisions(
      documentSchema().nodeFromJSON(
        comparedDocument('compare', side(attrs, bold, bold), side(attrs, ...now), 'سامي').content,
      ),
    ).length
  // The style makes the first row bold, so the mark that the original has there as well says
  // nothing more and is left out of the comparison.
  expect(changes({ tableStyle: 'teal' }, [], bold)).toBe(0)
  // Only the body cell counts: the style does not make it bold, so its lost mark is a change,
  // while that of the heading again is none.
  expect(changes({ tableStyle: 'teal' }, [], [])).toBe(1)
  // Without a style the bold of the heading is its own, and losing it is a change.
  expect(changes({}, [], bold)).toBe(1)
})

test('each section keeps the headers that the original has in its file', () => {
  // Each string is a section and `|` parts its paragraphs. The break that ends it has a setup
  // named by side and place, as `own-0`, which shows in the result whose headers a section got.
  const side = (prefix: string, ...lines: string[]): Side => ({
    name: '',
    content: {
      type: 'doc',
      content: lines.flatMap((text, i) => [
        ...text.split('|').map(text => ({ type: 'paragraph', content: [{ type: 'text', text }] })),
        { type: 'sectionBreak', attrs: { kind: 'nextPage', setup: `${prefix}-${i}` } },
      ]),
    },
    layout: {},
    carried: { parts: new Uint8Array(), anchors: prefix },
  })
  const own = side('own', 'Preface', 'Rivers of the north|To be done')
  const namesWith = (...lines: string[]) =>
    comparedDocument('compare', own, side('other', ...lines), 'سامي').content.content.flatMap(
      ({ type, attrs }) => (type === 'sectionBreak' ? [attrs?.setup] : []),
    )
  // Sections are matched by their text and not by their place: a new one in front gets no setup
  // and does not push the others on by one.
  expect(namesWith('Thanks', 'Preface', 'Rivers of the north')).toEqual([null, 'own-0', 'own-1'])
  // Foreword shares no words with Preface but stands in its place before a section that is
  // matched, so it takes over `own-0`.
  expect(namesWith('Foreword', 'Rivers of the north')).toEqual(['own-0', 'own-1'])
  // The last section keeps `own-1` by its first line alone, though its second was rewritten. The
  // new section between the two stays without a setup.
  const rewritten = namesWith('Preface', 'Lakes|Four of them', 'Rivers of the north|Next come seas')
  expect(rewritten).toEqual(['own-0', null, 'own-1'])
  // Where a section is divided, its setup stays with the last piece, whose break is the one that
  // ended the whole. The earlier piece has a new break, hence null.
  expect(namesWith('Preface', 'Rivers of the north', 'To be done')).toEqual(['own-0', null, 'own-1'])
  own.content = side('own', 'Rivers|Signed', 'Lakes|Signed').content
  // A closing line that all sections share must not decide the match, or Seas would take the setup
  // of Rivers.
  expect(namesWith('Seas|Signed', 'Rivers|Signed', 'Lakes|Signed')).toEqual([null, 'own-0', 'own-1'])
  own.content = side('own', 'Rivers of the north|Next come seas|Signed', 'Lakes|Signed').content
  const divided = namesWith('Rivers of the north', 'Next come seas|Signed', 'Lakes|Signed')
  expect(divided).toEqual([null, 'own-0', 'own-1'])
  // The parts that go along are the original's even if the other side is empty. The setups must
  // fit them, which is why no name that begins with `other` may turn up above.
  expect(comparedDocument('compare', own, side('other'), 'سامي').carried?.anchors).toBe('own')
})

test('numbered lines count by the list that the original has them in, and a new list by one of its own', () => {
  const side = (names: string[], ...lines: [list: number, text: string][]): Side => ({
    name: '',
    content: {
      type: 'doc',
      content: lines.map(([list, text]) => ({
        type: 'paragraph',
        attrs: { numbered: '0|decimal|%1.', numberList: names[list] },
        content: [{ type: 'text', text }],
      })),
    },
    layout: { numberLevels: names.map(numberList => ({ numbered: '0|decimal|%1.', numberList })) },
  })
  // The second side has the names the other way round: its unnamed list holds Term and Price,
  // which are in `list0` of the original, and its `list0` holds the two Arabic lines. Each pair
  // shares two lines, so the names are swapped back. Fee is in no list of the original and follows
  // the list it stands in, while `list1` shares no line and keeps its name, which is free.
  const { content, layout } = comparedDocument(
    'compare',
    side(['list0', ''], [0, 'Term'], [1, 'المدة'], [0, 'Price'], [1, 'الثمن']),
    side(
      ['', 'list0', 'list1'],
      [1, 'المدة'],
      [0, 'Term'],
      [0, 'Fee'],
      [1, 'الثمن'],
      [2, 'Annex'],
      [0, 'Price'],
    ),
    'سامي',
  )
  // A list without a name loses the attribute when it is renamed, so a missing name is read as an
  // empty one here and in the levels below.
  const lists = content.content.map(({ attrs, content: [word] = [] }) => [word.text, attrs?.numberList ?? ''])
  expect(Object.fromEntries(lists)).toEqual({
    Term: 'list0',
    Fee: 'list0',
    Price: 'list0',
    المدة: '',
    الثمن: '',
    Annex: 'list1',
  })
  // The levels of the original come first. Those of the other side are added only if their new
  // name is not among them, which leaves `list1`.
  expect(layout.numberLevels?.map(({ numberList = '' }) => numberList)).toEqual(['list0', '', 'list1'])
})

test('a translation has its own letters, and words that were not translated are as they were', () => {
  const designed = (body: string, bodySize: number, ...lines: NodeJson[]): Side => ({
    name: body,
    content: { type: 'doc', content: lines.map(line => ({ type: 'paragraph', content: [line] })) },
    layout: { bodySize, fontScheme: { id: 'custom', name: body, heading: body, body } },
  })
  // In the Arabic document these words differ from its design, so they need marks there. They are
  // exactly the letters of the English design, under which the same marks say nothing.
  const marks = [{ type: 'textStyle', attrs: { fontFamily: 'Carlito', fontSize: '11pt' } }]
  const english = designed('Carlito', 11, { type: 'text', text: 'Scope' }, { type: 'text', text: 'NS-114' })
  const arabic = designed(
    'Amiri',
    14,
    { type: 'text', text: 'النطاق' },
    { type: 'text', text: 'NS-114', marks },
  )
  const { content } = comparedDocument('compare', english, arabic, 'سامي')
  const texts = content.content.flatMap(({ content = [] }) => content)
  const translated = texts.find(({ text }) => text === 'النطاق')!.marks!
  // These words had no marks in their own document. They get them because Amiri at 14 points,
  // which came from the design there, would otherwise turn into Carlito at 11.
  expect(translated.find(({ type }) => type === 'textStyle')!.attrs).toMatchObject({
    fontFamily: 'Amiri',
    fontSize: '14pt',
  })
  expect(texts.find(({ text }) => text === 'NS-114')!.marks ?? []).toEqual([])
})

test('a text in two scripts has the same letters, whichever of them its design is for', () => {
  // The same three lines in the same fonts, told in two ways: words in the font of the design have
  // no mark, and the others name theirs. `fileLooks` gives the side of the script that the design
  // is not for.
  const side = (body: 'Carlito' | 'Amiri'): Side => {
    const [own, other] = body === 'Carlito' ? (['ltr', 'Amiri'] as const) : (['rtl', 'Carlito'] as const)
    const marks = [{ type: 'textStyle', attrs: { fontFamily: other } }]
    const line = (words: NodeJson, font: string) => ({
      type: 'paragraph',
      content: [{ ...words, ...(font === other && { marks }) }],
    })
    // A reference has no text of its own but is shown in letters, so its font has to be converted
    // like that of words.
    const reference = { type: 'crossRef', attrs: { target: 'a', show: 'number' } }
    return {
      name: body,
      content: {
        type: 'doc',
        content: [
          line({ type: 'text', text: 'Price' }, 'Carlito'),
          line(reference, 'Carlito'),
          line({ type: 'text', text: 'الثمن' }, 'Amiri'),
        ],
      },
      layout: {
        fontScheme: { id: 'custom', name: body, heading: body, body },
        fileLooks: [{ kind: 'text', others: { side: own === 'ltr' ? 'rtl' : 'ltr', fontFamily: other } }],
      },
    }
  }
  const { content } = comparedDocument('compare', side('Carlito'), side('Amiri'), 'سامي')
  expect(collectRevisions(documentSchema().nodeFromJSON(content))).toEqual([])
})

test.each([
  [false, 'price +loose+ size'],
  [true, 'price -loose- size'],
])(
  'a free line between clauses makes no other text of a list that is read without it: %j',
  (isGone, expected) => {
    const line = (text: string, attrs = {}) => ({
      type: 'paragraph',
      attrs,
      content: [{ type: 'text', text }],
    })
    const levels = ['0|decimal|%1.', '1|decimal,decimal|%1.%2']
    // The number before the first bar is the level. The indents stand on the lines only and not in
    // `numberLevels`, so a list that is turned into clauses has to take them from the lines.
    const clause = (text: string, level: number) =>
      line(text, { numbered: levels[level], indent: 48, textIndent: -48 })
    const item = (...content: NodeJson[]) => ({ type: 'listItem', content })
    const list = (...content: NodeJson[]) => ({
      type: 'orderedList',
      attrs: { listStyle: 'multilevel' },
      content,
    })
    const side = (numberLevels: DocLayout['numberLevels'], ...content: NodeJson[]): Side => ({
      name: '',
      content: { type: 'doc', content },
      layout: { numberLevels },
    })
    // The same clauses as a nested list and as numbered paragraphs with a free line among them.
    // All three lines of the list are clauses on the second side, so it is compared as paragraphs
    // on levels 0 and 1, whichever side is the original.
    const sides = [
      side(undefined, list(item(line('deal'), list(item(line('price')), item(line('size')))))),
      side(
        levels.map(numbered => ({ numbered })),
        clause('deal', 0),
        clause('price', 1),
        line('loose'),
        clause('size', 1),
      ),
    ]
    const [first, second] = isGone ? sides.toReversed() : sides
    const { content } = comparedDocument('compare', first, second, 'ليلى')
    const told = ({ content: [word] = [] }: NodeJson) => {
      const sign = { insertion: '+', deletion: '-' }[word.marks?.[0]?.type ?? ''] ?? ''
      return sign + word.text + sign
    }
    expect(content.content.map(told).join(' ')).toBe(`deal ${expected}`)
    const numbers = new LineNumbers()
    const numbered = content.content.filter(({ attrs }) => attrs?.numbered)
    // `next` counts on from call to call, so the lines must go in document order. That size is 1.2
    // shows that the free line does not start the count again.
    expect(numbered.map(({ attrs }) => numbers.next(attrs!))).toEqual(['1.', '1.1', '1.2'])
  },
)
