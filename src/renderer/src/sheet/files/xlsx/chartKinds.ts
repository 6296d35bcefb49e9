// Native charts: those that other programs draw themselves from their cells. Every other one is a picture in the file.

import { chartKind } from '../../../drawing/charts'
import type { ChartData } from '../../charts'
import type { ChartDef } from '../../model/records'

/** The points of series that lie apart stand in no range that could become a series. */
export const canWriteNative = ({ type, series, byRow }: ChartDef): boolean =>
  !!chartKind(type).file?.isWritten && !(series && byRow)

export const isNative = (def: ChartDef, data: ChartData): boolean =>
  canWriteNative(def) && data.series.some(({ source }) => source)
