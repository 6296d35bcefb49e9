// Fonts that go along in an OpenDocument file, as in Word files: other computers lack those that come with this program.
import { type DrawingFace, drawingFace, faceFile, facesAtHand, type UsedFace } from '../../../fonts/faceFiles'
import { type ArchiveEntry, tag } from '../../../office'

const ARABIC = /\p{Script=Arabic}/u
const LOOKS = /<style:text-properties ([^>]*)>/g
const TYPE = 'application/x-font-ttf'

/** Told by the looks that the file has: what one does not say is as in the first, which is that of all text. */
function usedFaces(styles: string, content: string): UsedFace[] {
  const faces = new Map<string, UsedFace>()
  // Holds the font of the first look for each name, by which later looks without a font are filled
  // in.
  const usual: Record<string, string> = {}
  // The font for complex scripts counts only where the content has Arabic letters; otherwise its
  // files would go along unused.
  const names = ['fo:font-family', ...(ARABIC.test(content) ? ['style:font-family-complex'] : [])]
  // The styles must come before the content, as the first look found sets what is usual.
  for (const [, look] of (styles + content).matchAll(LOOKS))
    for (const name of names) {
      const own = look.match(`${name}="'([^"]*)'"`)?.[1]
      usual[name] ??= own ?? ''
      const [bold, italic] = ['weight="bold"', 'style="italic"'].map(words =>
        look.includes(`fo:font-${words}`),
      )
      const face = { family: own ?? usual[name], bold, italic }
      // Objects are compared by identity, so the text of the face serves as the key and equal
      // looks are kept once.
      faces.set(JSON.stringify(face), face)
    }
  return [...faces.values()]
}

/**
 * Spaces are left out: an italic face of weight 400 in the family Some Sans becomes
 * Fonts/SomeSans-400i.ttf.
 */
const fileOf = ({ family, face }: DrawingFace) =>
  `Fonts/${family.replaceAll(' ', '')}-${face.weight}${face.style === 'italic' ? 'i' : ''}.ttf`

/**
 * Style and weight are those the look asks for, while the address names the face that serves it.
 */
function sourceXml(drawing: DrawingFace): string {
  const address = {
    'xlink:href': fileOf(drawing),
    'xlink:type': 'simple',
    'loext:font-style': drawing.italic ? 'italic' : 'normal',
    'loext:font-weight': drawing.bold ? 'bold' : 'normal',
  }
  const format = tag('svg:font-face-format', { 'svg:string': 'truetype' })
  return tag('svg:font-face-src', {}, tag('svg:font-face-uri', address, format))
}

/** The file's entries with the faces that its text needs. */
export async function withFonts(entries: readonly ArchiveEntry[]): Promise<ArchiveEntry[]> {
  const textOf = (name: string) => String(entries.find(entry => entry.name === name)?.content)
  try {
    const fonts = await facesAtHand()
    const needed = new Map<string, DrawingFace>()
    for (const used of usedFaces(textOf('styles.xml'), textOf('content.xml'))) {
      const font = fonts.get(used.family.toLowerCase())
      const drawing = font && drawingFace(font, used)
      // By file name, so a file that serves several looks is added once. Families that are not at
      // hand are passed over.
      if (drawing) needed.set(fileOf(drawing), drawing)
    }
    if (!needed.size) return [...entries]
    const faces = [...needed.values()]
    // The results keep the order of needed, which the last step relies on to pair names with
    // bytes. If one file can't be read, all are given up and the entries go back as they came.
    const files = await Promise.all(faces.map(({ family, face }) => faceFile(family, face)))
    // One declaration for a family, with all its faces inside, however many of them are used.
    const declarations = [...new Set(faces.map(({ family }) => family))].map(family =>
      tag(
        'style:font-face',
        { 'style:name': family, 'svg:font-family': family },
        faces
          .filter(face => face.family === family)
          .map(sourceXml)
          .join(''),
      ),
    )
    const listed = [...needed.keys()].map(name =>
      tag('manifest:file-entry', { 'manifest:full-path': name, 'manifest:media-type': TYPE }),
    )
    // For each entry, the text to look for and what goes in front of it. Font declarations have to
    // stand ahead of the styles in this format, and the list of files inside the manifest, before
    // its end.
    const added: Record<string, readonly [before: string, xml: string]> = {
      'styles.xml': ['<office:styles>', tag('office:font-face-decls', {}, declarations.join(''))],
      'META-INF/manifest.xml': ['</manifest:manifest>', listed.join('')],
    }
    const changed = entries.map(entry => {
      const [before, xml] = added[entry.name] ?? []
      // The replacement is a function because a dollar sign in a plain string would be read as a
      // pattern. The text searched for is put back after the addition.
      return before ? { ...entry, content: String(entry.content).replace(before, () => xml + before) } : entry
    })
    return [...changed, ...[...needed.keys()].map((name, i) => ({ name, content: files[i] }))]
  } catch (error) {
    console.warn('[fonts]', error) // the file is whole without them
    return [...entries]
  }
}
