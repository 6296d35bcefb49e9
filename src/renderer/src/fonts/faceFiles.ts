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
