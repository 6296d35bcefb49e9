// PDFs opened, changed and saved in a real browser, and compared as poppler draws them.

import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { FONT_SETTINGS } from '../../src/main/fonts/index'
import { HiddenBrowser } from '../../src/shell/hidden'
import { findBrowser } from '../../src/shell/places'
import { clearAway } from '../clearAway'
import { openSourcePage } from '../drawing/page'
import { run } from '../outside'
import type { Opened, WordEdit } from './page'

/**
 * Checks that changing one word in a PDF leaves the rest of its pages looking as before.
 * startBench joins a page that runs the editing module with a hidden browser that prints, and both
 * work out of one temporary folder. tryFile sends a file through that bench, has poppler draw the
 * original and the saved copy, and counts the pixels that differ outside the edited line. The
 * module in the page holds the opened file between calls, so open comes before editWord, and save
 * last.
 */
const MODULE = 'tests/pdf/page.ts'
export const FILES = resolve(import.meta.dirname, '../../../shared/files/pdf')

export interface PdfBench {
  folder: string
  call: <Result>(name: string, ...args: unknown[]) => Promise<Result>
  open: (path: string, password?: string) => Promise<Opened>
  /** Saves the pending edits into the folder and answers the new file's path. */
  save: (name: string) => Promise<{ path: string; covered: number[] }>
  /** Makes a PDF of a page of its own. */
  print: (html: string, path: string, width?: number, height?: number) => Promise<void>
  reload: () => Promise<void>
  close: () => Promise<void>
}

export async function startBench(): Promise<PdfBench> {
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-pdf-'))
  const source = await openSourcePage(MODULE)
  const hidden = new HiddenBrowser({
    program: findBrowser()!,
    profile: join(folder, 'profile'),
    language: 'ar',
    hosts: {},
    fonts: FONT_SETTINGS,
  })
  const { page } = source
  // The rest of the path is looked up in the installed package: /pdf-data/a/b is answered from
  // pdfjs-dist/a/b.
  await page.route(
    url => url.pathname.startsWith('/pdf-data/'),
    route => {
      const path = resolve(
        import.meta.dirname,
        '../../node_modules/pdfjs-dist',
        route.request().url().split('/pdf-data/')[1]!,
      )
      return route.fulfill({ path })
    },
  )
  // The whole query is one encoded path. A question mark inside it arrives as %3F, so the split
  // cannot cut the path short.
  await page.route('**/test-file?*', route =>
    route.fulfill({ path: decodeURIComponent(route.request().url().split('?')[1]!) }),
  )
  // Results cross into the page as serialized values, so the PDF travels as base64 text.
  await page.exposeFunction('printOverlay', async (html: string, width: number, height: number) =>
    (await hidden.print(html, width, height)).toString('base64'),
  )
  const call: PdfBench['call'] = (name, ...args) => source.call(MODULE, name, ...args)
  return {
    folder,
    call,
    open: (path, password) => call('open', `/test-file?${encodeURIComponent(path)}`, password),
    // A name used before is overwritten, as tryFile does with saved.pdf.
    save: async name => {
      const { bytes, covered } = await call<{ bytes: string; covered: number[] }>('save')
      const path = join(folder, name)
      writeFileSync(path, Buffer.from(bytes, 'base64'))
      return { path, covered }
    },
    print: async (html, path, width = 420, height = 300) =>
      writeFileSync(path, await hidden.print(html, width, height)),
    reload: async () => {
      await page.reload()
    },
    // The folder goes last because it holds the hidden browser's profile, which is in use until
    // quit.
    close: async () => {
      await source.close()
      await hidden.quit()
      clearAway(folder)
    },
  }
}

/**
 * One byte a pixel, row after row from the top: the pixel at x, y is gray[y * width + x].
 */
export interface Drawing {
  width: number
  height: number
  gray: Uint8Array
}

/** Pages drawn by poppler, one pixel for a point. */
export async function drawPages(path: string, first = 1, last = 0, dpi = 72): Promise<Drawing[]> {
  // Pages count from 1, and a last of 0 leaves out -l, so drawing runs to the end of the file.
  const range = ['-f', String(first), ...(last ? ['-l', String(last)] : [])]
  const out = mkdtempSync(join(tmpdir(), 'quorvel-ppm-'))
  try {
    const options = ['-gray', '-cropbox', '-r', String(dpi), ...range, path, join(out, 'p')]
    await run('pdftoppm', options, { timeout: 60_000, maxBuffer: 1 << 26 }).catch(error => {
      if (error.killed) throw error // complaints about damaged files are no failure
    })
    // pdftoppm pads page numbers with zeros to equal length, so sorting by name gives page order.
    return readdirSync(out)
      .sort()
      .map(name => readPgm(readFileSync(join(out, name))))
  } finally {
    rmSync(out, { recursive: true, force: true })
  }
}

/**
 * latin1 gives one character for each byte, so the length of the matched header is also the offset
 * of the pixels: "P5 420 300 255 " is 15 long. Just one whitespace follows 255, as a further one
 * would already be a pixel. gray is a view into data, not a copy.
 */
function readPgm(data: Buffer): Drawing {
  const head = /^P5\s+(\d+)\s+(\d+)\s+255\s/.exec(data.subarray(0, 40).toString('latin1'))!
  return { width: Number(head[1]), height: Number(head[2]), gray: data.subarray(head[0].length) }
}

const DIFFERS = 48 // of 255
const TOLERATED = 0.001 // of a page's pixels: edges that are smoothed another way
const MARGIN = 0.3 // of the edited line's height, for letters that reach out of it

/** How many pixels differ outside the edited line; -1 for pages of other sizes. */
export function difference(before: Drawing, after: Drawing, edit?: WordEdit): number {
  if (before.width !== after.width || before.height !== after.height) return -1
  let count = 0
  const place = edit?.place
  // With a line at y 100 and 20 high the margin is 2 + 6 = 8, so rows 92 to 128 are skipped across
  // their full width. place is compared with pixel rows unscaled.
  const margin = 2 + MARGIN * (place?.h ?? 0)
  for (let y = 0; y < before.height; y++) {
    if (place && y >= place.y - margin && y <= place.y + place.h + margin) continue
    for (let x = 0; x < before.width; x++) {
      const at = y * before.width + x
      if (Math.abs(before.gray[at]! - after.gray[at]!) > DIFFERS) count++
    }
  }
  return count
}

export interface FileResult {
  name: string
  outcome: 'refused' | 'read only' | 'no text' | 'same' | 'differs' | 'failed'
  detail: string
}

/** Opens a file, changes a word, saves it and compares every page. */
export async function tryFile(bench: PdfBench, name: string, maxPages = 40): Promise<FileResult> {
  const path = join(FILES, name)
  const result = (outcome: FileResult['outcome'], detail = ''): FileResult => ({ name, outcome, detail })
  try {
    const { pages, editable, error } = await bench.open(path)
    if (!pages) return result('refused', error)
    // One page that can't be edited is enough to stop here, before anything is changed or saved.
    if (editable !== pages) return result('read only', `${editable} of ${pages}`)
    // Null means no word was changed; the file is still saved and compared, and ends as "no text"
    // if its pages match.
    const edit = await bench.call<WordEdit | null>('editWord')
    const saved = await bench.save('saved.pdf')
    // Each call draws into a folder of its own, so the two can run at once. Pages after maxPages
    // are not compared.
    const [before, after] = await Promise.all([
      drawPages(path, 1, maxPages),
      drawPages(saved.path, 1, maxPages),
    ])
    if (before.length && before.length !== after.length)
      return result('differs', `${before.length} pages became ${after.length}`)
    const differing = before.flatMap((page, i) => {
      const pixels = difference(page, after[i]!, edit?.page === i ? edit : undefined)
      // The test for -1 comes first, since -1 would also pass as below the limit. A page of 420 by
      // 300 may differ in 126 pixels.
      const isSame = pixels >= 0 && pixels <= TOLERATED * page.width * page.height
      return isSame ? [] : [`page ${i + 1}: ${pixels} px`]
    })
    const covered = saved.covered.length ? ` (${saved.covered.length} covered)` : ''
    if (differing.length) return result('differs', differing.slice(0, 5).join(', ') + covered)
    return result(edit ? 'same' : 'no text', covered)
  } catch (error) {
    // An error becomes a result, so a caller going through many files can carry on.
    return result('failed', String(error).slice(0, 300))
  }
}
