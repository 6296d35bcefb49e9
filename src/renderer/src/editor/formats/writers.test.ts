import { expect, test } from 'vitest'
import { readSensitivity } from '../../lib/sensitivity'
import { openArchive } from '../../office'
import { NO_PROTECTION } from '../review/protection'
import { lossesIn } from './losses'
import { odtBytes } from './odt'
import { EVERYTHING, LAYOUT, mark, node, PICTURE, p, text } from './testing/everything'
import { writeDotx } from './writers'

test('a template says that it is one and carries its sensitivity label', async () => {
  const layout = { ...LAYOUT, sensitivity: { label: 'secret', mark: true } } as const
  const data = await writeDotx({ ...EVERYTHING, layout })
  expect(openArchive(data).text('[Content_Types].xml')).toContain('wordprocessingml.template.main+xml')
  expect(await readSensitivity(data)).toEqual(layout.sensitivity)
})

test('what a file cannot keep is named', () => {
  const doc = {
    ...EVERYTHING.doc,
    content: [...EVERYTHING.doc.content, p(node('attachment', { name: 'a.pdf' }))],
  }
  const input = { ...EVERYTHING, doc }
  const lostIn = (extension: string, saved = input) => lossesIn(extension, saved).lost
  expect(lostIn('dodo')).toEqual([])
  expect(lostIn('docx', EVERYTHING)).toEqual([])
  expect(lostIn('docx')).toEqual(['مرفق'])
  expect(lostIn('odt')).toEqual(['مرفق', 'تعقب التغييرات', 'عناصر التحكم', 'حقول الدمج'])
  expect(lostIn('txt')).toContain('الصور')
  const layout = { ...LAYOUT, protection: { ...NO_PROTECTION, mode: 'readOnly' as const } }
  const restricted = { ...EVERYTHING, layout }
  expect(lostIn('odt', restricted)).toContain('تقييد التحرير')
  expect(lostIn('docx', restricted)).toEqual([])
  const drawn = (kind: string, extension: string) =>
    lossesIn(extension, {
      ...EVERYTHING,
      doc: { type: 'doc', content: [p(node('image', { drawing: JSON.stringify({ kind }) }))] },
    }).lost
  const pictures = ['الرسومات (تُحفظ صورًا)']
  const formula = node('image', { drawing: '{"kind":"equation"}' })
  const note = node('noteRef', { content: JSON.stringify({ type: 'doc', content: [p(formula)] }) })
  expect(lostIn('docx', { ...EVERYTHING, doc: { type: 'doc', content: [p(note)] } })).toEqual(pictures)
  expect([drawn('chart', 'docx'), drawn('equation', 'docx'), drawn('equation', 'odt')]).toEqual([
    pictures,
    [],
    pictures,
  ])
})

test('what other programs show otherwise is named where the document has it', () => {
  const table = (text: string) =>
    node('table', {}, node('tableRow', {}, node('tableCell', { textDir: 'up' }, p(text))))
  const inOneColumn = { ...LAYOUT, columns: { ...LAYOUT.columns, count: 1 } }
  const differingIn = (extension: string, ...content: ReturnType<typeof node>[]) =>
    lossesIn(extension, { ...EVERYTHING, layout: inOneColumn, doc: { type: 'doc', content } }).differing
  expect(differingIn('docx', p('رسالة'), node('orderedList', {}, node('listItem', {}, p('بند'))))).toEqual([])
  const date = node('docField', { kind: 'date', format: 'en-long' })
  expect(differingIn('docx', p('في ', date))).toEqual(['التاريخ'])
  expect(differingIn('docx', p('On ', date))).toEqual([])
  const cited = node('citation', { cached: '(سالم، 2020)' })
  expect(differingIn('docx', p('As said ', cited))).toEqual(['الاستشهادات'])
  expect(differingIn('docx', p('كما قال ', cited))).toEqual([])
  const items = (...words: string[]) =>
    node('bulletList', {}, ...words.map(word => node('listItem', {}, p(word))))
  expect(differingIn('odt', items('نص', 'PDF ملف'))).toEqual(['اتجاه النص'])
  expect(differingIn('odt', items('نص', 'PDF', 'ملف PDF'))).toEqual([])
  const greeting = p(node('mergeBlock', { kind: 'greeting' }))
  const merged = { ...EVERYTHING, layout: inOneColumn, doc: { type: 'doc' as const, content: [greeting] } }
  expect(lossesIn('docx', merged).differing).toEqual([])
  expect(lossesIn('docx', { ...merged, showsRecipient: true }).differing).toEqual(['حقول الدمج'])
  const red = text('red', mark('textStyle', { color: '#c00000' }))
  const numbered = (...words: ReturnType<typeof node>[]) =>
    node('orderedList', {}, node('listItem', {}, p(...words)))
  expect(differingIn('html', numbered(red))).toEqual(['الترقيم'])
  expect(differingIn('html', numbered(text('Partly '), red))).toEqual([])
  expect(differingIn('docx', table('Turned'))).toEqual([])
  expect(differingIn('docx', table('مقلوب'))).toEqual(['اتجاه النص'])
  const picture = node('image', { posX: 10, posY: 10 })
  expect(differingIn('docx', p('يمين', picture))).toEqual(['مواضع الصور'])
  expect(differingIn('docx', p('Left', picture))).toEqual([])
  const atMargin = node('image', { posX: LAYOUT.marginLeft, posY: 10, width: 50 })
  expect(differingIn('docx', p('يمين', atMargin))).toEqual([])
  expect(differingIn('odt', p('يمين', picture))).toEqual([])
  const overTable = node('image', { ...picture.attrs, isOverTable: true })
  for (const kind of ['docx', 'odt', 'rtf'])
    expect(differingIn(kind, p('Left', overTable))).toEqual(['مواضع الصور'])
  const alone = node('image', { ...overTable.attrs, wrapType: 'topBottom' })
  expect(['docx', 'odt', 'rtf'].map(kind => differingIn(kind, p('Left', alone)).length)).toEqual([0, 1, 0])
  const long = p('words '.repeat(1200))
  expect([
    differingIn('rtf', p('Left', picture), long),
    differingIn('rtf', long, p('Left', picture)),
  ]).toEqual([[], ['مواضع الصور']])
  const turned = p('Left', node('image', { rotate: 90 }))
  expect([differingIn('docx', turned), differingIn('odt', turned)]).toEqual([['مواضع الصور'], []])
  const formula = p('Text', node('image', { drawing: '{"kind":"equation"}' }))
  const video = p({ ...node('image', {}), marks: [mark('link', { href: 'https://a.b' })] })
  expect([differingIn('rtf', formula), differingIn('rtf', video)]).toEqual([['مواضع الصور'], ['ارتباطات']])
  expect([differingIn('odt', formula), differingIn('odt', video)]).toEqual([[], []])
  const beside = node('image', { wrap: 'left' })
  expect(differingIn('html', p('يمين', beside))).toEqual(['مواضع الصور'])
  expect(differingIn('html', p('Left', beside))).toEqual([])
  const shadowed = p('Text', node('image', { fx: '{"shadow":"outer"}' }))
  expect([differingIn('docx', shadowed), differingIn('odt', shadowed)]).toEqual([
    ['تأثيرات الصورة'],
    ['تأثيرات الصورة'],
  ])
  const row = (words: string) =>
    node(
      'table',
      {},
      node('tableRow', {}, node('tableCell', { cellHeight: 40, heightRule: 'exact' }, p(words))),
    )
  expect([differingIn('html', row('a')), differingIn('html', row('words '.repeat(99)))]).toEqual([
    [],
    ['ارتفاع الصف'],
  ])
  const endnote = p('Text', node('noteRef', { kind: 'endnote' }))
  expect(['docx', 'odt', 'rtf'].map(extension => differingIn(extension, endnote))).toEqual([
    ['الحواشي الختامية'],
    [],
    ['الحواشي الختامية'],
  ])
  const list = (listStyle: string) => node('orderedList', { listStyle }, node('listItem', {}, p('a')))
  const inHtml = ['decimal', 'upperRoman.', 'lowerLetter)', 'arabic', 'multilevel'].filter(
    style => differingIn('html', list(style)).length,
  )
  expect(inHtml).toEqual(['lowerLetter)', 'arabic', 'multilevel'])
  const sized = (words: string) => p(text(words, mark('textStyle', { fontSize: '24pt' })))
  expect(differingIn('html', sized('تقرير 2026'))).toEqual(['حجم الخط'])
  expect(differingIn('html', sized('تقرير'), sized('Report 2026'))).toEqual([])
  const waved = p(text('a', mark('underline', { variant: 'wavy' })))
  const checks = node('bulletList', { listStyle: 'check' }, node('listItem', {}, p('a')))
  expect(differingIn('html', waved, checks)).toEqual(['التعداد النقطي', 'الخط السفلي'])
  const lineOf = (kind: string) => {
    const gen = JSON.stringify({ id: 'a', kind })
    return { ...p('a', node('leaderTab', {}), '1'), attrs: { gen } }
  }
  expect(differingIn('html', lineOf('index'), lineOf('manualToc'))).toEqual(['جدول المحتويات', 'فهرس'])
  const counted = p('شكل ', node('seqField', { label: 'شكل', format: 'arabic' }))
  expect([differingIn('docx', counted), differingIn('odt', counted)]).toEqual([['الترقيم'], []])
  const narrow = (words: string, ...more: ReturnType<typeof node>[]) =>
    node('table', {}, node('tableRow', {}, node('tableCell', { colwidth: [200] }, p(words), ...more)))
  expect(differingIn('docx', narrow('نص', p('نص')))).toEqual(['ارتفاع الصف'])
  expect(differingIn('docx', narrow('نص'))).toEqual([])
  expect(differingIn('docx', narrow('Text', p('Text')))).toEqual([])
  expect([differingIn('rtf', narrow('نص')), differingIn('rtf', narrow('Text'))]).toEqual([
    [],
    ['محاذاة الجدول'],
  ])
  const noted = (words: string) =>
    node('noteRef', { kind: 'footnote', content: JSON.stringify({ type: 'doc', content: [p(words)] }) })
  expect(differingIn('rtf', p('نص عربي', noted('نص')))).toEqual([])
  expect(differingIn('rtf', p('نص عربي', noted('English')))).toEqual(['موضع الحواشي السفلية'])
  const box = node('textBox', { float: 'left' }, p('Boxed'))
  const boxed = (...after: ReturnType<typeof node>[]) =>
    node('bulletList', {}, node('listItem', {}, p('Item'), box), ...after)
  expect(differingIn('html', boxed())).toEqual(['مربع نص'])
  expect(differingIn('html', boxed(node('listItem', {}, p('Next'))))).toEqual([])
  const withCap = (text: string) => ({ ...p(text), attrs: { dropCap: 'drop' } })
  expect(differingIn('docx', withCap('Text'))).toEqual([])
  expect(differingIn('docx', withCap('نص'))).toEqual(['حرف استهلالي'])
})

test('page settings that other programs show otherwise are named', () => {
  const sides = { top: true, right: true, bottom: true, left: true }
  const pageBorder = { setting: 'box', style: 'single', sides, applyTo: 'exceptFirst' }
  const aroundText = { ...pageBorder, applyTo: 'all', offsetFrom: 'text' }
  const facing = { mirrorMargins: true, marginLeft: 120 }
  const fromEdge = { ...pageBorder, offsetFrom: 'page' }
  const noBands = { header: '', headerLeft: '', headerRight: '', footer: '', footerLeft: '', footerRight: '' }
  const columns = { count: 2, equal: false, widths: [180, 330] }
  const notes = { footFormat: 'arabic' }
  const namedIn = (extension: string, settings: object, ...content: ReturnType<typeof node>[]) => {
    const layout = { ...LAYOUT, ...settings } as typeof LAYOUT
    const doc = { type: 'doc' as const, content: [p('نص'), ...content] }
    const { lost, differing } = lossesIn(extension, { ...EVERYTHING, layout, doc })
    return [...lost, ...differing]
  }
  const plain = {
    watermark: null,
    pageBorder: null,
    pageFill: null,
    columns: { count: 1 },
    pageNumbers: false,
  }
  const cases: [settings: object, name: string, files: string[]][] = [
    [{ pageBorder }, 'حدود الصفحة', ['odt', 'rtf']],
    [{ pageBorder: { ...pageBorder, art: 'stars', applyTo: 'all' } }, 'حدود الصفحة', ['docx', 'odt', 'rtf']],
    [{ pageBorder: { ...pageBorder, applyTo: 'all' } }, 'حدود الصفحة', []],
    [{ pageBorder: { ...pageBorder, sides: { top: true }, applyTo: 'all' } }, 'حدود الصفحة', ['docx', 'rtf']],
    [{ pageBorder: aroundText, header: 'x' }, 'حدود الصفحة', ['docx', 'odt', 'rtf']],
    [{ pageBorder: aroundText, ...noBands }, 'حدود الصفحة', []],
    [{ columns }, 'أعمدة', ['docx', 'odt', 'rtf']],
    [{ columns: { ...columns, equal: true } }, 'أعمدة', ['docx', 'odt', 'rtf']],
    [{ notes: { footPosition: 'text' } }, 'موضع الحواشي السفلية', ['docx', 'odt', 'rtf']],
    [{}, 'الحواشي الختامية', []],
    [{ ...facing, pageBorder: fromEdge }, 'الهوامش', ['docx', 'odt', 'rtf']],
    [{ ...facing, pageBorder: { ...fromEdge, offsetFrom: 'text' } }, 'الهوامش', []],
    [{ mirrorMargins: true, pageBorder: fromEdge }, 'الهوامش', []],
    [{ lineNumbers: { mode: 'continuous' } }, 'أرقام الأسطر', ['docx', 'rtf']],
    [{ notes }, 'الترقيم', ['docx', 'rtf']],
    [{ pageBorder: { ...pageBorder, style: 'triple', applyTo: 'all' } }, 'حدود الصفحة', ['odt']],
    [{ pageNumbers: true, pageNumberStart: 3 }, 'رقم الصفحة', ['rtf']],
    [{ pageNumbers: true, pageNumberFormat: 'arabic' }, 'رقم الصفحة', ['docx', 'rtf']],
    [{ watermark: { kind: 'picture', src: PICTURE, washout: true } }, 'علامة مائية', ['docx', 'rtf']],
    [{ watermark: { kind: 'text', text: 'x' } }, 'علامة مائية', []],
    [{ vAlign: 'center' }, 'المحاذاة العمودية', ['docx', 'odt', 'rtf']],
  ]
  for (const [settings, name, files] of cases) {
    const named = ['docx', 'odt', 'rtf'].filter(extension =>
      namedIn(extension, { ...plain, ...settings }, p(node('noteRef', { id: 'n' }))).includes(name),
    )
    expect([settings, named]).toEqual([settings, files])
  }
  expect(namedIn('odt', { ...plain, columns })).not.toContain('أعمدة') // without footnotes
})

test('a table in an item parts the lists of an OpenDocument text, which go on behind it', async () => {
  const item = (...content: ReturnType<typeof node>[]) => node('listItem', {}, ...content)
  const table = node('table', {}, node('tableRow', {}, node('tableCell', {}, p('cell'))))
  const inner = node('orderedList', {}, item(p('b'), table, p('more')), item(p('c'), table))
  const doc = { type: 'doc' as const, content: [node('orderedList', {}, item(p('a'), inner), item(p('d')))] }
  const xml = openArchive(await odtBytes({ ...EVERYTHING, doc })).text('content.xml')!
  const body = xml.slice(xml.indexOf('<text:list '))
  const shape = [...body.matchAll(/<(\/?)(?:text:(list|list-item|list-header)|(table:table))[ >]|>(\w+)</g)]
  const names: Record<string, string> = { list: '[]', 'list-item': '()', 'list-header': '{}' }
  const marks = shape.map(
    ([, end, list, of, word]) => word ?? (of ? (end ? '' : '#') : names[list][end ? 1 : 0]),
  )
  expect(marks.join('')).toBe('[(a[(b)])]#cell[{[{more}(c)]}]#cell[(d)]')
})

test('an OpenDocument text begins a section on the next even or odd page, whose first page alone lacks its header', () => {
  const broken = (kind: string) => [node('sectionBreak', { kind }), p(kind)]
  const content = [p('start'), ...broken('evenPage'), ...broken('nextPage'), ...broken('oddPage')]
  const layout = { ...LAYOUT, header: 'x', firstPageDifferent: true }
  const partsOf = (content: ReturnType<typeof node>[]) => {
    const archive = openArchive(odtBytes({ doc: { type: 'doc', content }, layout, title: '', toc: [] }))
    return ['content.xml', 'styles.xml'].map(name => archive.text(name)!)
  }
  const [text, styles] = partsOf(content)
  expect(text.match(/master-page-name="\w+"|break-before="\w+"/g)).toEqual([
    'master-page-name="Left"',
    'break-before="page"',
    'master-page-name="Right"',
  ])
  expect(styles.match(/page-usage="\w+"/g)).toEqual(
    ['all', 'left', 'right'].map(use => `page-usage="${use}"`),
  )
  expect(styles.match(/<style:header-first>/g)).toHaveLength(1)
  expect(partsOf([p('start'), ...broken('nextPage')])[1]).not.toContain('"Left"')
})
