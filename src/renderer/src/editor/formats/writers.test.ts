import { expect, test } from 'vitest'
import { readSensitivity } from '../../lib/sensitivity'
import { openArchive } from '../../office'
import { NO_PROTECTION } from '../review/protection'
import { lossesIn } from './losses'
import { odtBytes } from './odt'
import { EVERYTHING, LAYOUT, node, p } from './testing/everything'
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

test('page settings that a file cannot keep are named', () => {
  const sides = { top: true, right: true, bottom: true, left: true }
  const border = { setting: 'box', style: 'single', sides, applyTo: 'all' }
  const cases: [settings: object, name: string, files: string[]][] = [
    [{ pageBorder: border }, 'حدود الصفحة', []],
    [{ pageBorder: { ...border, applyTo: 'exceptFirst' } }, 'حدود الصفحة', ['odt', 'rtf']],
    [{ pageBorder: { ...border, art: 'stars' } }, 'حدود الصفحة', ['odt', 'rtf']],
    [{ pageBorder: { ...border, style: 'triple' } }, 'حدود الصفحة', ['odt']],
    [{ vAlign: 'center' }, 'المحاذاة العمودية', ['odt', 'rtf']],
  ]
  for (const [settings, name, files] of cases) {
    const layout = { ...LAYOUT, pageBorder: null, ...settings } as typeof LAYOUT
    const named = ['docx', 'odt', 'rtf'].filter(extension =>
      lossesIn(extension, { ...EVERYTHING, layout }).lost.includes(name),
    )
    expect([settings, named]).toEqual([settings, files])
  }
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
