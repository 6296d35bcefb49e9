// The families in which the Insert Chart dialog lists the kinds.

import type { IconName } from '../../../ui'

export interface Family {
  id: string
  label: string
  /** Where the interface table gives the label another meaning. */
  en?: string
  icon: IconName
  kinds: readonly string[]
}

export const FAMILIES: readonly Family[] = [
  { id: 'column', label: 'عمودي', en: 'Column', icon: 'chart', kinds: ['column', 'stacked', 'stacked100'] },
  { id: 'line', label: 'خطي', icon: 'chart-line', kinds: ['line', 'lineMarkers'] },
  { id: 'pie', label: 'دائري', en: 'Pie', icon: 'chart-pie', kinds: ['pie', 'doughnut'] },
  { id: 'bar', label: 'شريطي', icon: 'chart-bar', kinds: ['bar', 'stackedBar'] },
  { id: 'area', label: 'مساحي', icon: 'chart-area', kinds: ['area', 'stackedArea'] },
  { id: 'scatter', label: 'مبعثر (XY)', icon: 'chart-scatter', kinds: ['scatter', 'bubble'] },
  { id: 'map', label: 'خريطة', icon: 'globe', kinds: ['map'] },
  { id: 'stock', label: 'أسهم', en: 'Stock', icon: 'chart-stock', kinds: ['stock'] },
  { id: 'radar', label: 'رادار', icon: 'chart-radar', kinds: ['radar', 'radarFilled'] },
  { id: 'treemap', label: 'مخطط شجري', icon: 'chart-treemap', kinds: ['treemap'] },
  { id: 'sunburst', label: 'أمواج الشمس', icon: 'chart-sunburst', kinds: ['sunburst'] },
  { id: 'histogram', label: 'مدرج تكراري', icon: 'chart-histogram', kinds: ['histogram', 'pareto'] },
  { id: 'box', label: 'صندوق وشعيرات', icon: 'chart-box', kinds: ['box'] },
  { id: 'waterfall', label: 'شلال', icon: 'chart-waterfall', kinds: ['waterfall'] },
  { id: 'funnel', label: 'قمع', icon: 'chart-funnel', kinds: ['funnel'] },
  { id: 'combo', label: 'مختلط', icon: 'chart-combo', kinds: ['combo'] },
]

export const familyOf = (kind: string): Family =>
  FAMILIES.find(({ kinds }) => kinds.includes(kind)) ?? FAMILIES[0]

/** The kinds that are offered with their series in columns and in rows. */
export const TWO_WAYS = [
  'column',
  'stacked',
  'stacked100',
  'bar',
  'stackedBar',
  'line',
  'lineMarkers',
  'area',
  'stackedArea',
  'radar',
  'radarFilled',
  'combo',
]
