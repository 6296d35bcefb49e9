// One path through the whole house: window, page, editor, sync, server.
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Program, startProgram } from './program'

let program: Program
beforeAll(async () => {
  program = await startProgram()
})
// The optional call keeps a failed start from being followed by a second error here, as `program`
// is then still undefined.
afterAll(() => program?.stop())

test('two windows on one document merge what is written in each', async () => {
  const first = await program.window()
  await first.getByRole('button', { name: 'مستند فارغ', exact: true }).click()
  const text = first.locator('.ProseMirror')
  await text.click()
  await first.keyboard.type('من النافذة الأولى')
  // Opening by the id kept in the first page's sessionStorage puts both windows on one document; a
  // second blank document would have nothing to merge.
  await first.evaluate(() => {
    const id = sessionStorage.getItem('quorvel.openDoc.word')!
    return globalThis.quorvel!.windows.open(id)
  })
  const second = await program.window('word', 1)
  const other = second.locator('.ProseMirror')
  // Typing starts only once the first text has arrived, so that Control+End lands behind it.
  await other.getByText('من النافذة الأولى').waitFor()
  await other.click()
  await second.keyboard.press('Control+End')
  await second.keyboard.press('Enter')
  await second.keyboard.type('ومن الثانية')
  await text.getByText('ومن الثانية').waitFor()
  expect(await text.innerText()).toMatch(/من النافذة الأولى\s+ومن الثانية/)
})
