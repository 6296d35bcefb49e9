// A change to the stored macros that tells when it fails.

import { useCallback } from 'react'
import { useDialogs } from '../ui'

/** The function answers whether the change was stored. */
export function useMacroWrite(): (write: () => void) => boolean {
  const { info } = useDialogs()
  return useCallback(
    write => {
      try {
        write()
        return true
      } catch (error) {
        console.error('[macros]', error)
        void info(
          'تعذّر الحفظ',
          'لم نتمكن من كتابة وحدات الماكرو على هذا الجهاز. قد تكون مساحة التخزين ممتلئة.',
        )
        return false
      }
    },
    [info],
  )
}
