/*
 * Checks which font faces a saved file takes along, for Word files made here, for received ones
 * that are changed, and for OpenDocument. The fetch of fonts is replaced, and each made-up font
 * file ends with the address it was asked for, so a face found in an archive can be traced to its
 * source. For Word files, embeddedIn follows the font table through its relationships, undoes the
 * key on each font and returns short strings that the tests compare in order.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import {
  attribute,
  childrenNamed,
  descendants,
  elementsIn,
  openArchive,
  parseXml,
  writeArchive,
} from '../../../../office'
import { DEFAULT_LAYOUT } from '../../../pageLayout/model'
import type { DocumentJson, NodeJson } from '../../../schema/json'
import { savedOdt } from '../../odt'
import { mark, node, p, text } from '../../testing/everything'
import { asItIs, changed, p as paragraph, replace, withPart, wordFile, words } from '../../testing/wordFile'
import { savedDocx } from '../original'

const face = (weight: number, style = 'normal') => ({ weight, style })
/**
 * Vazirmatn has no slanted faces here, so slanted text in it must make do with the upright ones,
 * while Amiri has all four.
 */
const FONTS = [
  { family: 'Vazirmatn', faces: [face(400), face(700)] },
  { family: 'Amiri', faces: [face(400), face(700), face(400, 'italic'), face(700, 'italic')] },
]
/** Each file says which one it is, past what the key hides. */
const fileOf = (address: string) => new TextEncoder().encode(`a font's first thirty-two bytes, ${address}`)

// The list of faces is answered with FONTS; any other address gets bytes that name it.
beforeAll(() => {
  vi.stubGlobal('fetch', async (address: string) =>
    address.endsWith('faces.json') ? Response.json(FONTS) : new Response(fileOf(address)),
  )
})
afterAll(() => void vi.unstubAllGlobals())

/** The faces of the font table, as any reader of the format comes to them. */
function embeddedIn(bytes: Uint8Array): string[] {
  const archive = openArchive(bytes)
  // A missing part is read as an empty element, so a file without fonts gives an empty list
  // instead of an error.
  const parsed = (name: string) => parseXml(archive.text(name) ?? '<none/>')
  const targets = new Map(
    elementsIn(parsed('word/_rels/fontTable.xml.rels')).map(one => [
      attribute(one, 'Id'),
      attribute(one, 'Target'),
    ]),
  )
  return childrenNamed(parsed('word/fontTable.xml'), 'font').flatMap(font =>
    elementsIn(font)
      .filter(({ local }) => local.startsWith('embed'))
      .map(one => {
        // The key's 32 hex digits make 16 bytes, which are used from last to first.
        const digits = attribute(one, 'fontKey').replace(/[{}-]/g, '').match(/../g)!.reverse()
        // The copy is what gets changed below; the archive's own bytes stay as they are.
        const file = archive.bytes(`word/${targets.get(attribute(one, 'id'))}`)!.slice()
        // The 16 key bytes are used twice, over the first 32 bytes. In a shorter file the writes
        // past its end have no effect.
        for (let i = 0; i < 32; i++) file[i] ^= Number.parseInt(digits[i % 16], 16)
        return `${attribute(font, 'name')} ${one.local} ${new TextDecoder().decode(file).split('/').at(-1)}`
      }),
  )
}

const save = async (...content: NodeJson[]) => {
  const doc = { type: 'doc', content } as DocumentJson
  return (await savedDocx({ doc, layout: DEFAULT_LAYOUT, title: '', toc: [] })).bytes
}
const amiri = mark('textStyle', { fontFamily: 'Amiri' })

// Arabic letters bring in the default font, and the heading adds its bold face. The slanted word
// adds nothing, as there is no slanted Vazirmatn. Latin letters count once they name a font of
// their own: Amiri comes in the one face they use.
test.each<[string, NodeJson[], string[]]>([
  ['no Arabic letters', [p('English only')], []],
  ['Arabic text', [p('نص')], ['Vazirmatn embedRegular 400.ttf']],
  [
    'a heading, slanted letters and a font of their own',
    [
      node('heading', { level: 1 }, text('عنوان')),
      p(text('مائل', mark('italic')), text('Latin', amiri, mark('bold'), mark('italic'))),
    ],
    ['Vazirmatn embedRegular 400.ttf', 'Vazirmatn embedBold 700.ttf', 'Amiri embedBoldItalic 700i.ttf'],
  ],
])('a file takes along the faces that draw it: %s', async (_name, content, faces) => {
  const bytes = await save(...content)
  expect(embeddedIn(bytes)).toEqual(faces)
  // The setting that tells Word of embedded fonts must be there exactly when a face is.
  expect(openArchive(bytes).text('word/settings.xml')!.includes('<w:embedTrueTypeFonts/>')).toBe(
    faces.length > 0,
  )
})

/** With a face of its own. */
function received(): Uint8Array {
  // The received file carries Amiri in bold alone, which leaves its regular face to be supplied
  // when a change needs it.
  const font =
    '<w:font w:name="Amiri"><w:embedBold r:id="rId1" w:fontKey="{00000000-0000-0000-0000-000000000000}"/></w:font>'
  const run = words('عقد إيجار قديم', '<w:rFonts w:cs="Amiri"/><w:bCs/>')
  const archive = openArchive(withPart(wordFile(paragraph(run), paragraph(words('Rent'))), 'fontTable', font))
  const link = 'Id="rId1" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/font"'
  return writeArchive([
    ...archive.names.map(name => ({ name, content: archive.bytes(name)! })),
    {
      name: 'word/_rels/fontTable.xml.rels',
      content: `<Relationships><Relationship ${link} Target="own.odttf"/></Relationships>`,
    },
    { name: 'word/own.odttf', content: 'as it came/own' },
  ])
}

/**
 * Puts an Arabic word in place of the second paragraph, "Rent", and leaves the sender's Arabic in
 * the first one untouched.
 */
const newWord = (family: string) => (doc: DocumentJson) => {
  doc.content[1].content = [text('إيجار', mark('textStyle', { fontFamily: family }))]
}

test('a received file keeps its own faces, and gets what it lacks once it is changed', async () => {
  const asItWas = await changed(received(), asItIs)
  expect(embeddedIn(asItWas.bytes)).toEqual(['Amiri embedBold own'])
  const { bytes } = await changed(received(), newWord('Vazirmatn'))
  expect(embeddedIn(bytes)).toEqual(['Amiri embedBold own', 'Vazirmatn embedRegular 400.ttf'])
  // The regular face is added to the font entry that is there already, ahead of the bold one,
  // which keeps the sender's file.
  const more = await changed(received(), newWord('Amiri'))
  expect(embeddedIn(more.bytes)).toEqual(['Amiri embedRegular 400.ttf', 'Amiri embedBold own'])
})

test('the text of a received file looks to its sender as it did, also in fonts that only this program has', async () => {
  const file = wordFile(paragraph(words('عقد قديم', '<w:rFonts w:cs="Amiri"/>')), paragraph(words('Rent')))
  // The changed word stands in Amiri, which the sender named but did not send along, so nothing is
  // embedded.
  const { bytes } = await changed(file, doc => replace(doc, 'قديم', 'جديد'))
  expect(openArchive(bytes).names.join()).not.toContain('fontTable')
  // A font that the change itself brings in is embedded, and Amiri still is not.
  const other = await changed(file, newWord('Vazirmatn'))
  expect(embeddedIn(other.bytes)).toEqual(['Vazirmatn embedRegular 400.ttf'])
})

test('an OpenDocument file takes them along too', async () => {
  const doc = { type: 'doc', content: [p('نص ', text('غامق', mark('bold')))] } as DocumentJson
  const { bytes } = await savedOdt({ doc, layout: DEFAULT_LAYOUT, title: '', toc: [] })
  const archive = openArchive(bytes)
  const styles = parseXml(archive.text('styles.xml')!)
  // Here the fonts are plain files in the archive with no key over them, so each can be read as
  // text by the address in the styles.
  const addresses = descendants(styles, 'font-face-uri').map(one => attribute(one, 'href'))
  expect(addresses).toEqual(['Fonts/Vazirmatn-400.ttf', 'Fonts/Vazirmatn-700.ttf'])
  for (const address of addresses) {
    // The last seven letters, such as "400.ttf", are the part shared with the address the font was
    // fetched from.
    expect(archive.text(address)).toContain(address.slice(-7))
    expect(archive.text('META-INF/manifest.xml')).toContain(`"${address}"`)
  }
  const latin = { type: 'doc', content: [p('English only')] } as DocumentJson
  const plain = await savedOdt({ doc: latin, layout: DEFAULT_LAYOUT, title: '', toc: [] })
  expect(openArchive(plain.bytes).names.join()).not.toContain('Fonts')
})
