// The kinds of chart, a record for each. A new kind is a record here and its drawing function: menus, dialogs,
// recommendations, pictures and files take all that they know of it from there. The check of words asks for its English.
// In the order of the dialogs.

import type { FilePlot } from '../../office'
import { onAxes, scatter, waterfall } from './axisKinds'
import { bubble } from './bubble'
import type { Renderer } from './context'
import { box, histogram, pareto } from './distributions'
import { funnel } from './funnel'
import { sunburst, treemap } from './hierarchy'
import { map } from './map'
import { pie } from './pie'
import { radar } from './radar'
import { stock } from './stock'

/** Those under which the dialog of new charts lists the kinds. */
export type ChartFamily =
  | 'column'
  | 'line'
  | 'pie'
  | 'bar'
  | 'area'
  | 'scatter'
  | 'map'
  | 'stock'
  | 'radar'
  | 'treemap'
  | 'sunburst'
  | 'histogram'
  | 'box'
  | 'waterfall'
  | 'funnel'
  | 'combo'

/** The ribbon's menus of charts. */
export type ChartMenu = 'bars' | 'lines' | 'pies' | 'points' | 'steps'

/** What recommendations go by. */
export interface DataTraits {
  /** The categories are countries, or times. */
  areCountries: boolean
  areTimes: boolean
  /** Two measured columns, of which the first is an x. */
  arePairs: boolean
  /** The categories are numbers. */
  areNumbers: boolean
  isSingle: boolean
  /** A few parts of one whole. */
  areParts: boolean
}

/** The titles beside them, the least and the greatest value, and the lines behind the plot. */
export type AxisPart = 'titles' | 'bounds' | 'gridlines'

export interface ChartKind {
  id: string
  label: string
  /** Where the interface table gives the label another meaning. */
  en?: string
  /** What it is for. */
  about: string
  offered: {
    family: ChartFamily
    menu: ChartMenu | null
    /** Among the recommendations for some data: 1 is the first. Nothing where it does not suit them. */
    rank: ((data: DataTraits) => number | false) | null
  }
  drawn: {
    draw: Renderer
    /** What its colours stand for; null for a kind without a legend. */
    legend: 'series' | 'categories' | 'groups' | null
    /** No axis shows its values, so they are written on it unless somebody turns that off. Null where they never are. */
    isLabelled: boolean | null
    /** With trend lines and error bars. */
    takesFits: boolean
  }
  /** What can be set on its axes; nothing where it has none. */
  axes: readonly AxisPart[]
  needs: {
    /** What stands before its numbers: names, an x for each point, names in several levels, or nothing that is drawn. */
    leading: 'names' | 'x' | 'levels' | 'nothing'
    /** It draws the first series with numbers, or all; some are offered with the series in rows, too. */
    series: 'first' | 'all' | 'bothWays'
    /** Its bars begin at the first series where that holds days: a plan over time. */
    starts?: true
  }
  /** The plots of an Office file that are read as this kind. Null for what other programs get as a picture. */
  file: { plots: readonly FilePlot[]; isWritten: boolean } | null
  /** In documents and on slides: a kind of its own, or another that stands for it. Null for what no file brings there. */
  onPages: PageKind | StandIn | null
  /** It is drawn on the world, which has to be loaded first, and which is shown without data too. */
  isMap?: true
}

export interface PageKind {
  /** Its row in the dialog; null where it only comes with files. */
  dialog: { place: number; label: string; en?: string } | null
}

/** Another kind that stands for this one. */
export interface StandIn {
  as: string
  isAlike: boolean
}

const bars = (barDir: 'col' | 'bar', grouping: string): FilePlot => ({
  element: 'barChart',
  barDir,
  grouping,
})
const lines = (symbol?: string): FilePlot => ({ element: 'lineChart', grouping: 'standard', symbol })
const written = (...plots: FilePlot[]) => ({ plots, isWritten: true })
const onlyRead = (element: string) => ({ plots: [{ element }], isWritten: false })

const AXES: readonly AxisPart[] = ['titles', 'bounds', 'gridlines']

export const CHART_KINDS: readonly ChartKind[] = [
  {
    id: 'column',
    label: 'أعمدة متجمعة',
    about: 'يُستخدم مخطط الأعمدة المتجمعة لمقارنة القيم بين فئات قليلة.',
    offered: { family: 'column', menu: 'bars', rank: ({ areTimes }) => (areTimes ? 4 : 3) },
    drawn: { draw: onAxes({}), legend: 'series', isLabelled: false, takesFits: true },
    axes: AXES,
    needs: { leading: 'names', series: 'bothWays' },
    file: written(bars('col', 'clustered')),
    onPages: { dialog: { place: 1, label: 'أعمدة' } },
  },
  {
    id: 'stacked',
    label: 'أعمدة مكدسة',
    en: 'Stacked Column',
    about: 'يُستخدم مخطط الأعمدة المكدسة لمقارنة أجزاء الكل وإظهار تغيّرها مع الوقت.',
    offered: { family: 'column', menu: 'bars', rank: ({ isSingle }) => !isSingle && 7 },
    drawn: { draw: onAxes({ stack: 'values' }), legend: 'series', isLabelled: false, takesFits: false },
    axes: AXES,
    needs: { leading: 'names', series: 'bothWays' },
    file: written(bars('col', 'stacked')),
    onPages: { dialog: { place: 3, label: 'أعمدة مكدسة' } },
  },
  {
    id: 'stacked100',
    label: 'أعمدة مكدسة 100%',
    about: 'يُستخدم مخطط الأعمدة المكدسة 100% لمقارنة نسبة كل جزء من الكل بين الفئات.',
    offered: { family: 'column', menu: 'bars', rank: null },
    drawn: { draw: onAxes({ stack: 'percent' }), legend: 'series', isLabelled: false, takesFits: false },
    axes: ['titles', 'gridlines'],
    needs: { leading: 'names', series: 'bothWays' },
    file: written(bars('col', 'percentStacked')),
    onPages: { dialog: null },
  },
  {
    id: 'bar',
    label: 'أشرطة متجمعة',
    about: 'يُستخدم المخطط الشريطي لمقارنة القيم بين الفئات، ولا سيما حين تطول أسماؤها.',
    offered: { family: 'bar', menu: 'bars', rank: ({ areTimes }) => !areTimes && 4 },
    drawn: { draw: onAxes({ horizontal: true }), legend: 'series', isLabelled: false, takesFits: false },
    axes: AXES,
    needs: { leading: 'names', series: 'bothWays' },
    file: written(bars('bar', 'clustered')),
    onPages: { dialog: { place: 2, label: 'أشرطة أفقية' } },
  },
  {
    id: 'stackedBar',
    label: 'أشرطة مكدسة',
    about: 'يُستخدم مخطط الأشرطة المكدسة لمقارنة أجزاء الكل بين الفئات.',
    offered: { family: 'bar', menu: 'bars', rank: null },
    drawn: {
      draw: onAxes({ horizontal: true, stack: 'values' }),
      legend: 'series',
      isLabelled: false,
      takesFits: false,
    },
    axes: AXES,
    needs: { leading: 'names', series: 'bothWays', starts: true },
    file: written(bars('bar', 'stacked')),
    onPages: { dialog: null },
  },
  {
    id: 'line',
    label: 'خطوط',
    en: 'Line',
    about: 'يُستخدم المخطط الخطي لإظهار الاتجاهات عبر الزمن (السنوات والأشهر والأيام) أو عبر الفئات.',
    offered: { family: 'line', menu: 'lines', rank: ({ areTimes }) => areTimes && 3 },
    drawn: {
      draw: onAxes({ bars: 0, marker: 2.5, mostMarked: 24 }),
      legend: 'series',
      isLabelled: false,
      takesFits: true,
    },
    axes: AXES,
    needs: { leading: 'names', series: 'bothWays' },
    file: written(lines('none')),
    onPages: { dialog: { place: 4, label: 'خطوط', en: 'Lines' } },
  },
  {
    id: 'lineMarkers',
    label: 'خطوط مع علامات',
    about: 'مخطط خطي بعلامة عند كل قيمة، يفيد حين تكون نقاط البيانات قليلة.',
    offered: { family: 'line', menu: 'lines', rank: ({ isSingle }) => !isSingle && 9 },
    drawn: { draw: onAxes({ bars: 0, marker: 4 }), legend: 'series', isLabelled: false, takesFits: true },
    axes: AXES,
    needs: { leading: 'names', series: 'bothWays' },
    file: written(lines('circle')),
    onPages: { as: 'line', isAlike: true },
  },
  {
    id: 'area',
    label: 'مساحة',
    about: 'يُستخدم المخطط المساحي لإظهار حجم التغيّر مع الوقت ولفت الانتباه إلى القيمة الإجمالية.',
    offered: { family: 'area', menu: 'lines', rank: ({ isSingle }) => isSingle && 12 },
    drawn: { draw: onAxes({ bars: 0, area: 'plain' }), legend: 'series', isLabelled: false, takesFits: true },
    axes: AXES,
    needs: { leading: 'names', series: 'bothWays' },
    file: written({ element: 'areaChart', grouping: 'standard' }),
    onPages: { dialog: { place: 5, label: 'مساحة' } },
  },
  {
    id: 'stackedArea',
    label: 'مساحة مكدسة',
    about: 'يُستخدم مخطط المساحة المكدسة لإظهار إسهام الأجزاء في الكل مع الوقت.',
    offered: { family: 'area', menu: 'lines', rank: null },
    drawn: {
      draw: onAxes({ bars: 0, area: 'stacked', stack: 'values' }),
      legend: 'series',
      isLabelled: false,
      takesFits: false,
    },
    axes: AXES,
    needs: { leading: 'names', series: 'bothWays' },
    file: written({ element: 'areaChart', grouping: 'stacked' }),
    onPages: { dialog: null },
  },
  {
    id: 'pie',
    label: 'دائري',
    en: 'Pie',
    about: 'يُستخدم المخطط الدائري لإظهار نسب الأجزاء من الكل، حين تكون الفئات قليلة والقيم كلها موجبة.',
    offered: { family: 'pie', menu: 'pies', rank: ({ areParts }) => areParts && 5 },
    drawn: { draw: pie(0), legend: 'categories', isLabelled: true, takesFits: false },
    axes: [],
    needs: { leading: 'names', series: 'first' },
    file: written({ element: 'pieChart' }),
    onPages: { dialog: { place: 6, label: 'دائري', en: 'Pie' } },
  },
  {
    id: 'doughnut',
    label: 'دائري مجوف',
    about: 'يُظهر المخطط الدائري المجوف نسب الأجزاء من الكل، مع فراغ في وسطه.',
    offered: { family: 'pie', menu: 'pies', rank: ({ areParts }) => areParts && 6 },
    drawn: { draw: pie(0.55), legend: 'categories', isLabelled: true, takesFits: false },
    axes: [],
    needs: { leading: 'names', series: 'first' },
    file: written({ element: 'doughnutChart' }),
    onPages: { as: 'pie', isAlike: true },
  },
  {
    id: 'scatter',
    label: 'مبعثر (XY)',
    about: 'يُستخدم المخطط المبعثر لمقارنة أزواج من القيم وإظهار العلاقة بينها.',
    offered: {
      family: 'scatter',
      menu: 'points',
      rank: ({ arePairs, areNumbers }) => (arePairs ? 2 : areNumbers && 10),
    },
    drawn: { draw: scatter, legend: 'series', isLabelled: false, takesFits: true },
    axes: AXES,
    needs: { leading: 'x', series: 'all' },
    file: written({ element: 'scatterChart' }),
    onPages: { dialog: null },
  },
  {
    id: 'combo',
    label: 'مختلط: أعمدة وخط',
    about: 'يجمع المخطط المختلط نوعين، أعمدة وخطًا، لإبراز أنواع مختلفة من المعلومات.',
    offered: { family: 'combo', menu: 'steps', rank: ({ isSingle }) => !isSingle && 8 },
    drawn: {
      draw: onAxes({ bars: 'columns', marker: 4 }),
      legend: 'series',
      isLabelled: false,
      takesFits: true,
    },
    axes: AXES,
    needs: { leading: 'names', series: 'bothWays' },
    file: written(bars('col', 'clustered'), lines()),
    onPages: { dialog: null },
  },
  {
    id: 'waterfall',
    label: 'شلال',
    about: 'يُظهر مخطط الشلال الأثر التراكمي لسلسلة من القيم الموجبة والسالبة.',
    offered: { family: 'waterfall', menu: 'steps', rank: ({ isSingle }) => isSingle && 11 },
    drawn: { draw: waterfall, legend: null, isLabelled: false, takesFits: false },
    axes: AXES,
    needs: { leading: 'names', series: 'first' },
    file: null,
    onPages: null,
  },
  {
    id: 'histogram',
    label: 'مدرج تكراري',
    about: 'يُستخدم المدرج التكراري لإظهار توزّع القيم على فئات متساوية.',
    offered: { family: 'histogram', menu: null, rank: null },
    drawn: { draw: histogram, legend: null, isLabelled: false, takesFits: false },
    axes: AXES,
    needs: { leading: 'nothing', series: 'first' },
    file: null,
    onPages: null,
  },
  {
    id: 'pareto',
    label: 'باريتو',
    about: 'يرتب مخطط باريتو الفئات من الأكبر إلى الأصغر، مع خط للإجمالي التراكمي.',
    offered: { family: 'histogram', menu: null, rank: null },
    drawn: { draw: pareto, legend: null, isLabelled: false, takesFits: false },
    axes: AXES,
    needs: { leading: 'names', series: 'first' },
    file: null,
    onPages: null,
  },
  {
    id: 'box',
    label: 'صندوق وشعيرات',
    about: 'يُظهر مخطط الصندوق والشعيرات توزّع البيانات: الربيعيات والوسيط والقيم الشاذة.',
    offered: { family: 'box', menu: null, rank: null },
    drawn: { draw: box, legend: 'series', isLabelled: null, takesFits: false },
    axes: AXES,
    needs: { leading: 'nothing', series: 'all' },
    file: null,
    onPages: null,
  },
  {
    id: 'funnel',
    label: 'قمع',
    about: 'يُظهر مخطط القمع القيم عبر مراحل عملية ما، كمراحل البيع.',
    offered: { family: 'funnel', menu: null, rank: null },
    drawn: { draw: funnel, legend: null, isLabelled: true, takesFits: false },
    axes: [],
    needs: { leading: 'names', series: 'first' },
    file: null,
    onPages: null,
  },
  {
    id: 'treemap',
    label: 'مخطط شجري',
    about: 'يُستخدم المخطط الشجري لمقارنة الأحجام النسبية بمستطيلات وتمييز الأجزاء الكبيرة بسرعة.',
    offered: { family: 'treemap', menu: null, rank: null },
    drawn: { draw: treemap, legend: 'groups', isLabelled: true, takesFits: false },
    axes: [],
    needs: { leading: 'levels', series: 'all' },
    file: null,
    onPages: null,
  },
  {
    id: 'sunburst',
    label: 'أمواج الشمس',
    about: 'يُستخدم مخطط أمواج الشمس لعرض البيانات الهرمية؛ كل حلقة مستوى من مستوياتها.',
    offered: { family: 'sunburst', menu: null, rank: null },
    drawn: { draw: sunburst, legend: null, isLabelled: true, takesFits: false },
    axes: [],
    needs: { leading: 'levels', series: 'all' },
    file: null,
    onPages: null,
  },
  {
    id: 'radar',
    label: 'رادار',
    about: 'يُستخدم مخطط الرادار لمقارنة القيم الإجمالية لعدة سلاسل بيانات.',
    offered: { family: 'radar', menu: null, rank: null },
    drawn: { draw: radar('outline'), legend: 'series', isLabelled: false, takesFits: false },
    axes: ['gridlines'],
    needs: { leading: 'names', series: 'bothWays' },
    file: written({ element: 'radarChart', radarStyle: 'standard' }),
    onPages: { as: 'line', isAlike: false },
  },
  {
    id: 'radarFilled',
    label: 'رادار معبأ',
    about: 'مخطط رادار تُعبّأ فيه المساحة داخل كل سلسلة.',
    offered: { family: 'radar', menu: null, rank: null },
    drawn: { draw: radar('filled'), legend: 'series', isLabelled: false, takesFits: false },
    axes: ['gridlines'],
    needs: { leading: 'names', series: 'bothWays' },
    file: written({ element: 'radarChart', radarStyle: 'filled' }),
    onPages: { as: 'area', isAlike: false },
  },
  {
    id: 'bubble',
    label: 'فقاعي',
    about: 'المخطط الفقاعي مخطط مبعثر تحدد فيه قيمة ثالثة حجم كل نقطة.',
    offered: { family: 'scatter', menu: null, rank: null },
    drawn: { draw: bubble, legend: null, isLabelled: true, takesFits: false },
    axes: AXES,
    needs: { leading: 'x', series: 'all' },
    file: onlyRead('bubbleChart'),
    onPages: { as: 'column', isAlike: false },
  },
  {
    id: 'stock',
    label: 'أسهم',
    en: 'Stock',
    about: 'يُستخدم مخطط الأسهم لإظهار تقلّب الأسعار: الأعلى والأدنى والإغلاق.',
    offered: { family: 'stock', menu: null, rank: null },
    drawn: { draw: stock, legend: null, isLabelled: null, takesFits: false },
    axes: AXES,
    needs: { leading: 'names', series: 'all' },
    file: onlyRead('stockChart'),
    onPages: { as: 'line', isAlike: false },
  },
  {
    id: 'map',
    label: 'خريطة',
    about: 'يُستخدم مخطط الخريطة لمقارنة القيم وإظهار الفئات عبر مناطق جغرافية، كالدول.',
    offered: { family: 'map', menu: null, rank: ({ areCountries }) => areCountries && 1 },
    drawn: { draw: map, legend: null, isLabelled: true, takesFits: false },
    axes: [],
    needs: { leading: 'names', series: 'first' },
    file: null,
    onPages: null,
    isMap: true,
  },
]
