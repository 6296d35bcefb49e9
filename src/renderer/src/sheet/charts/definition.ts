// A chart's definition as it comes from storage, a file or another device.

import {
  among,
  type Cleaner,
  flag,
  NEEDED,
  number,
  recordWith,
  text,
  that,
  wholeList,
} from '../../../../common/cleaning'
import { color } from '../model/checks'
import type { ChartDef, ChartParts, ChartSeriesDef } from '../model/records'

/**
 * Cleaners are built from smaller ones here: the chart's own record nests those for its series,
 * its parts and its title cell, and names a check for the value of each field. The second argument
 * of recordWith marks fields as NEEDED or gives them a value, as 'column' for the type.
 */
const series = recordWith<ChartSeriesDef>(
  { values: text, name: text, text, categories: text, sizes: text },
  { values: NEEDED },
)
const parts = recordWith<ChartParts>(
  { headings: text, labels: text, leftOut: text, measured: text, starts: text },
  { headings: NEEDED, labels: NEEDED, leftOut: NEEDED },
)
/**
 * The empty string is let through before color looks at it, so an entry of a chart's colors may be
 * empty and still hold its place.
 */
const ownColor: Cleaner<string> = value => (value === '' ? '' : color(value))

export const cleanChart = recordWith<ChartDef>(
  {
    type: text,
    range: text,
    parts,
    series: wholeList(series),
    visibleOnly: flag,
    columns: that(Number.isInteger),
    byRow: flag,
    title: text,
    titleCell: recordWith<{ cells: string; text: string }>(
      { cells: text, text },
      { cells: NEEDED, text: '' },
    ),
    palette: text,
    colors: wholeList(ownColor),
    legend: among('bottom', 'top', 'right', 'none'),
    labels: flag,
    labelValues: flag,
    axisMin: number,
    axisMax: number,
    xTitle: text,
    yTitle: text,
    gridlines: flag,
    smooth: flag,
    isJoined: flag,
    fitted: wholeList(that(Number.isInteger)),
    trendline: among('linear', 'exp', 'log', 'power', 'poly2', 'movavg'),
    errorBars: among('stderr', 'percent', 'stdev'),
  },
  { type: 'column', range: '', title: '' },
)
