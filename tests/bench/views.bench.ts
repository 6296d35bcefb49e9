// Changing the view of a long document, typing in a split, and ink on a page that is full of it.
import type { Page } from 'playwright-core'
import type { NodeJson } from '../../src/renderer/src/editor/schema'
import { paragraph, sampleDocument, text } from '../../src/renderer/src/editor/testing/pages/samples'
import { DEFAULT_PENS, inkOf, inkSvg } from '../../src/renderer/src/ink'
import { startProgram } from '../program'
import { addDocument, sessionOf } from '../wordDocuments'
import { type Figure, keyTimes, openTime, part } from './word.bench'

const BLOCKS = 3000
const HEADINGS = 500
const STROKES = 500
const SETTLED_MS = 1200

/**
 * Each row has a name for the figure and the labels of the buttons that lead there and back. The
 * way back must end in the print layout, from which the next row starts.
 */
const VIEWS = [
  ['web layout', 'تخطيط ويب', 'تخطيط الطباعة'],
  ['draft', 'مسودة', 'تخطيط الطباعة'],
  ['outline', 'مخطط تفصيلي', 'إغلاق طريقة عرض المخطط التفصيلي'],
  ['immersive reader', 'القارئ الشامل', 'إغلاق القارئ الشامل'],
  ['read mode', 'وضع القراءة', 'تحرير المستند'],
  ['pages side by side', 'صفحات متعددة', '100%'],
] as const

/**
 * Every sixth block becomes a heading, whatever it was. Level 1 goes to indexes that 4 divides, so
 * the levels alternate: 0 is level 1, 6 is level 2, 12 is level 1.
 */
const book = (): NodeJson[] =>
  (sampleDocument({ blocks: BLOCKS, tables: 100, notes: 61 }).content ?? []).map((block, i) =>
    i % (BLOCKS / HEADINGS)
      ? block
      : { type: 'heading', attrs: { level: 1 + (i % 4 ? 1 : 0) }, content: text(`عنوان ${i}`) },
  )

function stroke(index: number): NodeJson {
  // Twenty strokes to a row: stroke 47 starts at 291, 136. A wave is about 27 wide and 24 high,
  // less than the steps of 33 and 38, so neighbours stay apart.
  const [left, top] = [60 + (index % 20) * 33, 60 + Math.floor(index / 20) * 38]
  const points = Array.from({ length: 40 }, (_, i) => [left + i * 0.7, top + 12 * Math.sin(i / 3)]).flat()
  const { spec, x, y } = inkOf({ pen: DEFAULT_PENS[index % 2], points, ms: 300, pad: 3, toShape: false })
  // Rounded up, so that the picture is not smaller than the ink.
  const [width, height] = [Math.ceil(spec.w0), Math.ceil(spec.h0)]
  const src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(inkSvg(spec, width, height))}`
  const spot = { wrapType: 'front', posX: Math.round(x), posY: Math.round(y), z: 500 }
  return { type: 'image', attrs: { src, width, height, ink: true, inkSpec: JSON.stringify(spec), ...spot } }
}

/** From the click to the frame after the last change that it makes to the workspace. */
async function changeTime(page: Page, label: string): Promise<number> {
  const button = page.locator(`button.rb[data-ar="${label}"]`).last()
  return button.evaluate(async (element: HTMLElement, settled) => {
    const frame = () => new Promise(go => requestAnimationFrame(() => setTimeout(go)))
    const start = performance.now()
    // Infinity means that no frame has followed a change yet. The difference in the loop below is
    // then minus infinity, which keeps it waiting.
    let end = Number.POSITIVE_INFINITY
    // Each batch of changes takes back the end until its own frame is over, so the last batch
    // decides.
    const observer = new MutationObserver(async () => {
      end = Number.POSITIVE_INFINITY
      await frame()
      end = performance.now()
    })
    // One observer watches both places: the attribute that names the view, and the blocks directly
    // in the document.
    observer.observe(document.querySelector('.workspace')!, { attributeFilter: ['data-view'] })
    observer.observe(document.querySelector('.doc-content')!, { childList: true })
    element.click()
    // The quiet time only decides when to stop and is not in the result: if the last frame ends at
    // 800 ms, the loop leaves at about 2000 and the answer is 800.
    while (performance.now() - end < settled) await new Promise(go => setTimeout(go, 100))
    observer.disconnect()
    return Math.round(end - start)
  }, SETTLED_MS)
}

/** From each move of the pen to its frame, and from lifting it to the frame in which the picture has its spot. */
async function inkTimes(page: Page): Promise<{ moves: number[]; ends: number[] }> {
  const times = await page.evaluateHandle(() => {
    const times = { moves: [] as number[], ends: [] as number[] }
    const placed = () => document.querySelectorAll('[data-object-placed]').length
    const note = (list: number[], since: number) => setTimeout(() => list.push(performance.now() - since))
    // Moves without a pressed button, such as the one to the start of a stroke, are left out.
    const onMove = ({ buttons, timeStamp }: PointerEvent) =>
      buttons && requestAnimationFrame(() => note(times.moves, timeStamp))
    const onUp = ({ timeStamp }: Event) => {
      // Counted in the capture phase, before handlers further in can place the new picture, so
      // that any increase belongs to this stroke.
      const before = placed()
      const look = () => (placed() > before ? note(times.ends, timeStamp) : requestAnimationFrame(look))
      requestAnimationFrame(look)
    }
    document.addEventListener('pointermove', onMove, true)
    document.addEventListener('pointerup', onUp, true)
    return times
  })
  for (let i = 0; i < 7; i++) {
    await page.mouse.move(500, 400 + 30 * i)
    await page.mouse.down()
    await page.mouse.move(800, 430 + 30 * i, { steps: 25 })
    await page.mouse.up()
    // The stroke must have its spot before the next one is lifted, or the next would be credited
    // with this one's picture.
    await page.waitForTimeout(700)
  }
  return times.jsonValue()
}

export async function run(): Promise<Figure[]> {
  const figures: Figure[] = []
  const note = (name: string, value: number, wanted: string) =>
    figures.push({ name, value, unit: 'ms', wanted })
  const program = await startProgram()
  try {
    const page = await program.window()
    const session = await sessionOf(page)
    // By attribute: looking for a role would walk the whole document, on the thread that is being measured.
    const press = (label: string) => page.locator(`.ribbon button[data-ar="${label}"]`).first().click()
    // `openTime` serves only to open the document here; its figure is dropped, and the wait lets
    // the layout come to rest.
    const open = async (title: string, content: NodeJson[]) => {
      await addDocument(session, title, { content: { type: 'doc', content } })
      await openTime(page, title)
      await page.waitForTimeout(4000)
    }

    await open('حبر', [
      { type: 'paragraph', content: Array.from({ length: STROKES }, (_, i) => stroke(i)) },
      paragraph('نص'),
    ])
    // The tab comes first, because the pen's button is looked for in the ribbon; without a pen the
    // moves would draw nothing.
    await press('رسم')
    await press('قلم 1')
    const { moves, ends } = await inkTimes(page)
    note('the line follows the pen among 500 strokes, median', part(moves, 0.5), 'under 16')
    note('a finished stroke stands, median', part(ends, 0.5), 'under 100')
    // Back to the list of documents, where `open` can find the next title; a dialog has to be
    // confirmed on the way.
    await page.locator('[aria-label="الرجوع إلى المستندات"]').click()
    await page.locator('.modal .btn.primary').click()

    await open('كتاب', book())
    await press('عرض')
    for (const [name, there, back] of VIEWS) {
      note(`300 pages: to ${name}`, await changeTime(page, there), 'under 1500')
      note(`300 pages: back from ${name}`, await changeTime(page, back), 'under 1500')
    }
    await press('تقسيم')
    // A header of page 250 shows that the second pane is laid out that far. It lies outside the
    // visible part, so being attached has to be enough.
    await page.locator('.split-pane .pw-header[data-page="250"]').waitFor({ state: 'attached' })
    await page.waitForTimeout(4000)
    note('300 pages: key to paint with the split open, median', part(await keyTimes(page), 0.5), 'under 75')
  } finally {
    await program.stop()
  }
  return figures
}
