// File protection: how a workbook's file guards its sheets and its structure, and with which passwords.

import { attribute, type XmlElement } from '../../../office'
import { parseRange } from '../../model/address'
import { OLD_HASH, PROTECT_OPTIONS } from '../../model/protection'
import type { BookSheetData, WorkbookProtection } from '../../model/records'
import { flag } from './parts'

/** What this program makes of a password: the file's words for it. */
export const ALGORITHM = { name: 'SHA-512', spins: 100_000 }

/** The names by which a file knows the actions; it says of each whether it is locked. */
export const FILE_ACTIONS = PROTECT_OPTIONS.map(({ value }) => ({
  value,
  name: value === 'pivot' ? 'pivotTables' : value,
  isLocked: value !== 'objects', // where the file says nothing
}))

/** `onOtherHash` hears of a password that cannot be checked here: the protection stays, and asks for none. */
function readSecret(
  element: XmlElement,
  { prefix = '', onOtherHash }: { prefix?: string; onOtherHash: () => void },
): WorkbookProtection {
  const text = (name: string) =>
    attribute(element, prefix ? prefix + name[0].toUpperCase() + name.slice(1) : name)
  const old = text('password').toUpperCase().padStart(4, '0')
  const hash = text('hashValue')
  if (hash && text('algorithmName') === ALGORITHM.name && Number(text('spinCount')) === ALGORITHM.spins)
    return { hash, salt: text('saltValue') }
  if (old !== '0000' && OLD_HASH.test(old)) return { hash: old, salt: '' }
  if (hash) onOtherHash()
  return { hash: '', salt: '' }
}

export function readSheetProtection(
  protection: XmlElement | undefined,
  ranges: readonly XmlElement[],
  onOtherHash: () => void,
): Pick<BookSheetData, 'protect' | 'editRanges'> {
  const editRanges = ranges.flatMap(element => {
    const title = attribute(element, 'name')
    const secret = readSecret(element, { onOtherHash })
    const areas = attribute(element, 'sqref').split(/\s+/)
    return areas.flatMap((area, i) => {
      const range = parseRange(area)
      return range ? [{ title: i ? `${title} (${i + 1})` : title, range, ...(secret.hash && secret) }] : []
    })
  })
  const isOn = !!protection && flag(protection, 'sheet')
  const allow = FILE_ACTIONS.filter(({ name, isLocked }) => !flag(protection, name, isLocked))
  return {
    ...(editRanges.length && { editRanges }),
    ...(isOn && {
      protect: { ...readSecret(protection, { onOtherHash }), allow: allow.map(({ value }) => value) },
    }),
  }
}

export function readBookProtection(
  element: XmlElement | undefined,
  onOtherHash: () => void,
): WorkbookProtection | undefined {
  if (!element || !flag(element, 'lockStructure')) return undefined
  return readSecret(element, { prefix: 'workbook', onOtherHash })
}
