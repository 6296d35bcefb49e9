// The macros of an opened workbook: they are not run here, and go back into a macro workbook as they came.

import { isRecord } from '../../../../../common/cleaning'
import {
  type Archive,
  attribute,
  type Carried,
  carriedTarget,
  gatherParts,
  nameBefore,
  openParts,
  type PackageWriter,
  putBackParts,
  type XmlElement,
} from '../../../office'
import { CODE_NAME } from '../cleanBook'
import { first } from './parts'

const RELATIONSHIP = 'http://schemas.microsoft.com/office/2006/relationships/vbaProject'

/** Undefined where the file has none, or more than can be carried. */
export function carryMacros(
  archive: Archive,
  part: string | undefined,
  workbook: XmlElement,
): Carried | undefined {
  const gathered = part && gatherParts(archive, [part])
  if (!gathered) return undefined
  const codeName = attribute(first(workbook, 'workbookPr'), 'codeName')
  return { parts: gathered.parts, anchors: { macros: nameBefore(part), codeName } }
}

export interface Macros {
  part: string
  parts: Archive
  /** What they call the workbook. */
  codeName: string | undefined
}

export function carriedMacros(carried: Carried | undefined): Macros | null {
  const { macros: part, codeName } = isRecord(carried?.anchors) ? carried.anchors : {}
  const parts = typeof part === 'string' ? openParts(carried) : null
  if (typeof part !== 'string' || !parts?.has(part)) return null
  return {
    part,
    parts,
    codeName: typeof codeName === 'string' && CODE_NAME.test(codeName) ? codeName : undefined,
  }
}

export function addMacros(writer: PackageWriter, workbook: string, { part, parts }: Macros): void {
  putBackParts(writer, parts, [part])
  writer.relate(workbook, RELATIONSHIP, carriedTarget(part))
}
