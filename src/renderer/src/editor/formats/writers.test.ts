import { expect, test } from 'vitest'
import { readSensitivity } from '../../lib/sensitivity'
import { openArchive } from '../../office'
import { lossesIn } from './losses'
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
  expect(lostIn('odt')).toEqual(['مرفق', 'تعقب التغييرات', 'عناصر التحكم'])
  expect(lostIn('txt')).toContain('الصور')
})

test('what other programs show otherwise is named where the document has it', () => {
  const table = (text: string) =>
    node('table', {}, node('tableRow', {}, node('tableCell', { textDir: 'up' }, p(text))))
  const differingIn = (extension: string, ...content: ReturnType<typeof node>[]) =>
    lossesIn(extension, { ...EVERYTHING, layout: LAYOUT, doc: { type: 'doc', content } }).differing
  expect(differingIn('docx', p('رسالة'), node('orderedList', {}, node('listItem', {}, p('بند'))))).toEqual([])
  expect(differingIn('docx', table('Turned'))).toEqual([])
  expect(differingIn('docx', table('مقلوب'))).toEqual(['اتجاه النص'])
  const picture = node('image', { posX: 10, posY: 10 })
  expect(differingIn('docx', p('يمين', picture))).toEqual(['مواضع الصور'])
  expect(differingIn('docx', p('Left', picture))).toEqual([])
  expect(differingIn('odt', p('يمين', picture))).toEqual([])
})
