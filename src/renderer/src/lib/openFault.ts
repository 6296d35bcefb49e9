// Why a file was not opened, where its kind or its reader tells nothing better.

import { isolate, trWith } from '../i18n'
import { isLocked } from '../office/archive'
import { DAMAGED, LOCKED } from './fileWords'

const OPEN_DOCUMENT =
  'الملف "{0}" بصيغة ODP، ولا يمكن فتحها هنا. احفظه بصيغة pptx في البرنامج الذي أنشأه، ثم افتحه.'

/** A presentation of LibreOffice says so in its first entry. */
const isOdp = (data: Uint8Array): boolean =>
  /^PK[\s\S]{28}mimetypeapplication\/vnd\.oasis\.opendocument\.presentation/.test(
    new TextDecoder('latin1').decode(data.subarray(0, 100)),
  )

const reasonOf = (data?: Uint8Array): string => {
  if (!data) return DAMAGED
  return isLocked(data) ? LOCKED : isOdp(data) ? OPEN_DOCUMENT : DAMAGED
}

export const openFault = (name: string, data?: Uint8Array): string => trWith(reasonOf(data), isolate(name))
