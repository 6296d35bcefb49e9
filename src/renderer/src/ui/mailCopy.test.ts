import { expect, test, vi } from 'vitest'
import { mailCopy } from './mailCopy'

const openMailDraft = vi.hoisted(() => vi.fn(async () => null))
vi.mock('../../../bridge', () => ({ bridge: { openMailDraft } }))

/** Answers what the message's "To" says, and how often the form was shown again. */
async function sentTo(...typed: string[]) {
  openMailDraft.mockClear()
  const info = vi.fn(async () => undefined)
  const form = async () => ({ to: typed.shift()!, subject: '' })
  const write = async () => ({ bytes: new Uint8Array() })
  await mailCopy({ form, info }, { name: 'a', extension: 'docx', write, noMailProgram: '', failed: '' })
  const [, message] = openMailDraft.mock.lastCall as unknown as [string, Uint8Array]
  return [/^To: ?(.*)\r$/m.exec(new TextDecoder().decode(message))![1], info.mock.calls.length]
}

test('a copy goes to addresses alone, and names beside them can be read everywhere', async () => {
  expect(await sentTo('سلمى', 'salma@', 'salma@example.com')).toEqual(['salma@example.com', 2])
  expect(await sentTo('a@example.com؛ b@example.com')).toEqual(['a@example.com, b@example.com', 0])
  const name = btoa(String.fromCharCode(...new TextEncoder().encode('سلمى')))
  expect(await sentTo('سلمى <salma@example.com>')).toEqual([`=?UTF-8?B?${name}?= <salma@example.com>`, 0])
  const [salma, ann] = ['Haddad, Salma', 'Reed, Ann'].map(
    person => `=?UTF-8?B?${btoa(person)}?= <a@example.com>`,
  )
  const copied = 'b@example.com, Haddad, Salma <a@example.com>, Reed, Ann <a@example.com>'
  expect(await sentTo(copied)).toEqual([`b@example.com, ${salma}, ${ann}`, 0])
  const arabic = btoa(String.fromCharCode(...new TextEncoder().encode('الحداد، سلمى')))
  const marked = 'الحداد، سلمى <\u202aa@example.com\u202c>، \u200eb@example.com'
  expect(await sentTo(marked)).toEqual([`=?UTF-8?B?${arabic}?= <a@example.com>, b@example.com`, 0])
  const unclear = ['Omar, Haddad, Salma <a@example.com>', 'Omar; Ann <a@example.com>', 'Omar, a@example.com']
  expect(await sentTo(...unclear, '')).toEqual(['', 3])
  expect(await sentTo('')).toEqual(['', 0])
})
