// A long document under review: typing beside its cards and panes, resolving its changes, and comparing it with another.
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Editor } from '@tiptap/core'
import { docxBytes } from '../../src/renderer/src/editor/formats/docx/write'
import { DEFAULT_LAYOUT } from '../../src/renderer/src/editor/pageLayout/model/settings'
import { compareDocuments } from '../../src/renderer/src/editor/review/compare'
import type { DocumentJson, MarkJson } from '../../src/renderer/src/editor/schema'
import { sampleDocument } from '../../src/renderer/src/editor/testing/pages/samples'
import { run as runOutside } from '../outside'
import { startProgram } from '../program'
import { addDocument, sessionOf } from '../wordDocuments'
import { timed } from './references.bench'
import { type Figure, keyTimes, openTime, part } from './word.bench'

const BLOCKS = 2000
/**
 * The one text behind all documents here, so they differ only in the words that withWords adds.
 */
const PLAIN = sampleDocument({ blocks: BLOCKS, words: 70 })

/** Every block for which `marksOf` has marks ends with a word for each of them. */
const withWords = (marksOf: (block: number) => MarkJson[][]): DocumentJson => ({
  type: 'doc',
  content: PLAIN.content.map((block, i) => ({
    type: 'paragraph',
    content: [...(block.content ?? []), ...marksOf(i).map(marks => ({ type: 'text', text: ' كلمة', marks }))],
  })),
})

/**
 * Each block ends in a changed word, its kind going round by threes and its author by twos. Each
 * fourth block has one more word with a comment: block 8 carries c2.
 */
const reviewed = withWords(i => {
  const attrs = { author: i % 2 ? 'ليلى' : 'سامي', date: '2024-01-01T10:00:00Z' }
  const revision = [{ type: ['insertion', 'deletion', 'formatChange'][i % 3], attrs }]
  return i % 4 ? [revision] : [revision, [{ type: 'comment', attrs: { id: `c${i / 4}` } }]]
})
/**
 * 500 comments, c0 to c499, to match the ids that the blocks 0, 4, 8 up to 1996 refer to.
 */
const comments = Array.from({ length: BLOCKS / 4 }, (_, i) => ({
  id: `c${i}`,
  author: 'ليلى',
  text: `ملاحظة ${i}`,
}))

/** Reading both files and comparing them, without its start. A macro in a profile of its own does it. */
async function officeTime(folder: string, [original, revised]: string[]): Promise<number> {
  const result = join(folder, 'office.txt')
  // Opens the revised file and compares it with the original, with the clock started inside the
  // macro so that the program's start is left out. The time is written only if changes were found;
  // otherwise the file stays empty and is read as NaN.
  const macro = `Sub Main
    Dim args(0) As New com.sun.star.beans.PropertyValue
    args(0).Name = "URL"
    args(0).Value = "file://${original}"
    start = GetSystemTicks()
    doc = StarDesktop.loadComponentFromURL("file://${revised}", "_blank", 0, Array())
    helper = createUnoService("com.sun.star.frame.DispatchHelper")
    helper.executeDispatch(doc.CurrentController.Frame, ".uno:CompareDocuments", "", 0, args())
    Open "${result}" For Output As #1
    If doc.Redlines.hasElements() Then Print #1, GetSystemTicks() - start
    Close #1
    doc.close(True)
    StarDesktop.terminate()
  End Sub`
  // The profile lies in the given folder, so neither the user's settings nor an office already
  // running with them is involved.
  const office = (task: string) =>
    runOutside('soffice', ['--headless', `-env:UserInstallation=file://${folder}/office`, task], {
      timeout: 120_000,
    })
  try {
    // A first start that ends at once creates the profile, with the folder of the Standard library
    // that the next step writes into.
    await office('--terminate_after_init')
    // The macro is put into the XML unescaped, so it must not contain an ampersand or a less-than
    // sign.
    writeFileSync(
      join(folder, 'office/user/basic/Standard/Module1.xba'),
      `<script:module xmlns:script="http://openoffice.org/2000/script" script:name="Module1" script:language="StarBasic">${macro}</script:module>`,
    )
    await office('macro:///Standard.Module1.Main')
    return Number.parseInt(readFileSync(result, 'utf8'), 10)
  } catch (error) {
    console.error('[office]', error) // the other figures still hold
    return Number.NaN
  }
}

export async function run(): Promise<Figure[]> {
  const figures: Figure[] = []
  const note = (name: string, value: number, wanted: string) =>
    figures.push({ name, value: Math.round(value), unit: 'ms', wanted })
  const program = await startProgram()
  try {
    const page = await program.window()
    page.setDefaultTimeout(120_000)
    const surface = page.locator('.doc-content.ProseMirror')
    const control = (label: string) => page.locator(`.ribbon button[data-ar="${label}"]`).last()
    const press = async (...labels: string[]) => {
      for (const label of labels) await control(label).click()
    }
    // All labels but the last are pressed beforehand and only the last is timed. With a single
    // label nothing comes before it.
    const pressTime = async (...labels: string[]) => {
      await press(...labels.slice(0, -1))
      return timed(page, 'click', () => press(labels.at(-1)!))
    }
    await addDocument(await sessionOf(page), 'مراجعة طويلة', { content: reviewed, comments })
    await openTime(page, 'مراجعة طويلة')
    await page.waitForTimeout(4000)
    figures.push({
      name: 'pages',
      value: await page.locator('.pw-header').count(),
      unit: '',
      wanted: 'about 300',
    })

    await page.locator('.rb-tabs [role="tab"][data-ar="مراجعة"]').click()
    // The checks are left running, so the typing measured below bears their cost as well as that
    // of the cards and panes.
    await press('إظهار التعليقات', 'فحص الوصول', 'إبقاء الفحص يعمل أثناء الكتابة')
    const panes = {
      comments: ['تعليقات'],
      editor: ['المحرر'],
      accessibility: ['فحص الوصول', 'فحص إمكانية الوصول'],
      reviewing: ['جزء المراجعة'],
    }
    for (const [name, labels] of Object.entries(panes))
      note(`opening the pane: ${name}`, await pressTime(...labels), 'under 300')
    // Halving the size gives a position near the middle, and start(1) goes back to the beginning
    // of the paragraph around it.
    await surface.evaluate(element => {
      const { editor } = element as unknown as { editor: Editor }
      editor.commands.focus(editor.state.doc.resolve(editor.state.doc.content.size >> 1).start(1))
    })
    await page.waitForTimeout(1000)
    // Both figures for keys come from one run of typing, the median and the slow end of the same
    // times.
    const keys = await keyTimes(page)
    note('key to paint, median', part(keys, 0.5), 'under 50')
    note('key to paint, 95th percentile', part(keys, 0.95), 'under 100')
    note('the next change', await pressTime('التغيير التالي'), 'under 100')
    note('accepting 2,000 changes', await pressTime('خيارات قبول', 'قبول كل التغييرات'), 'under 2000')

    // An empty list adds no word, while a list holding one empty list adds one word without marks.
    // The second side therefore has 500 additional words, one in each fourth block.
    const sides = [withWords(() => []), withWords(i => (i % 4 ? [] : [[]]))]
    const paths = sides.map((doc, i) => {
      const path = join(program.folder, `side${i}.docx`)
      // Real files on disk, so that the program and LibreOffice read exactly the same input.
      writeFileSync(path, docxBytes({ doc, layout: DEFAULT_LAYOUT, title: '', toc: [] }))
      return path
    })
    let start = performance.now()
    // Runs in this process and not in the page, so the figure has no reading, layout or painting
    // in it.
    compareDocuments(sides[0], sides[1], 'سامي')
    note('the comparison itself', performance.now() - start, 'under 1000')

    await press('مقارنة', 'مقارنة…')
    // The clock starts anew once the dialog has been asked for, so its menu is not counted but
    // choosing and reading both files is.
    start = performance.now()
    for (const [i, path] of paths.entries()) {
      // One answer is given for each side, before the click that asks for it, and the file name
      // must show before the next side begins.
      program.answer({ kind: 'open', answer: path })
      await page.locator('.compare-side').nth(i).locator('.btn').last().click()
      // Within the dialog: searching 300 pages for a text would be part of the figure.
      await page.locator('.compare-side').getByText(`side${i}.docx`).waitFor()
    }
    await page.locator('.modal .btn.primary').click()
    // The first insertion in the text shows that the result is there. This holds only because the
    // changes of the document before were all accepted; one left over would end the wait too
    // early.
    await surface.locator('.rev-ins').first().waitFor()
    const own = performance.now() - start
    // Comes after the program's own time is taken, so the two do not compete for the processor.
    const theirs = await officeTime(program.folder, paths)
    // The bound depends on the machine: if LibreOffice takes 4000 ms, the program is wanted under
    // 2000.
    note('two files read, compared and shown', own, `under ${Math.round(theirs / 2)}, half of LibreOffice's`)
  } finally {
    await program.stop()
  }
  return figures
}
