// The file that a workbook keeps: its parts, and what was read of them.

import {
  type Archive,
  attribute,
  type Carried,
  childrenNamed,
  openWhole,
  signedAddress,
  type XmlElement,
} from '../../../../office'
import { readDataUrl } from '../../../../office/base64'
import { key } from '../../../model/address'
import type { BookData } from '../../../model/records'
import type { BookSnapshot } from '../../snapshot'
import { CellPictures } from '../cellPictures'
import { first, Parts } from '../parts'
import { type Anchors, openBaseline } from './baseline'
import { type OldRows, withoutOldRows } from './renewed'

export interface KeptFile {
  archive: Archive
  parts: Parts
  /** The part that all others hang from. */
  main: string
  /** The parts of the sheets that were read, with their places among all tabs. */
  sheets: { part: string; tab: number; element: XmlElement; isChart: boolean }[]
  read: BookData
  anchors: Anchors
  /** As it was opened, but for what nobody may open unasked. */
  bytes: Uint8Array
  /** Arabic names of what it lacks of that. */
  gone: readonly string[]
  /** The numbers of the pictures in its cells, by their signs. */
  cellPictures: ReadonlyMap<string, string>
  /** Sheets whose rows are written anew, by their places among those of the file, which is given without these rows. */
  renewed: ReadonlyMap<number, OldRows>
}

/** In the place of a picture that is deleted by now: whatever still needs it has to be written anew. */
export const MISSING = new Uint8Array([0])

/** Drafts of the format have other names for what is written into a file. */
const KNOWN_FORMS = /spreadsheetml\/(2006\/)?main["']/

/** Undefined where nothing, or nothing sound, is kept. */
export function openKept(carried: Carried | undefined, now: BookSnapshot): KeptFile | undefined {
  const { parts: beside, original, asRead } = carried ?? {}
  if (!beside || !original || !asRead) return undefined
  const baseline = openBaseline(asRead)
  if (!baseline) return undefined
  const { read, anchors } = baseline
  const { archive, gone } = openWhole({ parts: beside, original }, picturesIn(now), MISSING)
  const parts = new Parts(archive)
  const main = parts.partOf('', 'officeDocument', 'xl/workbook.xml')
  if (!main || !KNOWN_FORMS.test(archive.text(main) ?? '')) return undefined
  const targets = new Map(parts.related(main).map(each => [each.id, each]))
  const tabs = childrenNamed(first(parts.tree(main), 'sheets'), 'sheet')
  const sheets = tabs.flatMap((element, tab) => {
    const target = targets.get(attribute(element, 'id'))
    return target && /^(chartsheet|worksheet)$/.test(target.kind)
      ? [{ part: target.target, tab, element, isChart: target.kind === 'chartsheet' }]
      : []
  })
  if (sheets.length !== read.sheets.length) return undefined
  const cellPictures = hasCellPictures(now) ? new CellPictures(parts, main).numbers() : new Map()
  const rest = { cellPictures, renewed: new Map() }
  const file = { archive, parts, main, sheets, read, anchors, bytes: original, gone, ...rest }
  return withoutOldRows(file, now)
}

const hasCellPictures = ({ sheets }: BookSnapshot) =>
  sheets.some(({ records }) => records.some(({ pic }) => pic))

/** Pictures that the file has in its cells stand there again, wherever they are by now, and not over them as others do. */
export function withoutCellPictures(
  now: BookSnapshot,
  { cellPictures }: Pick<KeptFile, 'cellPictures'>,
): BookSnapshot {
  if (!cellPictures.size) return now
  const sheets = now.sheets.map(sheet => {
    const own = new Set(
      sheet.keys.filter((_, i) => cellPictures.has(signedAddress(sheet.records[i].pic ?? ''))),
    )
    const objects = sheet.objects.filter(({ id, anchor }) => id || !own.has(key(anchor.r, anchor.c)))
    return { ...sheet, objects }
  })
  return { ...now, sheets }
}

function picturesIn({ sheets }: BookSnapshot): (sign: string) => Uint8Array | undefined {
  let bySign: Map<string, string> | undefined
  return sign => {
    bySign ??= new Map(
      sheets.flatMap(({ objects }) =>
        objects.flatMap(object =>
          'src' in object ? [[signedAddress(object.src), object.src] as const] : [],
        ),
      ),
    )
    const address = bySign.get(`#${sign}`)
    return address ? readDataUrl(address)?.bytes : undefined
  }
}
