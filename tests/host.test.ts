// The host in real windows.
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Program, startProgram } from './program'

let program: Program
beforeAll(async () => {
  program = await startProgram()
})
afterAll(() => program?.stop())

test('a window has its bridge before its page', async () => {
  const page = await program.window()
  expect(await page.evaluate(() => globalThis.quorvel!.version)).toBe('0.1.0')
  expect(await page.evaluate(() => globalThis.quorvel!.localSession())).toMatchObject({ local: true })
})
