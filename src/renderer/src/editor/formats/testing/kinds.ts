// One small piece of text for each thing that a document can hold, in Arabic and in English. The lists of choices come from the
// editor's own tables, so that a new row there is in it by itself.
import { COLOR_SCHEMES, FONT_SCHEMES } from '../../../themes'
import { STYLE_SETS } from '../../design/catalog'
import { DATE_FORMATS, FIELD_KINDS, formatDate } from '../../insert/model/fields'
import { DEFAULT_ADDRESS, DEFAULT_GREETING } from '../../mailings/model/mergeNodes'
import { type DocLayout, ONE_COLUMN } from '../../pageLayout/model'
import { AUTHORITY_CATEGORIES, type GeneratedTableSpec } from '../../references/model/tables'
import type { MarkJson, NodeJson } from '../../schema/json'
import { OP_WORDS } from '../../schema/plainText'
import { TABLE_LOOKS } from '../../table/model/tableStyles'
import {
  BULLET_STYLES,
  EFFECTS,
  MULTILEVEL_STYLES,
  NUMBER_STYLES,
  UNDERLINE_VARIANTS,
} from '../../tools/formatting/choices'
import type { CommentThread } from '../records'
import { mark, node, PICTURE, text } from './everything'

/**
 * One named case to write and read by itself, together with the comment threads that its marks
 * point to.
 */
export interface Sample {
  /**
   * The key from the table in samplesIn. It is in English whichever language the text is in, so
   * the Arabic and English forms of one sample can be matched by it.
   */
  name: string
  /**
   * The top-level blocks alone, without a doc node around them. Whoever needs a document has to
   * wrap them, as EVERYTHING does with its own content.
   */
  content: NodeJson[]
  /**
   * Empty for each sample but the one called 'comments', whose marks refer to threads by id.
   */
  comments: readonly CommentThread[]
}

/**
 * The columns in the section break that follows the index sample. The spread keeps the remaining
 * fields of ONE_COLUMN, and the break stores the result as a JSON string, not as an object.
 */
const TWO_COLUMNS = { ...ONE_COLUMN, count: 2, preset: 'custom' }

/**
 * Tracked changes store this text as it stands, while the comment threads use the number made from
 * it below.
 */
const WHEN = '2025-03-04T05:06:00Z'
/**
 * Milliseconds, the base that the threads count from. The reply is 60_000 later and the second
 * thread 120_000 later, which makes 05:06, 05:07 and 05:08 UTC, so the order of the three can be
 * told from their times.
 */
const THREAD = Date.parse(WHEN)

/**
 * Builds the samples afresh at each call, since the helpers below close over the language. A new
 * sample needs just a new key in the table. One that uses an own style or a citation also needs
 * its id or tag in sampleLayout, which holds 'u1a', 'u2b' and 'Taha20'. The cached text of the
 * date fields comes from formatDate during the call, so it is not a constant to compare with.
 */
export function samplesIn(language: 'ar' | 'en'): Sample[] {
  const isArabic = language === 'ar'
  // Chooses values as well as words. A table is aligned with say('left', 'right') and gets its
  // direction from say('ltr', 'rtl'), so in both languages the sample has the side or direction
  // opposite to the one its script begins with.
  const say = (arabic: string, english: string) => (isArabic ? arabic : english)
  // The language's own direction, used for the paragraph whose words are in the other language:
  // English words in an rtl line, or Arabic ones in an ltr line. The paragraph before it does the
  // reverse, with the language's own words in the opposite direction.
  const dir = isArabic ? 'rtl' : 'ltr'
  // The filler for nearly all samples. It has no space at its end, so words.repeat(20) joins the
  // copies directly, and the chapters add a space themselves before repeating. In the index sample
  // the parameter of the map is also called words and hides this one.
  const words = say('كلمات من النص', 'words of the text')
  // Adds no dir of its own, unlike p in everything.ts. A paragraph thus carries exactly the
  // attributes that its sample is about, and a difference after reading can be traced to them.
  // Strings turn into runs without marks, and nodes go in unchanged.
  const line = (attrs: Record<string, unknown>, ...content: (NodeJson | string)[]): NodeJson =>
    node('paragraph', attrs, ...content.map(piece => (typeof piece === 'string' ? text(piece) : piece)))
  // A paragraph with no attrs key. Called with nothing it has no content key either, which is how
  // the 'empty lines' sample gets its bare lines at both ends.
  const p = (...content: (NodeJson | string)[]) => line({}, ...content)
  // The title is a single run without marks. A heading with differing runs, such as the one whose
  // first half has a normal weight, is built with node directly. The chapters sample puts a break
  // to an odd page before chapters 2 and 3 but not before 1, so the document does not begin with a
  // break.
  const heading = (level: number, title: string, attrs = {}) =>
    node('heading', { level, ...attrs }, text(title))
  // Has no place for attributes, so an item with a numberLook is made with node('listItem', ...)
  // instead. The blocks may be several paragraphs, a table or an inner list.
  const item = (...content: NodeJson[]) => node('listItem', {}, ...content)
  // The samples put a plain paragraph between two lists of the same type. Without it they would be
  // direct neighbours, and a format that stores lists as numbered paragraphs could hardly tell
  // where one ends and the next begins.
  const list = (type: string, attrs: Record<string, unknown>, ...items: NodeJson[]) =>
    node(type, attrs, ...items)
  // Takes plain words only; cells with tracked text are put together with node. In the 'sums in
  // tables' sample the formula cells hold the result as their text and again after the last bar of
  // the formula: 10 + 20 gives 30, and the average of 10, 20 and 30 is 20.00. A changed number
  // above must be carried into both places.
  const cell = (title: string, attrs: Record<string, unknown> = {}) => node('tableCell', attrs, p(title))
  // Leaves the row without attrs, because node drops an empty object. Samples that need row
  // attributes spread the result and add the key, as in { ...row(...), attrs: { repeatHeader: true
  // } }. That would overwrite attributes if this helper ever set some.
  const row = (...cells: NodeJson[]) => node('tableRow', {}, ...cells)
  // Hands 1, 2 and 3 to the callback. The table styles use the number as the text of the second
  // cell, so their rows differ; the lists ignore it and get three equal items.
  const three = (of: (n: number) => NodeJson) => [1, 2, 3].map(of)
  // The marked run stands between two plain ones: the words with a space before it and a full stop
  // after it. A look that spreads past either edge, or is cut short, therefore shows in a
  // neighbouring run.
  const marked = (...marks: MarkJson[]) => p(`${words} `, text(words, ...marks), '.')
  // One mark type carries colour, size, font, effect and letter case, each as an attribute. The
  // 'normal' values are there to work against a style: 'u1a' is italic in sampleLayout, so
  // fontStyle 'normal' on the first run has to survive as an exception to it, beside a second run
  // that simply follows the style.
  const look = (attrs: Record<string, unknown>) => mark('textStyle', attrs)
  // The first comment thread takes its author from here too, so the names on changes and on
  // comments agree within one language. The object is spread into the formatChange mark,
  // trackBlock and formerLook, where the fields must stay plain values that JSON can hold.
  const mona = { author: say('منى', 'Mona'), date: WHEN }
  // The second author, for deletions and for the reply to the first thread. Having two lets a test
  // see whether changes keep their own author when they meet in one run.
  const omar = { author: say('عمر', 'Omar'), date: WHEN }
  // Marks the inserted text only. A paragraph or table row that was inserted as a whole also has a
  // trackBlock attribute, a JSON string with kind 'ins', and the samples set both on it.
  const added = mark('insertion', mona)
  // The counterpart for removed text, paired with kind 'del' in trackBlock. One run carries both
  // marks, as words that were added and later struck out before either change was accepted.
  const struck = mark('deletion', omar)
  // Gives a whole document as a string, which noteRef keeps in its content attribute. The
  // paragraph inside comes from the p above, so it has no dir, unlike the notes in everything.ts.
  const note = (title: string) => JSON.stringify({ type: 'doc', content: [p(title)] })
  // Makes the attribute that marks a paragraph as a line of a generated table, with the table's
  // settings as JSON. Both lines of the index sample get the same id and settings and so belong
  // together. The id comes before the spread, so a spec may bring its own. Because spec is a bare
  // object and is cast, the compiler will not notice a wrong or missing setting.
  const gen = (spec: object) => ({ gen: JSON.stringify({ id: 'a1', ...spec } as GeneratedTableSpec) })
  // Shown at 60 by 40 unless attrs, which are spread last, say otherwise. For the six kinds of
  // wrapping, posY is 200 + 60 * i and z is i, so 'square' sits at 200 and 'front' at 500. The
  // step of 60 is more than the height of 40, which keeps the pictures from covering each other if
  // measured from the same place.
  const picture = (attrs: Record<string, unknown> = {}) =>
    node('image', { src: PICTURE, width: 60, height: 40, ...attrs })

  // Each key becomes a sample's name, in this order. A sample has to stand alone, so bookmarks sit
  // in the same one as the references to them: '_Ref100' with the caption, '_Ref101' with the
  // numbered line, '_Ref102' with the note. Cached texts are written by hand and not worked out
  // from the target. A merged cell leaves its place out of the next row: after a cell with rowspan
  // 2 that row has two cells, not three. For the mergeIf operators, those with 'empty' in their
  // name get an empty value and the rest '100'.
  const all: Record<string, NodeJson[]> = {
    headings: [1, 2, 3, 4, 5, 6].map(level => heading(level, `${say('عنوان', 'Heading')} ${level}`)),
    'alignment and direction': [
      ...['left', 'center', 'right', 'justify'].map(textAlign => line({ textAlign }, words)),
      line({ dir: isArabic ? 'ltr' : 'rtl' }, words),
      line({ dir }, say('English words', 'كلمات عربية')),
    ],
    'indents and distances': [
      line({ indent: 48 }, words),
      line({ indentRight: 48 }, words),
      line({ textIndent: 24 }, words),
      line({ indent: 48, textIndent: -24 }, words),
      line({ spaceBefore: 16, spaceAfter: 24 }, words),
      line({ spaceAfter: 0 }, words),
      line({ lineHeight: 2 }, words),
      line({ lineHeight: 1.27, exactLine: '14/1.27' }, words),
    ],
    'how paragraphs break': [
      line({ keepLines: true }, words),
      line({ keepNext: true }, words),
      line({ noWidow: true }, words),
      line({ pageBreakBefore: true }, words),
      line({ suppressLineNumbers: true }, words),
    ],
    'borders and shading': [
      line({ shading: '#ffe0b2' }, words),
      line({ border: 'box' }, words),
      p(words),
      line({ border: 'top', borderLine: '1.5 #c55a11' }, words),
      line({ border: 'bottom' }, words),
    ],
    'tab stops': [
      line({ tabStops: '151 left;300 center dot' }, `${words}\t${words}`),
      line({ tabStops: '200 decimal;500 right dash' }, `${words}\t12.5\t${words}`),
      line({ tabStops: '400 right line' }, `${words}\t${words}`),
    ],
    'looks of letters': [
      marked(mark('bold')),
      marked(mark('italic')),
      marked(mark('strike')),
      marked(mark('subscript')),
      marked(mark('superscript')),
      marked(mark('code')),
      marked(mark('highlight', { color: '#fff59d' })),
      marked(look({ color: '#c00000' })),
      marked(look({ fontSize: '16pt' })),
      marked(look({ fontFamily: 'Amiri' })),
      marked(look({ fontFamily: 'Arial' })),
      ...UNDERLINE_VARIANTS.map(({ value }) => marked(mark('underline', { variant: value }))),
      ...EFFECTS.map(({ value }) => marked(look({ textEffect: value }))),
      ...['caps', 'small'].map(letterCase => marked(look({ letterCase }))),
      heading(1, words),
      node('heading', { level: 1 }, text(words, look({ fontWeight: 'normal' })), text(words)),
      line({ namedStyle: 'u1a' }, text(words, look({ fontStyle: 'normal' })), text(words)),
    ],
    languages: [
      p(text('bonjour tout le monde', mark('proofLanguage', { lang: 'fr-FR' }))),
      p(text('مرحبًا', mark('proofLanguage', { lang: 'ar-EG' }))),
      p(text('Quorvelix', mark('proofLanguage', { lang: '', noProof: true }))),
    ],
    'built-in styles': [
      heading(1, words, { textAlign: 'center' }),
      line({ spaceAfter: 12 }, text(words, look({ fontSize: '14pt', color: '#5e6b78' }))),
      node('blockquote', {}, p(words), p(words)),
      node('codeBlock', {}, text('if (a < b) {\n  return "&"\n}')),
      node('horizontalRule', {}),
    ],
    'own styles': [
      line({ namedStyle: 'u1a' }, words),
      line({ namedStyle: 'u2b' }, words),
      node('blockquote', {}, line({ namedStyle: 'u1a' }, words)),
    ],
    'empty lines': [p(), line({ emptyLook: '20pt|Arial' }), line({ emptyLook: '||14pt|Amiri' }), p()],
    'bullets of all levels': BULLET_STYLES.flatMap(({ value: listStyle }) => [
      list(
        'bulletList',
        { listStyle },
        item(p(words), list('bulletList', {}, item(p(words), list('bulletList', {}, item(p(words)))))),
        item(p(words)),
      ),
      p(words),
    ]),
    'numbers of all levels': [...NUMBER_STYLES, ...MULTILEVEL_STYLES].flatMap(({ value: listStyle }) => [
      list(
        'orderedList',
        { listStyle },
        item(p(words), list('orderedList', {}, item(p(words), list('orderedList', {}, item(p(words)))))),
        item(p(words)),
      ),
      p(words),
    ]),
    'lists that begin anew or go on': [
      list('orderedList', {}, ...three(() => item(p(words)))),
      p(words),
      list('orderedList', {}, ...three(() => item(p(words)))),
      p(words),
      list('orderedList', { start: 4 }, ...three(() => item(p(words)))),
      p(words),
      list('orderedList', { start: 10 }, item(p(words))),
    ],
    'forms of numbers': ['lowerLetter)', '(decimal)', 'arabicAbjad-', 'upperRoman.'].flatMap(listStyle => [
      list('orderedList', { listStyle }, item(p(words)), item(p(words))),
      p(words),
    ]),
    'looks of items': [
      list(
        'orderedList',
        { listStyle: 'multilevel', bareFrom: 1 },
        node('listItem', { numberLook: 'bold #c00000' }, p(words), list('orderedList', {}, item(p(words)))),
      ),
      p(words),
    ],
    'lists that hold more': [
      list(
        'orderedList',
        {},
        item(p(words), p(words)),
        item(p(words), node('table', {}, row(cell('1'), cell('2'))), p(words)),
        item(p(words), list('bulletList', {}, item(p(words)))),
        item(p(words)),
      ),
      list('bulletList', { indent: 32 }, item(p(words))),
      p(words),
    ],
    tasks: [
      node(
        'taskList',
        {},
        node('taskItem', { checked: true }, p(words)),
        node(
          'taskItem',
          { checked: false },
          p(words),
          node('taskList', {}, node('taskItem', { checked: true }, p(words))),
        ),
      ),
    ],
    'numbered lines': [
      line({ numbered: '0|decimal|%1.', numberList: 'c1' }, words),
      line({ numbered: '1|decimal,lowerLetter|(%2)', numberList: 'c1', indent: 40, textIndent: -40 }, words),
      p(words),
      line({ numbered: '0|decimal|%1.', numberList: 'c1' }, words),
      line(
        { numbered: '0|decimal|%1.', numberList: 'c2', numberFrom: '7', numberLook: 'bold #c00000' },
        words,
      ),
    ],
    notes: [
      p(
        words,
        node('noteRef', { id: 'n1', kind: 'footnote', content: note(words), cached: '1' }),
        ` ${words}`,
        node('noteRef', { id: 'n2', kind: 'endnote', content: note(words), cached: 'i' }),
      ),
    ],
    'captions and references to them': [
      node(
        'paragraph',
        { caption: say('شكل', 'Figure') },
        node('bookmark', { name: '_Ref100' }),
        text(say('شكل ', 'Figure ')),
        node('seqField', { label: say('شكل', 'Figure'), format: 'decimal', cached: '1' }),
        text(`: ${words}`),
      ),
      ...['text', 'labelNumber', 'captionText', 'page', 'position'].map(show =>
        p(`${words} `, node('crossRef', { target: '_Ref100', show, cached: words })),
      ),
    ],
    'references to lines and notes': [
      heading(2, say('الطريقة', 'Method')),
      {
        ...line({ numbered: '0|decimal|%1.', numberList: 'c3' }),
        content: [node('bookmark', { name: '_Ref101' }), text(words)],
      },
      ...['text', 'number', 'fullNumber', 'page'].map(show =>
        p(`${words} `, node('crossRef', { target: '_Ref101', show, cached: show === 'text' ? words : '1' })),
      ),
      p(
        words,
        node('bookmark', { name: '_Ref102' }),
        node('noteRef', { id: 'n3', kind: 'footnote', content: note(words), cached: '2' }),
      ),
      p(`${words} `, node('crossRef', { target: '_Ref102', show: 'noteNumber', cached: '2' })),
    ],
    contents: [
      heading(1, say('مقدمة', 'Intro')),
      node('tableOfContents', { title: say('المحتويات', 'Contents'), levels: 2, leader: 'dash' }),
      p(words),
      node('tableOfContents', { title: '', showPages: false }),
      p(words),
      node('tableOfContents', { title: '', rightAlign: false, boldFirst: true }),
      p(words),
    ],
    'list of figures': [
      line(
        gen({
          kind: 'figures',
          label: say('شكل', 'Figure'),
          showPages: true,
          leader: 'dot',
          withLabel: true,
        }),
        `${say('شكل 1', 'Figure 1')}: ${words}`,
        node('leaderTab', { leader: 'dot' }),
        '1',
      ),
      p(words),
    ],
    index: [
      p(
        words,
        node('indexEntry', { main: say('زيت', 'Oil') }),
        node('indexEntry', { main: say('زيت', 'Oil'), sub: say('خام', 'Raw'), bold: true, italic: true }),
        node('indexEntry', { main: say('نفط', 'Petrol'), see: say('زيت', 'Oil') }),
      ),
      node('sectionBreak', { kind: 'continuous', columns: JSON.stringify(ONE_COLUMN) }),
      ...[say('زيت، 1', 'Oil, 1'), say('نفط. انظر زيت', 'Petrol. See Oil')].map(words =>
        line(
          gen({ kind: 'index', runIn: false, columns: 2, rightAlign: false, leader: 'dot', letters: false }),
          words,
        ),
      ),
      node('sectionBreak', { kind: 'continuous', columns: JSON.stringify(TWO_COLUMNS) }),
      p(words),
    ],
    authorities: [
      ...AUTHORITY_CATEGORIES.map((_, i) =>
        p(
          words,
          node('authorityEntry', {
            long: `${words} ${i + 1}`,
            short: `${say('قانون', 'Act')} ${i + 1}`,
            category: i + 1,
          }),
        ),
      ),
      line(
        gen({ kind: 'authorities', category: 1, passim: true, headings: false, leader: 'dot' }),
        `${words} 1`,
        node('leaderTab', { leader: 'dot' }),
        '1',
      ),
      p(words),
    ],
    'citations and sources': [
      p(
        `${words} `,
        node('citation', { tag: 'Taha20', pages: '5', cached: say('(طه، 2020، 5)', '(Taha, 2020, 5)') }),
      ),
      p(`${words} `, node('citation', { tag: 'Taha20', noAuthor: true, cached: '(2020)' })),
      p(`${words} `, node('citation', { tag: 'Taha20', noYear: true, cached: say('(طه)', '(Taha)') })),
      line(gen({ kind: 'bibliography', title: '' }), say('طه، م. (2020). كتاب.', 'Taha, M. (2020). Book.')),
      p(words),
    ],
    fields: [
      ...FIELD_KINDS.map(({ kind }) =>
        p(
          `${words} `,
          node('docField', { kind, format: say('ar-long', 'en-long'), cached: say('٤ مارس', '4 March') }),
        ),
      ),
      ...Object.keys(DATE_FORMATS).map(format =>
        p(`${words} `, node('docField', { kind: 'date', format, cached: formatDate(format) })),
      ),
    ],
    'bookmarks and links': [
      p(node('bookmark', { name: say('مكان', 'place') }), words),
      p(`${words} `, text(words, mark('link', { href: `#${say('مكان', 'place')}` }))),
      p(`${words} `, text(words, mark('link', { href: 'https://example.com/?a=1&b=2' }))),
      p(`${words} `, text(words, mark('link', { href: 'mailto:a@example.com' }))),
    ],
    'merged cells': [
      node(
        'table',
        {},
        {
          ...row(node('tableHeader', { colspan: 2 }, p(words)), node('tableHeader', {}, p(words))),
          attrs: { repeatHeader: true },
        },
        row(cell(words, { rowspan: 2 }), cell('1'), cell('2')),
        row(cell('3'), cell('4')),
      ),
      p(words),
    ],
    'looks of cells': [
      node(
        'table',
        { tableAlign: 'center', cellPad: { t: 4, b: 4, l: 12, r: 12 } },
        { ...row(cell('1', { colwidth: [120] }), cell('2', { colwidth: [200] })), attrs: { noBreak: true } },
        row(
          cell('3', {
            backgroundColor: '#ffeecc',
            verticalAlign: 'middle',
            cellHeight: 60,
            heightRule: 'atLeast',
          }),
          cell('4', { borders: { top: { s: 'double', w: 2, c: '#ff0000' } }, verticalAlign: 'bottom' }),
        ),
        row(cell('5', { borderless: true }), cell('6', { cellPad: { t: 20, b: 0, l: 0, r: 0 } })),
        row(cell('7', { textDir: 'down' }), cell('8', { textDir: 'up' })),
      ),
      p(words),
    ],
    'widths and places of tables': [
      node(
        'table',
        { fit: 'window' },
        row(cell('1', { colwidth: [100] }), cell('2', { colwidth: [300] })),
        row(cell('1'), cell('2')),
      ),
      p(words),
      node('table', { fit: 'contents' }, row(cell('1'), cell('2')), row(cell('1'), cell('2'))),
      p(words),
      node('table', { tableIndent: 40 }, row(cell('1', { colwidth: [100] }), cell('2', { colwidth: [100] }))),
      p(words),
      node(
        'table',
        { tableAlign: say('left', 'right') },
        row(cell('1', { colwidth: [100] }), cell('2', { colwidth: [100] })),
      ),
      p(words),
      node('table', { dir: say('ltr', 'rtl') }, row(cell('1'), cell('2'))),
      p(words),
    ],
    'styles of tables': [
      ...TABLE_LOOKS.flatMap(({ id }) => [
        node('table', { tableStyle: id }, ...three(n => row(cell(words), cell(`${n}`)))),
        p(words),
      ]),
      node(
        'table',
        {
          tableStyle: 'green',
          headerRow: false,
          totalRow: true,
          firstColumn: true,
          lastColumn: true,
          bandedRows: false,
          bandedColumns: true,
        },
        ...three(n => row(cell(words), cell(`${n}`))),
      ),
      p(words),
    ],
    'sums in tables': [
      node(
        'table',
        {},
        row(cell('10')),
        row(cell('20')),
        row(cell('30', { formula: '=SUM(ABOVE)||30' })),
        row(cell('20.00', { formula: '=AVERAGE(ABOVE)|0.00|20.00' })),
      ),
      p(words),
    ],
    pictures: [
      p(`${words} `, picture({ alt: words, name: 'logo' }), ` ${words}`),
      p(picture({ rotate: 30 }), words),
      p(picture({ flipH: true }), words),
      p(picture({ flipV: true }), words),
      p(picture({ wrap: 'left' }), words.repeat(20)),
      p(picture({ wrap: 'right' }), words.repeat(20)),
      ...['square', 'tight', 'through', 'topBottom', 'behind', 'front'].map((wrapType, i) =>
        p(picture({ wrapType, posX: 300, posY: 200 + 60 * i, z: i }), words),
      ),
      p(picture({ wrapType: 'behind', posX: 300, posY: 10, fromParagraph: true }), words),
    ],
    'hidden pictures': [p(picture({ hidden: true }), words)],
    'text boxes': [
      node('textBox', { width: 240 }, p(words), p(words)),
      node('textBox', { width: 200, float: 'left', fill: '#fff8dc', border: 'transparent' }, p(words)),
      p(words.repeat(20)),
      node('textBox', { width: 200, float: 'right', name: 'box' }, p(words)),
      p(words.repeat(20)),
    ],
    equations: [
      p(
        `${words} `,
        node('image', { drawing: JSON.stringify({ kind: 'equation', latex: '\\frac{a}{b} + \\sqrt{x}' }) }),
        '.',
      ),
    ],
    comments: [
      p(`${words} `, text(words, mark('comment', { id: 'c1' }))),
      p(`${words} `, text(words, mark('comment', { id: 'c2' }))),
      p(text(`${words}, ${words}`, mark('comment', { id: 'c2' })), '.'),
    ],
    'tracked changes': [
      p(`${words} `, text(words, added), ' ', text(words, struck), ' ', text(words, added, struck)),
      p(
        `${words} `,
        text(
          words,
          mark('bold'),
          mark('formatChange', { ...mona, before: JSON.stringify([mark('italic')]) }),
        ),
      ),
      line({ trackBlock: JSON.stringify({ kind: 'ins', ...mona }) }, text(words, added)),
      line({ trackBlock: JSON.stringify({ kind: 'del', ...omar }) }, text(words, struck)),
      line(
        {
          textAlign: 'center',
          formerLook: JSON.stringify({ ...mona, type: 'paragraph', attrs: { indent: 48 } }),
        },
        words,
      ),
      node(
        'table',
        {},
        row(cell('1')),
        {
          ...row(node('tableCell', {}, p(text('2', added)))),
          attrs: { trackBlock: JSON.stringify({ kind: 'ins', ...mona }) },
        },
        {
          ...row(node('tableCell', {}, p(text('3', struck)))),
          attrs: { trackBlock: JSON.stringify({ kind: 'del', ...omar }) },
        },
      ),
      p(words),
    ],
    'places that stay open': [p(`${words} `, text(words, mark('editException')), ` ${words}`)],
    'form fields': [
      ...[
        { kind: 'text', value: words },
        { kind: 'text', value: '0991234567' },
        { kind: 'text', placeholder: say('اكتب هنا', 'Write here') },
        { kind: 'checkbox', value: 'true' },
        { kind: 'checkbox' },
        { kind: 'combo', options: '["1","2"]', value: '2' },
        { kind: 'dropdown', options: '["1","2"]', value: '1' },
        { kind: 'date', value: '2025-03-04', dateFormat: 'd MMMM yyyy', language: say('ar-SA', 'en-GB') },
        { kind: 'picture', value: PICTURE },
        { kind: 'text', value: words, lockDelete: true, lockContent: true },
      ].map(attrs => p(`${words}: `, node('contentControl', { title: words, tag: 'tag', ...attrs }), ' .')),
    ],
    'blocks of forms': [
      node('controlBlock', { kind: 'rich', title: words, tag: 'b1' }, p(words), p(words)),
      node('controlBlock', { kind: 'repeat', title: words, lockDelete: true }, p(words)),
    ],
    'merge fields and rules': [
      p(node('mergeField', { name: say('الاسم الأول', 'First Name') }), ' ', words),
      p(node('mergeField', { name: 'Total', switches: '\\# "0.00"' }), ' ', words),
      ...Object.keys(OP_WORDS).map(op =>
        p(
          node('mergeIf', {
            field: say('الرصيد', 'Balance'),
            op,
            value: /empty/i.test(op) ? '' : '100',
            // biome-ignore lint/suspicious/noThenProperty: the attribute's name in stored documents
            then: words,
            otherwise: '-',
          }),
          ` ${words}`,
        ),
      ),
      ...[
        { kind: 'ask', name: 'Town', prompt: words, value: 'Homs', once: '1' },
        { kind: 'fillin', prompt: words, value: '5' },
        { kind: 'mergerec' },
        { kind: 'mergeseq' },
        { kind: 'next' },
        { kind: 'nextif', field: 'Town', op: 'equals', value: 'Homs' },
        { kind: 'skipif', field: 'Town', op: 'notEquals', value: 'Homs' },
        { kind: 'set', name: 'Day', value: words },
        { kind: 'ref', name: 'Day' },
      ].map(attrs => p(node('mergeRule', attrs), ` ${words}`)),
      p(node('mergeBlock', DEFAULT_ADDRESS as unknown as Record<string, unknown>)),
      p(node('mergeBlock', DEFAULT_GREETING as unknown as Record<string, unknown>)),
    ],
    'line breaks': [p(words, node('hardBreak', {}), words, '\u00ad', words, '\u00a0', words)],
    'sections and columns': [
      p(words),
      node('pageBreak', {}),
      p(words),
      node('sectionBreak', { kind: 'continuous', columns: '' }),
      p(words.repeat(30)),
      node('columnBreak', {}),
      p(words.repeat(30)),
      node('sectionBreak', {
        kind: 'continuous',
        columns: JSON.stringify({ ...ONE_COLUMN, count: 2, preset: 'two', line: true }),
      }),
      p(words),
      node('sectionBreak', { kind: 'nextPage', columns: '' }),
      p(words),
      node('sectionBreak', { kind: 'evenPage', columns: '' }),
      p(words),
      node('sectionBreak', { kind: 'oddPage', columns: '' }),
      p(words),
    ],
    chapters: [1, 2, 3].flatMap(chapter => [
      ...(chapter > 1 ? [node('sectionBreak', { kind: 'oddPage', columns: '' })] : []),
      heading(1, `${say('الفصل', 'Chapter')} ${chapter}`),
      ...Array.from({ length: 20 }, (_, i) => p(`${i} ${`${words} `.repeat(40)}`)),
    ]),
    prompts: [line({ prompt: `${words}: ${words}` }, `${words}: ${words}`)],
    'large first letters': [
      line({ dropCap: 'drop', dropLines: 3 }, words.repeat(20)),
      line({ dropCap: 'margin', dropLines: 2 }, words.repeat(20)),
    ],
  }

  // The ids match the comment marks in the sample of that name. 'c1' is resolved, has a reply and
  // lies on one run; 'c2' is open, has none and goes on from the end of one paragraph into the
  // next. The numbered lines also use 'c1' and 'c2', but as the numberList of a paragraph, which
  // has nothing to do with these threads.
  const comments: CommentThread[] = [
    {
      id: 'c1',
      author: mona.author,
      text: words,
      createdAt: THREAD,
      resolved: true,
      replies: [{ author: omar.author, text: `${words} 2`, createdAt: THREAD + 60_000 }],
    },
    {
      id: 'c2',
      author: omar.author,
      text: `${words} 3`,
      createdAt: THREAD + 120_000,
      resolved: false,
      replies: [],
    },
  ]
  // Object.entries keeps the order in which the keys were written, as none of them looks like a
  // whole number. The threads are tied to the exact key 'comments': if it were renamed, its marks
  // would point to threads that the sample no longer brings along.
  return Object.entries(all).map(([name, content]) => ({
    name,
    content,
    comments: name === 'comments' ? comments : [],
  }))
}

/** Of the user's own styles and the citations in the samples. */
export const sampleLayout = (language: 'ar' | 'en'): Partial<DocLayout> => ({
  header: '{title}',
  namedStyles: [
    { id: 'u1a', name: language === 'ar' ? 'ملخص' : 'Abstract text', size: 10, italic: true, indent: 20 },
    {
      id: 'u2b',
      name: language === 'ar' ? 'المؤلفون' : 'Authors',
      color: '#555555',
      bold: true,
      font: 'Arial',
      before: 6,
      after: 3,
      line: 1.5,
      underline: true,
      shading: '#eeeeee',
      align: 'center',
    },
  ],
  importedSources: [
    {
      tag: 'Taha20',
      type: 'book',
      authors: [{ last: language === 'ar' ? 'طه' : 'Taha', first: 'M' }],
      title: language === 'ar' ? 'كتاب' : 'Book',
      year: '2020',
      city: 'Homs',
      publisher: 'P',
      journal: '',
      bookTitle: '',
      volume: '',
      issue: '',
      pages: '',
      edition: '2',
      url: '',
      accessed: '',
    },
  ],
})

/**
 * Shared by two entries of LAYOUTS. The plain one has a double line of width 3 on all four sides;
 * the other spreads it and replaces style, art and width to get stars of width 12. The sides
 * object is then the same one in both, so it must not be changed in place. With as const the
 * values keep their literal types, such as 'box' in place of string.
 */
const BORDER = {
  setting: 'box',
  style: 'double',
  art: '',
  color: '#112233',
  width: 3,
  sides: { top: true, right: true, bottom: true, left: true },
  applyTo: 'all',
  offsetFrom: 'page',
  offset: 24,
} as const

/** Settings of whole documents. */
export const LAYOUTS: Record<string, Partial<DocLayout>> = {
  paper: { size: 'A5', orientation: 'landscape', marginTop: 60, marginBottom: 90, marginLeft: 70 },
  'paper of its own': { size: 'Custom', customW: 500, customH: 700, gutter: 30, marginRight: 50 },
  'gutter at the top': { gutter: 30, gutterPos: 'top' },
  'facing pages': { mirrorMargins: true, gutter: 20 },
  'distances of bands': { headerDistance: 30, footerDistance: 40, header: 'H', footer: 'F' },
  'text in the middle': { vAlign: 'center' },
  columns: { columns: { ...ONE_COLUMN, count: 2, preset: 'two', line: true } },
  'line numbers': { lineNumbers: { mode: 'page', start: 5, countBy: 5, distance: 20 } },
  hyphens: { hyphenation: { mode: 'auto', zone: 20, limit: 2, caps: false } },
  header: { header: '{title}', headerLeft: 'Left', headerRight: '{date}', headerLine: true },
  footer: { footer: 'Middle', footerLeft: 'Left', footerRight: 'Right', footerLine: true },
  'other first page': { header: 'H', firstPageDifferent: true },
  'page numbers': { pageNumbers: true, pageNumberStart: 4 },
  'page numbers at the top': { pageNumbers: true, pageNumberPos: 'top', pageNumberAlign: 'right' },
  'Arabic page numbers': { pageNumbers: true, pageNumberFormat: 'arabic' },
  'Roman page numbers': { pageNumbers: true, pageNumberFormat: 'roman' },
  'page of pages': { pageNumbers: true, pageNumberFormat: 'pageOfPages', pageNumberWords: 'en' },
  letters: { mergeType: 'letters' },
  'tracked changes': { trackChanges: true },
  protection: { protection: { mode: 'readOnly', formatting: false, hash: 'aGFzaA==', salt: 'c2FsdA==' } },
  form: { protection: { mode: 'forms', formatting: true, hash: '', salt: '' } },
  properties: {
    properties: { subject: 's', author: 'a', keywords: 'k', category: 'c', status: 't', comments: 'm' },
  },
  'citation style': { citationStyle: 'mla', importedSources: sampleLayout('en').importedSources },
  'sensitivity label': { sensitivity: { label: 'secret', mark: true } },
  'text of another size': {
    bodySize: 14,
    paragraphSpacing: { id: 'x', name: 'x', before: 4, after: 12, line: 1.5 },
  },
  'changed styles': {
    namedStyles: [
      { id: 'p', name: 'عادي', size: 13, font: 'Arial', align: 'justify' },
      { id: 'h1', name: 'عنوان 1', size: 22, color: '#c00000', align: 'center', bold: false },
    ],
  },
  theme: {
    colorScheme: COLOR_SCHEMES[1],
    fontScheme: FONT_SCHEMES[1],
    styleSet: STYLE_SETS[1].id,
  },
  'colour of the page': { pageColor: '#ffeecc' },
  'gradient of the page': { pageFill: { kind: 'gradient', from: '#ffffff', to: '#ccddee', angle: 180 } },
  watermark: {
    watermark: {
      kind: 'text',
      text: 'DRAFT',
      font: 'Calibri',
      size: 0,
      color: '#C0C0C0',
      semitransparent: true,
      layout: 'diagonal',
    },
  },
  'border of the page': { pageBorder: BORDER },
  'stars around the page': { pageBorder: { ...BORDER, style: 'single', art: 'stars', width: 12 } },
}
