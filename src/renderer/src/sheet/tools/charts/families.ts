// The families in which the Insert Chart dialog lists the kinds.

import { CHART_KINDS, type ChartFamily, type ChartMenu, chartKind } from '../../../drawing/charts'
import type { IconName } from '../../../ui'

export interface Family {
  id: string
  /**
   * The text in the interface's language. An entry with `en` in LOOKS needs that English word
   * beside the label to be told apart from another use of it.
   */
  label: string
  /** Where the interface table gives the label another meaning. */
  en?: string
  icon: IconName
  /**
   * Ids only. kindsInMenu turns them back into kinds with chartKind, so an id here must be one
   * that chartKind knows.
   */
  kinds: readonly string[]
}

/**
 * The Record type demands an entry for each ChartFamily, so a new family does not compile until it
 * has a look. The order of the entries is also the order of FAMILIES, and with it that of the
 * kinds in the ribbon menus.
 */
const LOOKS: Readonly<Record<ChartFamily, Pick<Family, 'label' | 'en' | 'icon'>>> = {
  column: { label: 'عمودي', en: 'Column', icon: 'chart' },
  line: { label: 'خطي', icon: 'chart-line' },
  pie: { label: 'دائري', en: 'Pie', icon: 'chart-pie' },
  bar: { label: 'شريطي', icon: 'chart-bar' },
  area: { label: 'مساحي', icon: 'chart-area' },
  scatter: { label: 'مبعثر (XY)', icon: 'chart-scatter' },
  map: { label: 'خريطة', icon: 'globe' },
  stock: { label: 'أسهم', en: 'Stock', icon: 'chart-stock' },
  radar: { label: 'رادار', icon: 'chart-radar' },
  treemap: { label: 'مخطط شجري', icon: 'chart-treemap' },
  sunburst: { label: 'أمواج الشمس', icon: 'chart-sunburst' },
  histogram: { label: 'مدرج تكراري', icon: 'chart-histogram' },
  box: { label: 'صندوق وشعيرات', icon: 'chart-box' },
  waterfall: { label: 'شلال', icon: 'chart-waterfall' },
  funnel: { label: 'قمع', icon: 'chart-funnel' },
  combo: { label: 'مختلط', icon: 'chart-combo' },
}

/**
 * Within a family the kinds keep the order of CHART_KINDS. A family to which no kind belongs stays
 * in the list with empty `kinds`.
 */
export const FAMILIES: readonly Family[] = Object.entries(LOOKS).map(([id, look]) => ({
  id,
  ...look,
  kinds: CHART_KINDS.filter(({ offered }) => offered.family === id).map(kind => kind.id),
}))

/**
 * The `!` holds because LOOKS has a key for each ChartFamily, and the map above drops none.
 */
export const familyOf = (kind: string): Family =>
  FAMILIES.find(({ id }) => id === chartKind(kind).offered.family)!

/** The kinds in a menu of the ribbon, family by family. */
export const kindsInMenu = (menu: ChartMenu) =>
  FAMILIES.flatMap(({ kinds }) => kinds.map(chartKind)).filter(({ offered }) => offered.menu === menu)
