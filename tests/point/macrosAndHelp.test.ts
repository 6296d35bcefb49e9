// What finds the editor's controls by their labels, in the real program: macros, help and lessons. And the quick access toolbar.
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { INTERFACE_TABLE } from '../../src/common/interface/table'
import { labelled } from '../../src/renderer/src/help/findTarget'
import { plainText, type SlideElement } from '../../src/renderer/src/point/model'
import { POINT_ARTICLES } from '../../src/renderer/src/point/tools/help/articles'
import { POINT_LESSONS } from '../../src/renderer/src/point/tools/help/lessons'
import { type Program, startProgram, until } from '../program'
import { addDeck, command, deckOf, leaveDeck, onStage, openDeck } from './decks'

/**
 * Playing a macro goes through many steps of the interface, so the checks after it get more time.
 */
const SOON = { timeout: 30_000 }
/**
 * Has no text, so it is an empty placeholder. It reaches from 100 to 1000 across and from 100 to
 * 400 down, which is why a click at 500, 200 hits it.
 */
const PLACEHOLDER: SlideElement = { id: 'body', kind: 'text', ph: 'body', x: 100, y: 100, w: 900, h: 300 }

let program: Program
let page: Page
/**
 * Must agree with the language that the page was loaded in. `speak` changes both together, and
 * `say` relies on it.
 */
let language = 'ar'

/**
 * The Arabic labels are the keys of the table and the English ones their values, so the tests name
 * controls in Arabic whatever language is shown.
 */
const say = (text: string) => (language === 'ar' ? text : INTERFACE_TABLE[text])
const tab = (label: string) => page.locator(`[role="tab"]${labelled(label)}`).click()
/**
 * Leaves out the tabs, as a tab may have the same label as a button.
 */
const control = (label: string) => page.locator(`button${labelled(label)}:not([role="tab"])`)
const slide = async () => (await deckOf(page)).slides[0]
const store = (key: string, value: string) =>
  page.evaluate(([key, value]) => localStorage.setItem(key, value), [key, value])

/**
 * Presses in the order given, so a menu comes before its entry. The last match is taken, as an
 * entry can share its label with a button.
 */
async function press(...labels: string[]): Promise<void> {
  for (const label of labels) await control(label).last().click()
}

async function keys(...chords: string[]): Promise<void> {
  for (const chord of chords) await page.keyboard.press(chord)
}

/**
 * Leaves an open deck first, then adds one with a single blank slide. What the test has put into
 * `localStorage` before is there when the editor opens.
 */
async function open(title: string, els: SlideElement[] = []): Promise<void> {
  if (await page.locator('.point').count()) await leaveDeck(page)
  await addDeck(page, title, { theme: 'plain', slides: [{ id: 's', layout: 'blank', els }] })
  await openDeck(page, title)
}

/**
 * The stored language has to be set before the reload, since the page reads it while loading. The
 * wait makes sure that the editor is gone by then.
 */
async function speak(next: string): Promise<void> {
  if (await page.locator('.point').count()) await leaveDeck(page)
  await page.locator('.point').waitFor({ state: 'detached' })
  language = next
  await store('quorvel.lang', next)
  await program.reload(page)
}

/**
 * The shortcut is typed into the read-only field of the dialog. Only what `work` does between the
 * two visits to the View tab is meant to be the macro.
 */
async function record(shortcut: string, work: () => Promise<void>): Promise<void> {
  await tab('عرض')
  await press('وحدات الماكرو', 'تسجيل ماكرو…')
  await page.getByRole('dialog').locator('input[readonly]').press(shortcut)
  await page.getByRole('button', { name: say('موافق') }).click()
  await work()
  await tab('عرض')
  await press('وحدات الماكرو', 'إيقاف التسجيل')
}

beforeAll(async () => {
  program = await startProgram({ args: ['--app=point'] })
  page = await program.window('point')
})
afterAll(() => program.stop())

test('a macro recorded in English makes the same slide in Arabic, by its shortcut, after a restart', async () => {
  // Gathers what two runs can have in common: the ids of the elements are dropped, as each run
  // makes new ones, and the animations are reduced to their effects.
  const made = async () => {
    const { els, anims = [], transition } = await slide()
    const effects = anims.map(({ effect }) => effect)
    return { els: els.map(({ id: _id, ...el }) => el), effects, click: transition?.click }
  }
  await speak('en')
  await open('Recorded')
  await record('Alt+Shift+Digit1', async () => {
    await tab('الصفحة الرئيسية')
    await press('أشكال', 'نجمة', 'أنماط سريعة')
    await keys('Escape') // a menu that is opened for nothing
    await press('أنماط سريعة', 'نمط 3')
    await page.locator('select[data-ar="الخط"]').selectOption('Georgia')
    await page.locator('select[data-ar="حجم الخط"]').selectOption('44')
    await tab('انتقالات')
    await page.locator('input[data-ar="عند النقر بالماوس"]').uncheck()
    await tab('حركات')
    await press('إضافة حركة', 'تلاشي')
    await page.locator('.order-badge').waitFor()
    await keys('F2')
    await page.locator('.box-editor [contenteditable]:focus').waitFor()
    // s, a, t, a step back and r give sar. Two steps left and a t make it star, so the macro also
    // has to repeat moves of the caret. The new line then begins in bold.
    await keys('s', 'a', 't', 'Backspace', 'r', 'ArrowLeft', 'ArrowLeft', 't', 'End', 'Enter', 'Control+b')
    // Enters the letters without any key presses, as an input method does, so recording the keys
    // alone would miss them.
    await page.keyboard.insertText('لا')
    await keys('Escape', 'Shift+ArrowDown')
  })
  const recorded = await made()
  expect([plainText(recorded.els[0].text), recorded.effects]).toEqual(['star\nلا', ['fadeOut']])
  expect(recorded).toMatchObject({ els: [{ font: 'Georgia', size: 44 }], click: false })

  await speak('ar')
  program.process.kill('SIGTERM')
  // A process that the signal itself ends keeps an `exitCode` of null in Node. This waits for the
  // program to close in its own way, before the next one starts.
  await until(() => program.process.exitCode !== null, 'the end of the program')
  await program.run(['--app=point'])
  // The old page ended with its program. The helpers all use this variable, so it has to be set
  // before they are called again.
  page = await program.window('point')
  await open('معاد')
  await keys('Alt+Shift+Digit1')
  await expect.poll(made, SOON).toEqual(recorded)
})

test('a macro opens an empty placeholder as a letter does, and runs in place of a key of the editor', async () => {
  await open('عنصر نائب', [PLACEHOLDER])
  await page.mouse.click(...(await onStage(page, 500, 200)))
  // The letters open the placeholder and fill it, and Control+d then doubles the box. This is why
  // hi is expected twice below.
  await record('Control+m', () => keys('h', 'i', 'Escape', 'Control+d'))
  await open('عنصر نائب آخر', [PLACEHOLDER])
  await page.mouse.click(...(await onStage(page, 500, 200)))
  await keys('Control+m')
  await expect.poll(async () => (await slide()).els.map(el => plainText(el.text)), SOON).toEqual(['hi', 'hi'])
  // Still one slide: the shortcut ran the macro and not what the editor itself does on that key.
  expect((await deckOf(page)).slides).toHaveLength(1)
})

test.each([
  [{ kind: 'click', tab: 'إدراج', label: 'زر قديم' }, 'الخطوة 2: لم يُعثر على «زر قديم»'],
  [{ kind: 'text', text: 'نص' }, 'الخطوة 2: لا يوجد مربع نص قيد التحرير'],
])('a macro that holds its own shortcut stops at a step that cannot be played: %o', async (step, message) => {
  // The first step is the shortcut of the macro itself, which must not start it again and again.
  // The null is not counted, so the step that fails is number 2 in the message.
  const steps = [{ kind: 'key', key: 'q', alt: true }, null, step]
  // The 7 is no macro at all: a damaged entry in the list must not keep the good one from running.
  await store('slidmere:macros', JSON.stringify([7, { id: 'a', name: 'أ', shortcut: 'Alt+Q', steps }]))
  await open(`معطوب ${step.kind}`)
  await keys('Alt+q')
  await page.getByText(message).waitFor()
  await keys('Escape')
  expect((await slide()).els).toEqual([])
})

test('the quick access toolbar survives a damaged choice, keeps its order and undoes several steps', async () => {
  const shown = () =>
    page.locator('.quick-access > span button').evaluateAll(all => all.map(({ dataset }) => dataset.ar))
  // JSON that breaks off in the middle. The toolbar then has to show its five default buttons.
  await store('slidmere.quickAccess', '{"save":')
  await open('وصول')
  expect(await shown()).toEqual(['حفظ', 'تراجع سريع', 'خطوات التراجع', 'إعادة سريعة', 'من البداية'])
  for (let i = 0; i < 14; i++) await command(page, 'insertShape', 'rect')
  await press('خطوات التراجع')
  expect(await page.getByRole('menuitem').count()).toBe(12)
  // The fifth entry undoes five steps at once, which leaves 9 of the 14 shapes. One redo makes it
  // 10. The list itself stops at 12 entries.
  await page.getByRole('menuitem').nth(4).click()
  await press('إعادة سريعة')
  expect((await slide()).els).toHaveLength(10)

  // Holds a name that no button has. It disappears from the stored choice as soon as another
  // button is ticked.
  await store('slidmere.quickAccess', '["share","old","print"]')
  await open('وصول آخر')
  await press('تخصيص شريط الوصول السريع')
  await page.getByRole('menuitemcheckbox', { name: 'فتح' }).click()
  await keys('Escape')
  // The buttons keep an order of their own: Open was chosen last, yet stands first, though it is
  // stored at the end.
  expect(await shown()).toEqual(['فتح', 'طباعة', 'مشاركة'])
  expect(await page.evaluate(() => localStorage['slidmere.quickAccess'])).toBe('["print","share","open"]')
})

test.each(['ar', 'en'])('every article and lesson step rings its control: %s', async next => {
  const pane = (name: string) =>
    page
      .locator('.help-pane')
      .getByRole('button', { name: say(name) })
      .first()
  const rings = (selector: string) =>
    page.waitForFunction(selector => {
      const [ring, box] = ['.spotlight', selector].map(one =>
        document.querySelector(one)?.getBoundingClientRect(),
      )
      // The ring lies 5 pixels outside the control on each side, so its left edge is 5 less and
      // its width 10 more: a control at 100 and 40 wide has a ring at 95 and 50 wide. A control
      // without width is hidden and does not count.
      return (
        ring && box?.width && Math.abs(ring.x + 5 - box.x) < 2 && Math.abs(ring.width - 10 - box.width) < 2
      )
    }, selector)
  const button = (label = '') => `.rb-panel button${labelled(label)}`
  await speak(next)
  await open(`help-${next}`)
  // With the ribbon folded, the help itself has to bring a control into view before it can ring
  // it.
  await page.getByRole('button', { name: say('طي الشريط') }).click()
  for (const { title, show } of POINT_ARTICLES) {
    if (!show) continue
    await keys('F1')
    await pane(title).click()
    await pane('أرني أين').click()
    await rings(button(show.button))
    await tab('ملف')
    // The old ring has to be gone first, or the next check could find it in place of the new one.
    await page.locator('.spotlight').waitFor({ state: 'detached' })
    await command(page, 'showPanel', 'help')
  }
  await tab('مساعدة')
  await press('إظهار التدريب')
  for (const { title, steps } of POINT_LESSONS) {
    await pane(title).click()
    for (const step of steps) {
      await rings(step.target.selector ?? button(step.target.button))
      await pane(step === steps.at(-1) ? 'إنهاء' : 'التالي').click()
    }
  }
  // Finishing adds a lesson only once. The second language runs in the same program, where the
  // first run has already stored both, and the list must still have two entries.
  expect(await page.evaluate(() => localStorage['slidmere:lessons'])).toBe('["point-first","point-draw"]')
})
