// A change to the stored macros that tells when it fails.

import { useCallback } from 'react'
import { type Dialogs, useDialogs } from '../ui'

/** Answers whether the change was stored. */
function writeMacros(write: () => void, info: Dialogs['info']): boolean {
  try {
    write()
    return true
  } catch (error) {
    console.error('[macros]', error)
    void info('تعذّر الحفظ', 'لم نتمكن من كتابة وحدات الماكرو على هذا الجهاز. قد تكون مساحة التخزين ممتلئة.')
    return false
  }
}

export function useMacroWrite(): (write: () => void) => boolean {
  const { info } = useDialogs()
  return useCallback(write => writeMacros(write, info), [info])
}
