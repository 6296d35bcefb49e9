// Web fonts: asks the service which files hold a family's faces, and fetches them.
import type { FontFace } from '../../bridge'

const CSS_API = process.env.QUORVEL_FONTS_URL || 'https://fonts.googleapis.com/css2'
/** The one place that font files may come from. */
const FILES = new URL(process.env.QUORVEL_FONT_FILES_URL || 'https://fonts.gstatic.com').origin

// The service then lists whole TrueType files, one for each face.
const HEADERS = { 'User-Agent': 'Quorvel' }
const TIMEOUT_MS = 60_000
const SMALLEST_BYTES = 12
const FIRST_BYTES = new Set(['00010000', '74727565', '4f54544f']) // TrueType, "true", "OTTO"

export interface FaceFile extends FontFace {
  address: string
}

/** With a text, the files hold only its letters. */
export async function faceUrls(
  family: string,
  faces: readonly FontFace[],
  text?: string,
): Promise<FaceFile[]> {
  const axes = faces
    .map(({ weight, style }) => ({ weight, italic: style === 'italic' ? 1 : 0 }))
    .sort((a, b) => a.italic - b.italic || a.weight - b.weight)
    .map(({ weight, italic }) => `${italic},${weight}`)
  const query = `family=${family.replaceAll(' ', '+')}:ital,wght@${axes.join(';')}`
  const letters = text ? `&text=${encodeURIComponent(text)}` : ''
  const answer = await get(`${CSS_API}?${query}${letters}`)
  if (!answer.ok) throw new Error(`fonts ${answer.status}`)
  return filesIn(await answer.text())
}

/** The first file of each face that a style sheet describes. */
function filesIn(sheet: string): FaceFile[] {
  const files = new Map<string, FaceFile>()
  for (const rule of sheet.split('@font-face').slice(1)) {
    const address = [...rule.matchAll(/url\(\s*['"]?([^)'"\s]+)/g)]
      .map(([, found]) => found!)
      .find(found => URL.canParse(found) && new URL(found).origin === FILES)
    const weight = Number(/font-weight:\s*(\d+)/.exec(rule)?.[1] ?? 400)
    const style = /font-style:\s*italic/.test(rule) ? 'italic' : 'normal'
    const name = `${weight} ${style}`
    if (address && !files.has(name)) files.set(name, { weight, style, address })
  }
  return [...files.values()]
}

export async function fetchFont(address: string, maxBytes: number): Promise<Buffer> {
  const answer = await get(address)
  if (!answer.ok) throw new Error(`font file ${answer.status}`)
  const parts: Uint8Array[] = []
  let size = 0
  for await (const part of answer.body ?? []) {
    size += part.length
    if (size > maxBytes) throw new Error('font file size')
    parts.push(part)
  }
  if (size < SMALLEST_BYTES) throw new Error('font file size')
  const font = Buffer.concat(parts)
  // A network that wants a sign-in first answers everything with its own page.
  if (!FIRST_BYTES.has(font.toString('hex', 0, 4))) throw new Error('not a font file')
  return font
}

const get = (address: string) => fetch(address, { headers: HEADERS, signal: AbortSignal.timeout(TIMEOUT_MS) })
