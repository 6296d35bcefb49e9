// Long tables under the table tabs, and a theme for a long document with drawings.
import type { Editor } from '@tiptap/core'
import type { Page } from 'playwright-core'
import { defaultShape, renderDrawing } from '../../src/renderer/src/drawing'
import type { NodeJson } from '../../src/renderer/src/editor/schema'
import { paragraph, sampleDocument, table } from '../../src/renderer/src/editor/testing/pages/samples'
import { startProgram } from '../program'
import { addDocument, sessionOf } from '../wordDocuments'
import { type Figure, keyTimes, openTime, part } from './word.bench'

const QUIET = 1200 // ms without a change on the page: it has settled
const BLOCKS = 2400 // about 300 pages
const DRAWINGS = 200

/**
 * The first column holds names and the others numbers. 613 has no factor in common with 1,000 or
 * 200, so the names are all different and out of order: rows 0, 1 and 2 of a thousand get 0, 613
 * and 226. Sorting therefore has real work to do.
 */
const ledger = (rows: number) => [
  table(rows, 6, (row, col) => (col ? String((row * 7919 * col) % 10_007) : `صنف ${(row * 613) % rows}`)),
  paragraph(''),
]

function book(): NodeJson[] {
  const blocks = sampleDocument({ blocks: BLOCKS, tables: 100 }).content ?? []
  return blocks.flatMap((block, index) => {
    // 2,400 / 200 = 12, so a drawing follows the blocks 1, 13, 25 and so on. Both constants have
    // to divide evenly, or the remainder would never be 1 at whole steps.
    if (index % (BLOCKS / DRAWINGS) !== 1) return block
    // The number in the text makes each drawing different, so none can stand in for another.
    const drawing = { ...defaultShape('rect'), text: String(index) }
    // The image carries what was rendered and also the drawing itself as JSON.
    const attrs = { ...renderDrawing(drawing), drawing: JSON.stringify(drawing) }
    return [block, { type: 'paragraph', content: [{ type: 'image', attrs }] }]
  })
}

/** From the first press or move of the pointer to the frame after the last change of the document on screen. */
async function settleTime(page: Page, act: () => Promise<void>): Promise<number> {
  // A handle and not a value: the times and the observer stay alive in the page, and the second
  // call below reads the same objects.
  const watch = await page.evaluateHandle(() => {
    const times = { start: 0, end: 0 }
    // The time stamp of the event is taken and not the time of this handler, so a wait in a busy
    // page's queue counts as well.
    const begin = ({ timeStamp }: Event) => {
      times.start ||= timeStamp
    }
    // Playwright moves the pointer to a place before it presses there, so a click also starts with
    // this event.
    document.addEventListener('pointermove', begin, { capture: true, once: true })
    const observer = new MutationObserver(() => {
      // Infinity marks a change that is not painted yet. The time since it is then below any
      // limit, so the loop that waits for quiet cannot end in between.
      times.end = Number.POSITIVE_INFINITY
      requestAnimationFrame(() =>
        setTimeout(() => {
          // The timer set in the frame callback runs after that callback, so the painting of the
          // change can fall into the time.
          times.end = performance.now()
        }),
      )
    })
    const changes = { subtree: true, childList: true, attributes: true, characterData: true }
    observer.observe(document.querySelector('.doc-content')!, changes)
    return { times, observer }
  })
  await act()
  return watch.evaluate(async ({ times, observer }, quiet) => {
    const acted = performance.now()
    // Quiet is counted from the last change, or from the end of the action if that is later. With
    // an action over at 100 and a last change at 900, the wait ends at about 2,100.
    while (performance.now() - Math.max(acted, times.end) < quiet)
      await new Promise(go => setTimeout(go, 100))
    observer.disconnect()
    // The quiet time itself is not in the result. If nothing changed, `end` is still 0 and the end
    // of the action is taken.
    return Math.round((times.end || acted) - times.start)
  }, QUIET)
}

export async function run(): Promise<Figure[]> {
  const figures: Figure[] = []
  const note = (name: string, value: number, wanted: string) =>
    figures.push({ name, value, unit: 'ms', wanted })
  const program = await startProgram()
  try {
    const page = await program.window()
    page.setDefaultTimeout(120_000)
    const session = await sessionOf(page)
    // By attribute: looking for a role would walk the whole document, on the thread that is being measured.
    const control = (label: string) => page.locator(`.ribbon [data-ar="${label}"]:is(button)`).last()
    // The labels are clicked in their order, so a tab has to come before the buttons that it
    // brings.
    const press = async (...labels: string[]) => {
      for (const label of labels) await control(label).click()
    }
    const timed = async (selector: string) => {
      // The place is looked up beforehand and the mouse clicks on bare coordinates, so
      // Playwright's search and checks stay out of the time. The wait after it lets earlier
      // changes settle, because the observer would count them.
      const { x, y, width, height } = (await page.locator(selector).last().boundingBox())!
      await page.waitForTimeout(2000)
      return settleTime(page, () => page.mouse.click(x + width / 2, y + height / 2))
    }
    // Adds a document, opens it, runs the work and returns to the list, confirming the dialog on
    // the way. Each measurement needs that return, because the next one opens its document from
    // there.
    const inDocument = async (title: string, content: NodeJson[], work: () => Promise<void>) => {
      await addDocument(session, title, { content: { type: 'doc', content } })
      await openTime(page, title)
      await page.waitForTimeout(5000)
      await work()
      await page.locator('[aria-label="الرجوع إلى المستندات"]').click()
      await page.locator('.modal .btn.primary').click()
    }
    const caretInTable = () =>
      page.evaluate(() => {
        const { editor } = document.querySelector('.doc-content') as unknown as { editor: Editor }
        // The table is the whole document but for one empty paragraph, so the middle lies inside
        // it. The step to the next cell then puts the selection into a cell.
        editor.commands.focus(Math.floor(editor.state.doc.content.size / 2))
        editor.commands.goToNextCell()
      })

    await inDocument('ألف صف', ledger(1000), async () => {
      await caretInTable()
      await press('تخطيط الجدول', 'فرز')
      // The labels only open the dialog. The sorting starts with its main button, and that click
      // is what is timed.
      note('sorting 1,000 rows of 6', await timed('.modal .btn.primary'), 'under 1000')
      await press('تحديد', 'تحديد الجدول', 'تصميم الجدول', 'حدود')
      note('all borders for 1,000 rows of 6', await timed('[data-ar="كل الحدود"]'), 'under 1000')
    })
    await inDocument('مئتا صف', ledger(200), async () => {
      await caretInTable()
      await press('تخطيط الجدول')
      note('key to paint in 200 rows under Table Layout, median', part(await keyTimes(page), 0.5), 'under 50')
    })
    await inDocument('كتاب برسوم', book(), async () => {
      await press('تصميم', 'سمات')
      note('a theme for 300 pages with 200 drawings', await timed('[data-ar="سمة عتيق"]'), 'under 2500')
      await press('سمات')
      // All places are known before the clock starts, so the crossing is nothing but moves and
      // short waits.
      const cards = await Promise.all(
        (await page.locator('.popover .choice-card').all()).map(card => card.boundingBox()),
      )
      // The waits are part of the figure: with twelve cards, the eleven waits between the moves
      // alone take 440 ms.
      const cross = async () => {
        for (const card of cards) {
          await page.mouse.move(card!.x + 20, card!.y + 20)
          await page.waitForTimeout(40)
        }
      }
      note('the pointer across all twelve themes', await settleTime(page, cross), 'under 2500')
      await page.keyboard.press('Escape')
    })
  } finally {
    await program.stop()
  }
  return figures
}
