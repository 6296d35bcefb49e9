// Two people in one document, each at a computer of his own: what one deletes or types never takes the other's words,
// keys or steps of undo.
import { join } from 'node:path'
import type { Editor } from '@tiptap/core'
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { AppKind } from '../src/common/apps'
import type { Session } from '../src/common/session'
import { newFileId } from '../src/renderer/src/lib/apps'
import { plainText, plantDeck, textOf } from '../src/renderer/src/point/model'
import { command, deckOf, onStage, openDeck, openTextAt } from './point/decks'
import { type Program, startProgram } from './program'
import { ask } from './sheet/workbooks'
import { type Line, makeLine } from './sync/line'
import { ServerProcess } from './sync/serverProcess'
import { device } from './wordDocuments'

/**
 * The tests drive two running programs through their pages, `here` the first and `there` the
 * second, and poll both until they agree. One server, one line and two programs are set up once
 * and shared. The first program reaches the server directly, the second through the line, so a cut
 * takes the connection from the second alone. A text, a presentation and a workbook are opened on
 * first need and then kept, so a test finds what earlier ones left and must bring its own words or
 * read the state first.
 */
let server: ServerProcess
/** The second one's way to the server. */
let wire: Line
/**
 * While this is true the line is given port 1 in place of the server's. It is set before
 * `wire.cut()`, so that whatever connects anew after the cut does not find the server again.
 */
let isCut = false
let accounts: Session[]
let programs: Program[] = []

// The server comes first, since the line asks for its port and the account is registered with it.
// Both sessions are the same account and differ in `serverUrl` alone: the first names the server,
// the second the line.
beforeAll(async () => {
  server = await ServerProcess.create()
  wire = await makeLine(() => (isCut ? 1 : server.port))
  const account = await server.register()
  accounts = [server, wire].map(({ url }) => ({ ...account, serverUrl: url }))
  programs = [await startProgram(), await startProgram()]
})
// The programs stop before the line and the server they talk to. The `?.` and the empty array at
// the start let this run through even when the setup failed halfway.
afterAll(async () => {
  for (const program of programs) await program.stop()
  wire?.close()
  await server?.remove()
})

/**
 * Reads the page's own sign of saving. It is awaited before the other one looks for the document,
 * and after a cut, to know that the second one is connected again.
 */
const saved = (page: Page) => page.locator('.save-state[data-state="saved"]').waitFor()
const card = (page: Page) => page.getByRole('alertdialog')

/** Words that were typed in the card go only when their user says so once more. */
async function letGo(page: Page): Promise<void> {
  // Several cards may stand at once; the last is the one meant.
  const close = card(page).last().getByRole('button', { name: 'إغلاق' })
  // The first click on closing brings up a question. Answering it with "stay here" must leave the
  // card as it was, which is why the same button can be clicked again before the words are really
  // let go.
  await close.click()
  await page.getByRole('button', { name: 'البقاء هنا' }).click()
  await close.click()
  await page.getByRole('button', { name: 'إغلاق بدون حفظ' }).click()
}

/** Without a connection for as long as `work` takes. */
async function away(page: Page, work: () => Promise<void>): Promise<void> {
  isCut = true
  wire.cut()
  // The page must have noticed the cut before the work starts, or the first of it could still go
  // out over the old connection.
  await page.locator('.save-state[data-state="offline"]').waitFor()
  // The line is opened again even when the work fails; otherwise one failed test would leave the
  // second program offline for those that follow.
  await work().finally(() => {
    isCut = false
  })
  // What was written offline has been exchanged by the time this returns, so a caller can check
  // both pages straight away.
  await saved(page)
}

/** The second one writes without a connection and closes the document, and the first does something meanwhile. */
async function closed(
  page: Page,
  back: string,
  writing: () => Promise<void>,
  meanwhile: () => Promise<void>,
) {
  // Unlike `away`, this does not wait for a saved state at the end: the document is closed while
  // offline, and what is checked is what its next opening brings.
  isCut = true
  wire.cut()
  await page.locator('.save-state[data-state="offline"]').waitFor()
  await writing()
  await page.getByRole('button', { name: back }).click()
  // The answer to the question for a file is laid ready before the click that leads to it, since
  // nobody is there to pick a folder.
  programs[1].answer({ kind: 'save', answer: join(programs[1].folder, 'kept') })
  // Names match by part unless told otherwise, and the button for not saving contains this word
  // too. `exact` keeps the two apart.
  await page.getByRole('dialog').getByRole('button', { name: 'حفظ', exact: true }).click()
  // Once the start screen is there the document is closed, so what the first one does next cannot
  // reach an open editor of the second.
  await page.locator('.start').waitFor()
  await meanwhile()
  isCut = false
  await page.waitForTimeout(5000) // the connection is there again, and what may be sent is sent
  // The first entry of the list is taken for the document just closed, so nothing else may be
  // opened or made in between.
  await page.getByRole('listitem').first().getByRole('button').first().click()
}

/** Both in one account, each at its start screen. */
async function enter(app: AppKind): Promise<[Page, Page]> {
  // `Promise.all` keeps the order of the programs, whichever is ready first. That is what makes
  // the first page `here` and the second, behind the line, `there`.
  const pages = await Promise.all(
    programs.map(async (program, i) => {
      const page = await program.window(app)
      await page.locator('.start').waitFor() // it has entered the account of this computer
      // The session is stored and the page then loaded again, so that it starts with this account.
      // The index pairs the second program with the address of the line.
      await page.evaluate(next => globalThis.quorvel!.session.save(next), accounts[i])
      await program.reload(page)
      return page
    }),
  )
  return pages as [Page, Page]
}

/** A new document with these lines, opened on both. */
async function openBoth(app: AppKind, name: string, lines: readonly string[]): Promise<[Page, Page]> {
  const [here, there] = await enter(app)
  // The name is that of the button for a new document on the start screen, so it differs from one
  // kind of document to another.
  await here.getByRole('button', { name, exact: true }).click()
  const text = here.locator('.ProseMirror')
  await text.click()
  for (const [i, line] of lines.entries()) {
    // Enter goes between lines, not in front of the first: at index 0 it is skipped, and four
    // lines give four paragraphs with no empty one above them.
    if (i) await here.keyboard.press('Enter')
    await here.keyboard.type(line)
  }
  // The second one finds the document in his list, so it has to be on the server before he looks.
  await saved(here)
  await there.getByRole('listitem').first().getByRole('button').first().click()
  // The last line stands for the whole text having arrived. `lines` must therefore hold at least
  // one.
  await there.locator('.ProseMirror').getByText(lines.at(-1)!).waitFor()
  return [here, there]
}

/**
 * Holds the promise and not the pages, so whoever asks first opens the document and the others
 * wait for that same opening. A test can thus run alone or after others. If the opening fails, it
 * fails for all who ask.
 */
let text: Promise<[Page, Page]> | undefined
/** The document of both text tests. */
const openText = () =>
  (text ??= openBoth('word', 'مستند فارغ', ['first line', 'second line', 'third line', 'x']))

/**
 * Counts paragraphs directly in the document, from 0. A line that becomes a heading or a list is
 * no longer counted and the numbers below it move up, whereas `words` counts blocks of whatever
 * type.
 */
const line = (page: Page, at: number): Locator => page.locator('.ProseMirror > p').nth(at)

/** Without the names at other people's carets. */
const words = (page: Page, at: number) =>
  page.locator('.ProseMirror').evaluate((text, at) => {
    // The text is read from the editor's state and not from the page, because other people's
    // carets are drawn into the page with their names. The editor hangs on its own element.
    const { editor } = text as unknown as { editor: Editor }
    // An index past the end gives undefined instead of an error, so a poll can go on until the
    // line is there.
    return editor.state.doc.maybeChild(at)?.textContent
  }, at)

/**
 * One string for each block at the top of the document. Later tests compare the end of this list,
 * since what stands above depends on the tests before them.
 */
const allWords = (page: Page) =>
  page.locator('.ProseMirror').evaluate(text => {
    const { editor } = text as unknown as { editor: Editor }
    return editor.state.doc.children.map(line => line.textContent)
  })

test('in a text document', async () => {
  const [here, there] = await openText()

  // One types without a pause while the other moves his caret and writes a sentence.
  await line(there, 3).click()
  let isTyping = true
  // Types on in the fourth line until the flag falls. The promise is awaited afterwards, so no
  // late x mixes with the steps that follow.
  const typing = (async () => {
    while (isTyping) await there.keyboard.type('x', { delay: 30 })
  })()
  await line(here, 0).click()
  await here.keyboard.press('Home')
  // Nine steps from the start of "first line" lead behind "first lin", so the words must come out
  // as "first linand long e". If the other's typing moved this caret, they would land elsewhere.
  for (let i = 0; i < 9; i++) await here.keyboard.press('ArrowRight', { delay: 20 })
  await here.keyboard.type('and long ', { delay: 30 })
  isTyping = false
  await typing
  await expect.poll(() => words(there, 0)).toBe('first linand long e')
  // The undo must take back the whole inserted sentence and nothing of the many x that the other
  // typed in the same time.
  await here.keyboard.press('Control+z')
  await expect.poll(() => words(there, 0)).toBe('first line')

  // One deletes the line in which the other is in the middle of a sentence.
  await line(there, 1).click()
  await there.keyboard.press('End')
  await there.keyboard.type(' and half ', { delay: 30 })
  // Not awaited: 13 characters at 60 ms take about 0.8 seconds, and the line is deleted during
  // that time. Part of the sentence is thus typed before the deletion and part after it.
  const rest = there.keyboard.type('of a sentence', { delay: 60 })
  await line(here, 1).click()
  await here.keyboard.press('Home')
  // From the start of one line to the start of the next, so the line goes together with its break
  // and not just its words.
  await here.keyboard.press('Shift+ArrowDown')
  await here.keyboard.press('Delete')
  await rest
  const sentence = 'second line and half of a sentence'
  // The card must hold the line from its beginning, with what was typed before the deletion and
  // what was typed after it, and with no letter lost at the change from the document to the card.
  await expect.poll(() => card(there).getByRole('textbox').inputValue()).toBe(sentence)
  expect(await there.locator('.ProseMirror').innerText()).not.toContain('sentence')
  // Neither that nor what the other has selected is printed.
  await line(here, 0).dblclick()
  const selected = there.locator('.ProseMirror-yjs-selection')
  const color = () => selected.evaluate(element => getComputedStyle(element).backgroundColor)
  await selected.waitFor()
  const shown = await color()
  await there.emulateMedia({ media: 'print' })
  // The entries are worked out in order: the colour on the screen, then the colour and the card
  // while the page is set to print. The first must not be transparent, the second must be, and the
  // card must be hidden.
  expect([shown, await color(), await card(there).isVisible()]).toEqual([
    expect.not.stringMatching(/, 0\)$/),
    'rgba(0, 0, 0, 0)',
    false,
  ])
  // Back to the screen before the next click, since the card cannot be clicked while it is hidden
  // for print.
  await there.emulateMedia({ media: null })
  await card(there).getByRole('button', { name: 'إعادة ما حُذف' }).click()
  // Both get the line back in its old place, index 1, with the words that were typed in the card.
  for (const page of [here, there]) await expect.poll(() => words(page, 1)).toBe(sentence)

  // One takes back a heading in which the other has written since.
  await line(here, 0).click()
  await here.keyboard.press('Control+Alt+1')
  const heading = (page: Page) => page.locator('.ProseMirror > h1')
  await heading(there).click()
  await there.keyboard.press('End')
  await there.keyboard.type(' of them all', { delay: 30 })
  // The other's words have to be here before the undo, or it would be tried on a heading in which
  // nobody else has written.
  await expect.poll(() => words(here, 0)).toBe('first line of them all')
  // The undo takes back the type of the line alone. The words that the other added since stay,
  // though they were written into the heading.
  await here.keyboard.press('Control+z')
  for (const page of [here, there]) {
    await expect.poll(() => heading(page).count()).toBe(0)
    await expect.poll(() => words(page, 0)).toBe('first line of them all')
  }
  // Typed without a click. It lands at the end of the line only if his caret outlived the change
  // from heading to paragraph.
  await there.keyboard.type('!')
  for (const page of [here, there]) await expect.poll(() => words(page, 0)).toBe('first line of them all!')

  // One presses Enter in a line, and the other, without a connection, makes it a list.
  const text = (page: Page) =>
    page.locator('.ProseMirror').evaluate(element => {
      const { editor } = element as unknown as { editor: Editor }
      // Compares words and their division into lines, whatever blocks they stand in. Empty blocks
      // are dropped and the first three kept, so the rest of the document does not matter.
      return editor.getText({ blockSeparator: '|' }).split('|').filter(Boolean).slice(0, 3)
    })
  await away(there, async () => {
    await line(there, 0).click()
    await there.locator('.ProseMirror').evaluate(element => {
      const { editor } = element as unknown as { editor: Editor }
      editor.commands.toggleBulletList()
    })
    await there.locator('.ProseMirror li').waitFor()
    await line(here, 0).click()
    await here.keyboard.press('Home')
    // "first line" has ten characters, so Enter divides the line right behind it and " of them
    // all!" begins the next.
    for (let i = 0; i < 10; i++) await here.keyboard.press('ArrowRight')
    await here.keyboard.press('Enter')
    await expect.poll(() => words(here, 0)).toBe('first line')
  })
  // One turned the line into a list while the other split it. Each part must stand there once: had
  // either change been carried out by writing the line anew, words could be doubled or lost.
  for (const page of [here, there])
    await expect.poll(() => text(page)).toEqual(['first line', ' of them all!', sentence])
})

test('whoever is told of a line that the other deleted takes back his own last step', async () => {
  const [here, there] = await openText()
  const remove = async (page: Page, text: string) => {
    // Three clicks select the whole paragraph. The line is found by its words, since its number
    // depends on the tests before.
    await page.locator('.ProseMirror > p').filter({ hasText: text }).click({ clickCount: 3 })
    await page.keyboard.press('Delete')
  }
  await here.locator('.ProseMirror').click()
  await here.keyboard.press('Control+End')
  await here.keyboard.type('\nthree plums\nfour nuts\nfive figs')
  await expect.poll(() => allWords(there)).toContain('five figs')
  await there.locator('.ProseMirror > p').filter({ hasText: 'four nuts' }).click()
  await there.keyboard.press('End')
  // With this mark the line also holds something of his, so that he is told when the other deletes
  // it.
  await there.keyboard.type('!')
  await expect.poll(() => allWords(here)).toContain('four nuts!')
  await remove(there, 'three plums')
  // The first one must know of this deletion before making his own; the order of the two steps is
  // what is examined.
  await expect.poll(() => allWords(here)).not.toContain('three plums')
  await remove(here, 'four nuts')
  await card(there).waitFor()
  // Two deletions came last, his own of "three plums" and the other's of "four nuts!". His undo
  // must bring back the first and leave the second, although the card in front of him speaks of
  // the second.
  await there.keyboard.press('Control+z')
  for (const page of [here, there])
    await expect.poll(async () => (await allWords(page)).slice(-2)).toEqual(['three plums', 'five figs'])
  // Nothing was typed in this card, so one click closes it without the question that `letGo` has
  // to answer.
  await card(there).getByRole('button', { name: 'إغلاق' }).click()
})

test('a table that one sorts while the other writes in it without connection keeps its rows whole', async () => {
  const [here, there] = await openText()
  await here.locator('.ProseMirror').evaluate(element => {
    const { editor } = element as unknown as { editor: Editor }
    const cell = (text: string) => `<td><p>${text}</p></td>`
    // Turns "pear 3" into a row of two cells, "pear" and "3". The number shows afterwards whether
    // a row was moved as a whole.
    const rows = ['pear 3', 'plum 1', 'apple 2', 'fig 4'].map(row => row.split(' ').map(cell).join(''))
    const table = `<table>${rows.map(row => `<tr>${row}</tr>`).join('')}</table>`
    editor.commands.insertContentAt(editor.state.doc.content.size, table)
  })
  const rows = (page: Page) =>
    page.locator('.ProseMirror').evaluate(element => {
      const { editor } = element as unknown as { editor: Editor }
      // This takes the first table of the document; the next test adds another below it and
      // therefore looks for the last.
      const table = editor.state.doc.children.find(({ type }) => type.name === 'table')
      return table?.children.map(row => row.children.map(({ textContent }) => textContent).join(' '))
    })
  // Matches the whole text of a cell, so "fig" is found before " tree" is added to it and not
  // after.
  const cell = (page: Page, text: string) => page.locator('.ProseMirror td').getByText(text, { exact: true })
  await cell(there, 'fig').waitFor()
  await away(there, async () => {
    // Three of the four rows are written in, and "plum" is left alone. The sort then has to carry
    // both changed and unchanged rows.
    for (const word of ['pear', 'apple', 'fig']) {
      await cell(there, word).click()
      await there.keyboard.press('End')
      await there.keyboard.type(' tree')
    }
    await cell(here, 'plum').click()
    await here.getByRole('tab', { name: 'تخطيط الجدول' }).click()
    await here.getByRole('button', { name: 'فرز', exact: true }).click()
    await here.getByRole('dialog').getByRole('button', { name: 'فرز' }).click()
    // The first row keeps its place and the others are ordered by their first cell: apple, fig,
    // plum.
    await expect.poll(() => rows(here)).toEqual(['pear 3', 'apple 2', 'fig 4', 'plum 1'])
  })
  // The order comes from the one and the words from the other, with every number still beside its
  // own name. A sort that deleted the rows and wrote them anew would have lost " tree".
  const sorted = ['pear tree 3', 'apple tree 2', 'fig tree 4', 'plum 1']
  for (const page of [here, there]) await expect.poll(() => rows(page)).toEqual(sorted)
  await here.locator('.ProseMirror td').first().click()
  // The undo takes back the order that he made, not the words that the other wrote meanwhile: the
  // rows return to their places with " tree" in them. The redo then sorts those same rows again.
  await here.keyboard.press('Control+z')
  const asBefore = ['pear tree 3', 'plum 1', 'apple tree 2', 'fig tree 4']
  for (const page of [here, there]) await expect.poll(() => rows(page)).toEqual(asBefore)
  await here.keyboard.press('Control+y')
  for (const page of [here, there]) await expect.poll(() => rows(page)).toEqual(sorted)
})

test('a row or column that one deletes while the other writes in it comes back whole, and stands once', async () => {
  const [here, there] = await openText()
  await here.locator('.ProseMirror').evaluate(element => {
    const { editor } = element as unknown as { editor: Editor }
    const rows = ['مهمة هدى 5', 'خطة سامي 6', 'تقرير منى 7'].map(row =>
      row.split(' ').map(text => `<td><p>${text}</p></td>`),
    )
    const table = `<table>${rows.map(row => `<tr>${row.join('')}</tr>`).join('')}</table>`
    // The paragraph above the table is for the checks of direction and digits, the table for those
    // of deletion.
    editor.commands.insertContentAt(editor.state.doc.content.size, `<p>محضر</p>${table}`)
  })
  const rows = (page: Page) =>
    page.locator('.ProseMirror').evaluate(element => {
      const { editor } = element as unknown as { editor: Editor }
      // The table of the test before still stands in the document, so the last one is meant. The
      // bar between the cells shows where one ends, which a space inside a cell could hide.
      const table = editor.state.doc.children.findLast(({ type }) => type.name === 'table')
      return table?.children.map(row => row.children.map(({ textContent }) => textContent).join('|'))
    })
  const at = (page: Page, text: string) => page.locator('.ProseMirror p').filter({ hasText: text }).last()

  // His name stands at the start of an Arabic line, which stays one.
  await at(there, 'محضر').click()
  await there.keyboard.press('Home')
  // The label need only be in the page, not in sight. The direction is read after that, because
  // its letters stand at the start of the line and could otherwise decide how it runs.
  await at(here, 'محضر').locator('.collaboration-carets__label').waitFor({ state: 'attached' })
  expect(await at(here, 'محضر').evaluate(line => getComputedStyle(line).direction)).toBe('rtl')
  // In front of his caret, the line has an end too.
  await at(here, 'محضر').click()
  // The other's caret is still at the start. Home and End must get past it, so that the 7 lands
  // behind the word; the comparison is by part, because the text read there may include names at
  // carets.
  for (const key of ['Home', 'End', '7']) await here.keyboard.press(key)
  await expect.poll(() => at(there, 'محضر').textContent()).toContain('محضر7')
  // A number reads as it did while somebody's caret stands in it.
  for (const key of ['8', '9', 'ArrowRight']) await here.keyboard.press(key)
  await at(there, 'محضر').locator('.in-number').waitFor({ state: 'attached' })
  const digits = await at(there, 'محضر').evaluate(line => {
    // Reads the line as the eye does. A range around one character at a time gives its place, and
    // sorting by x gives the order from left to right. Other nodes, such as a caret, add no
    // letters.
    const range = document.createRange()
    const letters = [...line.childNodes].flatMap(node =>
      [...(node instanceof Text ? node.data : '')].map((letter, i) => {
        range.setStart(node, i)
        range.setEnd(node, i + 1)
        return { letter, x: range.getBoundingClientRect().x }
      }),
    )
    return letters.sort((one, other) => one.x - other.x).map(({ letter }) => letter)
  })
  // In a line that runs from right to left the number stands at the left end, yet its digits read
  // from left to right. A caret that split it into two parts could make them change places, as in
  // 897.
  expect(digits.slice(0, 3).join('')).toBe('789')

  const whole = ['مهمة|هدى|5', 'خطة|سامي|6', 'تقرير|منى|7']
  // First the row is deleted, then the column. Both go through the middle cell, in which the other
  // has just written.
  for (const [part, added] of [
    ['حذف الصف', ' and'],
    ['حذف العمود', ' Nora'],
  ]) {
    await at(there, 'سامي').click()
    await there.keyboard.press('End')
    await there.keyboard.type(added)
    await at(here, 'سامي').click()
    await here.getByRole('tab', { name: 'تخطيط الجدول' }).click()
    await here.getByRole('button', { name: 'حذف', exact: true }).click()
    await here.getByText(part, { exact: true }).click()
    // The mark must be typed after the card has appeared, so that it goes into the card and comes
    // back with the rest.
    await card(there).waitFor()
    await there.keyboard.type('!')
    await card(there).getByRole('button', { name: 'إعادة ما حُذف' }).click()
    // Puts the new words at the end of the middle cell, before "|6". The list is kept across the
    // rounds: the cell ends in " and!" after the first, and the second adds its own words behind
    // that.
    whole[1] = whole[1].replace(/\|6$/, `${added}!|6`)
    for (const page of [here, there]) await expect.poll(() => rows(page)).toEqual(whole)
    await here.locator('.ProseMirror').focus()
    // The other has already brought back what he deleted. Undoing the deletion now must not put
    // the row or column there a second time.
    await here.keyboard.press('Control+z')
    // The table is already as expected, so a poll would succeed at once. The pause gives a second
    // copy time to show up.
    await here.waitForTimeout(500)
    for (const page of [here, there]) await expect.poll(() => rows(page)).toEqual(whole)
  }
})

test('whoever begins a line above the one in which the other is writing, and pastes there, has it to himself', async () => {
  const [here, there] = await openText()
  const at = (page: Page, text: string) => page.locator('.ProseMirror > p').filter({ hasText: text })
  await here.locator('.ProseMirror').click()
  await here.keyboard.press('Control+End')
  await here.keyboard.type('\nGREETINGS\nthe minutes')
  await at(there, 'the minutes').waitFor()
  // A double click selects the word, which is the whole line, so its copy pastes as plain words.
  await at(there, 'GREETINGS').dblclick()
  await there.keyboard.press('Control+c')
  let said = ''
  for (const n of [1, 2, 3]) {
    await here.locator('.ProseMirror').focus()
    await here.keyboard.press('Control+End')
    const sentence = ` and part ${n} of all that was said on this long day`
    // About fifty characters at 40 ms take some two seconds. The other starts after 400 ms, so his
    // keys fall in the middle of the sentence.
    const typing = here.keyboard.type(sentence, { delay: 40 })
    await there.waitForTimeout(400)
    // The upper left corner stays on the first row of the line, even when the growing sentence
    // wraps.
    await at(there, 'the minutes').click({ position: { x: 2, y: 8 } })
    // Enter at the start of the line pushes it down and leaves an empty one above, into which the
    // caret goes up to paste. The pauses between the keys let the other's letters come in at each
    // step.
    for (const key of ['Home', 'Enter', 'ArrowUp', 'Control+v']) {
      await there.keyboard.press(key)
      await there.waitForTimeout(50)
    }
    await typing
    said += sentence
    // After round 1 two greetings stand above the line, after round 3 four. The line below must
    // hold the sentences of all rounds so far in order, with nothing of them in the pasted lines.
    const lines = [...Array(n + 1).fill('GREETINGS'), `the minutes${said}`]
    for (const page of [here, there])
      await expect.poll(async () => (await allWords(page)).slice(-lines.length)).toEqual(lines)
  }
})

test('a footnote or comment that one writes while the other deletes its line goes on in a notice', async () => {
  const [here, there] = await openText()
  const at = (page: Page, text: string) => page.locator('.ProseMirror > p').filter({ hasText: text })
  await here.locator('.ProseMirror').click()
  await here.keyboard.press('Control+End')
  await here.keyboard.type('\nthe folder\nthe figures\nthe rest')
  await at(there, 'the rest').waitFor()
  const remove = async (text: string) => {
    await at(here, text).click()
    await here.keyboard.press('Home')
    await here.keyboard.press('Shift+ArrowDown')
    await here.keyboard.press('Delete')
    // Waits until the second page has lost the line too, so what is typed next comes after the
    // deletion for certain.
    await at(there, text).waitFor({ state: 'detached' })
  }
  const kept = () => card(there).getByRole('textbox').inputValue()

  await at(there, 'the folder').click()
  await there.keyboard.press('End')
  await there.keyboard.press('Control+Alt+f')
  await there.keyboard.type('Kept by Sal')
  await remove('the folder')
  // Typed without a click: the notice must have taken over the focus with the caret behind the
  // words already written.
  await there.keyboard.type('ma')
  expect(await kept()).toBe('Kept by Salma')
  // The notice is let go so that the next part finds one card and not two; the field is read from
  // a single match.
  await letGo(there)

  await at(there, 'the figures').click()
  await there.getByRole('tab', { name: 'مراجعة' }).click()
  await there.getByRole('button', { name: 'تعليق جديد' }).first().click()
  await there.keyboard.type('Are these final')
  await remove('the figures')
  // This time the comment is sent only after its line has gone. The words must then turn up in a
  // card instead of being lost with the dialog.
  await there.getByRole('dialog').getByRole('button', { name: 'إضافة' }).click()
  await card(there).waitFor()
  await there.keyboard.type('?')
  expect(await kept()).toBe('Are these final?')
  await letGo(there)
})

test('a comment that one writes on words that the other cuts and pastes elsewhere is on them there, and so is his reply', async () => {
  const [here, there] = await openText()
  const at = (page: Page, text: string) => page.locator('.ProseMirror > p').filter({ hasText: text })
  await here.locator('.ProseMirror').click()
  await here.keyboard.press('Control+End')
  // The last break leaves an empty line at the end, where the cut line can be pasted.
  await here.keyboard.type('\nthe plans\nthe last of all\n')
  await at(there, 'the last of all').waitFor()
  const comment = async (key: string, text: string) => {
    await at(there, 'the plans').click()
    // The key chooses the word at the caret: End puts the comment on "plans", Home on "the", as
    // the checks below show.
    await there.keyboard.press(key)
    await there.getByRole('tab', { name: 'مراجعة' }).click()
    await there.getByRole('button', { name: 'تعليق جديد' }).first().click()
    await there.keyboard.type(text)
  }
  const send = () => there.getByRole('dialog').getByRole('button', { name: 'إضافة' }).click()
  // Cuts the line and pastes it at the end. `meanwhile` runs in between, when the second page has
  // already lost the line and it stands nowhere in the document.
  const move = async (meanwhile?: () => Promise<void>) => {
    await at(here, 'the plans').click()
    await here.keyboard.press('Home')
    await here.keyboard.press('Shift+ArrowDown')
    await here.keyboard.press('Control+x')
    await at(there, 'the plans').waitFor({ state: 'detached' })
    await meanwhile?.()
    await here.keyboard.press('Control+End')
    await here.keyboard.press('Control+v')
    await at(there, 'the plans').waitFor()
  }
  // The commented words must be the same on both pages and in the same order, and the line's
  // return must have taken away the card that its absence brought up.
  const check = async (commented: string[]) => {
    for (const page of [here, there])
      await expect
        .poll(() => at(page, 'the plans').locator('[data-comment-id]').allInnerTexts())
        .toEqual(commented)
    await expect.poll(() => card(there).count()).toBe(0)
  }
  await comment('End', 'Whose are')
  await move()
  // The line has been cut and pasted since he began. The comment is sent only now and must find
  // the words in their new place.
  await there.keyboard.type(' they?')
  await send()
  await check(['plans'])

  await comment('Home', 'Or a')
  // Here the comment is sent while the line is nowhere, so a card takes it and he goes on in the
  // card. After the paste it stands on its word with " plan?" added.
  await move(async () => {
    await send()
    await card(there).waitFor()
    await there.keyboard.type(' plan?')
  })
  await check(['the', 'plans'])

  const answer = there.locator('.comment-card').filter({ hasText: 'Or a plan?' }).getByRole('textbox')
  await answer.click()
  await there.keyboard.type('Two')
  await move(async () => {
    await card(there).waitFor()
    await there.keyboard.type(' of them')
  })
  await check(['the', 'plans'])
  // No click comes before this. The focus must have gone from the field of the reply to the card
  // and back again, with the caret at the end.
  await there.keyboard.type(', I think')
  expect(await answer.inputValue()).toBe('Two of them, I think')
})

test('a reply that one sends while the other deletes the comment is offered to him', async () => {
  const [here, there] = await openText()
  await here.locator('.ProseMirror').click()
  await here.keyboard.press('Control+End')
  await here.keyboard.type('\nthe budget')
  // Selects the last word, on which the comment is put.
  await here.keyboard.press('Control+Shift+ArrowLeft')
  await here.getByRole('tab', { name: 'مراجعة' }).click()
  await here.getByRole('button', { name: 'تعليق جديد' }).first().click()
  await here.keyboard.type('Is this final?')
  await here.getByRole('dialog').getByRole('button', { name: 'إضافة' }).click()
  await there.getByRole('tab', { name: 'مراجعة' }).click()
  const thread = (page: Page) => page.locator('.comment-card').filter({ hasText: 'Is this final?' }).first()
  await thread(there).getByRole('textbox').click()
  await there.keyboard.type('Yes, it is')
  // Sent and deleted at the same time, so either may come first. In both cases the reply must
  // reach its writer in a card.
  await Promise.all([
    there.keyboard.press('Enter'),
    thread(here).getByRole('button', { name: 'حذف التعليق' }).click(),
  ])
  await expect.poll(() => card(there).getByRole('textbox').inputValue()).toContain('Yes, it is')

  // He goes on in its field when the deletion is taken back.
  await there.keyboard.type(', I think')
  await here.locator('.ProseMirror').focus()
  await here.keyboard.press('Control+z')
  // Once the comment is back there is something to reply to, so the card goes and its words return
  // to the field of the thread.
  await expect.poll(() => card(there).count()).toBe(0)
  expect(await thread(there).getByRole('textbox').inputValue()).toContain('I think')
})

test('a line that one deletes and the other has written in, and closed the document, is offered when he opens it again', async () => {
  const [here, there] = await openText()
  const last = (page: Page) => page.locator('.ProseMirror > p').filter({ hasText: 'the last words' })
  await here.locator('.ProseMirror').click()
  await here.keyboard.press('Control+End')
  await here.keyboard.type('\nthe last words\nthe end')
  await last(there).waitFor()
  await closed(
    there,
    'الرجوع إلى المستندات',
    async () => {
      await last(there).click()
      await there.keyboard.press('End')
      await there.keyboard.type(' and half a sentence')
    },
    async () => {
      await last(here).click()
      await here.keyboard.press('Home')
      await here.keyboard.press('Shift+ArrowDown')
      await here.keyboard.press('Delete')
      // The deletion must be on the server before the second one is connected again, or he might
      // open the document without learning of it.
      await saved(here)
    },
  )
  const sentence = 'the last words and half a sentence'
  await expect.poll(() => card(there).getByRole('textbox').inputValue()).toBe(sentence)
  // Opening the document offers the line without putting it back by itself: for the other it stays
  // deleted until the button is pressed.
  expect(await last(here).count()).toBe(0)
  await card(there).getByRole('button', { name: 'إعادة ما حُذف' }).click()
  const lines = (page: Page) =>
    page.locator('.ProseMirror').evaluate(text => {
      const { editor } = text as unknown as { editor: Editor }
      return editor.getText({ blockSeparator: '\n' }).split('\n')
    })
  for (const page of [here, there])
    await expect.poll(async () => (await lines(page)).filter(each => each === sentence).length).toBe(1)
})

async function openTalkOnBoth(): Promise<[Page, Page]> {
  // The window for presentations is opened from the one for texts, in both programs, before
  // `enter` asks for it.
  for (const program of programs)
    await (await program.window('word')).evaluate(() => globalThis.quorvel!.openApp('point'))
  const [here, there] = await enter('point')
  // With these measures a point such as 700, 375 lies in the lower row on the right, "Meeting",
  // and 300, 375 in the lower row on the left, "North". The tests click by these numbers, so they
  // have to change together.
  const table = {
    id: 'table',
    kind: 'table' as const,
    x: 100,
    y: 300,
    w: 800,
    h: 100,
    table: {
      rows: [
        ['Hall', 'Use'],
        ['North', 'Meeting'],
      ],
    },
  }
  const slides = ['one', 'two', 'three'].map(id => ({
    id,
    layout: 'blank' as const,
    els: [
      {
        id: `${id}-text`,
        kind: 'text' as const,
        x: 100,
        y: 100,
        w: 1000,
        h: 100,
        text: textOf([`Slide ${id}`]),
      },
      ...(id === 'one' ? [table] : []),
    ],
  }))
  // A third device of the same account makes the presentation. It is in step with the server
  // before it writes and has saved before it closes, so that both programs find the whole of it in
  // their lists.
  const other = device(accounts[0], newFileId('point'), 'Talk')
  await other.synced
  plantDeck(other.ydoc, { theme: 'plain', slides })
  await other.saved()
  other.close()
  for (const page of [here, there]) await openDeck(page, 'Talk')
  return [here, there]
}
let talk: Promise<[Page, Page]> | undefined
/** The presentation of both tests of slides. */
const openTalk = () => (talk ??= openTalkOnBoth())

test('who types in a box, a table or a row of a slide while another deletes it goes on in a card, and puts it back with all his words', async () => {
  const [here, there] = await openTalk()
  for (const [x, y, before] of [
    [200, 130, 'Slide one'],
    [700, 375, 'Meeting'],
    [300, 375, 'North'], // its row
  ] as const) {
    // A double click goes into the cell, so that the command knows which row to delete. A single
    // click takes the box or the table as a whole, which the Delete key then removes.
    const isRow = before === 'North'
    const words = ' rooms and halls for hire'
    await here.mouse.click(...(await onStage(here, x, y)), { clickCount: isRow ? 2 : 1 })
    await there.mouse.dblclick(...(await onStage(there, x, y)))
    await there.keyboard.press('End')
    const typing = there.keyboard.type(words, { delay: 80 })
    // The words take 25 times 80 ms, two seconds. After 700 ms several letters are in the slide
    // and the others are still to come, and those must go on in the card.
    await here.waitForTimeout(700)
    if (isRow) await command(here, 'table', 'delRow')
    else await here.keyboard.press('Delete')
    await typing
    await expect.poll(() => card(there).getByRole('textbox').inputValue()).toBe(before + words)
    await card(there).getByRole('button', { name: 'إعادة ما حُذف' }).click()
    // The slide is searched as one string, so the same check serves for a box and for a cell of
    // the table.
    for (const page of [here, there])
      await expect.poll(async () => JSON.stringify((await deckOf(page)).slides[0])).toContain(before + words)
    await there.keyboard.press('Escape')
    await there.keyboard.press('Escape')
  }
})

test('a slide that one deletes and the other has written on without connection is offered to him on whatever slide he is', async () => {
  const [here, there] = await openTalk()
  await away(there, async () => {
    await there.keyboard.press('PageDown')
    await there.mouse.dblclick(...(await onStage(there, 200, 130)))
    await there.keyboard.press('End')
    await there.keyboard.type(' with much more')
    await there.keyboard.press('Escape')
    await there.keyboard.press('Escape')
    // He leaves the slide on which he wrote before it is deleted, so the card has to reach him on
    // another one.
    await there.keyboard.press('PageUp')
    await here.locator('.slide-list').getByRole('option').nth(1).click()
    await here.keyboard.press('Delete')
    await expect.poll(async () => (await deckOf(here)).slides.length).toBe(2)
  })
  await card(there).getByRole('button', { name: 'إعادة ما حُذف' }).click()
  // The slide comes back at its old place, index 1, and with the words of which the deleting side
  // knew nothing.
  for (const page of [here, there])
    await expect.poll(async () => JSON.stringify((await deckOf(page)).slides[1])).toContain('with much more')

  // So it is when he has closed the presentation meanwhile.
  await closed(
    there,
    'الرجوع إلى العروض التقديمية',
    async () => {
      // The presentation has three slides again, since the second was brought back. This time it
      // is the third.
      await there.locator('.slide-list').getByRole('option').nth(2).click()
      await there.mouse.dblclick(...(await onStage(there, 200, 130)))
      await there.keyboard.press('End')
      await there.keyboard.type(' and the rest')
      await there.keyboard.press('Escape')
      await there.keyboard.press('Escape')
    },
    async () => {
      await here.locator('.slide-list').getByRole('option').nth(2).click()
      await here.keyboard.press('Delete')
      await expect.poll(async () => (await deckOf(here)).slides.length).toBe(2)
      await saved(here)
    },
  )
  await card(there).getByRole('button', { name: 'إعادة ما حُذف' }).click()
  for (const page of [here, there])
    await expect.poll(async () => JSON.stringify((await deckOf(page)).slides[2])).toContain('and the rest')
})

test('whoever types on a slide that another cuts and pastes elsewhere goes on there, with or without connection', async () => {
  const [here, there] = await openTalk()
  const options = (page: Page) => page.locator('.slide-list').getByRole('option')
  // Takes the first slide to the end: one, two, three becomes two, three, one. During the pause
  // between cutting and pasting, the other page can learn that the slide is gone.
  const move = async () => {
    await options(here).first().click()
    await here.keyboard.press('Control+x')
    await expect.poll(async () => (await deckOf(here)).slides.length).toBe(2)
    await options(here).last().click()
    await here.waitForTimeout(800)
    await here.keyboard.press('Control+v')
    await expect.poll(async () => (await deckOf(here)).slides.length).toBe(3)
  }
  const typeIn = async (words: string, meanwhile?: () => Promise<void>) => {
    await options(there).first().click()
    await openTextAt(there, 200, 130)
    await there.keyboard.press('Control+Home')
    // Five steps lead behind "Slide", so the words are typed into the middle of the line and not
    // at its end.
    for (let i = 0; i < 5; i++) await there.keyboard.press('ArrowRight')
    const typing = there.keyboard.type(words, { delay: 60 })
    // With something going on meanwhile the typing gets half a second's start, so the slide is cut
    // under his hands.
    if (meanwhile) await there.waitForTimeout(500)
    await meanwhile?.()
    await typing
  }
  const check = async (words: string) => {
    for (const page of [here, there])
      await expect
        .poll(async () => plainText((await deckOf(page)).slides[2].els[0].text))
        .toContain(`Slide${words} `)
    expect(await card(there).count()).toBe(0)
  }
  const long = ' that is as wide as it is long and goes on for quite a while'
  await typeIn(long, move)
  await check(long)
  await there.keyboard.press('Escape')
  await there.keyboard.press('Escape')
  await away(there, async () => {
    await typeIn(' from afar')
    await move()
  })
  // The slide was moved while he was offline, and he types on without a click. The words can only
  // join the former ones if his caret went along to the new place.
  await there.keyboard.type(' and near')
  await check(' from afar and near')
  await there.keyboard.press('Escape')
  await there.keyboard.press('Escape')
  // Each move shifts the three slides by one, so this third move restores their order.
  await move() // as they were
})

test('a comment that one writes on a slide while the other deletes it goes on in the notice, and comes back with the slide', async () => {
  const [here, there] = await openTalk()
  for (const page of [here, there]) await page.locator('.slide-list').getByRole('option').nth(1).click()
  await command(there, 'newComment')
  const field = there.locator('.new-comment textarea')
  await field.click()
  await there.keyboard.type('Are these f')
  await here.keyboard.press('Delete')
  await card(there).waitFor()
  await there.keyboard.type('igures')
  expect(await card(there).getByRole('textbox').inputValue()).toBe('Are these figures')
  // The words are now in the notice and must not stand in the field as well, where they would be
  // left for another slide.
  expect(await field.inputValue()).toBe('')
  await card(there).getByRole('button', { name: 'إعادة ما حُذف' }).click()
  await expect.poll(() => field.inputValue()).toBe('Are these figures')
  await there.keyboard.type(' final?')
  expect(await field.inputValue()).toBe('Are these figures final?')
})

test.each([
  ['at once', false],
  ['without a connection', true],
])(
  'words in a row of a slide that the other deletes come back from a card, and one’s own move is undone: %s',
  async (_how, isAway) => {
    const [here, there] = await openTalk()
    for (const page of [here, there]) await page.locator('.slide-list').getByRole('option').first().click()
    const rows = async (page: Page) => {
      const [{ els }] = (await deckOf(page)).slides
      return els.find(({ id }) => id === 'table')!.table!.rows.map(cells => cells.join())
    }
    // Read and not written out, because the tests before have changed the cells and this one runs
    // twice.
    const before = await rows(here)
    const last = before.length - 1
    // Different words in the two runs, so the second cannot take those of the first for its own.
    const words = ` ${isAway ? 'far' : 'near'} the gate`
    let written = ''
    const write = async () => {
      await there.mouse.dblclick(...(await onStage(there, 700, 375)))
      await there.keyboard.press('End')
      await there.keyboard.type(words)
      // The key went to the end of a line: in a cell of several the words may stand between others.
      await expect.poll(async () => (written = (await rows(there))[last])).toContain(words)
      // Offline he has left the cell by the time its row is deleted; otherwise he is still in it.
      // A card must come in both cases.
      if (isAway) for (let i = 0; i < 2; i++) await there.keyboard.press('Escape')
    }
    const remove = async () => {
      await here.mouse.click(...(await onStage(here, 300, 375)), { clickCount: 2 })
      await command(here, 'table', 'delRow')
      await expect.poll(async () => (await rows(here)).length).toBe(last)
    }
    if (isAway)
      await away(there, async () => {
        await write()
        await remove()
      })
    else {
      await write()
      await remove()
    }
    await card(there).waitFor()
    expect(await card(there).getByRole('textbox').inputValue()).toContain(words)
    // Before he takes it back the row is gone for both. The card alone does not put it back.
    for (const page of [here, there]) await expect.poll(() => rows(page)).toEqual(before.slice(0, last))
    await card(there).getByRole('button', { name: 'إعادة ما حُذف' }).click()
    // The row returns as he wrote it, at its old place and once, and the other rows are untouched.
    for (const page of [here, there])
      await expect.poll(() => rows(page)).toEqual([...before.slice(0, last), written])
    for (const page of [here, there]) for (let i = 0; i < 3; i++) await page.keyboard.press('Escape')

    // One moves a box, the other moves it too and undoes that.
    const left = async (page: Page) =>
      (await deckOf(page)).slides[0].els.find(({ id }) => id === 'one-text')!.x
    const start = await left(here)
    // Moves the box by one step of the arrow key and gives back where it stands then. The undos
    // are compared with these places.
    const move = async (page: Page) => {
      await page.mouse.click(...(await onStage(page, 200, 130)))
      const from = await left(page)
      await page.keyboard.press('ArrowRight')
      await expect.poll(() => left(page)).not.toBe(from)
      return left(page)
    }
    const own = await move(here)
    await expect.poll(() => left(there)).toBe(own)
    const others = async () => {
      // The box goes from `start` to `own` and from there on to the other's place. His undo must
      // lead back to `own`, which the first one made, and not to `start`.
      await move(there)
      if (!isAway) await expect.poll(() => left(here)).not.toBe(own)
      await there.keyboard.press('Control+z')
      await expect.poll(() => left(there)).toBe(own)
    }
    await (isAway ? away(there, others) : others())
    await expect.poll(() => left(here)).toBe(own)
    // The first one's step is still his to undo, although the other has moved the same box since
    // and taken that back.
    await here.keyboard.press('Control+z')
    for (const page of [here, there]) await expect.poll(() => left(page)).toBe(start)
  },
)

const openListOnBoth = async (): Promise<[Page, Page]> => {
  for (const program of programs)
    await (await program.window('word')).evaluate(() => globalThis.quorvel!.openApp('sheet'))
  const [here, there] = await enter('sheet')
  await here.getByText('مصنف فارغ').click()
  await here.locator('.grid-input').waitFor({ state: 'attached' })
  for (const [i, name] of ['tea', 'soap', 'salt'].entries()) await ask(here, 'set', `A${i + 1}`, name)
  await there.getByRole('listitem').first().getByRole('button').first().click()
  // The object is asked for with `?.`, since the page may not have it yet while the workbook is
  // opening. The last cell set stands for the others.
  await expect.poll(() => there.evaluate(() => globalThis.__gridmont?.shown('A3'))).toBe('salt')
  return [here, there]
}
let list: Promise<[Page, Page]> | undefined
/** The workbook of both tests of comments. */
const openList = () => (list ??= openListOnBoth())

test('a box or a line in it that one cuts and pastes elsewhere keeps what the other does with it meanwhile', async () => {
  const [here, there] = await openTalk()
  const options = (page: Page) => page.locator('.slide-list').getByRole('option')
  const boxOf = async (page: Page, slide: number) =>
    (await deckOf(page)).slides[slide].els.find(({ id }) => id === 'one-text')
  // The tests before have moved slides and boxes, so the slide with the box is looked up. The next
  // one is the target, and after the last comes the first: 2 leads to 0.
  const from = (await deckOf(here)).slides.findIndex(({ els }) => els.some(({ id }) => id === 'one-text'))
  const to = (from + 1) % 3
  for (const page of [here, there]) await options(page).nth(from).click()

  // One cuts the box, the other colours it at the same time, without a connection.
  await away(there, async () => {
    await there.mouse.click(...(await onStage(there, 200, 130)))
    // Coloured while the box is being cut elsewhere. The colour is sent when the box already
    // stands on another slide, and must find it there.
    await command(there, 'fill', '#ffc000')
    await here.mouse.click(...(await onStage(here, 200, 130)))
    await here.keyboard.press('Control+x')
    await expect.poll(() => boxOf(here, from)).toBeUndefined()
    await options(here).nth(to).click()
    // A click on an empty corner takes the focus from the list of slides to the slide itself, so
    // that the box is pasted onto it.
    await here.locator('.editing-stage').click({ position: { x: 5, y: 5 } })
    await here.waitForTimeout(500)
    await here.keyboard.press('Control+v')
    await expect.poll(() => boxOf(here, to)).toBeTruthy()
  })
  for (const page of [here, there]) {
    await expect.poll(async () => (await boxOf(page, to))?.fill).toBe('#ffc000')
    // The late colour must not bring the box back to the slide from which it was cut.
    expect(await boxOf(page, from)).toBeUndefined()
  }

  // One cuts a line and pastes it below, the other is writing in it.
  const words = ['Alpha line', 'Beta line', 'Gamma line']
  const text = async (page: Page) => plainText((await boxOf(page, to))?.text).split('\n')
  for (const page of [here, there]) {
    await options(page).nth(to).click()
    const { x, y, h } = (await boxOf(page, to))!
    // The place is reckoned from the box as it now stands. Half its height is the limit, so the
    // click stays inside a flat box too: with a height of 30 it goes 15 down.
    await page.mouse.dblclick(...(await onStage(page, x + 60, y + Math.min(20, h / 2))))
    // The first one fills the box before the second opens it, and the poll at the end of his turn
    // makes sure that the second has the three lines by then.
    if (page !== here) continue
    await page.keyboard.press('Control+a')
    await page.keyboard.type(words.join('\n'))
    await expect.poll(() => text(there)).toEqual(words)
  }
  await there.keyboard.press('Control+Home')
  await there.keyboard.press('End')
  const typing = there.keyboard.type(' and what belongs to it', { delay: 70 })
  await here.waitForTimeout(500)
  // Takes the first line with its break while the other is still typing at its end, and puts it
  // into a new line at the bottom.
  await here.keyboard.press('Control+Home')
  await here.keyboard.press('Shift+ArrowDown')
  await here.keyboard.press('Control+x')
  await here.waitForTimeout(400)
  await here.keyboard.press('Control+End')
  await here.keyboard.press('Enter')
  await here.keyboard.press('Control+v')
  await typing
  await here.waitForTimeout(500)
  for (const page of [here, there])
    await expect
      .poll(async () => (await text(page)).filter(Boolean))
      .toEqual([words[1], words[2], `${words[0]} and what belongs to it`])
  for (const page of [here, there]) for (let i = 0; i < 2; i++) await page.keyboard.press('Escape')
})

test('a comment that one writes on a record while the other deletes its row is not given to the next record', async () => {
  const [here, there] = await openList()
  await ask(there, 'select', 'A2')
  await there.getByRole('tab', { name: 'مراجعة' }).click()
  await there.getByRole('button', { name: 'تعليق جديد' }).first().click()
  const field = there.locator('.new-thread textarea')
  await field.click()
  await there.keyboard.type('Ask the sup')
  await ask(here, 'select', 'A2')
  await ask(here, 'cmd', 'remove', 'rows')
  await card(there).waitFor()
  await there.keyboard.type('plier')
  expect(await card(there).getByRole('textbox').inputValue()).toBe('Ask the supplier')
  // The next record has moved up into row 2. Had the field kept the words, they would now stand
  // beside a record they were not written for.
  expect(await field.inputValue()).toBe('')
})

test.each([
  ['at once', false],
  ['without a connection', true],
])(
  'what one has marked, cut or is saying stays his while the other sorts or deletes the sheet: %s',
  async (_how, isAway) => {
    const [here, there] = await openList()
    // Cards left by earlier tests are let go one after the other, so that a single one is found
    // later on.
    for (let i = await card(there).count(); i > 0; i--) await letGo(there)
    // What is his own comes first and the other's deed second. Offline, neither knows of the other
    // until both are done.
    const meanwhile = (own: () => Promise<void>, other: () => Promise<void>) => {
      const both = async () => {
        await own()
        await other()
      }
      return isAway ? away(there, both) : both()
    }
    const names = ['fig', 'kiwi', 'plum', 'date', 'lime']
    const id = await ask(here, 'cmd', 'addSheet')
    void id
    for (const [i, name] of names.entries()) await ask(here, 'set', `A${i + 1}`, name)
    const name = await ask(here, 'sheetName')
    await there.getByRole('tab', { name }).click()
    const column = (page: Page, letter: string) =>
      page.evaluate(
        letter => [1, 2, 3, 4, 5].map(row => globalThis.__gridmont!.shown(letter + row)).join(),
        letter,
      )
    await expect.poll(() => column(there, 'A')).toBe(names.join())
    const sort = async () => {
      await ask(here, 'select', 'A1')
      await ask(here, 'cmd', 'sort', true)
      await expect.poll(() => column(here, 'A')).not.toBe(names.join())
    }
    await ask(there, 'select', 'A3')
    await meanwhile(async () => {
      await there.keyboard.press('Control+x')
      await ask(there, 'select', 'A2:A3')
    }, sort)
    // The first row stays at the top and the others are in descending order. He had marked kiwi
    // and plum as A2:A3, and as these are now in rows 4 and 2, his selection must read A4 and A2.
    await expect.poll(() => column(there, 'A')).toBe('fig,plum,lime,kiwi,date')
    expect(await ask(there, 'selection')).toEqual(['A4', 'A2'])
    await ask(there, 'select', 'C1')
    await there.keyboard.press('Control+v')
    for (const page of [here, there]) {
      // The cut was made in A3, but plum has moved to A2. The paste must take plum and empty A2,
      // not the lime that stands in A3 now.
      await expect.poll(() => column(page, 'C')).toBe('plum,,,,')
      await expect.poll(() => column(page, 'A')).toBe('fig,,lime,kiwi,date')
    }

    await ask(there, 'select', 'B2')
    await there.getByRole('tab', { name: 'مراجعة' }).click()
    await there.getByRole('button', { name: 'تعليق جديد' }).first().click()
    const field = there.locator('.new-thread textarea')
    await field.click()
    await meanwhile(
      () => there.keyboard.type('Ask the sup'),
      async () => {
        await here.getByRole('tab', { name }).click({ button: 'right' })
        await here.getByRole('menuitem', { name: 'حذف', exact: true }).click()
        await here.getByRole('dialog').getByRole('button', { name: 'حذف' }).click()
        await here.getByRole('tab', { name }).waitFor({ state: 'detached' })
      },
    )
    await card(there).waitFor()
    await there.keyboard.type('plier')
    expect(await card(there).getByRole('textbox').inputValue()).toBe('Ask the supplier')
    await card(there).getByRole('button', { name: 'إعادة ما حُذف' }).click()
    // With the sheet back, the words return from the card to the field of the new comment, and he
    // is on that sheet again.
    await expect.poll(() => field.inputValue()).toBe('Ask the supplier')
    expect(await ask(there, 'sheetName')).toBe(name)
    await here.getByRole('tab', { name }).waitFor()
    // Emptied so that no unsent words are carried into what follows.
    await field.fill('')
  },
)

test('a record that one deletes without a connection while the other writes in it comes back with its formulas', async () => {
  const [here, there] = await openList()
  await ask(here, 'cmd', 'addSheet')
  const name = await ask(here, 'sheetName')
  // Nine records with a name, a number and a formula that doubles the number of its own row. In
  // row 9 this makes 18, which also shows that formulas have arrived and are worked out.
  for (let row = 1; row <= 9; row++)
    for (const [column, entry] of [`item ${row}`, `${row}`, `=B${row}*2`].entries())
      await ask(here, 'set', `${'ABC'[column]}${row}`, entry)
  await there.getByRole('tab', { name }).click()
  await expect.poll(() => ask(there, 'shown', 'C9')).toBe('18')
  const removeRow = async (page: Page, row: number) => {
    await ask(page, 'select', `B${row}`)
    await page.keyboard.press('Shift+F10')
    await page.getByRole('menuitem', { name: /حذف.*صف/ }).click()
  }
  await away(there, async () => {
    await removeRow(there, 7)
    await expect.poll(() => ask(there, 'shown', 'A7')).toBe('item 8')
    // Both mean the seventh record: one has deleted it offline, the other writes 500 into it. Then
    // row 4 goes as well, so the record must come back at another number.
    await ask(here, 'select', 'B7')
    await here.keyboard.type('500')
    await here.keyboard.press('Enter')
    await removeRow(here, 4)
    await expect.poll(() => ask(here, 'shown', 'A4')).toBe('item 5')
  })
  for (const page of [here, there]) {
    // Row 4 is gone, so the record stands in row 6, and its formula must refer to that row: 500
    // doubled is 1000. The record below it follows in row 7 with 16.
    await expect.poll(() => ask(page, 'shown', 'C6')).toBe('1000')
    expect(await Promise.all(['A6', 'A7', 'C7'].map(cell => ask(page, 'shown', cell)))).toEqual([
      'item 7',
      'item 8',
      '16',
    ])
  }
})

test('what one is typing into a cell while the other deletes the workbook goes on in the one that he keeps', async () => {
  const [, there] = await openList()
  await ask(there, 'select', 'F2')
  // Without Enter, so the words are in the editor of the cell and not yet in the workbook.
  await there.keyboard.type('half an ent')
  const { token } = accounts[0]
  // Speaks to the server itself with the same account, as another device of his would.
  const call = (path: string, method = 'GET') =>
    fetch(`${server.url}/api/docs${path}`, { method, headers: { authorization: `Bearer ${token}` } })
  const { docs } = (await (await call('')).json()) as { docs: { id: string; title: string }[] }
  const title = await there.title()
  // The window's title begins with that of the document, which tells which one is open on the
  // second side.
  for (const { id, title: name } of docs) if (title.startsWith(name)) await call(`/${id}`, 'DELETE')
  // The old editor and the new one answer to the same selector. Holding the old element makes it
  // possible to wait until it has gone, so the text is read from the new one.
  const former = await there.locator('.cell-editor').elementHandle()
  await there.getByRole('button', { name: 'الاحتفاظ به كمستند جديد' }).click()
  await former!.waitForElementState('hidden')
  await expect.poll(() => there.locator('.cell-editor').inputValue()).toBe('half an ent')
  await there.keyboard.type('ry')
  await there.keyboard.press('Enter')
  await expect.poll(() => ask(there, 'shown', 'F2')).toBe('half an entry')
})

test('what one writes without a connection while the other deletes the text goes on, or goes, as he says', async () => {
  const [, there] = await openText()
  const headers = { authorization: `Bearer ${accounts[0].token}` }
  const listed = async () => {
    const { docs } = await (await fetch(`${server.url}/api/docs`, { headers })).json()
    return (docs as { id: string; title: string }[]).filter(({ title }) => title === 'مستند بدون عنوان')
  }
  // Does not go through `away`, which would wait for a saved state: here the document has been
  // deleted, and a question must be answered first.
  const writeAway = async (typed: string, answer: string) => {
    isCut = true
    wire.cut()
    await there.locator('.save-state[data-state="offline"]').waitFor()
    await there.locator('.ProseMirror').click()
    await there.keyboard.press('Control+End')
    await there.keyboard.type(typed)
    // The deletion goes to the server directly, so the second one learns of it only when he is
    // connected again and already has unsent words.
    for (const { id } of await listed())
      await fetch(`${server.url}/api/docs/${id}`, { method: 'DELETE', headers })
    isCut = false
    await there.getByRole('dialog').getByRole('button', { name: answer }).click()
  }
  await writeAway('Agenda', 'الاحتفاظ به كمستند جديد')
  await expect.poll(async () => (await allWords(there)).join()).toContain('Agenda')
  await saved(there)
  // One untitled document, not two: the new one is there, and the old one was not sent back along
  // with it.
  await expect.poll(listed).toHaveLength(1)
  await writeAway(' of May', 'إغلاق')
  await there.locator('.start').waitFor()
  await there.waitForTimeout(2000) // until it is sent once more, if it were
  expect(await listed()).toEqual([])
})

test('a text that another device deletes stays so where nothing was saved of what was written meanwhile', async () => {
  const [, there] = await openText()
  const back = there.getByRole('button', { name: 'الرجوع إلى المستندات' })
  const open = () => there.getByRole('listitem').first().getByRole('button').first().click()
  const leave = async (answer: string) => {
    await back.click()
    programs[1].answer({ kind: 'save', answer: join(programs[1].folder, 'minutes') })
    await there.getByRole('dialog').getByRole('button', { name: answer, exact: true }).click()
    await there.locator('.start').waitFor()
  }
  const headers = { authorization: `Bearer ${accounts[0].token}` }
  const listed = async () => {
    const { docs } = await (await fetch(`${server.url}/api/docs`, { headers })).json()
    return docs as { id: string; title: string }[]
  }
  // After the test before, the start screen is already there. If this test runs alone, the text is
  // still open and has to be left first.
  if (await back.isVisible()) await back.click()
  await there.locator('.start').waitFor()
  // The list may already hold other documents, so what counts below is the difference.
  const before = (await listed()).length
  await there.getByRole('button', { name: 'مستند فارغ', exact: true }).click()
  await there.locator('.ProseMirror').click()
  await there.keyboard.type('Minutes')
  await saved(there)
  await leave('حفظ')
  await expect.poll(async () => (await listed()).length).toBe(before + 1)
  await open()
  await saved(there)
  // With automatic saving off, the words typed next stay unsaved until he is asked about them on
  // leaving.
  await there.getByRole('switch', { name: 'حفظ تلقائي' }).click()
  await there.locator('.ProseMirror').click()
  await there.keyboard.type('not for others')
  await leave('عدم الحفظ')
  // The first in the server's list is taken for the document he has just left.
  const [{ id }] = await listed()
  await fetch(`${server.url}/api/docs/${id}`, { method: 'DELETE', headers })
  await there.waitForTimeout(3000) // until it is sent once more, if it were
  // He chose not to save, so nothing of his is left to keep the document alive. The number must be
  // what it was before the document was made.
  expect(await listed()).toHaveLength(before)
})
