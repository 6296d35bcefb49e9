// Files as LibreOffice hands them back. What it makes of each thing itself, `tests/files/returned.test.ts` asks it.
import { expect, test } from 'vitest'
import { openArchive, writeArchive } from '../../../../office'
import type { NodeJson } from '../../../schema'
import { EVERYTHING, node, p } from '../../testing/everything'
import { savedDocx } from '../original'
import { readDocx } from '../read'

const rule = (value: string) =>
  // biome-ignore lint/suspicious/noThenProperty: the attribute's name in stored documents
  node('mergeIf', { field: 'Total', op: 'greater', value, then: 'y', otherwise: 'n' })
const control = (attrs: object) => node('contentControl', { title: 'Box', tag: 'b', ...attrs })

async function returned(content: NodeJson, change: (xml: string) => string, by = 'LibreOffice/7.4') {
  const { bytes } = await savedDocx({ ...EVERYTHING, doc: { type: 'doc', content: [content, p('end')] } })
  const archive = openArchive(bytes)
  const now = (name: string) => {
    if (name === 'docProps/app.xml') return archive.text(name)!.replace('Quorvel<', `${by}<`)
    return name === 'word/document.xml' ? change(archive.text(name)!) : archive.bytes(name)!
  }
  const file = writeArchive(archive.names.map(name => ({ name, content: now(name) })))
  return (await readDocx(file)).content.content[0].content ?? []
}

const shown = (nodes: readonly NodeJson[]) =>
  nodes.map(({ type, text, attrs }) => text ?? `${type} ${attrs?.title ?? ''}${attrs?.value}`)

const FIELD = /<w:r><w:fldChar w:fldCharType="begin"\/>.*"end"\/><\/w:r>/
const EMPTY_FIELD =
  '<w:r><w:fldChar w:fldCharType="begin"/></w:r><w:r><w:instrText> IF  "" ""</w:instrText></w:r><w:r><w:fldChar w:fldCharType="end"/></w:r>'
const MARKED = /<w:bookmarkStart[^>]*_Qv1_.*?<w:bookmarkEnd[^>]*>/

test.each<[string, NodeJson, (xml: string) => string, string[]]>([
  [
    'a rule has its code again',
    p('a ', rule('5')),
    xml => xml.replace(FIELD, EMPTY_FIELD),
    ['a ', 'mergeIf 5'],
  ],
  ['one that was deleted there stays away', p('a ', rule('5')), xml => xml.replace(FIELD, ''), ['a ']],
  [
    'a copy is one, too',
    p(rule('5')),
    xml => {
      const copyOf = (one: string) => one.replace('_Qv1_', '_Qv1__Copy_1').replace(/w:id="\d+"/g, 'w:id="77"')
      const between = '<w:r><w:t>b</w:t></w:r>'
      return xml.replace(FIELD, EMPTY_FIELD).replace(MARKED, one => one + between + copyOf(one))
    },
    ['mergeIf 5', 'b', 'mergeIf 5'],
  ],
  [
    'a control has its name again, around what was written in it',
    p(control({ kind: 'text', value: 'old' })),
    xml => xml.replace(/<w:alias.*?<w:id[^>]*>/, '').replace('old', 'new'),
    ['contentControl Boxnew'],
  ],
  [
    'an answer is one, however often it stands there',
    p(control({ kind: 'text', value: '5' })),
    xml => xml.replace(/<w:sdt>.*<\/w:sdt>/, field => field + field.replace('5<', '55<') + field),
    ['contentControl Box5'],
  ],
  [
    'a prompt that nobody wrote over still waits',
    p(control({ kind: 'text', placeholder: 'Write here' })),
    xml => xml.replace('<w:showingPlcHdr/>', ''),
    ['contentControl Box'],
  ],
  [
    'a box that was ticked there is',
    p(control({ kind: 'checkbox' })),
    xml => xml.replace(/<w:alias.*?<w:id[^>]*>/, '').replace('checked w14:val="0"', 'checked w14:val="1"'),
    ['contentControl Boxtrue'],
  ],
])('%s', async (_name, content, change, expected) => {
  expect(shown(await returned(content, change))).toEqual(expected)
})

test('what another program has changed holds', async () => {
  const content = await returned(
    p(rule('5')),
    xml => xml.replaceAll('"5"', '"6"').replaceAll('&quot;5', '&quot;6'),
    'Word',
  )
  expect(shown(content)).toEqual(['mergeIf 6'])
})

test('LibreOffice has the result of a total that Word has counted, and counts whole numbers itself', async () => {
  const total = (result: string) =>
    node(
      'table',
      {},
      node('tableRow', {}, node('tableCell', { formula: `=SUM(ABOVE)||${result}` }, p(result))),
    )
  const doc = { type: 'doc' as const, content: [total('1,250.00'), total('12'), p('end')] }
  const archive = openArchive((await savedDocx({ ...EVERYTHING, doc })).bytes)
  const ofWord: Record<string, string> = {
    'docProps/app.xml': archive.text('docProps/app.xml')!.replace('Quorvel<', 'Microsoft Office Word<'),
    'word/document.xml': archive
      .text('word/document.xml')!
      .replace(
        /<mc:AlternateContent>.*?<mc:Choice [^>]*>(.*?)<\/mc:Choice>.*?<\/mc:AlternateContent>/gs,
        '$1',
      ),
  }
  const file = writeArchive(
    archive.names.map(name => ({ name, content: ofWord[name] ?? archive.bytes(name)! })),
  )
  const { content, layout, carried } = await readDocx(file)
  content.content.push(p('more'))
  const saved = await savedDocx({
    ...EVERYTHING,
    doc: content,
    layout: { ...EVERYTHING.layout, ...layout },
    carried,
  })
  const xml = openArchive(saved.bytes).text('word/document.xml')!
  expect(saved.isOriginal).toBe(true)
  expect(xml.match(/<mc:Fallback>.*?<\/mc:Fallback>/gs)).toEqual([expect.stringContaining('1,250.00')])
  expect(xml.match(/=SUM\(ABOVE\)/g)).toHaveLength(2)
})

test('answers are such again, also one that was given there', async () => {
  const [thread] = EVERYTHING.comments!
  const content = [p({ type: 'text', text: 'word', marks: [{ type: 'comment', attrs: { id: thread.id } }] })]
  const { bytes } = await savedDocx({ ...EVERYTHING, comments: [thread], doc: { type: 'doc', content } })
  const archive = openArchive(bytes)
  const changes: Record<string, (xml: string) => string> = {
    'docProps/app.xml': xml => xml.replace('Quorvel<', 'LibreOffice/7.4<'),
    'word/commentsExtended.xml': xml => xml.replaceAll(/<w15:commentEx [^>]*>/g, ''),
    'word/comments.xml': xml =>
      xml.replace(
        '</w:comments>',
        '<w:comment w:id="7" w:author="Sami"><w:p><w:r><w:t>Done</w:t></w:r></w:p></w:comment>$&',
      ),
    'word/document.xml': xml =>
      xml.replace(/(.*)<w:commentReference[^>]*><\/w:r>/s, '$&<w:r><w:commentReference w:id="7"/></w:r>'),
  }
  const file = writeArchive(
    archive.names.map(name => ({
      name,
      content: changes[name]?.(archive.text(name)!) ?? archive.bytes(name)!,
    })),
  )
  const { comments } = await readDocx(file)
  expect(comments!.map(({ author, replies }) => [author, ...replies.map(reply => reply.author)])).toEqual([
    ['ليلى', 'Omar', 'Sami'],
  ])
})
