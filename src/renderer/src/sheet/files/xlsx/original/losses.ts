// What a sheet holds that is not shown here, and that is lost when the whole sheet is written anew.

import { type Archive, readRelationships } from '../../../../office'
import { utf8Part } from '../../../../office/xmlScanner'
import { WARNINGS, type Warning } from '../warnings'

const BY_KIND: Readonly<Record<string, Warning>> = {
  pivotTable: WARNINGS.pivots,
  slicer: WARNINGS.slicers,
  timeline: WARNINGS.timelines,
  ctrlProp: WARNINGS.controls,
  control: WARNINGS.controls,
  oleObject: WARNINGS.embedded,
  package: WARNINGS.embedded,
  threadedComment: WARNINGS.comments,
}

export function lossesOf(archive: Archive, part: string): Warning[] {
  const found = [...readRelationships(archive, part).values()].flatMap(({ kind, target }) => {
    const own = BY_KIND[kind] ?? []
    const isVml = kind === 'vmlDrawing' && /ObjectType="(?!Note)/.test(archive.text(target) ?? '')
    return isVml ? [own, WARNINGS.controls].flat() : own
  })
  const text = new TextDecoder().decode(utf8Part(archive, part).slice(-100_000))
  if (text.includes('sparklineGroup')) found.push(WARNINGS.sparklines)
  return [...new Set(found)]
}
