// A document that was begun here and saved by another program since, which keeps the theme and puts in its own name.
import { expect, test } from 'vitest'
import { openArchive, writeArchive } from '../../../../office'
import type { DocumentJson, NodeJson } from '../../../schema'
import { EVERYTHING } from '../../testing/everything'
import { changed, replace } from '../../testing/wordFile'
import { readDocx } from '../read'
import { docxBytes } from '../write'

const NUMBER =
  '<w:r><w:fldChar w:fldCharType="begin"/></w:r><w:r><w:instrText> REF _Ref7 \\r \\h </w:instrText></w:r><w:r><w:fldChar w:fldCharType="separate"/></w:r><w:r><w:t>2.1</w:t></w:r><w:r><w:fldChar w:fldCharType="end"/></w:r>'
const SHAPE = '<w:r><w:pict><v:oval style="width:9pt;height:9pt"/></w:pict></w:r>'

/** With a reference to a clause's number, and a shape. */
function resaved(file: Uint8Array): Uint8Array {
  const archive = openArchive(file)
  const content = (name: string) => {
    if (name === 'docProps/app.xml') return archive.text(name)!.replace('Quorvel<', 'LibreOffice/25.2<')
    if (name !== 'word/document.xml') return archive.bytes(name)!
    return archive.text(name)!.replace(/<w:sectPr(?!.*<w:sectPr)/s, `<w:p>${NUMBER}${SHAPE}</w:p>$&`)
  }
  return writeArchive(archive.names.map(name => ({ name, content: content(name) })))
}

const typesIn = ({ type, attrs, content = [] }: NodeJson): string[] => [
  `${type} ${attrs?.tableStyle ?? attrs?.title ?? ''}`,
  ...content.flatMap(typesIn),
]

test('it keeps what the other program put in, and its code, controls, fields and looks of tables are those of here', async () => {
  const file = docxBytes(EVERYTHING)
  const [own, other] = await Promise.all([file, resaved(file)].map(one => readDocx(one)))
  expect([own, other].map(({ carried }) => Boolean(carried?.original))).toEqual([false, true])
  expect(typesIn(other.content)).toEqual([...typesIn(own.content), 'paragraph ', 'text '])
})

test('its headers look on the pages as they do in the file', async () => {
  const layout = { ...EVERYTHING.layout, header: 'Agreement' }
  const { carried } = await readDocx(resaved(docxBytes({ ...EVERYTHING, layout })))
  expect(JSON.stringify(carried!.anchors)).toMatch(/Agreement[^{]*"marks":[^\]]*#5E6B78/)
})

test.each(['نص عربي', 'الفصل', 'Second page', 'Value', 'داخل القسم'])(
  'changing "%s" in it leaves the rest',
  async words => {
    const { xml } = await changed(resaved(docxBytes(EVERYTHING)), (doc: DocumentJson) =>
      replace(doc, words, 'جديد'),
    )
    expect(xml).toContain('جديد')
    expect(xml).toContain(NUMBER + SHAPE)
  },
)
