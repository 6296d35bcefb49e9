// Lists made from the text, in another program's file.
import { expect, test } from 'vitest'
import { type GeneratedTableSpec, row, tableSpecOf, titleRow } from '../../../references/model/tables'
import type { NodeJson } from '../../../schema/json'
import { textOf } from '../../cssTerms'
import { CLAUSE, changed, p, TABLE, wordFile, words } from '../../testing/wordFile'
import { readDocx } from '../read'

const SPEC: GeneratedTableSpec = { id: 'abcd1234', kind: 'bibliography', title: '' }
const entry = (text: string, gen = JSON.stringify(SPEC)) => row(gen, [{ text }])
const kinds = (nodes: readonly NodeJson[]) =>
  nodes.map(node => `${tableSpecOf(node.attrs ?? {})?.kind ?? ''}: ${textOf(node)}`)
const fieldsIn = (xml: string) =>
  [...xml.matchAll(/fldCharType="(\w+)"|<w:t [^>]*>(\[\d\])/g)].map(([, mark, number]) => mark ?? number)

test('a new bibliography is one field around all its entries, and so it is with others in it', async () => {
  const text = p(words('Palms tolerate salt.'))
  const file = wordFile(CLAUSE, text, p(words('References')), TABLE, p(words('Signed')))
  const first = await changed(file, ({ content }) =>
    content.splice(3, 0, titleRow(JSON.stringify(SPEC), 'Sources'), entry('[1] Hart'), entry('[2] Weber')),
  )
  expect(fieldsIn(first.xml)).toEqual(['begin', 'separate', '[1]', '[2]', 'end'])
  const { content } = await readDocx(first.bytes)
  expect(kinds(content.content).slice(3, 6)).toEqual([
    ': Sources',
    'bibliography: [1] Hart',
    'bibliography: [2] Weber',
  ])

  const second = await changed(first.bytes, ({ content }) => {
    const { gen } = content[4].attrs!
    content.splice(4, 2, entry('[1] Khalil', gen), entry('[2] Hart', gen), entry('[3] Weber', gen))
  })
  expect(fieldsIn(second.xml)).toEqual(['begin', 'separate', '[1]', '[2]', '[3]', 'end'])
  for (const block of [CLAUSE, text, TABLE]) expect(second.xml).toContain(block)

  const last = await changed(second.bytes, ({ content }) => content.splice(4, 3))
  expect(fieldsIn(last.xml)).toEqual([])
  expect(last.xml).toContain(TABLE)
})

test('what a file holds as text, and the document otherwise, is written into a received file too', async () => {
  const day = { type: 'docField', attrs: { kind: 'date', format: 'en-long', cached: 'March 4, 2025' } }
  const added: NodeJson[] = [
    { type: 'tableOfContents', attrs: { title: 'Contents', levels: 3 } },
    { type: 'heading', attrs: { level: 1 }, content: [{ type: 'text', text: 'Palms' }] },
    {
      type: 'taskList',
      content: [{ type: 'taskItem', attrs: { checked: true }, content: [row('', [day])] }],
    },
  ]
  const toc = [{ level: 1, text: 'Palms', page: 1 }]
  for (const blocks of [added, added.slice(0, 1)]) {
    const headings = blocks === added ? toc : []
    const { xml, bytes } = await changed(
      wordFile(CLAUSE, TABLE),
      ({ content }) => content.splice(1, 0, ...blocks),
      {},
      [],
      headings,
    )
    expect(xml).toContain(CLAUSE)
    const { content } = await readDocx(bytes)
    expect(content.content.map(textOf).join()).toContain('Contents')
  }
})
