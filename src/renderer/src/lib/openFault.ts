// Why a file was not opened, in the words of every app.

import { isolate, trWith } from '../i18n'
import { isLocked } from '../office/archive'
import { DAMAGED, LOCKED } from './fileWords'

const OTHER_KIND = 'الملف "{0}" من نوع لا يُفتح هنا. احفظه بصيغة {1} في البرنامج الذي أنشأه، ثم افتحه.'

/** `error` is "unsupported" for a kind without a reader; `format` is the one that other programs have in common with the app. */
export function openFault(
  error: unknown,
  name: string,
  data: Uint8Array | undefined,
  format: string,
): string {
  if (error instanceof Error && error.message === 'unsupported')
    return trWith(OTHER_KIND, isolate(name), format)
  return trWith(data && isLocked(data) ? LOCKED : DAMAGED, isolate(name))
}
