// Fonts that go along in a Word file: other computers lack those that come with this program, and would put others in
// their place, with other lines and pages. Whole faces, so that the text can be edited there.
import {
  type DrawingFace,
  drawingFace,
  faceFile,
  facesAtHand,
  type UsedFace,
} from '../../../../fonts/faceFiles'
import {
  type Archive,
  attribute,
  childrenNamed,
  elementsIn,
  elementXml,
  escapeXml,
  type PackageWriter,
  parseXml,
  partNamed,
  tag,
  XML_HEAD,
  type XmlElement,
} from '../../../../office'
import { sha1 } from '../../../../office/hashes'
import { readThemeFonts } from '../read/properties'
import { readStyles } from '../read/styles'
import { MAIN_PART, NAMESPACES, ROOT_ATTRIBUTES, wordType } from '../write/context'
import { usedFaces } from './usedFaces'

const TYPE = 'application/vnd.openxmlformats-officedocument.obfuscatedFont'
const TEXTS = /\/(header|footer|footnotes|endnotes)$/

/** In the order that Word's schema demands. */
const PLACES = ['embedRegular', 'embedBold', 'embedItalic', 'embedBoldItalic'] as const
type Place = (typeof PLACES)[number]

const placeOf = ({ bold, italic }: DrawingFace): Place => PLACES[(bold ? 1 : 0) + (italic ? 2 : 0)]

/**
 * Adds the faces that the text needs, that the program has as files, and that the file is still without. Fonts that another
 * program's file names without having them stay so: whoever sent it would get another look of text that nobody touched.
 */
export async function embedFonts(pack: PackageWriter, received?: Archive): Promise<void> {
  try {
    const fonts = await facesAtHand()
    if (!fonts.size) return
    const table = partOf(pack, 'fontTable') ?? 'word/fontTable.xml'
    const there = embeddedIn(pack.text(table) ?? '')
    const needed = new Map<string, DrawingFace>()
    const isLeftOut = (family: string) =>
      received !== undefined &&
      !PLACES.some(place => there.has(keyOf(family, place))) &&
      isNamedIn(received, family)
    for (const used of facesIn(pack)) {
      if (isLeftOut(used.family)) continue
      const font = fonts.get(used.family.toLowerCase())
      const drawing = font && drawingFace(font, used)
      const key = drawing && keyOf(drawing.family, placeOf(drawing))
      if (key && !there.has(key)) needed.set(key, drawing)
    }
    if (!needed.size) return
    const files = await Promise.all([...needed.values()].map(({ family, face }) => faceFile(family, face)))
    addFaces(pack, table, [...needed.values()], files)
  } catch (error) {
    console.warn('[fonts]', error) // the file is whole without them
  }
}

const keyOf = (family: string, place: string) => `${family.toLowerCase()} ${place}`

function partOf(pack: PackageWriter, kind: string): string | undefined {
  const found = pack.relationshipsOf(MAIN_PART).find(({ type }) => type.endsWith(`/${kind}`))
  return found && partNamed(MAIN_PART, found.target)
}

function embeddedIn(table: string): Set<string> {
  const fonts = table ? childrenNamed(parseXml(table), 'font') : []
  return new Set(
    fonts.flatMap(font =>
      PLACES.filter(place => childrenNamed(font, place).length).map(place =>
        keyOf(attribute(font, 'name'), place),
      ),
    ),
  )
}

const isNamedIn = (file: Archive, family: string) =>
  file.names.some(
    name => /^word\/(?!fontTable).+\.xml$/.test(name) && file.text(name)!.includes(quoted(family)),
  )

const quoted = (family: string) => `"${escapeXml(family)}"`

/** Only by a name that the file says: what stands in for a font here need not do so elsewhere. */
function facesIn(pack: PackageWriter): UsedFace[] {
  const [stylesXml, themeXml] = ['styles', 'theme'].map(kind => pack.text(partOf(pack, kind) ?? '') ?? '')
  const others = pack.relationshipsOf(MAIN_PART).filter(({ type }) => TEXTS.test(type))
  const texts = [MAIN_PART, ...others.map(({ target }) => partNamed(MAIN_PART, target))].map(
    part => pack.text(part) ?? '',
  )
  const theme = readThemeFonts(themeXml ? parseXml(themeXml) : undefined)
  const styles = readStyles(stylesXml ? parseXml(stylesXml) : undefined, theme)
  const isNamed = ({ family }: UsedFace) =>
    [stylesXml, themeXml, ...texts].some(xml => xml.includes(quoted(family)))
  return usedFaces(texts, styles, theme).filter(isNamed)
}

function addFaces(
  pack: PackageWriter,
  table: string,
  faces: readonly DrawingFace[],
  files: readonly Uint8Array[],
): void {
  if (!pack.has(table)) {
    pack.addXml(table, `<w:fonts ${ROOT_ATTRIBUTES}></w:fonts>`, wordType('fontTable'))
    pack.relate(MAIN_PART, 'fontTable', table.slice(table.lastIndexOf('/') + 1))
  }
  const elements = faces.map((drawing, i) => {
    const { family, face } = drawing
    const name = `${family.replaceAll(' ', '')}-${face.weight}${face.style === 'italic' ? 'i' : ''}`
    const { key, content } = obfuscated(files[i])
    const target = `fonts/${name}.odttf`
    pack.addPart(partNamed(table, target), content, TYPE)
    const id = pack.relate(table, 'font', target, { id: `rId${name}` })
    return { family, xml: `<w:${placeOf(drawing)} r:id="${id}" w:fontKey="${key}"/>` }
  })
  pack.rewrite(table, withEmbedded(pack.text(table)!, elements))
  const settings = partOf(pack, 'settings')
  const xml = settings && pack.text(settings)
  if (xml) pack.rewrite(settings, withSwitch(xml))
}

const OBFUSCATED = 32 // bytes, by a key of half that length

interface Obfuscated {
  key: string
  content: Uint8Array
}
const known = new WeakMap<Uint8Array, Obfuscated>()

function obfuscated(file: Uint8Array): Obfuscated {
  const font = known.get(file) ?? obfuscate(file)
  known.set(file, font)
  return font
}

/** The key follows from the font, so that the same document makes the same file. */
function obfuscate(file: Uint8Array): Obfuscated {
  const key = sha1(file).subarray(0, 16)
  const content = file.slice()
  for (let i = 0; i < OBFUSCATED; i++) content[i] ^= key[15 - (i % 16)]
  const digits = Array.from(key, byte => byte.toString(16).padStart(2, '0'))
    .join('')
    .toUpperCase()
  return { key: `{${digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')}}`, content }
}

function withEmbedded(table: string, faces: readonly { family: string; xml: string }[]): string {
  const root = parseXml(table)
  const fonts = [...elementsIn(root)]
  for (const { family, xml } of faces) {
    const isSame = (font: XmlElement) => attribute(font, 'name').toLowerCase() === family.toLowerCase()
    let font = fonts.find(isSame)
    if (!font) {
      font = parseXml(tag('w:font', { 'w:name': family }, '<w:pitch w:val="variable"/>'))
      fonts.push(font)
    }
    const place = ({ local }: XmlElement) => PLACES.indexOf(local as Place)
    font.children = [...elementsIn(font), parseXml(xml)].toSorted((a, b) => place(a) - place(b))
  }
  const attributes = { 'xmlns:r': NAMESPACES.r, ...root.attributes }
  return XML_HEAD + tag(root.name, attributes, fonts.map(elementXml).join(''))
}

/** What comes before the switch in Word's schema. */
const BEFORE_SWITCH =
  /<w:settings\b[^>]*>(\s*<w:(writeProtection|view|zoom|remove\w+|doNotDisplay\w+|display\w+Shape|print\w+)\b[^>]*\/>)*/

/** Makes Word keep the fonts when it saves the file. */
const withSwitch = (settings: string): string =>
  settings.includes('<w:embedTrueTypeFonts')
    ? settings
    : settings.replace(BEFORE_SWITCH, found => `${found}<w:embedTrueTypeFonts/>`)
