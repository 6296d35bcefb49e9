// Files that a document takes something from. They may be older than what they were last saved from.

import type * as Y from 'yjs'
import { bridge, type FileBytes, type FileFilter } from '../../../../bridge'
import { isolate, trWith } from '../../i18n'
import { nameOfPath } from '../../lib/fileNames'
import { tellDamage } from '../../lib/openedFile'
import type { EditorActions } from './types'

type Asking = Pick<EditorActions, 'ydoc' | 'dialogs' | 'lacksChanges'>

const BEHIND = 'في «{0}» تغييرات لم تُحفظ بعد في ملفه، فلن تصل إلى هنا. احفظه في الملف أولًا، ثم أعد المحاولة.'

/** What the user goes on to read as it is. */
const readAsItIs = new WeakMap<Y.Doc, string>()

async function isWanted({ ydoc, dialogs, lacksChanges }: Asking, path: string): Promise<boolean> {
  if (!(await lacksChanges(path))) return true
  const message = trWith(BEHIND, isolate(nameOfPath(path)))
  const goesOn = await dialogs.confirm('ليست آخر التغييرات في الملف', message, { submit: 'متابعة بدونها' })
  if (goesOn) readAsItIs.set(ydoc, path)
  return goesOn
}

/** Null when the user picks none, or is to save it first. */
export async function openData(actions: Asking, filters: FileFilter[]): Promise<FileBytes | null> {
  const file = await bridge?.openDataFile(filters)
  if (!file || !(await isWanted(actions, file.path))) return null
  await tellDamage(actions.dialogs.info, file)
  return file
}

/** Whether a file that was read before can be read again. Asks once for each file that the user takes as it is. */
export const readAgain = async (actions: Asking, path: string): Promise<boolean> =>
  readAsItIs.get(actions.ydoc) === path || isWanted(actions, path)
