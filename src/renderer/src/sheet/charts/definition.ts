// A chart's definition as it comes from storage, a file or another device.

import { isRecord } from '../../../../common/cleaning'
import type { ChartDef } from '../model/records'

const isText = (value: unknown) => typeof value === 'string'
const isFlag = (value: unknown) => typeof value === 'boolean'
const oneOf =
  (...words: unknown[]) =>
  (value: unknown) =>
    words.includes(value)

/** A record of texts. */
const holds =
  (needed: readonly string[], optional: readonly string[] = []) =>
  (value: unknown) =>
    isRecord(value) &&
    needed.every(field => isText(value[field])) &&
    optional.every(field => value[field] === undefined || isText(value[field]))

const COLOR = /^#[0-9a-f]{6}$/i
const isSeries = holds(['values'], ['name', 'text', 'categories', 'sizes'])

const FIELDS: Record<keyof ChartDef, (value: unknown) => boolean> = {
  type: isText,
  range: isText,
  parts: holds(['headings', 'labels', 'leftOut'], ['measured', 'starts']),
  series: value => Array.isArray(value) && value.every(isSeries),
  visibleOnly: isFlag,
  columns: Number.isInteger,
  byRow: isFlag,
  title: isText,
  palette: isText,
  colors: value => Array.isArray(value) && value.every(color => color === '' || COLOR.test(String(color))),
  legend: oneOf('bottom', 'top', 'right', 'none'),
  labels: isFlag,
  labelValues: isFlag,
  axisMin: Number.isFinite,
  axisMax: Number.isFinite,
  xTitle: isText,
  yTitle: isText,
  gridlines: isFlag,
  smooth: isFlag,
  trendline: oneOf('linear', 'exp', 'log', 'power', 'poly2', 'movavg'),
  errorBars: oneOf('stderr', 'percent', 'stdev'),
}

/** Drops the fields that hold what they cannot; null for what is no record. */
export function cleanChart(value: unknown): ChartDef | null {
  if (!value || typeof value !== 'object') return null
  const sound = Object.entries(FIELDS).flatMap(([field, fits]) => {
    const held = (value as Record<string, unknown>)[field]
    return fits(held) ? [[field, held]] : []
  })
  return { type: 'column', range: '', title: '', ...Object.fromEntries(sound) }
}
