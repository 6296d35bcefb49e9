// Kinds asked for: by their names, which may come from newer versions, and by the plots of a file.

import { trAs } from '../../i18n'
import { type FilePlot, isStacked } from '../../office'
import type { ChartSettings } from './context'
import { CHART_KINDS, type ChartKind, type PageKind, type StandIn } from './kinds'

const BY_ID: ReadonlyMap<string, ChartKind> = new Map(CHART_KINDS.map(kind => [kind.id, kind]))

export const isChartKind = (id: string): boolean => BY_ID.has(id)

/** Columns for what this version does not know. */
export const chartKind = (id: string): ChartKind => BY_ID.get(id) ?? CHART_KINDS[0]

/** In the interface language. */
export function kindLabel(id: string): string {
  const kind = BY_ID.get(id)
  return kind ? trAs(kind.label, kind.en) : id
}

/** Whether its colours stand for parts of one whole, which have no axes. */
export const isRound = (id: string): boolean => chartKind(id).drawn.legend === 'categories'

export const takesLabels = (type: string): boolean => chartKind(type).drawn.isLabelled !== null

export const hasLabels = ({ type, labels }: Pick<ChartSettings, 'type' | 'labels'>): boolean =>
  takesLabels(type) && (labels ?? !!chartKind(type).drawn.isLabelled)

const isLying = (id: string): boolean => !!chartKind(id).file?.plots.some(({ barDir }) => barDir === 'bar')

/** The chart as another kind. Where bars lie, the axes change places, and their titles go with them. */
export function asKind<Chart extends ChartSettings>(chart: Chart, type: string): Chart {
  if (isLying(type) === isLying(chart.type)) return { ...chart, type }
  const { xTitle, yTitle, ...rest } = chart
  const titles = { ...(yTitle && { xTitle: yTitle }), ...(xTitle && { yTitle: xTitle }) }
  return { ...rest, type, ...titles } as Chart
}

// Documents and slides

const isOwn = (kind: ChartKind['onPages']): kind is PageKind => !!kind && 'dialog' in kind

const ON_PAGES = CHART_KINDS.flatMap(({ onPages, ...kind }) => (isOwn(onPages) ? [{ ...kind, onPages }] : []))

/** Those that the dialog of documents and slides offers, in its order. */
export const CHART_TYPES = ON_PAGES.flatMap(({ id, onPages: { dialog } }) =>
  dialog ? [{ id, ...dialog }] : [],
).sort((a, b) => a.place - b.place)

/** Columns for what is not drawn there. */
export const pageKind = (id: string) => ON_PAGES.find(kind => kind.id === id) ?? ON_PAGES[0]

/** What a chart of a file becomes there, and whether that looks the same. */
export function onPageAs(plots: readonly FilePlot[]): StandIn {
  const kind = kindOfPlots(plots)
  if (!kind?.onPages) return { as: ON_PAGES[0].id, isAlike: false }
  return isOwn(kind.onPages) ? { as: kind.id, isAlike: true } : kind.onPages
}

// Files

const flat = ({ element }: FilePlot) => element.replace('3D', '')

/** How much of a plot is as a kind has it. */
function likeness(own: FilePlot, plot: FilePlot): number {
  const hasMarkers = ({ symbol = 'none' }: FilePlot) => symbol !== 'none'
  const isFilled = ({ radarStyle }: FilePlot) => radarStyle === 'filled'
  const alike = [
    (own.barDir ?? 'col') === (plot.barDir ?? 'col'),
    isStacked(own.grouping) === isStacked(plot.grouping),
    own.grouping === plot.grouping,
    hasMarkers(own) === hasMarkers(plot),
    isFilled(own) === isFilled(plot),
  ]
  // What stands first counts for more than all that follows.
  return alike.reduce((sum, is) => 2 * sum + Number(is), 0)
}

/** Null for plots that no kind is like. A kind of several plots comes before those of one. */
export function kindOfPlots(plots: readonly FilePlot[]): ChartKind | null {
  const elements = plots.map(flat)
  const alike = CHART_KINDS.flatMap(kind => {
    const own = kind.file?.plots ?? []
    const isAlike =
      own.length > 1
        ? own.every(({ element }) => elements.includes(element))
        : own[0]?.element === elements[0]
    return isAlike ? [{ kind, score: 100 * own.length + likeness(own[0], plots[0]) }] : []
  })
  return alike.sort((a, b) => b.score - a.score)[0]?.kind ?? null
}
