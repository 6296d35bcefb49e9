import { expect, test } from 'vitest'
import { readSensitivity } from '../../lib/sensitivity'
import { openArchive } from '../../office'
import { lostIn } from './losses'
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
  expect(lostIn('dodo', input)).toEqual([])
  expect(lostIn('docx', EVERYTHING)).toEqual([])
  expect(lostIn('docx', input)).toEqual(['مرفق'])
  expect(lostIn('odt', input)).toEqual(['مرفق', 'تعقب التغييرات', 'عناصر التحكم'])
  expect(lostIn('txt', input)).toContain('الصور')
})
