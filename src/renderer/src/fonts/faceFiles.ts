// The files of fonts, for documents that take them along: those that come with the program and downloaded ones.
import type { DownloadedFont, FontFace } from '../../../bridge'
import { FACES_FILE, FONT_PATH, fontFile, fontFolder } from '../../../common/fontFiles'

async function asked(file: string): Promise<Response> {
  const response = await fetch(FONT_PATH + file)
  if (!response.ok) throw new Error(`${file}: ${response.status}`)
  return response
}

/** The faces of each family that the host has, by its lower-case name; none where there is no host. */
export async function facesAtHand(): Promise<ReadonlyMap<string, DownloadedFont>> {
  try {
    const fonts: DownloadedFont[] = await (await asked(FACES_FILE)).json()
    return new Map(fonts.map(font => [font.family.toLowerCase(), font]))
  } catch {
    return new Map()
  }
}

/** What text asks for. */
export interface UsedFace {
  family: string
  bold: boolean
  italic: boolean
}

/** What draws it: a family without an italic or a bold face has its other ones slanted or thickened, here and elsewhere. */
export interface DrawingFace extends UsedFace {
  face: FontFace
}

export function drawingFace({ family, faces }: DownloadedFont, used: UsedFace): DrawingFace | undefined {
  const italic = used.italic && faces.some(({ style }) => style === 'italic')
  const ofStyle = faces.filter(({ style }) => (style === 'italic') === italic)
  const [first, ...others] = (ofStyle.length ? ofStyle : faces).toSorted((a, b) => a.weight - b.weight)
  if (!first) return undefined
  const heavy = used.bold ? others.at(-1) : undefined
  return { family, bold: heavy !== undefined, italic, face: heavy ?? first }
}

/** Read once: whoever saves often is not to wait for them each time. */
const files = new Map<string, Promise<Uint8Array>>()

export function faceFile(family: string, face: FontFace): Promise<Uint8Array> {
  const name = `${fontFolder(family)}/${fontFile(face)}`
  let file = files.get(name)
  if (!file) {
    file = asked(name).then(async response => new Uint8Array(await response.arrayBuffer()))
    file.catch(() => files.delete(name))
    files.set(name, file)
  }
  return file
}
