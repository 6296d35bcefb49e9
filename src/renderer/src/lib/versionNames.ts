// The names of versions that the program saves by itself. They are stored in Arabic and shown in the reader's language;
// earlier versions of the program stored them in the language of whoever worked there.

import { tr, uiLocale } from '../i18n'
import type { VersionName } from './restoring'

export const BEFORE_RESTORING = 'قبل الاستعادة'
export const BEFORE_LEAVING = 'قبل التراجع عن التغييرات'
export const SAVED_VERSION = 'نسخة محفوظة'
const AUTOSAVE = 'حفظ تلقائي'

const ENGLISH: Readonly<Record<string, string>> = {
  'Before restoring': BEFORE_RESTORING,
  'Saved version': SAVED_VERSION,
}
const OWN = [BEFORE_RESTORING, BEFORE_LEAVING, SAVED_VERSION]

const dates = new Intl.DateTimeFormat(uiLocale, { dateStyle: 'medium', timeStyle: 'short' })

/** In the interface language, unless someone has given the name. */
export function labelOf({ label }: Pick<VersionName, 'label'>): string {
  if (!label) return tr(AUTOSAVE)
  const own = Object.hasOwn(ENGLISH, label) ? ENGLISH[label] : label
  return OWN.includes(own) ? tr(own) : own
}

export const dateOf = ({ createdAt }: Pick<VersionName, 'createdAt'>): string => dates.format(createdAt)

/** For a sentence: an automatic version is told by its time. */
export const nameOf = (version: VersionName): string => (version.label ? labelOf(version) : dateOf(version))
