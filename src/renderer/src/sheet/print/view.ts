// The print view: the pages of a sheet, unseen on screen, which take the window's place while it is printed.

import { GivenUp, type Watch } from '../../lib/warmWorker'
import type { Calc } from '../calc'
import type { ShownCell } from '../cellLook'
import { pageCount, pagesOf } from '../model/pages'
import { paperMillimetres } from '../model/paper'
import { finish, inSlices, type Steps } from '../model/slices'
import type { Sheet } from '../model/workbook'
import { picturesReady } from '../objects'
import { printJob } from './job'
import { drawPage, isEmptyPage } from './page'
import { planOf } from './plan'

export interface PrintSource {
  sheet: Sheet
  calc: Calc
  /** Counts the changes of the workbook. */
  version: number
  file: string
  /** Takes numbers that had no room. True where a column became wider. */
  fit(sheet: Sheet, cells: readonly ShownCell[]): boolean
}

interface Drawn {
  source: PrintSource
  root: HTMLElement
  fonts: ReadonlySet<string>
}

/** More would take more memory than a page is given. */
export const MOST_PAGES = 3000
/** Pages that nobody printed are dropped after so long. */
const KEPT_MS = 60_000
/** A letter of each script, so that both parts of a font are loaded. */
const SAMPLE = String.fromCodePoint(0x41, 0x639)

function* draw(read: () => PrintSource): Steps<Drawn> {
  const source = read()
  const { sheet, calc, file } = source
  const root = document.createElement('div')
  root.className = 'sheet-print'
  root.ariaHidden = 'true'
  const [w, h] = paperMillimetres(sheet.field('page') ?? {})
  const paper = document.createElement('style')
  // No margins: every page brings its own, with its header and footer in them.
  paper.textContent = `@page { size: ${w}mm ${h}mm; margin: 0 }`
  root.append(paper)
  const pages = pagesOf(sheet, calc)
  if (!pages || pageCount(pages) > MOST_PAGES) return { source, root, fonts: new Set() }
  const job = printJob(sheet, calc, pages, file)
  // A chart beside a long list leaves empty pages at the end; of a print area, all is wanted.
  while (!job.setup.area && job.count > 1 && isEmptyPage(job, planOf(job, job.count - 1))) {
    job.count--
    yield
  }
  for (let index = 0; index < job.count; index++) {
    root.append(drawPage(job, planOf(job, index)))
    if (job.cut.length && source.fit(sheet, job.cut.splice(0))) return yield* draw(read)
    yield (index + 1) / job.count
  }
  return { source, root, fonts: job.fonts }
}

export class PrintView {
  #drawn: Drawn | null = null
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly source: () => PrintSource) {}

  /** Resolves when the pages stand ready, with their fonts and pictures. */
  async prepare(watch?: Watch): Promise<void> {
    const { sheet } = this.source() // another one may be shown by the time it is drawn
    const source = () => ({ ...this.source(), sheet })
    const drawInSlices = async () => {
      const drawn = await inSlices(draw(source), watch?.signal, watch?.tell)
      if (!drawn) throw new GivenUp()
      return drawn
    }
    await picturesReady([sheet])
    let drawn = await drawInSlices()
    const missing = [...drawn.fonts].filter(font => !document.fonts.check(font, SAMPLE))
    await Promise.allSettled(missing.map(font => document.fonts.load(font, SAMPLE)))
    if (missing.length) drawn = await drawInSlices() // texts were measured in other fonts
    if (drawn.source.version !== source().version) drawn = finish(draw(source)) // the pages show more than one moment
    await Promise.allSettled([...drawn.root.querySelectorAll('img')].map(image => image.decode()))
    if (watch?.signal.aborted) throw new GivenUp()
    this.#show(drawn)
  }

  /** For a print that begins now and cannot wait. Pages that were prepared stay, whatever changed since. */
  ensure = (): void => {
    this.#show(this.#drawn ?? finish(draw(this.source)))
  }

  clear = (): void => {
    clearTimeout(this.#timer)
    this.#drawn?.root.remove()
    this.#drawn = null
  }

  #show(drawn: Drawn): void {
    if (drawn !== this.#drawn) {
      this.clear()
      document.body.append(drawn.root)
    }
    this.#drawn = drawn
    clearTimeout(this.#timer)
    this.#timer = setTimeout(this.clear, KEPT_MS)
  }
}
