// The end of a recording: its steps cannot be had again, so they are stored wherever there is room.

import type * as Y from 'yjs'
import type { Dialogs } from '../ui'
import type { RecordedMacro } from './records'
import { macrosMap, saveMacro } from './storage'

const KEPT_IN_DOCUMENT =
  'لم نتمكن من حفظ الماكرو لكل المستندات، فحُفظ في هذا المستند وحده. قد تكون مساحة التخزين ممتلئة.'

/** False when it went into the document in place of this computer's list, and the person is being told. */
export function keepRecording(
  ydoc: Y.Doc,
  macro: RecordedMacro,
  info: Dialogs['info'],
  key?: string,
): boolean {
  try {
    saveMacro(ydoc, macro, key)
    return true
  } catch (error) {
    console.error('[macros]', error)
    macrosMap(ydoc).set(macro.id, { ...macro, scope: 'doc' })
    void info('تسجيل ماكرو', KEPT_IN_DOCUMENT)
    return false
  }
}
