// The font service of a page: which families can be used now, and how others come to be.
import { bridge, type DownloadedFont } from '../../../bridge'
import { FONT_PATH, fontFile, fontFolder } from '../../../common/fontFiles'
import { type CatalogFont, catalogFont } from './catalog'

/** Every Windows has these: they always count as usable. */
const WINDOWS_FONTS = [
  'Calibri',
  'Arial',
  'Times New Roman',
  'Cambria',
  'Georgia',
  'Verdana',
  'Tahoma',
  'Segoe UI',
  'Courier New',
  'Sakkal Majalla',
  'Traditional Arabic',
  'Simplified Arabic',
  'Arabic Typesetting',
  'Aptos',
]

export type FontState = 'here' | 'downloading' | 'failed' | 'cloud'

const keyOf = (family: string) => family.trim().toLowerCase()
const compareNames = new Intl.Collator().compare

// One set per page. Names are found by their lower case and shown as their owner writes them.
let system = new Map(WINDOWS_FONTS.map(name => [keyOf(name), name]))
const downloaded = new Map<string, DownloadedFont>()
const working = new Map<string, 'downloading' | 'failed'>()
const previewed = new Map<string, Promise<string | null>>()
const listeners = new Set<() => void>()
let version = 0
let sorted = [...system.values()].sort(compareNames)
let sheet: HTMLStyleElement | null = null

/** Reads what the computer and the program have. Called once per page; nobody needs to wait for it. */
export async function startFonts(): Promise<void> {
  styleSheet()
  bridge?.fonts.onAdded(async () => {
    await readDownloaded()
    changed()
  })
  await readDownloaded()
  changed()

  const installed = await asked(bridge?.fonts.system(), [])
  const names = Array.isArray(installed)
    ? installed.filter(name => typeof name === 'string' && name.trim())
    : []
  if (!names.length) return
  const found = new Map(names.map(name => [keyOf(name), name]))
  for (const name of WINDOWS_FONTS) {
    if (!found.has(keyOf(name))) found.set(keyOf(name), name)
  }
  system = found
  sortNames()
  changed()
}

/** The usable families, sorted. */
export function availableFonts(): string[] {
  return [...sorted]
}

/** Sorts when something changes, so that no list on screen waits for it. */
function sortNames(): void {
  const names = new Map(system)
  for (const [key, { family }] of downloaded) names.set(key, family)
  sorted = [...names.values()].sort(compareNames)
}

export function isAvailable(family: string): boolean {
  const key = keyOf(family)
  return system.has(key) || downloaded.has(key)
}

/** Such a family is known to the program's own pages alone. */
export function isOnlyDownloaded(family: string): boolean {
  const key = keyOf(family)
  return downloaded.has(key) && !system.has(key)
}

export function fontState(family: string): FontState {
  return isAvailable(family) ? 'here' : (working.get(keyOf(family)) ?? 'cloud')
}

/** Downloads a family of the catalogue when it is needed; true when text can be set in it afterwards. */
export async function ensureFont(family: string): Promise<boolean> {
  const key = keyOf(family)
  if (!key || isAvailable(key)) return true
  const font = catalogFont(key)
  if (!font || !bridge) return false

  if (working.get(key) !== 'downloading') {
    working.set(key, 'downloading')
    changed()
  }
  if ((await asked(bridge.fonts.download(font.f, font.v), false)) === true) await readDownloaded()
  const isHere = downloaded.has(key)
  if (isHere) working.delete(key)
  else working.set(key, 'failed')
  changed()
  if (isHere) await loadFace(font.f)
  return isHere
}

/** Fetches the regular face now, so that the first text drawn in it doesn't jump. */
async function loadFace(family: string): Promise<void> {
  try {
    await document.fonts.load(`16px '${family}'`)
  } catch (error) {
    // The face is described: the page asks for it again when text needs it.
    console.warn('[fonts]', family, error)
  }
}

/** Starts the downloads that a document's fonts need. One that failed is only tried again when it is picked. */
export function ensureFonts(families: Iterable<string>): void {
  for (const key of new Set([...families].map(keyOf))) {
    if (key && fontState(key) === 'cloud' && catalogFont(key)) void ensureFont(key)
  }
}

/** The name of a face that holds the letters of the family's own name, or null when there is none to be had. */
export function previewFont(font: CatalogFont): Promise<string | null> {
  const known = previewed.get(font.f)
  if (known) return known
  const job = loadPreview(font)
  previewed.set(font.f, job)
  return job
}

async function loadPreview({ f, v }: CatalogFont): Promise<string | null> {
  const bytes = await asked(bridge?.fonts.preview(f, v), null)
  if (!bytes) return null
  const name = `qv-preview-${f}`
  try {
    const face = new FontFace(name, bytes as Uint8Array<ArrayBuffer>)
    document.fonts.add(await face.load())
    return name
  } catch {
    return null // not a font: the list shows the name in its own letters
  }
}

export function subscribeFonts(listener: () => void): () => void {
  listeners.add(listener)
  return () => {
    listeners.delete(listener)
  }
}

/** A number that grows with every change. */
export function fontsVersion(): number {
  return version
}

function changed(): void {
  version++
  for (const listener of [...listeners]) listener()
}

/** What the host answers; the fallback when it fails or isn't there. */
async function asked<Answer>(request: Promise<Answer> | undefined, fallback: Answer): Promise<Answer> {
  try {
    return (await request) ?? fallback
  } catch (error) {
    console.warn('[fonts]', error)
    return fallback
  }
}

async function readDownloaded(): Promise<void> {
  const fonts = await asked(bridge?.fonts.downloaded(), [])
  for (const font of cleanDownloaded(fonts)) {
    const key = keyOf(font.family)
    if (downloaded.has(key)) continue
    downloaded.set(key, font)
    working.delete(key)
    styleSheet()?.append(describe(font))
  }
  sortNames()
}

/** The list comes from a file on disk, and its names go into a style sheet. */
function cleanDownloaded(value: unknown): DownloadedFont[] {
  if (!Array.isArray(value)) return []
  return value.flatMap(font => {
    if (typeof font?.family !== 'string' || !/^[A-Za-z0-9][A-Za-z0-9 ]{0,79}$/.test(font.family)) return []
    const faces = (Array.isArray(font.faces) ? font.faces : []).flatMap((face: any) => {
      const style = face?.style === 'italic' ? ('italic' as const) : ('normal' as const)
      return Number.isInteger(face?.weight) ? [{ weight: face.weight as number, style }] : []
    })
    return faces.length ? [{ family: font.family, faces }] : []
  })
}

/** Rules that only name the files: the page fetches a face when text first uses it. */
function describe({ family, faces }: DownloadedFont): string {
  const folder = `${FONT_PATH}${fontFolder(family)}`
  const rules = faces.map(face => {
    return (
      `@font-face { font-family: '${family}'; src: url('${folder}/${fontFile(face)}') format('truetype');` +
      ` font-weight: ${face.weight}; font-style: ${face.style} }\n`
    )
  })
  return rules.join('')
}

function styleSheet(): HTMLStyleElement | null {
  if (typeof document === 'undefined') return null
  if (!sheet) {
    sheet = document.createElement('style')
    sheet.dataset.fonts = 'downloaded'
  }
  if (!sheet.isConnected) document.head.append(sheet)
  return sheet
}
