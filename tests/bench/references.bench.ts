// A long thesis: typing beside the navigation pane, and bringing its generated tables up to date.
import type { Editor } from '@tiptap/core'
import type { Page } from 'playwright-core'
import { emptySource } from '../../src/renderer/src/editor/references/model/sources'
import type { NodeJson } from '../../src/renderer/src/editor/schema'
import { paragraph, sampleDocument, text } from '../../src/renderer/src/editor/testing/pages/samples'
import { startProgram } from '../program'
import { addDocument, sessionOf } from '../wordDocuments'
import { type Figure, keyTimes, openTime, part } from './word.bench'

const BLOCKS = 2000 // one index entry each
const SOURCES = 300

/**
 * From 2,000 blocks come 500 headings, 500 citations, 200 captions and 100 authority entries,
 * besides one index entry each. The names of the figures below rely on these numbers.
 */
function thesis(): NodeJson[] {
  const blocks = sampleDocument({ blocks: BLOCKS, words: 55 }).content.flatMap((block, i) => {
    // The 700 terms repeat, so block 700 adds to the entry of block 0 and the index has to gather
    // several places under one term.
    const content = [...(block.content ?? []), { type: 'indexEntry', attrs: { main: `مصطلح ${i % 700}` } }]
    // Citation 300, in block 1200, starts again at s0, so the 500 citations use all 300 sources
    // and 200 of them twice.
    if (i % 4 === 0) content.push({ type: 'citation', attrs: { tag: `s${(i / 4) % SOURCES}` } })
    if (i % 20 === 0)
      content.push({ type: 'authorityEntry', attrs: { long: `قضية ${i}`, short: `ق${i}`, category: 1 } })
    const made: NodeJson[] = [{ type: 'paragraph', content }]
    // Blocks 0, 40, 80 and so on get a heading of level 1; the other headings are of level 2.
    if (i % 4 === 0)
      made.unshift({ type: 'heading', attrs: { level: i % 40 ? 2 : 1 }, content: text(`مبحث ${i / 4}`) })
    if (i % 10 === 0) {
      const number = { type: 'seqField', attrs: { label: 'شكل' } }
      made.push({
        type: 'paragraph',
        attrs: { caption: 'شكل' },
        content: [...text('شكل '), number, ...text(': رسم')],
      })
    }
    return made
  })
  // The table of contents stands near the front, and the empty paragraph at the end is where the
  // caret goes for the other tables.
  return [paragraph('رسالة'), { type: 'tableOfContents' }, ...blocks, paragraph('')]
}

/**
 * The tags s0 to s299 must match those the citations carry.
 */
const sources = Array.from({ length: SOURCES }, (_, i) => ({
  ...emptySource(),
  tag: `s${i}`,
  title: `كتاب ${i}`,
  year: String(1700 + i),
  authors: [{ last: `مؤلف${i}`, first: 'أحمد' }],
}))

/** From a click or a choice to the frame after it: these commands do all their work at once. */
export async function timed(
  page: Page,
  type: 'click' | 'change',
  act: () => Promise<unknown>,
): Promise<number> {
  // Lets the layout settle after the step before, whose remaining work would otherwise be counted.
  await page.waitForTimeout(2000)
  const watch = await page.evaluateHandle(type => {
    const taken = new Promise<number>(resolve => {
      const begin = () => {
        const start = performance.now()
        // The command's own handler runs after this one but before the next frame, so the whole of
        // its synchronous work is in the time. The timer waits for that frame to be painted.
        requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - start)))
      }
      document.addEventListener(type, begin, { capture: true, once: true })
    })
    // A bare promise would be awaited at once, before act has raised the event that settles it;
    // the object around it prevents that.
    return { taken }
  }, type)
  await act()
  return Math.round(await watch.evaluate(({ taken }) => taken))
}

export async function run(): Promise<Figure[]> {
  const figures: Figure[] = []
  const note = (name: string, value: number, wanted: string) =>
    figures.push({ name, value, unit: 'ms', wanted })
  const program = await startProgram()
  try {
    const page = await program.window()
    page.setDefaultTimeout(120_000)
    const control = (label: string) => page.locator(`.ribbon button[data-ar="${label}"]`).last()
    // Takes a share of the document from 0 to 1. Share 0 gives position 1, inside the first block,
    // and share 1 gives size − 1, inside the empty last paragraph.
    const caretAt = (share: number) =>
      page.locator('.doc-content.ProseMirror').evaluate((element, share) => {
        const { editor } = element as unknown as { editor: Editor }
        const { doc } = editor.state
        const $at = doc.resolve(Math.floor((doc.content.size - 2) * share) + 1)
        // Depth 0 is a place between two blocks, where no text can be typed; one step further lies
        // inside the next block.
        editor.commands.focus($at.depth ? $at.pos : $at.pos + 1)
      }, share)
    const content = { type: 'doc' as const, content: thesis() }
    await addDocument(await sessionOf(page), 'رسالة', { content, layout: { importedSources: sources } })
    await openTime(page, 'رسالة')
    // Gives the pages time to be laid out before they are counted.
    await page.waitForTimeout(4000)
    figures.push({
      name: 'pages',
      value: await page.locator('.pw-header').count(),
      unit: '',
      wanted: 'about 300',
    })

    await control('عرض').click()
    await page.locator('[data-tour="navigation"]').click()
    await page.locator('.navigation-pane input').fill('الكتابة')
    await caretAt(0.5)
    await page.waitForTimeout(1000)
    note(
      'key to paint beside a search in the navigation pane, median',
      part(await keyTimes(page), 0.5),
      'under 50',
    )
    // The search is closed again, so that it adds nothing to the updates timed below.
    await page.locator('.navigation-pane .pane-head button').click()

    await control('مراجع').click()
    await caretAt(1)
    await control('قائمة المراجع').click()
    await control('المراجع').click()
    for (const label of ['إدراج جدول الأشكال', 'إدراج جدول المرجعيات', 'إدراج فهرس']) {
      // Each insertion can move the caret, so it is put back at the end before the next table.
      await caretAt(1)
      await control(label).click()
      await page.locator('.modal .btn.primary').click()
    }
    // Every page number is another one then.
    await caretAt(0)
    await page.keyboard.press('Control+Enter')
    const updates = {
      contents: 'تحديث الجدول',
      '200 captions': 'تحديث جدول الأشكال',
      'index of 2,000 entries': 'تحديث الفهرس',
      authorities: 'تحديث جدول المرجعيات',
    }
    for (const [name, label] of Object.entries(updates))
      note(
        `updating the table: ${name}`,
        await timed(page, 'click', () => control(label).click()),
        'under 2000',
      )
    // Choosing an option raises a change event rather than a click, so that is the event timed.
    const restyle = () => page.locator('.citation-style select').selectOption('ieee')
    note('another style for 500 citations of 300 sources', await timed(page, 'change', restyle), 'under 1000')
  } finally {
    await program.stop()
  }
  return figures
}
