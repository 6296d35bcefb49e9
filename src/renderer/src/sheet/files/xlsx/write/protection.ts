// The protection of sheets and of the workbook's structure.

import { OLD_HASH } from '../../../model/protection'
import type { EditRange, WorkbookProtection } from '../../../model/records'
import { type Attributes, tag, tagIfAny } from '../../markup'
import type { SheetSnapshot } from '../../snapshot'
import { ALGORITHM, FILE_ACTIONS } from '../protection'
import { areaName } from './context'

function secretOf({ hash = '', salt = '' }: Partial<WorkbookProtection>): Attributes {
  if (!hash) return {}
  if (OLD_HASH.test(hash)) return { password: hash }
  return { algorithmName: ALGORITHM.name, hashValue: hash, saltValue: salt, spinCount: ALGORITHM.spins }
}

export function sheetProtectionXml({ protect }: SheetSnapshot): string {
  if (!protect) return ''
  const actions = FILE_ACTIONS.map(({ value, name, isLocked }) => {
    const locks = !protect.allow.includes(value)
    return [name, locks === isLocked ? undefined : Number(locks)]
  })
  return tag('sheetProtection', {
    ...secretOf(protect),
    sheet: 1,
    scenarios: 1,
    ...Object.fromEntries(actions),
  })
}

/** Areas that can be changed all the same. */
export function editRangesXml(ranges: readonly EditRange[]): string {
  const written = ranges.map(range =>
    tag('protectedRange', { ...secretOf(range), sqref: areaName(range.range), name: range.title }),
  )
  return tagIfAny('protectedRanges', {}, written.join(''))
}

export function bookProtectionXml(protection: WorkbookProtection | undefined): string {
  if (!protection) return ''
  const secret = Object.entries(secretOf(protection)).map(([name, value]) => [
    `workbook${name[0].toUpperCase()}${name.slice(1)}`,
    value,
  ])
  return tag('workbookProtection', { ...Object.fromEntries(secret), lockStructure: 1 })
}
