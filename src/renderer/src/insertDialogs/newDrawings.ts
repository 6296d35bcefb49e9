// What a dialog starts from when a drawing is new.

import type { DrawingSpec, WordArtSpec } from '../drawing'
import { tr } from '../i18n'

/**
 * Built once, when the module loads, so the words are those that tr gives at that moment. Callers
 * share these objects: change a copy, as useDraft does. The satisfies clause ties each entry to
 * the spec whose kind is its key.
 */
export const NEW_DRAWINGS = {
  icon: { kind: 'icon', name: '', color: '#0f6e6e', svg: '' },
  smartart: {
    kind: 'smartart',
    layout: 'process',
    items: ['الخطوة الأولى', 'الخطوة الثانية', 'الخطوة الثالثة'].map(step => tr(step)),
  },
  chart: {
    kind: 'chart',
    type: 'column',
    title: tr('عنوان المخطط'),
    categories: [1, 2, 3, 4].map(number => tr(`الفئة ${number}`)),
    series: [
      { name: tr('سلسلة 1'), values: [4, 7, 5, 9] },
      { name: tr('سلسلة 2'), values: [3, 5, 6, 4] },
    ],
  },
  equation: {
    kind: 'equation',
    latex: String.raw`x = \frac{-b \pm \sqrt{b^2 - 4ac}}{2a}`,
    svg: '',
    w: 0,
    h: 0,
  },
  signature: { kind: 'signature', name: '', title: '', email: '' },
} satisfies { [Kind in DrawingSpec['kind']]?: Extract<DrawingSpec, { kind: Kind }> }

/**
 * Text of spaces alone counts as none and gives way to the sample words.
 */
export const newWordArt = (text = ''): WordArtSpec => ({
  kind: 'wordart',
  text: text.trim() || tr('نصك هنا'),
  style: 'gradient',
  font: 'Segoe UI',
})
