// The whole program, ended as by a power cut a second after the last key.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Program, startProgram } from '../program'

/**
 * Types into a blank document, kills the program a second later, starts it again and looks for the
 * words. Both runs share one `program`, whose output is checked at the end.
 */
let program: Program
beforeAll(async () => {
  program = await startProgram()
})
afterAll(() => program?.stop())

test('what was typed a second before a power cut is there after it', async () => {
  const page = await program.window()
  await page.getByRole('button', { name: 'مستند فارغ', exact: true }).click()
  await page.locator('.ProseMirror').fill('كلمات لا تضيع')
  await page.waitForTimeout(1000)
  await program.kill()

  await program.run()
  const again = await program.window()
  await again
    .getByRole('listitem')
    .filter({ hasText: 'مستند بدون عنوان' })
    .getByRole('button')
    .first()
    .click()
  // Waiting is the check: it fails when the words do not show in time.
  await again.locator('.ProseMirror').getByText('كلمات لا تضيع').waitFor()
  expect(program.output).not.toContain('[local server]')
})
