// The options of effects and transitions.

export interface EffectOption {
  id: string
  label: string
  en?: string // where the label has another meaning elsewhere
}

/** From id to label, in the order shown. Ids that are numbers would be sorted: list those by hand. */
export const options = (labels: Record<string, string>): EffectOption[] =>
  Object.entries(labels).map(([id, label]) => ({ id, label }))

export const SPLITS = options({
  'vert-out': 'عمودي للخارج',
  'vert-in': 'عمودي للداخل',
  'horz-out': 'أفقي للخارج',
  'horz-in': 'أفقي للداخل',
})
export const BARS = options({ horz: 'أفقي', vert: 'عمودي' })
export const TURNINGS = options({ cw: 'باتجاه عقارب الساعة', ccw: 'عكس عقارب الساعة' })
