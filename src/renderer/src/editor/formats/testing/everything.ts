// A document with everything in it that files can hold, for tests that write and read files.
import { DEFAULT_LAYOUT, type DocLayout } from '../../pageLayout/model'
import type { DocumentJson, MarkJson, NodeJson } from '../../schema/json'
import type { CommentThread, SaveInput } from '../records'

/** Two px each way, red. */
export const PICTURE =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAIAAAACCAIAAAD91JpzAAAAFklEQVR4nGP8z8DAwMDAxMDAwMDAAAANHQEDasKb6QAAAABJRU5ErkJggg=='

/**
 * The tracked-change marks keep this string, and COMMENTS turns it into milliseconds with
 * Date.parse. The Z pins it to UTC, so the number is the same in whatever time zone the tests run.
 */
const WHEN = '2025-03-04T05:06:07Z'
/**
 * Spread into the formatChange mark as well, so both an insertion and a change of look carry this
 * author and date.
 */
const MONA = { author: 'منى', date: WHEN }
const OMAR = { author: 'Omar', date: WHEN }

/**
 * Without attrs the key is left out altogether: mark('bold') gives { type: 'bold' }. An empty
 * object passed in is truthy and would be kept, unlike in node.
 */
export const mark = (type: string, attrs?: Record<string, unknown>): MarkJson =>
  attrs ? { type, attrs } : { type }
/**
 * Marks stay in the order given, and a run without marks gets no marks key rather than an empty
 * list.
 */
export const text = (words: string, ...marks: MarkJson[]): NodeJson =>
  marks.length ? { type: 'text', text: words, marks } : { type: 'text', text: words }
/**
 * An empty attrs or content makes the && yield 0, and spreading 0 adds no key. So
 * node('horizontalRule', {}) is just { type: 'horizontalRule' }.
 */
export const node = (type: string, attrs: Record<string, unknown>, ...content: NodeJson[]): NodeJson => ({
  type,
  ...(Object.keys(attrs).length && { attrs }),
  ...(content.length && { content }),
})
/**
 * Strings become runs without marks and ready nodes pass through, so plain words, marked runs and
 * inline nodes such as bookmarks can be mixed in one call.
 */
export const p = (...content: (NodeJson | string)[]): NodeJson =>
  node(
    'paragraph',
    { dir: 'auto' },
    ...content.map(piece => (typeof piece === 'string' ? text(piece) : piece)),
  )
/**
 * The attrs here replace the ones from p as a whole, which is why dir has to be given again.
 * styled({ indent: 96 }, 'x') ends with { dir: 'auto', indent: 96 }, and a dir in attrs would win.
 */
const styled = (attrs: Record<string, unknown>, ...content: (NodeJson | string)[]): NodeJson => ({
  ...p(...content),
  attrs: { dir: 'auto', ...attrs },
})
const heading = (level: number, words: string) => node('heading', { level, dir: 'auto' }, text(words))
/**
 * Takes blocks, not strings, so an inner list goes in as a sibling after the item's own paragraph.
 */
const item = (...content: NodeJson[]) => node('listItem', {}, ...content)
/**
 * Header cells are built with node directly, since this one makes nothing but tableCell.
 */
const cell = (words: string, attrs: Record<string, unknown> = {}) => node('tableCell', attrs, p(words))
/**
 * A note's body is a whole document of its own, kept as a JSON string in the content attribute of
 * its noteRef. Its words are therefore not among the nodes of the main text.
 */
const note = (words: string) => JSON.stringify({ type: 'doc', content: [p(words)] })
/**
 * Used alone on one run and together with deletion on another, which covers text that one author
 * added and another then struck out.
 */
const insertion = mark('insertion', MONA)
const deletion = mark('deletion', OMAR)

/**
 * The id joins this thread to the comment marks in CONTENT. Two marks in neighbouring paragraphs
 * carry 'c1', so one thread spans a paragraph boundary.
 */
export const COMMENTS: CommentThread[] = [
  {
    id: 'c1',
    author: 'ليلى',
    text: 'هل هذا دقيق؟',
    createdAt: Date.parse(WHEN),
    resolved: true,
    replies: [{ author: 'Omar', text: 'Yes, it is.', createdAt: Date.parse(WHEN) }],
  },
]

/**
 * Order matters here. Plain paragraphs keep the two numbered lists apart, and the two tables. In
 * the first table each row fills three columns: 2 + 1 in the header, three cells next, then two
 * cells beside the one with rowspan 2. The link to '#place' and the crossRef to '_Ref0123456789'
 * need the bookmarks of those names. The eight long paragraphs after the section break give the
 * two columns of LAYOUT something to fill.
 */
const CONTENT: NodeJson[] = [
  heading(1, 'الفصل الأول'),
  styled(
    { dropCap: 'drop', dropLines: 3 },
    'كان يا ما كان في قديم الزمان، وكانت هذه الفقرة طويلة حتى تلتف حول حرفها الأول الكبير. '.repeat(4),
  ),
  p(
    'نص عربي ',
    text('غامق', mark('bold')),
    ' و',
    text('مائل', mark('italic')),
    ' و',
    text('ملوّن كبير', mark('textStyle', { color: '#c00000', fontSize: '16pt', fontFamily: 'Arial' })),
    ' و',
    text('تحته خط', mark('underline', { variant: 'wavy' })),
    ' و',
    text('مظلل', mark('highlight', { color: '#ffff00' })),
    ' و',
    text('شيفرة', mark('code')),
    '.',
  ),
  p(
    'English text with ',
    text('a link', mark('link', { href: 'https://example.com/?a=1&b=2' })),
    ' and a\ttab.',
  ),
  p(text('رابط داخلي', mark('link', { href: '#place' })), ' إلى إشارة مرجعية.'),
  p(node('bookmark', { name: 'place' }), 'هنا الإشارة المرجعية.'),
  styled({ textAlign: 'left' }, 'فقرة عربية إلى اليسار'),
  styled({ textAlign: 'right' }, 'An English paragraph at the right'),
  styled({ textAlign: 'center', shading: '#dff1f0', border: 'box' }, 'فقرة في الوسط'),
  styled({ indent: 96, textIndent: 24, lineHeight: 2, spaceBefore: 12, spaceAfter: 24 }, 'فقرة بمسافة بادئة'),
  p(
    'أضافت منى ',
    text('كلمات جديدة', insertion),
    ' وحذف عمر ',
    text('كلمات قديمة', deletion),
    ' و',
    text('ما أضافته منى', insertion, deletion),
    '.',
  ),
  p(
    'تنسيق ',
    text('متغير', mark('bold'), mark('formatChange', { ...MONA, before: JSON.stringify([mark('italic')]) })),
    '.',
  ),
  p('تعليق ', text('يبدأ هنا', mark('comment', { id: 'c1' }))),
  p(text('وينتهي هنا', mark('comment', { id: 'c1' })), ' في الفقرة التالية.'),
  p(
    'حاشية',
    node('noteRef', { id: 'n1', kind: 'footnote', content: note('نص الحاشية السفلية'), cached: '1' }),
    ' وتعليق ختامي',
    node('noteRef', { id: 'n2', kind: 'endnote', content: note('An endnote'), cached: 'i' }),
    '.',
  ),
  node(
    'orderedList',
    { start: 3 },
    item(p('ثالثًا')),
    item(
      p('رابعًا'),
      node('bulletList', { listStyle: 'square' }, item(p('نقطة داخلية')), item(p('Inner point'))),
    ),
  ),
  p('بين القائمتين'),
  node(
    'orderedList',
    { listStyle: 'multilevel' },
    item(p('One'), node('orderedList', {}, item(p('One one')), item(p('One two')))),
    item(p('Two')),
  ),
  node(
    'taskList',
    {},
    node('taskItem', { checked: true }, p('مهمة منجزة')),
    node('taskItem', { checked: false }, p('مهمة باقية')),
  ),
  node('blockquote', {}, p('اقتباس من كتاب'), p('وسطره الثاني')),
  node('codeBlock', {}, text('if (a < b) {\n  return "&"\n}')),
  node('horizontalRule', {}),
  node(
    'table',
    {},
    node(
      'tableRow',
      { repeatHeader: true },
      node('tableHeader', { colspan: 2 }, p('عنوان على عمودين')),
      cell('ثالث'),
    ),
    node(
      'tableRow',
      {},
      cell('على صفين', { rowspan: 2, backgroundColor: '#ffeecc' }),
      cell('وسط'),
      cell('يسار'),
    ),
    node('tableRow', {}, cell('ب'), cell('ج', { borders: { top: { s: 'double', w: 2, c: '#ff0000' } } })),
  ),
  p('بعد الجدول'),
  node(
    'table',
    { tableStyle: 'blue', headerRow: true, bandedRows: true },
    node('tableRow', {}, cell('Name', { colwidth: [200] }), cell('Value', { colwidth: [300] })),
    node('tableRow', {}, cell('Alpha'), cell('1')),
    node('tableRow', {}, cell('Beta'), cell('2')),
  ),
  p(
    'صورة ',
    node('image', { src: PICTURE, width: 60, height: 40, alt: 'مربع', wrap: 'inline', rotate: 0 }),
    ' في السطر.',
  ),
  node('textBox', { width: 240, float: 'none', fill: '#fff8dc', border: 'transparent' }, p('نص داخل مربع')),
  node('controlBlock', { kind: 'rich', title: 'قسم', tag: '' }, p('داخل القسم')),
  p('الاسم: ', node('contentControl', { kind: 'text', value: 'سالم', title: 'الاسم', tag: 'name' }), '.'),
  p(
    'عزيزي ',
    node('mergeField', { name: 'First Name' }),
    '، اليوم ',
    node('docField', { kind: 'date', format: 'ar-long', cached: '٤ مارس ٢٠٢٥' }),
    '.',
  ),
  p(
    node('bookmark', { name: '_Ref0123456789' }),
    'شكل ',
    node('seqField', { label: 'شكل', format: 'decimal', cached: '1' }),
    ': منظر',
  ),
  p(
    'انظر ',
    node('crossRef', { target: '_Ref0123456789', show: 'text', cached: 'شكل 1: منظر' }),
    ' و',
    node('citation', { tag: 'Taha20', pages: '5', cached: '(طه، 2020)' }),
    node('indexEntry', { main: 'كلمة', sub: '', see: '' }),
    '.',
  ),
  node('tableOfContents', {
    title: 'المحتويات',
    levels: 3,
    showPages: true,
    rightAlign: true,
    leader: 'dot',
  }),
  node('pageBreak', {}),
  heading(2, 'Second page'),
  p('Text before the section ends.'),
  node('sectionBreak', { kind: 'nextPage', columns: '' }),
  ...Array.from({ length: 8 }, (_, i) => p(`فقرة ${i + 1} في عمودين. `.repeat(12))),
]

/**
 * The spread is shallow, so columns and properties spread their own defaults again. Without that,
 * the fields not named here would be lost.
 */
export const LAYOUT: DocLayout = {
  ...DEFAULT_LAYOUT,
  header: 'ترويسة {title}',
  footerLeft: 'يسار',
  headerLine: true,
  pageNumbers: true,
  pageNumberFormat: 'pageOfPages',
  columns: { ...DEFAULT_LAYOUT.columns, count: 2, preset: 'two', line: true },
  properties: { ...DEFAULT_LAYOUT.properties, author: 'سالم', category: 'بحث' },
}

/**
 * The toc is written by hand and repeats the two headings in CONTENT, so a changed heading must be
 * changed here too. The & in the title has to be escaped in any format based on XML or HTML. The
 * cast means that the compiler does not fully check the shape of the nodes.
 */
export const EVERYTHING: SaveInput = {
  doc: { type: 'doc', content: CONTENT } as DocumentJson,
  layout: LAYOUT,
  title: 'كل شيء & more',
  toc: [
    { level: 1, text: 'الفصل الأول', page: 1 },
    { level: 2, text: 'Second page', page: 3 },
  ],
  comments: COMMENTS,
}
