/*
 * Runs `readAgain` over four paths with one shared document, and checks its answers together with
 * how often the user was asked.
 */
import { expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import type { Dialogs } from '../../ui'
import { readAgain } from './dataFiles'

test('a file that lacks changes is read again only once its user has said so', async () => {
  const confirm = vi.fn().mockResolvedValueOnce(false).mockResolvedValueOnce(true)
  const dialogs = { confirm } as Partial<Dialogs> as Dialogs
  const actions = { ydoc: new Y.Doc(), dialogs, lacksChanges: async (path: string) => path !== '/saved.xlsx' }
  // The saved file asks nothing. The second path is refused, then accepted; the last time, the
  // acceptance kept for this `ydoc` answers without a dialog.
  const paths = ['/saved.xlsx', '/gifts.xlsx', '/gifts.xlsx', '/gifts.xlsx']
  const answers: boolean[] = []
  for (const path of paths) answers.push(await readAgain(actions, path))
  expect(answers).toEqual([true, false, true, true])
  expect(confirm).toHaveBeenCalledTimes(2)
})
