// Native charts: those that other programs draw themselves from their cells. Every other one is a picture in the file.

import { chartKind } from '../../../drawing/charts'
import type { ChartData } from '../../charts'
import type { ChartDef } from '../../model/records'

/** The points of series that lie apart stand in no range that could become a series. */
export const isNative = ({ type, series, byRow }: ChartDef, data: ChartData): boolean =>
  !!chartKind(type).file?.isWritten && !(series && byRow) && data.series.some(({ source }) => source)
