// The kinds of chart that a sheet offers, in the order of its menus.

import { trAs } from '../../i18n'
import type { ChartDef } from '../model/records'

export interface ChartKind {
  id: string
  label: string
  group: string
  /** Where the interface table gives the label another meaning. */
  en?: string
}

export const SHEET_CHARTS: readonly ChartKind[] = [
  { id: 'column', label: 'أعمدة متجمعة', group: 'أعمدة' },
  { id: 'stacked', label: 'أعمدة مكدسة', group: 'أعمدة', en: 'Stacked Column' },
  { id: 'stacked100', label: 'أعمدة مكدسة 100%', group: 'أعمدة' },
  { id: 'bar', label: 'أشرطة متجمعة', group: 'أشرطة' },
  { id: 'stackedBar', label: 'أشرطة مكدسة', group: 'أشرطة' },
  { id: 'line', label: 'خطوط', group: 'خطوط', en: 'Line' },
  { id: 'lineMarkers', label: 'خطوط مع علامات', group: 'خطوط' },
  { id: 'area', label: 'مساحة', group: 'مساحة' },
  { id: 'stackedArea', label: 'مساحة مكدسة', group: 'مساحة' },
  { id: 'pie', label: 'دائري', group: 'دائري', en: 'Pie' },
  { id: 'doughnut', label: 'دائري مجوف', group: 'دائري' },
  { id: 'scatter', label: 'مبعثر (XY)', group: 'مبعثر' },
  { id: 'combo', label: 'مختلط: أعمدة وخط', group: 'مختلط' },
  { id: 'waterfall', label: 'شلال', group: 'شلال' },
  { id: 'histogram', label: 'مدرج تكراري', group: 'إحصائي' },
  { id: 'pareto', label: 'باريتو', group: 'إحصائي' },
  { id: 'box', label: 'صندوق وشعيرات', group: 'إحصائي' },
  { id: 'funnel', label: 'قمع', group: 'قمع' },
  { id: 'treemap', label: 'مخطط شجري', group: 'هرمي' },
  { id: 'sunburst', label: 'أمواج الشمس', group: 'هرمي' },
  { id: 'radar', label: 'رادار', group: 'رادار' },
  { id: 'radarFilled', label: 'رادار معبأ', group: 'رادار' },
  { id: 'bubble', label: 'فقاعي', group: 'مبعثر' },
  { id: 'stock', label: 'أسهم', group: 'أسهم', en: 'Stock' },
  { id: 'map', label: 'خريطة', group: 'خرائط' },
]

export const chartKind = (id: string) => SHEET_CHARTS.find(kind => kind.id === id)

const FITTED = ['column', 'line', 'lineMarkers', 'area', 'combo', 'scatter']

/** Whether trend lines and error bars are drawn on charts of this kind. */
export const takesFits = (type: string): boolean => FITTED.includes(type)

/** Percentages stand on a pie unless they are turned off. */
export const hasLabels = ({ type, labels }: Pick<ChartDef, 'type' | 'labels'>): boolean =>
  labels ?? (type === 'pie' || type === 'doughnut')

/** In the interface language. */
export function kindLabel(id: string): string {
  const kind = chartKind(id)
  return kind ? trAs(kind.label, kind.en) : id
}
