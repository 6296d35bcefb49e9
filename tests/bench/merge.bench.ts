// Mail merge with long lists: loading and editing them, previewing labels, and making files and documents.
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { NodeJson } from '../../src/renderer/src/editor/schema'
import { sampleDocument, text } from '../../src/renderer/src/editor/testing/pages/samples'
import { run as runOutside } from '../outside'
import { startProgram } from '../program'
import { addDocument, sessionOf } from '../wordDocuments'
import { type Figure, keyTimes, openTime, part } from './word.bench'

/**
 * Twenty columns: three with names of their own and 17 numbered ones, so each edit or search works
 * on a wide list.
 */
const COLUMNS = ['الاسم', 'العنوان', 'المدينة', ...Array.from({ length: 17 }, (_, at) => `حقل ${at}`)]
/**
 * Since 5003 is prime and there are fewer rows than that, the number differs in each row, and the
 * rows come out of order: row 0 gets 0, row 1 gets 2916, row 2 gets 829. Sorting therefore has
 * real work to do.
 */
const ROWS = Array.from({ length: 5000 }, (_, row) => COLUMNS.map(name => `${name} ${(row * 7919) % 5003}`))
const GREETING: NodeJson = {
  type: 'paragraph',
  content: [...text('إلى '), { type: 'mergeField', attrs: { name: 'الاسم' } }],
}
/**
 * Run with -c, so sys.argv[1] is the CSV to read and sys.argv[2] the workbook to write. The csv
 * reader yields strings, so the cells are text.
 */
const TO_WORKBOOK = `
import csv, sys, openpyxl
book = openpyxl.Workbook()
for row in csv.reader(open(sys.argv[1], encoding='utf-8')): book.active.append(row)
book.save(sys.argv[2])`

export async function run(): Promise<Figure[]> {
  const figures: Figure[] = []
  const note = (name: string, value: number, most: number) =>
    figures.push({ name, value: Math.round(value), unit: 'ms', wanted: `under ${most}` })
  const program = await startProgram()
  try {
    const page = await program.window()
    page.setDefaultTimeout(120_000)
    const press = async (...labels: string[]) => {
      // Labels are pressed in order, because a later one may be in a menu or tab that the earlier
      // one opens.
      for (const label of labels) await page.locator(`.ribbon button[data-ar="${label}"]`).last().click()
    }
    const accept = () => page.locator('.modal .btn.primary').click()
    /** From the event to the first frame with an element that holds the words; and the longest pause meanwhile. */
    const timed = async (type: string, act: () => Promise<unknown>, selector = 'body', words = '') => {
      // Leaves time for work of the step before, which would otherwise count in this figure.
      await page.waitForTimeout(500)
      // The listener has to be in place before act runs, so the page is prepared here and the
      // result is fetched only at the end.
      const watch = await page.evaluateHandle(
        ([type, selector, words]) => {
          const taken = new Promise<{ time: number; pause: number }>(resolve => {
            const begin = () => {
              const start = performance.now()
              let [last, pause] = [start, 0]
              const look = () => {
                const now = performance.now()
                // The longest gap between two looks, counted from the event itself, shows how long
                // the page was blocked.
                pause = Math.max(pause, now - last)
                last = now
                const found = document.querySelector(selector)
                // Without words the element alone is enough. The timer after a successful look
                // lets that frame be painted before the time is taken.
                if (!found || (words && !found.textContent.includes(words))) requestAnimationFrame(look)
                else setTimeout(() => resolve({ time: performance.now() - start, pause }))
              }
              requestAnimationFrame(look)
            }
            // Capturing on the document starts the clock before handlers further down do their
            // work, and once keeps later events from starting it again.
            document.addEventListener(type, begin, { capture: true, once: true })
          })
          // The promise is wrapped in an object because evaluateHandle would wait for a bare one,
          // and act, which has to set it off, would never run.
          return { taken }
        },
        [type, selector, words],
      )
      await act()
      return watch.evaluate(({ taken }) => taken)
    }
    const [csv, xlsx, folder] = ['list.csv', 'list.xlsx', 'letters'].map(name => join(program.folder, name))
    // Joining turns each inner array into text with commas between its values. This needs no
    // quoting as long as no name or value holds a comma or a line break.
    writeFileSync(csv, [COLUMNS, ...ROWS].join('\n'))
    await runOutside('systemPython', ['-c', TO_WORKBOOK, csv, xlsx])
    mkdirSync(folder)
    const load = async (path: string, count: number) => {
      program.answer({ kind: 'open', answer: path })
      await press('تحديد المستلمين')
      // Opening the menu is done beforehand; the clock runs from the click on its item until the
      // mover shows the count.
      return (await timed('click', () => press('استخدام قائمة موجودة…'), '.merge-mover', `${count}`)).time
    }
    const open = async (title: string, content: NodeJson[]) => {
      await addDocument(await sessionOf(page), title, { content: { type: 'doc', content } })
      await openTime(page, title)
      await press('مراسلات')
    }
    // Fills in the dialog but leaves it open, so that the caller can time the click that accepts
    // it.
    const finish = async (output: string, count: number) => {
      await press('إنهاء ودمج', output)
      await page.locator('.modal select').last().selectOption('some')
      await page.locator('.modal input').last().fill(String(count))
    }

    await open('رسالة', [GREETING, ...sampleDocument({ blocks: 6, words: 50 }).content])
    note('5,000 rows from XLSX', await load(xlsx, 4999), 2000)
    note('5,000 rows from CSV', await load(csv, 5000), 1000)
    await press('تحرير قائمة المستلمين')
    // With the default selector, body, this and the next two figures end at the first frame after
    // the event that comes once its work is done.
    note(
      'sorting',
      (await timed('click', () => page.locator('.recipients th .icon-btn').first().click())).time,
      100,
    )
    note(
      'searching',
      (await timed('input', () => page.locator('.recipients .search-box input').fill('12'))).time,
      100,
    )
    note(
      'typing',
      (await timed('input', () => page.locator('.recipients td input').nth(1).fill('12'))).time,
      100,
    )
    await page.keyboard.press('Escape')

    program.answer({ kind: 'folder', answer: folder })
    await finish('ملفات منفصلة…', 1000)
    const files = await timed('click', accept, '.toast', '1000')
    note('1,000 files', files.time, 15_000)
    note('longest pause meanwhile', files.pause, 100)

    await press('بدء دمج البريد', 'ملصقات…')
    await accept()
    // The letter stays as it is: the labels are a document of their own.
    await page.locator('.doc-content td').first().waitFor()
    await press('مراسلات', 'كتلة عنوان')
    await accept()
    await press('تحديث الملصقات', 'معاينة النتائج')
    note('Next Record', (await timed('click', () => press('المستلم التالي'))).time, 100)
    note('key to paint while previewing, median', part(await keyTimes(page), 0.5), 50)

    await program.reload(page)
    // After the reload either an open document or the list may appear, so both are waited for, and
    // the way back is pressed only where it exists.
    await page.locator('.doc-content.ProseMirror, li button').first().waitFor()
    const back = page.getByRole('button', { name: 'الرجوع إلى المستندات' })
    if (await back.count()) await back.click()
    await open('خطابات', [GREETING, ...sampleDocument({ blocks: 6, words: 50 }).content])
    await load(csv, 5000)
    await finish('تحرير مستندات فردية…', 300)
    // A header for page 2 shows that the result has got past its first page; the remaining letters
    // are not waited for.
    note('300 letters, first pages', (await timed('click', accept, '.pw-header[data-page="2"]')).time, 2000)
  } finally {
    await program.stop()
  }
  return figures
}
