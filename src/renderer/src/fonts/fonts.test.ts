// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { DownloadedFont } from '../../../bridge'

type Fonts = typeof import('.')

const OPEN_SANS: DownloadedFont = {
  family: 'Open Sans',
  faces: [
    { weight: 400, style: 'normal' },
    { weight: 700, style: 'italic' },
  ],
}

/** A host that all pages share: what one downloads, every other is told of. */
function makeHost() {
  const added = new Set<(family: string) => void>()
  const host = {
    onDisk: [] as DownloadedFont[],
    installed: [] as string[],
    download: async (family: string, _variants: string[]): Promise<boolean> => {
      host.onDisk.push({ ...OPEN_SANS, family })
      for (const tell of added) tell(family)
      return true
    },
  }
  const fonts = {
    downloaded: vi.fn(async () => structuredClone(host.onDisk)),
    download: vi.fn((family: string, variants: string[]) => host.download(family, variants)),
    preview: vi.fn(async () => null),
    system: vi.fn(async () => host.installed),
    onAdded: (listener: (family: string) => void) => {
      added.add(listener)
      return () => added.delete(listener)
    },
  }
  return { host, fonts }
}

async function openPage(fonts?: unknown): Promise<Fonts> {
  vi.stubGlobal('quorvel', fonts && { fonts })
  vi.resetModules()
  const page = await import('.')
  await page.startFonts()
  return page
}

beforeEach(() => {
  localStorage.clear()
  document.head.replaceChildren()
  Object.defineProperty(document, 'fonts', { value: { load: async () => [] }, configurable: true })
})
afterEach(() => vi.unstubAllGlobals())

test('a font downloaded in one window is there in the other', async () => {
  const { fonts } = makeHost()
  const [one, other] = [await openPage(fonts), await openPage(fonts)]
  const heard = vi.fn()
  other.subscribeFonts(heard)

  expect(await one.ensureFont(' open sans ')).toBe(true)
  expect(fonts.download).toHaveBeenCalledWith('Open Sans', expect.arrayContaining(['400', '400i']))
  await vi.waitFor(() => expect(other.fontState('Open Sans')).toBe('here'))
  expect(heard).toHaveBeenCalled()
  expect(other.availableFonts()).toContain('Open Sans')

  const rules = [...document.querySelectorAll('style[data-fonts="downloaded"]')].map(
    style => style.textContent,
  )
  expect(rules).toHaveLength(2)
  for (const text of rules) {
    expect(text!.match(/@font-face/g)).toHaveLength(2)
    expect(text).toContain('Open_Sans/700i.ttf')
  }
})

test.each<[string, () => Promise<any>]>([
  ['refuses', async () => false],
  ['is out of reach', () => Promise.reject(new Error('offline'))],
  ['says yes and has nothing', async () => true],
  ['answers rubbish', async () => ({ ok: 1 })],
])('when the service %s, the family has failed until it is picked again', async (_name, download) => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const { host, fonts } = makeHost()
  const works = host.download
  host.download = download
  const page = await openPage(fonts)
  expect(await page.ensureFont('Open Sans')).toBe(false)
  expect(page.fontState('open sans')).toBe('failed')

  page.ensureFonts(['Open Sans', 'Calibri', 'no such font', ' '])
  expect(fonts.download).toHaveBeenCalledTimes(1)
  host.download = works
  const again = page.ensureFont('Open Sans')
  expect(page.fontState('Open Sans')).toBe('downloading')
  expect(await again).toBe(true)
})

test('installed names stand as the computer writes them, and foreign records stay out of the style sheet', async () => {
  const { host, fonts } = makeHost()
  host.installed = ['ARIAL', 'Zapf']
  host.onDisk = [{ ...OPEN_SANS, family: "x'; } body { color: red" }, null as any, { family: 'Lato' } as any]
  const page = await openPage(fonts)
  const names = page.availableFonts()
  expect(names).toContain('ARIAL')
  expect(names).not.toContain('Arial')
  expect(names).toHaveLength(15)
  expect(document.head.textContent).toBe('')
})

test('a page without the host has the Windows fonts and downloads nothing', async () => {
  const page = await openPage()
  expect(page.availableFonts()).toHaveLength(14)
  expect(await page.ensureFont('Open Sans')).toBe(false)
  expect(page.fontState('Open Sans')).toBe('cloud')
  expect([await page.ensureFont(' '), await page.ensureFont('Calibri')]).toEqual([true, true])
  expect(await page.previewFont(page.catalogFont('inter')!)).toBe(null)
})

test('two asks for one preview make one request', async () => {
  const { fonts } = makeHost()
  const page = await openPage(fonts)
  const inter = page.catalogFont(' inter ')!
  expect(await Promise.all([page.previewFont(inter), page.previewFont(inter)])).toEqual([null, null])
  expect(fonts.preview).toHaveBeenCalledTimes(1)
})

test('recent fonts: eight at most, the latest first, one entry whatever the case', async () => {
  const page = await openPage()
  for (const name of ['arial', 'B', 'C', 'D', 'E', 'F', 'G', 'H', 'Arial', 'I']) page.rememberFont(name)
  expect(page.recentFonts()).toEqual(['I', 'Arial', 'H', 'G', 'F', 'E', 'D', 'C'])
  for (const [saved, read] of [
    ['["a", 1, null, "b"]', ['a', 'b']],
    ['{}', []],
    ['oops', []],
  ] as const) {
    localStorage.setItem('quorvel.recentFonts', saved)
    expect(page.recentFonts()).toEqual(read)
  }
})
