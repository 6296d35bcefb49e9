/*
 * Builds small documents as JSON, compares or combines two of them, and reads the outcome as a
 * list of revisions such as 'del cat'. Most cases then resolve the result both ways: accepting has
 * to give the second document, rejecting the first. Reading goes through the real schema, so a
 * result that breaks its rules fails even where its words are right. Fixed cases come first, then
 * numbered clauses, tables and documents with earlier revisions; seeded random edits and real Word
 * files test the same promise on a larger scale.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { expect, test } from 'vitest'
import { readDocx } from '../../formats/docx/read'
import { docxBytes } from '../../formats/docx/write'
import { DEFAULT_LAYOUT } from '../../pageLayout/model'
import { type DocumentJson, documentSchema, type MarkJson, type NodeJson } from '../../schema'
import { acceptedDoc, resolvedDoc } from '../resolve'
import { collectRevisions } from '../revisions'
import { combineDocuments, compareDocuments } from '.'

/**
 * Resolved from the working directory, not from this file: run from elsewhere, the folder isn't
 * found and the test of real files is skipped.
 */
const FILES = resolve('../shared/files/docx')

const text = (text: string, ...marks: MarkJson[]): NodeJson => ({ type: 'text', text, marks })
const block = (type: string, ...content: (NodeJson | string)[]): NodeJson => ({
  type,
  content: content.map(child => (typeof child === 'string' ? text(child) : child)),
})
const p = (...content: (NodeJson | string)[]) => block('paragraph', ...content)
const row = (...cells: (NodeJson | string)[]) =>
  block('tableRow', ...cells.map(cell => block('tableCell', p(cell))))
const doc = (...content: NodeJson[]): DocumentJson => ({ type: 'doc', content })

/**
 * `check` throws on content or marks that the schema forbids, so whatever reads a document through
 * here also tests that it is valid.
 */
function nodeOf(json: DocumentJson) {
  const node = documentSchema().nodeFromJSON(json)
  node.check()
  return node
}
/**
 * In document order. The text of a paragraph's own revision ends in a line break ('ins b\n'),
 * which tells it from a revision of words inside a paragraph ('ins b'); a field or picture shows
 * as ▪.
 */
const listed = (json: DocumentJson) =>
  collectRevisions(nodeOf(json)).map(({ kind, text }) => `${kind} ${text}`)

/**
 * Empty lines are dropped and marks are not seen, so two documents with equal lines may still
 * differ in empty paragraphs or in looks.
 */
function linesOf(json: DocumentJson): string[] {
  const node = nodeOf(json)
  return node.textBetween(0, node.content.size, '\n').split('\n').filter(Boolean)
}

const picture = (width: number): NodeJson => ({ type: 'image', attrs: { src: 'a', width, height: 5 } })

const dateField = (value: string, title = ''): NodeJson => ({
  type: 'contentControl',
  attrs: { kind: 'date', value, title, dateFormat: 'd MMMM yyyy', language: 'en' },
})

const BOLD = { type: 'bold' }
const coloured = (color: string) => ({ type: 'textStyle', attrs: { color } })
/**
 * Stamp of revisions that a document has before it is compared, by someone other than the author
 * given to the comparison.
 */
const OTHER = { author: 'ليلى', date: '2024-01-01T10:00:00Z' }

// The comment lies on ' grey' alone, which is struck out in the second document. It has to come
// out on 'old', the last word of the text before it, and on no other piece, as the whole list is
// compared.
test('a comment on struck-out words stays on the word beside them', () => {
  const comment = { type: 'comment', attrs: { id: 'c' } }
  const second = [p('the old', text(' grey', { type: 'deletion', attrs: OTHER }, comment), ' cat')]
  const result = compareDocuments(doc(p('the old grey cat')), doc(...second), 'سامي')
  const commented = result.content[0].content!.filter(({ marks }) =>
    marks?.some(({ type }) => type === 'comment'),
  )
  expect(commented.map(({ text }) => text)).toEqual(['old'])
})

// The lists differ in id, in page numbers and in length, and still no revision is listed for them:
// the result has both lines of the second document, 'Figure 2' included, as if they had been there
// before.
test('a list of figures is taken over, whatever page numbers it had', () => {
  const rows = (id: string, ...lines: string[]) => {
    const gen = JSON.stringify({ id, kind: 'figures', label: 'Figure' })
    return lines.map(line => ({ ...p(line), attrs: { gen } }))
  }
  const second = [p('a'), ...rows('y', 'Figure 1: New 4', 'Figure 2: Map 7'), p('c')]
  const result = compareDocuments(doc(p('a'), ...rows('x', 'Figure 1: Map 6'), p('b')), doc(...second), 'A')
  expect(listed(result)).toEqual(['del b', 'ins c'])
  expect(linesOf(result).slice(0, 3)).toEqual(['a', 'Figure 1: New 4', 'Figure 2: Map 7'])
})

// In the last row both cells say '30', so their signatures are equal and the formula of the first
// is carried over. That 10 and 25 no longer make 30 doesn't matter: the cell's own words decide,
// not the numbers above. The other cells had no formula and get none.
test('a sum that the other program has saved as its words goes on counting, also where numbers above it were changed', () => {
  const formula = '=SUM(ABOVE)||30'
  const sum: NodeJson = { ...block('tableCell', p('30')), attrs: { formula } }
  const first = block('table', row('10'), row('20'), block('tableRow', sum))
  const second = block('table', row('10'), row('25'), row('30'))
  const result = compareDocuments(doc(first), doc(second), 'A')
  expect(listed(result)).toEqual(['del 20', 'ins 25'])
  expect(result.content[0].content!.map(({ content }) => content![0].attrs!.formula)).toEqual([
    null,
    null,
    formula,
  ])
})

// The second document has the title as a paragraph and an empty title in its contents. The title
// goes back into the contents block, which then stands at index 1 again, and the extra paragraph
// is not listed as new.
test('the title of the contents stays where a file has it as a line of its own', () => {
  const contents = (title: string): NodeJson => ({ type: 'tableOfContents', attrs: { title } })
  const result = compareDocuments(
    doc(p('a'), contents('In it'), p('b')),
    doc(p('a'), p('In it'), contents(''), p('c')),
    'A',
  )
  expect(listed(result)).toEqual(['del b', 'ins c'])
  expect(result.content[1].attrs?.title).toBe('In it')
})

test('signs that files have at the ends of turned lines are no change, on either side', () => {
  // U+200F and U+200E are invisible direction marks. Here they stand at the very start and end of
  // the paragraph, and neither gaining nor losing them is a revision.
  const [own, returned] = [doc(p('see (a)', ' b.')), doc(p('\u200fsee (a)', ' b.', '\u200f'))]
  expect(listed(compareDocuments(own, returned, 'A'))).toEqual([])
  expect(listed(compareDocuments(returned, own, 'A'))).toEqual([])
  // The mark ended the paragraph in the first document and is followed by a note in the second.
  // Only the note and the word after it may count as new; the word before the mark must not be
  // struck out and inserted again.
  const note = { type: 'noteRef', attrs: { id: 'a', content: '{}' } }
  const goesOn = compareDocuments(doc(p('الاسم\u200f')), doc(p('الاسم\u200f', note, ' وغيره')), 'A')
  expect(listed(goesOn)).toEqual(['ins ▪ وغيره'])
  // A mark that is not listed must still not get lost: rejecting has to bring back the line with
  // its U+200E, both where the word before it was deleted and where the mark alone was missing.
  const whole = doc(p('لغة C++\u200e'))
  for (const other of [doc(p('لغة')), doc(p('لغة C++'))])
    expect(linesOf(resolvedDoc(compareDocuments(whole, other, 'A'), false))).toEqual(linesOf(whole))
})

// Each case has a name, the blocks of both documents and the revisions expected, in document
// order. In 'a tie' one of two words can stay; it is B, so 'A ' goes before it and ' A' comes
// after it. Bold on a blank can't be seen and is no change, while an underline can and is. A
// direction mark inside a word, unlike one at the end of a line, makes it another word. Cells of
// rows of equal length pair by position, so '2' is not recognised one column further left.
test.each<[string, NodeJson[], NodeJson[], string[]]>([
  ['a word', [p('the cat sat')], [p('the dog sat')], ['del cat', 'ins dog']],
  ['a tie', [p('A B')], [p('B A')], ['del A ', 'ins  A']],
  ['a look', [p('one two')], [p('one ', text('two', BOLD))], ['format two']],
  ['the look of a blank', [p('one two')], [p('one', text(' ', BOLD), 'two')], []],
  ['a line under a blank', [p('one two')], [p('one', text(' ', { type: 'underline' }), 'two')], ['format  ']],
  ['a sign in a word', [p('(et al.)')], [p('(et al.\u200e)')], ['del al.)', 'ins al.\u200e)']],
  [
    'a word in other runs',
    [p('at (DXB-1) now')],
    [p('at (', 'DXB-1', text(')', BOLD), ' now')],
    ['format )'],
  ],
  [
    'a field that lost its name',
    [p(dateField('2027-01-15', 'Start'))],
    [p(dateField('15 January 2027'))],
    [],
  ],
  ['a day', [p(dateField('2027-01-15'))], [p(dateField('16 January 2027'))], ['del ▪', 'ins ▪']],
  ['a colour in capitals', [p(text('one', coloured('#5e6b78')))], [p(text('one', coloured('#5E6B78')))], []],
  ['who may edit a text', [p('one')], [p(text('one', { type: 'editException' }))], []],
  ['a comment', [p('one')], [p(text('one', { type: 'comment', attrs: { id: 'c' } }))], []],
  ['a paragraph', [p('a'), p('c')], [p('a'), p('b'), p('c')], ['ins b\n']],
  [
    'a sentence that went from before a line with words of its own',
    [p('The fibres of two palms grown in Basra were cut'), block('heading', 'Natural fibres in concrete')],
    [p('Natural fibres in concrete')],
    [
      'del The fibres of two palms grown in Basra were cut\nNatural fibres in concrete\n',
      'ins Natural fibres in concrete\n',
    ],
  ],
  [
    'an empty line above a changed table that had one below',
    [p('a'), block('table', row('M1', '33')), p(), p('one two')],
    [p('a'), p(), block('table', row('M1', '34')), p(), p('one three')],
    ['ins \n', 'del 33', 'ins 34', 'del two', 'ins three'],
  ],
  [
    'a picture that left an empty line',
    [p('a'), p(picture(10)), p('one two')],
    [p('a'), p(), p('one three')],
    ['del ▪', 'del two', 'ins three'],
  ],
  ['code', [block('codeBlock', 'a = 1')], [block('codeBlock', 'a = 2')], ['del 1', 'ins 2']],
  ['a break', [p('a'), { type: 'columnBreak' }, p('b')], [p('a'), p('b')], ['del فاصل عمود']],
  ['a row', [block('table', row('1', '2'))], [block('table', row('1', '2'), row('3', '4'))], ['ins 34']],
  [
    'cells by position',
    [block('table', row('1', '2'))],
    [block('table', row('2', '3'))],
    ['del 1', 'ins 2', 'del 2', 'ins 3'],
  ],
])('comparing finds %s', (_name, first, second, revisions) => {
  const result = compareDocuments(doc(...first), doc(...second), 'سامي')
  expect(listed(result)).toEqual(revisions)
  // `linesOf` drops empty lines, so the number of blocks is what shows an empty paragraph that was
  // lost or left over on accepting, as in the cases with a picture or an empty line above a table.
  expect(nodeOf(acceptedDoc(result)).childCount).toBe(second.length)
  expect(linesOf(resolvedDoc(result, false))).toEqual(linesOf(doc(...first)))
})

// Writes a document to Word bytes, reads it back and expects no revision, so whatever the file
// stores differently about sections and contents must not count as a change. The entries of the
// contents go to the writer separately in `toc`, since the block itself holds just a title.
test('sections and contents are those in its Word file', async () => {
  const section = (count: number) => ({
    type: 'sectionBreak',
    attrs: { kind: 'continuous', columns: JSON.stringify({ count, spacing: 47 }) },
  })
  const heading = { ...p('One'), type: 'heading', attrs: { level: 1 } }
  const sections = (count: number) =>
    doc(
      heading,
      { type: 'tableOfContents', attrs: { title: 'In it' } },
      section(1),
      p('a'),
      section(count),
      p('b'),
    )
  const toc = [{ level: 1, text: 'One', page: '1' }]
  const bytes = docxBytes({ doc: sections(2), layout: DEFAULT_LAYOUT, title: '', toc })
  const { content } = await readDocx(bytes)
  expect(listed(compareDocuments(sections(2), content, 'سامي'))).toEqual([])
})

// Covers a picture with no size, with a width alone and with fractions of a pixel: what a file
// makes of these must not pass for resizing. A real new width, 90, must be seen in all three
// cases, as one picture deleted and one inserted.
test.each([{}, { width: 40 }, { width: 40.4, height: 20.6 }])(
  'a picture of the size %o is the one in its Word file, until that is resized',
  async size => {
    const src = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw=='
    const pictured = (size: object) => doc(p({ type: 'image', attrs: { src, ...size } }))
    const bytes = docxBytes({ doc: pictured(size), layout: DEFAULT_LAYOUT, title: '', toc: [] })
    const changes = (other: DocumentJson) => listed(compareDocuments(pictured(size), other, 'سامي'))
    expect(changes((await readDocx(bytes)).content)).toEqual([])
    expect(changes(pictured({ width: 90 }))).toHaveLength(2)
  },
)

// For a picture placed by page coordinates, the letter it is anchored behind and its `z` don't
// count. With '2' changed to '3' the two revisions are those of the digit, so the moved anchor
// adds none. With `posX` 300 instead of 40 the words are equal, and the two revisions are the
// picture's.
test('a picture at a place of its page is the same one behind whatever letter of its paragraph a file has it', () => {
  const stamp = (z: number, posX = 40): NodeJson => ({
    type: 'image',
    attrs: { src: 'a', width: 90, height: 90, wrapType: 'front', posX, posY: 700, z },
  })
  const changes = (...content: (string | NodeJson)[]) =>
    listed(compareDocuments(doc(p('Amman, 2 May', stamp(1001))), doc(p(...content)), 'سامي'))
  expect(changes('Amman, ', stamp(3), '2 May')).toEqual([])
  expect(changes(stamp(3), 'Amman, 3 May')).toHaveLength(2)
  expect(changes(stamp(3, 300), 'Amman, 2 May')).toHaveLength(2)
})

const mark = (name: string): NodeJson => ({ type: 'bookmark', attrs: { name } })
const reference = (target: string): NodeJson => ({ type: 'crossRef', attrs: { target, show: 'text' } })

test('a reference is another one when it leads elsewhere, whatever names a file gives its place', () => {
  // Shadows the outer `text` helper within this test. The names become bookmarks in front of
  // 'Price', so '_Refaw' and 'a' mark the same place, while 'b' marks 'Place'.
  const text = (...names: string[]) => [p(...names.map(mark), 'Price'), p(mark('b'), 'Place')]
  const first = doc(...text('a'), p('See ', reference('a')))
  const changes = (other: string) =>
    listed(compareDocuments(first, doc(...text('_Refaw', 'a'), p('See ', reference(other))), 'سامي'))
  // The target's name differs but leads to 'Price' as before: no revision, and none for the added
  // bookmark either. A reference to 'b' leads to another paragraph and is replaced, which makes
  // two.
  expect(changes('_Refaw')).toEqual([])
  expect(changes('b')).toHaveLength(2)
})

/**
 * Level 0 is a top clause. A clause may lie at most one level deeper than the one before it;
 * `clauses` relies on this to find the item that a nested list belongs in.
 */
type Clause = [level: number, text: string]

/** Numbered clauses, each on its level, in lists of so many top clauses that go on with each other's numbers. */
function clauses(lines: readonly Clause[], inOneList = Number.POSITIVE_INFINITY): DocumentJson {
  const lists: NodeJson[] = []
  // The lists still open, from the outermost in, so the index is the level.
  const open: NodeJson[] = []
  let number = 0
  for (const [level, words] of lines) {
    // Shortening the array closes deeper lists. A top clause closes all of them when `number` is a
    // multiple of `inOneList`: with 2, the third top clause comes at number 2 and starts a new
    // list. With the default, infinity, the remainder is `number` itself, so just the first clause
    // starts a top list. A sub-clause closes no list at its own level or above.
    open.length = level || number % inOneList ? Math.min(open.length, level + 1) : 0
    while (open.length <= level) {
      const around = open.at(-1)?.content?.at(-1)?.content ?? lists
      // A new top list goes on counting from the top clauses so far, so that pieces show the same
      // numbers as one whole list; a nested list begins at 1.
      const list = { ...block('orderedList'), attrs: { start: open.length ? 1 : number + 1 } }
      around.push(list)
      open.push(list)
    }
    // Counted after the list is made, since `start` needs the number of top clauses before this
    // one. Sub-clauses don't count.
    if (!level) number++
    open[level].content!.push(block('listItem', p(words)))
  }
  return doc(...lists)
}

/** What a reader sees: the numbers with their words. */
function shownClauses(nodes: readonly NodeJson[], above = ''): string[] {
  // A nested list takes the number of its item as prefix: the second top clause is '2.', its first
  // sub-clause '2.1.' and the first below that '2.1.1.'. Numbers come from `start`, not from how
  // the lists are cut, so a list in pieces and a whole one compare as equal. An item's first child
  // is taken as its words, the rest as nested lists; any other block is shown by its type.
  return nodes.flatMap(({ type, attrs, content = [] }) =>
    type === 'orderedList'
      ? content.flatMap(({ content: [first, ...rest] = [] }, i) => {
          const number = `${above}${(attrs?.start ?? 1) + i}.`
          return [
            `${number} ${first.content?.map(({ text }) => text).join('')}`,
            ...shownClauses(rest, number),
          ]
        })
      : [type],
  )
}

/**
 * The cases below pick clauses by index: 3 is 'The buyer pays the price', 5 'named in the annex',
 * 7 'Either side may end the contract'.
 */
const CONTRACT: Clause[] = [
  [0, 'The seller delivers the goods'],
  [1, 'at the place of the buyer'],
  [1, 'within thirty days'],
  [0, 'The buyer pays the price'],
  [1, 'by a transfer to the bank'],
  [2, 'named in the annex'],
  [1, 'in euros'],
  [0, 'Either side may end the contract'],
  [0, 'The courts of Cairo decide'],
]

// `change` edits the array in place, and what it returns is ignored. 'The buyer pays the fee'
// keeps four of its five words, so just the last one is revised; the clause about notices shares
// nothing but 'the' with the one it replaces, so both are revised whole. Where a clause goes and
// its sub-clauses stay, these move under the clause before and are not listed.
test.each<[string, (lines: Clause[]) => unknown, string[]]>([
  ['nothing', lines => lines, []],
  ['a word', lines => lines.splice(2, 1, [1, 'within sixty days']), ['del thirty', 'ins sixty']],
  [
    'a changed clause beside a new one',
    lines => lines.splice(3, 1, [0, 'Risk passes with them'], [0, 'The buyer pays the fee']),
    ['ins Risk passes with them\n', 'del price', 'ins fee'],
  ],
  [
    'another clause in the place of one',
    lines => lines.splice(7, 1, [0, 'All notices are sent to the agent']),
    ['del Either side may end the contract\n', 'ins All notices are sent to the agent\n'],
  ],
  ['a clause whose sub-clauses stay', lines => lines.splice(3, 1), ['del The buyer pays the price\n']],
  [
    'a clause before the sub-clauses of another',
    lines => lines.splice(5, 0, [1, 'without delay']),
    ['ins without delay\n'],
  ],
  ['a last clause', lines => lines.push([1, 'or of Dubai']), ['ins or of Dubai\n']],
])('in a contract whose list comes back in pieces, comparing finds %s', (_name, change, revisions) => {
  // A copy, as `splice` would otherwise change CONTRACT for the cases that follow.
  const lines = [...CONTRACT]
  change(lines)
  // Once a whole list comes back in lists of two top clauses, once single-clause lists come back
  // as one. The revisions must be the same: how a list is cut is no change.
  for (const [a, b] of [
    [clauses(CONTRACT), clauses(lines, 2)],
    [clauses(CONTRACT, 1), clauses(lines)],
  ]) {
    const result = compareDocuments(a, b, 'سامي')
    expect(listed(result)).toEqual(revisions)
    expect(shownClauses(acceptedDoc(result).content)).toEqual(shownClauses(b.content))
    expect(shownClauses(resolvedDoc(result, false).content)).toEqual(shownClauses(a.content))
  }
})

test('any changes of numbered clauses can be accepted and rejected, with their numbers', () => {
  // The seed is fixed, so each run of the suite makes the same edits and a failure can be
  // repeated. The modulus is prime, so the seed doesn't become 0 and get stuck there;
  // `random(end)` gives 0 to end - 1.
  let seed = 5
  const random = (end: number) => {
    seed = (seed * 48271) % 2147483647
    return seed % end
  }
  const words = 'party price term notice court payment bank interest delay loss risk title order place'.split(
    ' ',
  )
  const sentence = () => Array.from({ length: 8 }, () => words[random(words.length)]).join(' ')
  // The first clause has to be on level 0, each other one at most one level below its predecessor,
  // as `clauses` requires.
  const isWhole = (lines: readonly Clause[]) =>
    lines.every(([level], i) => level <= (lines[i - 1]?.[0] ?? -1) + 1)
  for (let run = 0; run < 150; run++) {
    const before: Clause[] = []
    // The first level is random(1), so 0. After a clause on level 1, random(3) gives 0, 1 or 2:
    // back out, beside it or one deeper, with 3 as the deepest.
    for (let i = 0; i < 20; i++)
      before.push([Math.min(3, random((before.at(-1)?.[0] ?? -1) + 2)), sentence()])
    let after = before
    for (let i = 0; i < 6; i++) {
      // Starts at 1, so the first clause is not edited and there is a clause before each edited
      // one.
      const at = 1 + random(after.length - 1)
      const [level, text] = after[at]
      // Three edits: remove the clause, put a new one before it on the level of its predecessor,
      // or change its first word.
      const now: Clause[][] = [
        [],
        [[after[at - 1][0], sentence()], after[at]],
        [[level, text.replace(/\w+/, 'new')]],
      ]
      // `toSpliced` makes a new array, so `before` stays as it was although `after` starts out as
      // the same one. Removing a clause can leave the next two levels too deep; such an edit is
      // skipped.
      const lines = after.toSpliced(at, 1, ...now[random(3)])
      if (isWhole(lines)) after = lines
    }
    const [a, b] = [clauses(before), clauses(after)]
    const result = compareDocuments(a, b, 'سامي')
    expect(shownClauses(acceptedDoc(result).content), `run ${run}`).toEqual(shownClauses(b.content))
    expect(shownClauses(resolvedDoc(result, false).content), `run ${run}`).toEqual(shownClauses(a.content))
  }
})

test('a list that goes on after other text counts all items before it, and on either side those of that side', () => {
  const item = (text: string) => block('listItem', p(text))
  // The second list starts after the items of the first: at 3 behind 'a' and 'b', at 2 behind 'b'
  // alone.
  const parts = (...before: string[]) => {
    const rest = { ...block('orderedList', item('c')), attrs: { start: before.length + 1 } }
    return doc(block('orderedList', ...before.map(item)), p('between'), rest)
  }
  const startOf = ({ content }: DocumentJson) => content[2].attrs?.start
  for (const [first, second] of [
    [parts('a', 'b'), parts('b')],
    [parts('b'), parts('a', 'b')],
  ]) {
    const result = compareDocuments(first, second, 'سامي')
    // While the revisions are open, 'a' still stands in the list, deleted or inserted, so 'c' is
    // number 3 either way. Resolving sets the start again: where 'a' was deleted, accepting gives
    // 2 and rejecting 3.
    expect(startOf(result)).toBe(3)
    expect([true, false].map(accept => startOf(resolvedDoc(result, accept)))).toEqual(
      [second, first].map(startOf),
    )
  }
})

const wide = (text: string, colspan: number) =>
  block('tableRow', { ...block('tableCell', p(text)), attrs: { colspan } })

// The last value is how many tables the result has: 1 when the columns could be merged into one
// table, 2 when the old table is deleted whole and the new one inserted beside it. The paragraph
// 'end' adds one more block.
test.each<[string, NodeJson[], NodeJson[], number]>([
  ['a new column', [row('a', 'b'), row('c', 'd')], [row('a', 'x', 'b'), row('c', 'y', 'd')], 1],
  ['a new column below a merged cell', [wide('t', 2), row('a', 'b')], [wide('t', 3), row('a', 'x', 'b')], 1],
  ['cells that moved as well', [wide('t', 2), row('a', 'b')], [wide('t', 3), row('b', 'x', 'y')], 2],
  ['a new column and a lost row', [row('a', 'b'), row('c', 'd')], [row('a', 'b', 'x')], 2],
])('a table with %s resolves to the cells of either side', (_name, first, second, tables) => {
  const sides = [first, second].map(rows => doc(block('table', ...rows), p('end')))
  const result = compareDocuments(sides[0], sides[1], 'سامي')
  expect(result.content).toHaveLength(tables + 1)
  // Side 0 is compared with everything rejected, side 1 with everything accepted. Both go through
  // `nodeOf`, so the defaults of the schema are filled in alike and spans are compared too, not
  // just words.
  for (const [i, side] of sides.entries())
    expect(nodeOf(resolvedDoc(result, i === 1)).toJSON()).toEqual(nodeOf(side).toJSON())
})

test('combining keeps the revisions of the first document', () => {
  const trackBlock = JSON.stringify({ kind: 'ins', ...OTHER })
  const first = p(
    text('old ', { type: 'deletion', attrs: OTHER }),
    text('new', { type: 'insertion', attrs: OTHER }),
  )
  // 'del old ' and 'ins new\n' were in the first document already and must survive; the bold look
  // is the one new revision.
  const result = combineDocuments(doc({ ...first, attrs: { trackBlock } }), doc(p(text('new', BOLD))), 'سامي')
  expect(listed(result)).toEqual(['del old ', 'format new', 'ins new\n'])
})

// The deleted paragraph keeps its place and its single revision. 'a b' is thereby free to pair
// with 'a c', and just the last word is revised.
test('combining pairs nothing with a paragraph that is deleted already', () => {
  const trackBlock = JSON.stringify({ kind: 'del', ...OTHER })
  const gone = { ...p(text('gone', { type: 'deletion', attrs: OTHER })), attrs: { trackBlock } }
  const result = combineDocuments(doc(gone, p('a b'), p('end')), doc(p('a c'), p('end')), 'سامي')
  expect(listed(result)).toEqual(['del gone\n', 'del b', 'ins c'])
  expect(linesOf(acceptedDoc(result))).toEqual(['a c', 'end'])
})

test('combining with a copy in which the same two paragraphs are joined joins no third', () => {
  const trackBlock = JSON.stringify({ kind: 'del', ...OTHER })
  // The first paragraph's end is deleted but its words are not, which joins it to 'b' on
  // accepting. It must not pair by itself: were the deleted end to land on the next paragraph as
  // well, 'end' would be joined too.
  const first = doc({ ...p('a '), attrs: { trackBlock } }, p('b'), p('end'))
  const result = combineDocuments(first, first, 'سامي')
  expect(linesOf(acceptedDoc(result))).toEqual(['a b', 'end'])
  expect(linesOf(resolvedDoc(result, false))).toEqual(['a ', 'b', 'end'])
})

test('combining keeps a table in which rows are inserted and deleted already', () => {
  const revised = (kind: 'ins' | 'del', words: string): NodeJson => {
    const mark = { type: kind === 'ins' ? 'insertion' : 'deletion', attrs: OTHER }
    return { ...row(text(words, mark)), attrs: { trackBlock: JSON.stringify({ kind, ...OTHER }) } }
  }
  // The row deleted earlier pairs with nothing, so the equal row of the second document comes in
  // as a new one. The row inserted earlier is missing there and gets deleted: as a row carries one
  // revision, its paragraph keeps the insertion, listed as 'ins Nobody guarantees any debt
  // here\n'.
  const first = doc(
    block(
      'table',
      row('one'),
      revised('del', 'The buyer pays the price'),
      revised('ins', 'Nobody guarantees any debt here'),
      row('two'),
    ),
    p(),
  )
  const second = doc(block('table', row('one'), row('The buyer pays the price'), row('three')), p())
  const result = combineDocuments(first, second, 'سامي')
  expect(result.content).toHaveLength(2)
  expect(listed(result)).toEqual([
    'del The buyer pays the price',
    'del Nobody guarantees any debt here',
    'ins Nobody guarantees any debt here\n',
    'ins The buyer pays the price',
    'del two',
    'ins three',
  ])
  expect(nodeOf(acceptedDoc(result)).toJSON()).toEqual(nodeOf(second).toJSON())
  // Rejecting also undoes the earlier revisions, so the result is compared with the first document
  // after its own were rejected.
  expect(nodeOf(resolvedDoc(result, false)).toJSON()).toEqual(nodeOf(resolvedDoc(first, false)).toJSON())
})

/** Changes words, and takes away and adds paragraphs, list items and rows. */
function edited(node: NodeJson, random: () => number): NodeJson {
  if (node.text) return { ...node, text: node.text.replace(/\S+/g, word => (random() < 0.1 ? 'بديل' : word)) }
  const content = node.content?.flatMap((child, i) => {
    // A row is added or removed just where the pattern finds no cell in its table that spans
    // several rows, since such a span would no longer fit the rows below it.
    const isPlainRow = child.type === 'tableRow' && !/"rowspan":[2-9]/.test(JSON.stringify(node))
    // The first child gets 1 and so is kept, which leaves no list, row or cell empty. Of the
    // others that qualify, about one in ten is dropped and one in ten gets a neighbour.
    const chance = i && (isPlainRow || ['paragraph', 'listItem'].includes(child.type)) ? random() : 1
    if (chance < 0.1) return []
    const copy = edited(child, random)
    // A new list item or row is another edited copy of the same one, so it has the cells that its
    // table needs.
    return chance < 0.2 ? [copy, child.type === 'paragraph' ? p('فقرة جديدة') : edited(child, random)] : copy
  })
  return { ...node, content }
}

const names = existsSync(FILES) ? readdirSync(FILES).filter(name => name.endsWith('.docx')) : []

test.skipIf(!names.length)(
  'real files: accepting all gives the copy, rejecting all the original',
  { timeout: 300_000 },
  async () => {
    let seed = 7
    // One sequence runs through all files, so the edits of a file also depend on those read before
    // it.
    const random = () => {
      seed = (seed * 48271) % 2147483647
      return seed / 2147483647
    }
    let compared = 0
    for (const name of names) {
      const read = async () => (await readDocx(readFileSync(join(FILES, name)))).content
      const original = await read().catch(() => null) // some are damaged on purpose
      if (!original) continue
      // Two readings of one file must not differ, even if ids are made anew on reading. Soft
      // expectations note a failure under the file's name and go on to the next file.
      expect.soft(listed(compareDocuments(original, await read(), 'سامي')), name).toEqual([])
      const copy = edited(acceptedDoc(original), random) as DocumentJson
      const result = compareDocuments(original, copy, 'سامي')
      expect.soft(linesOf(acceptedDoc(result)), name).toEqual(linesOf(copy))
      // The comparison starts from the original with its own revisions accepted, so that is what
      // rejecting gives back.
      expect.soft(linesOf(resolvedDoc(result, false)), name).toEqual(linesOf(acceptedDoc(original)))
      compared++
    }
    // Files that can't be read are skipped without a failure; this keeps the test from passing
    // when most of them are.
    expect(compared).toBeGreaterThan(names.length / 2)
  },
)
