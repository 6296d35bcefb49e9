/*
 * Checks how citation sources are cleaned, tagged, cited, listed and exchanged with Word, BibTeX
 * and RIS, through the exports of the folder above. Small builders make sources from a few fields,
 * and the cases compare whole printed texts, so punctuation and blanks count as much as words. The
 * exchange formats are tested with hand-written input, and Word and BibTeX also by writing sources
 * and reading them back. The shared sources at the top level are spread into new objects where a
 * case needs a variant, which keeps the cases independent of their order.
 */
import { expect, test, vi } from 'vitest'
import {
  bibliographyEntry,
  type CitationSource,
  citeText,
  cleanSource,
  emptySource,
  makeTag,
  orderSources,
  parseAuthors,
  parseBibTeX,
  parseRis,
  SOURCE_TYPES,
  sourcesFromWord,
  sourcesToWord,
  writeBibTeX,
} from '..'

/**
 * Fields left out are empty texts, and the type is book unless given, since emptySource starts
 * from that.
 */
const source = (fields: Partial<CitationSource>): CitationSource => ({
  ...emptySource(),
  tag: 'a',
  ...fields,
})
/**
 * Two first names for each person show whether a style shortens them ("A. M.") or writes them out
 * ("Ann May").
 */
const people = (...names: string[]) => names.map(last => ({ last, first: 'Ann May' }))
/**
 * Joins the runs into one string with asterisks around the italic ones, so that a case checks
 * wording and slant together. The 3 is the entry's number in the list, which shows up as "[3]" in
 * ieee and "3." in isoNum and nowhere in the other styles tested.
 */
const entryText = (style: string, given: CitationSource) =>
  bibliographyEntry(style, given, 3)
    .map(run => (run.italic ? `*${run.text}*` : run.text))
    .join('')

// A bad value costs only itself, not the record: the unknown type turns into misc, the ftp address
// into an empty url, and the null author into one with empty names. The number 1 becomes the text
// "1", and the unknown key is dropped.
test('a source from outside is cleaned whole', () => {
  const cleaned = cleanSource({
    tag: 'a b.c',
    type: 'x',
    authors: [{ last: 1 }, null],
    url: 'ftp://a',
    odd: 1,
  })
  const authors = [
    { last: '1', first: '' },
    { last: '', first: '' },
  ]
  expect(cleaned).toEqual({ ...emptySource('misc'), tag: 'abc', authors })
  // The tag is the one thing needed. Without its blanks and dot nothing of this one is left, so
  // there is no source at all.
  expect(cleanSource({ tag: ' . ' })).toBeUndefined()
  expect(cleanSource('x')).toBeUndefined()
})

test('tags come from the first author and the year', () => {
  const work = { authors: people('Hemingway'), title: '', year: '1921' }
  // Six letters of the name and the last two digits of the year: "Heming" and "21".
  expect(makeTag(work, [])).toBe('Heming21')
  // Counting starts at 2, and Heming212 is taken as well, so 3 is the first number that is free.
  expect(makeTag(work, ['Heming21', 'Heming212'])).toBe('Heming213')
  expect(makeTag({ authors: [], title: '', year: '' }, [])).toBe('مصدر')
})

test('authors are read as typed in either script', () => {
  // The comma and semicolon of both scripts separate names here, the empty piece between two
  // semicolons is left out, and a name without a comma is a last name alone.
  expect(parseAuthors('درويش، محمود؛ Le Guin, Ursula; ;Plato')).toEqual([
    { last: 'درويش', first: 'محمود' },
    { last: 'Le Guin', first: 'Ursula' },
    { last: 'Plato', first: '' },
  ])
})

const three = source({ authors: people('A', 'B', 'C'), title: 'T', year: '2001' })
const arabic = source({ authors: people('درويش', 'قباني'), title: 'شعر' })
// Each source is cited as number 2, which only the ieee row shows. Three authors are shortened in
// apa but named in full in mla, and arabic has no year, so its rows expect the mark for an undated
// work. With null for the source, a notice stands in place of the citation.
test.each([
  ['apa', three, {}, '(A et al., 2001)'],
  ['apa', three, { pages: '5', noAuthor: true }, '(2001, p. 5)'],
  ['mla', three, { pages: '5' }, '(A, B and C 5)'],
  ['chicago', arabic, {}, '(درويش وقباني د.ت)'],
  ['iso', three, { noYear: true }, '(A, B AND C)'],
  ['apa', arabic, { pages: '5' }, '(درويش وقباني، د.ت، ص 5)'],
  ['ieee', three, { pages: '15', noYear: true }, '[2, 15]'],
  ['apa', null, {}, '(مصدر غير موجود)'],
])('cited in %s %#', (style, given, options, text) => {
  expect(citeText(style, given, 2, options)).toBe(text)
})

const article = source({
  type: 'article',
  authors: people('Ray', 'Fox'),
  title: 'T',
  year: '2001',
  journal: 'J',
  volume: '4',
  issue: '2',
  pages: '7-9',
})
const book = source({
  authors: people('Ray'),
  title: 'T',
  year: '2001',
  city: 'Rome',
  publisher: 'P',
  edition: '2nd',
})
const poems = source({
  authors: [
    { last: 'درويش', first: 'محمود' },
    { last: 'قباني', first: 'نزار' },
  ],
  title: 'شعر',
  city: 'عمّان',
  publisher: 'دار',
})
// The later rows cover joins between parts: an empty journal must leave no stray comma or blank,
// and a title that ends in a question mark takes no further full stop or comma. The joining words
// and marks follow the script of the authors, not the style alone.
test.each([
  ['apa', poems, 'درويش، م.، وقباني، ن. (د.ت). *شعر*. عمّان: دار.'],
  ['mla', poems, 'درويش، محمود، ونزار قباني. *شعر*. دار، د.ت.'],
  ['harvard', source({ authors: people('Ray'), title: 'T' }), 'Ray, A. M., n.d. *T*.'],
  ['apa', article, 'Ray, A. M., & Fox, A. M. (2001). T. *J*, 4(2), 7-9.'],
  ['apa', book, 'Ray, A. M. (2001). *T (2nd ed.)*. Rome: P.'],
  ['mla', article, 'Ray, Ann May, and Ann May Fox. "T." *J* 4.2 (2001): 7-9.'],
  ['turabian', article, 'Ray, Ann May, and Ann May Fox. 2001. "T." *J* 4(2): 7-9.'],
  ['harvard', article, 'Ray, A. M. & Fox, A. M., 2001. T. *J*, 4(2), pp. 7-9.'],
  ['ieee', article, '[3] A. M. Ray and A. M. Fox, "T," *J*, vol. 4, no. 2, pp. 7-9, 2001.'],
  ['ieee', book, '[3] A. M. Ray, *T*, Rome: P, 2001.'],
  ['isoNum', article, '3. RAY, Ann May and FOX, Ann May. T. *J*, 2001, 4(2), 7-9.'],
  ['iso', book, 'RAY, Ann May. *T*. Rome: P, 2001.'],
  ['ieee', { ...article, journal: '' }, '[3] A. M. Ray and A. M. Fox, "T," vol. 4, no. 2, pp. 7-9, 2001.'],
  ['iso', { ...article, journal: '' }, 'RAY, Ann May and FOX, Ann May. T. 2001, 4(2), 7-9.'],
  ['apa', { ...article, title: 'Why?' }, 'Ray, A. M., & Fox, A. M. (2001). Why? *J*, 4(2), 7-9.'],
  [
    'ieee',
    { ...article, title: 'Why?' },
    '[3] A. M. Ray and A. M. Fox, "Why?" *J*, vol. 4, no. 2, pp. 7-9, 2001.',
  ],
  ['iso', { ...book, title: 'Why?' }, 'RAY, Ann May. *Why?* Rome: P, 2001.'],
  ['apa', source({ ...poems, type: 'conference' }), 'درويش، م.، وقباني، ن. (د.ت). شعر.'],
])('listed in %s %#', (style, given, text) => {
  expect(entryText(style, given)).toBe(text)
})

// The tag "gone" belongs to no source and is passed over. ieee keeps the order of citation, while
// apa sorts by name with the Arabic names before the Latin one.
test('the bibliography lists what is cited, numbered styles in the order of citation', () => {
  const sources = ['زهير', 'Baker', 'أحمد'].map((last, i) => source({ tag: `t${i}`, authors: people(last) }))
  const tags = (style: string) =>
    orderSources(style, sources, ['t1', 'gone', 't0', 't2']).map(({ tag }) => tag)
  expect(tags('ieee')).toEqual(['t1', 't0', 't2'])
  expect(tags('apa')).toEqual(['t2', 't0', 't1'])
})

test('Word sources come back with all that their type shows', () => {
  // One source for each type, filled only in the fields which that type shows, as others need not
  // survive the trip. Ampersands, angle brackets and quotes must be escaped in XML, and U+0001
  // can't stand in XML 1.0 at all.
  const sources = SOURCE_TYPES.map(({ id, fields }) => ({
    ...emptySource(id),
    tag: id,
    authors: people('A & B', '<C>'),
    ...Object.fromEntries(
      fields.map(field => [field, field === 'url' ? 'https://a.b/?c=1&d=2' : `"${field}" \u0001`]),
    ),
  }))
  const expected = sources.map(given => JSON.parse(JSON.stringify(given).replaceAll('\\u0001', '')))
  expect(sourcesFromWord(sourcesToWord(sources, 'isoNum'))).toEqual({ sources: expected, style: 'isoNum' })
  expect(sourcesFromWord(sourcesToWord([], 'iso')).style).toBe('iso')
})

test('a damaged sources part gives no sources', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  expect(sourcesFromWord('<b:Sources><b:Source>')).toEqual({ sources: [], style: null })
  expect(sourcesFromWord('<x/>')).toEqual({ sources: [], style: null })
  // Counts both calls above together: only one of the two inputs may lead to a warning.
  expect(warn).toHaveBeenCalledOnce()
  warn.mockRestore()
})

test('BibTeX reads entries of every shape', () => {
  // The comment and string blocks yield no entries. The year comes from date, not date-added, a
  // doi becomes a link, and an editor stands in where no author is given. The entry that never
  // closes must not take key3 with it.
  const read = parseBibTeX(`
    @comment{ignored, title = {No}} @string{x = "y"}
    @InProceedings{ key1 , title = {The {BIG}  one, again}, AUTHOR = "Ray, Ann and Bob Fox", pages = 10--20,
      date-added = {2020-01-01}, date = {2019-05-06}, doi = {10.1/x} }
    @phdthesis{key2, editor = {Plato}, year = 380 }
    @book{broken, title = {never closed
    @book{key3, title={After}}`)
  expect(read[0]).toMatchObject({
    tag: 'key1',
    type: 'conference',
    title: 'The BIG one, again',
    authors: [
      { last: 'Ray', first: 'Ann' },
      { last: 'Fox', first: 'Bob' },
    ],
    pages: '10-20',
    year: '2019',
    url: 'https://doi.org/10.1/x',
  })
  expect(read[1]).toMatchObject({
    tag: 'key2',
    type: 'misc',
    authors: [{ last: 'Plato', first: '' }],
    year: '380',
  })
  expect(read.map(({ tag }) => tag)).toEqual(['key1', 'key2', 'broken', 'key3'])
})

test('BibTeX names, accents, strings and dashes come in as they are printed', () => {
  // String.raw keeps the backslashes, which are the accent commands under test. Braces hold the
  // organization together despite the "and" in its name, and # joins the jhyd string to the text
  // after it. Dashes are converted in the title but must stay as they are in the url.
  const [paper, thesis] = parseBibTeX(String.raw`
    @string{jhyd = "Journal of Hydrology"}
    @article{a, author = {Erd{\H o}s, Paul and R\'enyi, Alfr{\'e}d and Kleme\v s, V. and M\"uller, J{\"o}rg and
      {Food and Agriculture Organization} and Ludwig van Beethoven and \'{\i}sak {\O}rn and others},
      title = "Rain --- a {T}{\"u}bingen study, 1990--2000, \& more", journal = jhyd # { Letters}, year = 1998,
      url = {https://a.example/~x/a\_b--c}}
    @phdthesis{b, author = {{U.S. Geological Survey}}, school = {Universit\'e de Gen\`eve}, title={T}}`)
  expect(paper.authors.map(({ last, first }) => `${last}|${first}`)).toEqual([
    ...['Erdős|Paul', 'Rényi|Alfréd', 'Klemeš|V.', 'Müller|Jörg', 'Food and Agriculture Organization|'],
    ...['van Beethoven|Ludwig', 'Ørn|ísak', 'others|'],
  ])
  expect(paper).toMatchObject({
    title: 'Rain — a Tübingen study, 1990–2000, & more',
    journal: 'Journal of Hydrology Letters',
    url: 'https://a.example/~x/a_b--c',
  })
  // The closing "others" is kept as an author.
  expect(citeText('apa', paper, 1)).toBe('(Erdős et al., 1998)')
  expect(thesis).toMatchObject({
    authors: [{ last: 'U.S. Geological Survey', first: '' }],
    publisher: 'Université de Genève',
  })
  expect(parseBibTeX(writeBibTeX([paper, thesis]))).toMatchObject([paper, { ...thesis, tag: 'b' }])
})

test('a lone brace in a value does not swallow the entries after it', () => {
  const sources = [
    source({ tag: 'x', title: 'a } b {c} {' }),
    source({ tag: 'y', title: 'next', authors: people('Ray') }),
  ]
  const written = writeBibTeX(sources)
  // Braces without a partner are left out on writing, and the pair around c stays. Reading then
  // drops that pair and collapses the double blank, which gives "a b c".
  expect(written).toContain('title = {a  b {c} }')
  expect(parseBibTeX(written).map(({ tag, title }) => [tag, title])).toEqual([
    ['x', 'a b c'],
    ['y', 'next'],
  ])
})

test('RIS reads whole records and gives each its own tag', () => {
  const record = 'TY  - JOUR\r\nAU  - Ray, Ann\r\nPY  - 2001/05\r\nJF  - J\r\nSP  - 7\r\nER  - \r\n'
  // The second record names its journal only in T2, which counts for the type JOUR. The book has
  // no ER line, so two sources are expected, not three.
  const read = parseRis(`\ufeff${record}${record.replace('JF', 'T2')}TY  - BOOK\nTI  - unfinished`)
  expect(read.map(({ tag }) => tag)).toEqual(['Ray01', 'Ray012'])
  for (const source of read)
    expect(source).toMatchObject({ type: 'article', year: '2001', journal: 'J', pages: '7' })
})
