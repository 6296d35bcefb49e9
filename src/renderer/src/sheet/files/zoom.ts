// The zoom of a sheet, which files give in percent.

import type { SheetFields } from '../model/records'

export const percentOf = ({ zoom = 1 }: SheetFields): number => Math.round(zoom * 100)

/** Nothing for 100 %, nor for what no window can show. */
export const zoomFrom = (percent: number | undefined): Pick<SheetFields, 'zoom'> =>
  percent && percent !== 100 && percent >= 10 && percent <= 400 ? { zoom: percent / 100 } : {}
