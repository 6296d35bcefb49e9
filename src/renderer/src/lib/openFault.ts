// Why a file was not opened, where its kind or its reader tells nothing better.

import { isolate, trWith } from '../i18n'
import { isLocked } from '../office/archive'
import { DAMAGED, LOCKED } from './fileWords'

export const openFault = (name: string, data?: Uint8Array): string =>
  trWith(data && isLocked(data) ? LOCKED : DAMAGED, isolate(name))
