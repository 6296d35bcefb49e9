// Measurements of the PDF editor: every file of other programs, a thousand pages, and a hundred and fifty MiB.

import { randomBytes } from 'node:crypto'
import { existsSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { PDFDocument, PDFName, StandardFonts } from '@cantoo/pdf-lib'
import type { Page } from 'playwright-core'
import { runSync } from '../outside'
import { FILES, type FileResult, startBench, tryFile } from '../pdf/bench'
import { EXCEPTIONS, firstPage, isLost } from '../pdf/firstPages'
import { type Program, startProgram } from '../program'

export interface Measurement {
  name: string
  value: number
  unit: string
  wanted: string
}

const MIB = 1024 * 1024
const SLOW_MS = 120_000
const WINDOWS = 3
const BOMB = 'bomb_giant.pdf' // poppler, the judge, does not finish it

/** A file with this many pages of text and, spread over them, this many bytes of pictures that do not compress. */
export async function makeFile(path: string, pages: number, bytes: number): Promise<void> {
  const doc = await PDFDocument.create()
  const { context } = doc
  const font = await doc.embedFont(StandardFonts.Helvetica)
  // Writes the font into the document's context, where the reference font.ref used on each page
  // finds it.
  await doc.flush()
  // One grey pixel takes one byte, so a square of this side holds a page's share. For 150 MiB on
  // 60 pages that is 2,621,440 bytes and a side of 1619; for 0 bytes the side is 0 and the pages
  // get no picture.
  const side = Math.floor(Math.sqrt(bytes / pages))
  const picture = {
    Type: 'XObject',
    Subtype: 'Image',
    Width: side,
    Height: side,
    ColorSpace: 'DeviceGray',
    BitsPerComponent: 8,
  }
  for (let n = 1; n <= pages; n++) {
    const { node } = doc.addPage()
    // The heading stands at height 720 in size 20. The 40 lines in size 11 begin 25 lower, at 695,
    // and go down by 15 each to 110.
    const lines = [`BT /F 20 Tf 60 720 Td (Heading of page ${n}) Tj /F 11 Tf 15 TL 0 -25 Td`]
    for (let line = 1; line <= 40; line++)
      lines.push(`(Line ${line} of page ${n}, with words enough to fill it) Tj T*`)
    lines.push('ET')
    const resources: Record<string, any> = { Font: { F: font.ref } }
    if (side) {
      // Random bytes are stored as they are, without a filter, so the file really reaches the size
      // asked for.
      resources.XObject = { Scan: context.register(context.stream(randomBytes(side * side), picture)) }
      // An image fills a unit square, which cm stretches to 200 × 100 at 300, 20; q and Q keep
      // that change from what follows.
      lines.push('q 200 0 0 100 300 20 cm /Scan Do Q')
    }
    node.set(PDFName.of('Resources'), context.obj(resources))
    node.set(PDFName.of('Contents'), context.register(context.flateStream(lines.join('\n'))))
  }
  writeFileSync(path, await doc.save())
}

export async function everyFile(): Promise<Measurement[]> {
  // Without the folder of files there is nothing to measure, and no figure is reported rather than
  // a false zero.
  if (!existsSync(FILES)) return []
  const names = readdirSync(FILES).filter(name => name !== BOMB)
  const results: FileResult[] = []
  const work = async () => {
    let bench = await startBench()
    // All workers take from the same list. Taking a name is one synchronous step, so no two of
    // them get the same file, and each worker ends when the list is empty.
    for (let name = names.shift(); name; name = names.shift()) {
      // The last argument of setTimeout is handed to resolve, so after SLOW_MS this promise yields
      // a result of its own, recognised below by its detail.
      const late = new Promise<FileResult>(resolve =>
        setTimeout(resolve, SLOW_MS, { name, outcome: 'failed', detail: 'too slow' }),
      )
      // The race does not stop the slower side: a file that took too long is still being worked on
      // in its window. That is why the bench is then closed and a new one started for the next
      // file.
      const result = await Promise.race([tryFile(bench, name), late])
      results.push(result)
      if (result.detail !== 'too slow') continue
      await bench.close()
      bench = await startBench()
    }
    await bench.close()
  }
  await Promise.all(Array.from({ length: WINDOWS }, work))
  // Only these two outcomes count as wrong and only same counts as edited; a file with any other
  // outcome would be in neither figure.
  const wrong = results.filter(({ outcome }) => outcome === 'differs' || outcome === 'failed')
  for (const { name, outcome, detail } of wrong) console.error(`${name}: ${outcome}, ${detail}`)
  const edited = results.filter(({ outcome }) => outcome === 'same').length
  return [
    {
      name: 'PDF files edited and saved, all else as before',
      value: edited,
      unit: 'files',
      wanted: 'over 200',
    },
    { name: 'PDF files that changed elsewhere or failed', value: wrong.length, unit: 'files', wanted: '0' },
  ]
}

export async function everyFirstPage(): Promise<Measurement[]> {
  if (!existsSync(FILES)) return []
  const lost: string[] = []
  // Replaced after an error in the loop, so the finally block stops whichever program is current.
  let program = await startProgram({ args: ['--app=pdf'] })
  try {
    for (const name of readdirSync(FILES).filter(name => !EXCEPTIONS[name])) {
      // An error becomes a string, which tells it apart from a page that was seen.
      const seen = await firstPage(program, join(FILES, name)).catch(error => String(error))
      if (typeof seen !== 'string' && !isLost(seen)) continue
      console.error(`${name}: ${JSON.stringify(seen)}`)
      lost.push(name)
      // A page that is merely blank leaves the program usable; after an error it is started
      // afresh, so that one file cannot spoil the figures of the next.
      if (typeof seen !== 'string') continue
      await program.stop()
      program = await startProgram({ args: ['--app=pdf'] })
    }
  } finally {
    await program.stop()
  }
  return [
    { name: 'PDF first pages blank where poppler draws', value: lost.length, unit: 'files', wanted: '0' },
  ]
}

/** The memory of the program's largest page, in MB. */
function pageMemory(program: Program): number {
  const lines = runSync('ps', ['-eo', 'pgid,rss,args']).split('\n')
  // Processes of the program share its process group, here named by its own pid. The space after
  // the number keeps 123 from matching 1234.
  const own = lines.filter(
    line => line.trim().startsWith(`${program.process.pid} `) && line.includes('--type=renderer'),
  )
  // The second column is the resident memory in KiB, so 1,536,000 becomes 1500. The 0 covers the
  // case that no page process is found, where the maximum would be minus infinity.
  return Math.max(0, ...own.map(line => Number(line.trim().split(/\s+/)[1]) / 1024))
}

/**
 * The start screen with its tiles must be showing. The time runs from the click to the first
 * canvas, and the answer for the file dialog is given before that click.
 */
async function openFile(program: Program, page: Page, path: string): Promise<number> {
  program.answer({ kind: 'open', answer: path })
  const start = Date.now()
  await page.locator('.pdf-tile').first().click()
  await page.locator('.pdf-page canvas').first().waitFor({ timeout: SLOW_MS })
  return Date.now() - start
}

export async function largeFiles(): Promise<Measurement[]> {
  const program = await startProgram({ args: ['--app=pdf'] })
  try {
    const page = await program.window('pdf')
    page.setDefaultTimeout(SLOW_MS)
    const long = join(program.folder, 'long.pdf')
    await makeFile(long, 1000, 0)
    await openFile(program, page, long) // the first opening also loads the editor
    await page.getByLabel('الرجوع إلى Pagora').click()
    const first = await openFile(program, page, long)
    let [empty, steps] = [0, 0]
    // Sixty steps of 400 px scroll through 24,000 px. After 250 ms the sheets in view without a
    // canvas are counted, so a sheet still empty at the next step counts again.
    for (; steps < 60; steps++) {
      await page.locator('.pdf-workspace').evaluate(workspace => workspace.scrollBy(0, 400))
      await page.waitForTimeout(250)
      empty += await page.locator('.pdf-workspace').evaluate(workspace => {
        const { top, bottom } = workspace.getBoundingClientRect()
        return [...workspace.querySelectorAll('.pdf-page')].filter(sheet => {
          const box = sheet.getBoundingClientRect()
          // A sheet that only touches the edge of the workspace is not in view, as both
          // comparisons are strict.
          return box.bottom > top && box.top < bottom && !sheet.querySelector('canvas')
        }).length
      })
    }
    await page.getByLabel('الرجوع إلى Pagora').click()

    const heavy = join(program.folder, 'heavy.pdf')
    await makeFile(heavy, 60, 150 * MIB)
    await openFile(program, page, heavy)
    // Without exact, the label would also match pages 10 to 19, whose headings begin the same way.
    await page.getByLabel('تعديل: Heading of page 1', { exact: true }).click()
    await page.getByLabel('نص الصفحة').fill('Another heading')
    await page.keyboard.press('Enter')
    program.answer({ kind: 'save', answer: join(program.folder, 'saved.pdf') })
    // Watches the frames from before the save on. The record hangs on window, so the later
    // evaluate can read the same object that look keeps changing.
    await page.evaluate(() => {
      const seen = { last: performance.now(), longest: 0 }
      Object.assign(window, { seen })
      const look = (now: number) => {
        seen.longest = Math.max(seen.longest, now - seen.last)
        seen.last = now
        requestAnimationFrame(look)
      }
      requestAnimationFrame(look)
    })
    const start = Date.now()
    await page.keyboard.press('Control+s')
    await page.getByText('تم حفظ').waitFor()
    const saved = Date.now() - start
    const longest = await page.evaluate(() => (window as any).seen.longest as number)

    let memory = 0
    // A sample every 200 ms, of which the largest is kept; a shorter peak between two samples can
    // go unseen.
    const watch = setInterval(() => {
      memory = Math.max(memory, pageMemory(program))
    }, 200)
    for (let move = 0; move < 10; move++) {
      await page.getByLabel('نقل للأسفل').click()
      // The next move waits until the message is gone, so the moves follow one another instead of
      // piling up.
      await page.getByText('جارٍ العمل…').waitFor({ state: 'detached' })
    }
    clearInterval(watch)
    return [
      { name: '1,000 pages, first one shown', value: first, unit: 'ms', wanted: 'under 1000' },
      { name: `1,000 pages, empty ones seen in ${steps} steps`, value: empty, unit: 'pages', wanted: '0' },
      { name: '150 MiB, a small edit saved', value: saved, unit: 'ms', wanted: 'under 5000' },
      { name: '150 MiB, longest pause while saving', value: longest, unit: 'ms', wanted: 'under 500' },
      { name: '150 MiB, memory over ten page moves', value: memory, unit: 'MB', wanted: 'under 1500' },
    ]
  } finally {
    await program.stop()
  }
}

export async function run(): Promise<Measurement[]> {
  // The parts run one after another, so that the three windows of everyFile do not take processor
  // time from the timed ones.
  return [...(await largeFiles()), ...(await everyFirstPage()), ...(await everyFile())]
}
