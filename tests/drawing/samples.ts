// Samples: every kind of drawing, with Arabic and with English texts.
import {
  CHART_TYPES,
  type DrawingSpec,
  defaultShape,
  ESIGN_LABELS,
  type ESignField,
  renderDrawing,
  SHAPES,
  SMARTART_LAYOUTS,
  WORDART_STYLES,
} from '../../src/renderer/src/drawing'

export interface Sample {
  name: string
  spec: DrawingSpec
}

/**
 * Both languages need the same keys and counts: four categories and three series names, to match
 * the rows and columns of VALUES.
 */
const WORDS = {
  ar: {
    shape: 'نص داخل الشكل',
    wordart: 'مرحبًا بكم 2026',
    items: ['التخطيط', 'جمع البيانات', 'التحليل', 'كتابة التقرير'],
    title: 'المبيعات حسب الربع (بالألف)',
    categories: ['الربع الأول', 'الربع الثاني', 'الربع الثالث', 'الربع الرابع'],
    series: ['الرياض', 'جدة', 'الدمام'],
    signer: { name: 'ليلى الحارثي', title: 'مديرة المشاريع', email: 'layla@example.com' },
  },
  en: {
    shape: 'Text inside',
    wordart: 'Welcome, 2026!',
    items: ['Planning', 'Collecting data', 'Analysis', 'Final report'],
    title: 'Sales by quarter (thousands)',
    categories: ['First quarter', 'Second quarter', 'Third quarter', 'Fourth quarter'],
    series: ['Riyadh', 'Jeddah', 'Dammam'],
    signer: { name: 'Layla Alharthi', title: 'Project manager', email: 'layla@example.com' },
  },
}

/**
 * A row is a series and a column a category. One value is negative and one has a fraction, so
 * charts meet both.
 */
const VALUES = [
  [42, 71.5, 50, 93],
  [30, 52, 61, -14],
  [18, 24, 12, 40],
]

/**
 * The names are put together from the ids of the drawing module's own lists, so a new shape,
 * style, layout or chart type gets its sample without a change here. Only the texts depend on the
 * language; names are the same in both.
 */
export function drawingSamples(language: 'ar' | 'en'): Sample[] {
  const words = WORDS[language]
  // Takes the first rows of VALUES and pairs them with the series names by index, so count can go
  // up to 3.
  const chart = (type: string, count: number): DrawingSpec => ({
    kind: 'chart',
    type,
    title: words.title,
    categories: words.categories,
    series: VALUES.slice(0, count).map((values, i) => ({ name: words.series[i], values })),
  })
  const signed = { signedText: words.signer.name }
  // What is in mark is spread last, so the signed text is added to the same field that is
  // otherwise shown unsigned.
  const field = (id: ESignField, mark = {}): DrawingSpec => ({
    kind: 'esign',
    field: id,
    signer: words.signer.name,
    ...mark,
  })
  // The same signature appears with and without its signed text, and one chart has neither
  // categories nor series, to cover the empty case.
  const samples: Sample[] = [
    ...SHAPES.map(({ id }) => ({ name: id, spec: { ...defaultShape(id), text: words.shape } })),
    ...WORDART_STYLES.map(({ id }) => ({
      name: `wordart ${id}`,
      spec: { kind: 'wordart' as const, text: words.wordart, style: id, font: 'Segoe UI' },
    })),
    ...SMARTART_LAYOUTS.map(({ id }) => ({
      name: `smartart ${id}`,
      spec: { kind: 'smartart' as const, layout: id, items: words.items },
    })),
    ...CHART_TYPES.flatMap(({ id }) => [
      { name: `chart ${id}`, spec: chart(id, 3) },
      { name: `chart ${id}, one series`, spec: chart(id, 1) },
    ]),
    {
      name: 'chart without data',
      spec: { kind: 'chart', type: 'bar', title: '', categories: [], series: [] },
    },
    { name: 'signature', spec: { kind: 'signature', ...words.signer } },
    { name: 'signature signed', spec: { kind: 'signature', ...words.signer, ...signed } },
    ...(Object.keys(ESIGN_LABELS) as ESignField[]).map(id => ({ name: `esign ${id}`, spec: field(id) })),
    { name: 'esign signature signed', spec: field('signature', signed) },
  ]
  // The group comes last because it is built from samples already in the list, and it does not
  // contain itself.
  return [...samples, { name: 'group', spec: groupOf(samples) }]
}

function groupOf(samples: Sample[]): DrawingSpec {
  const member = (name: string, x: number, y: number, w: number, h: number, rotate = 0) => {
    // Members are found by their exact sample name. If an id behind one of these names changes,
    // find gives undefined and this line throws.
    const { spec } = samples.find(sample => sample.name === name)!
    // A member carries both its finished picture and its spec as JSON, so the group can show it
    // without drawing it anew and still knows what it was made from.
    return { src: renderDrawing(spec).src, x, y, w, h, rotate, drawing: JSON.stringify(spec) }
  }
  // Before turning, all members lie inside the 360 by 160 frame: the widest reaches 150 + 200 =
  // 350 and the lowest 100 + 50 = 150. They overlap, so their order in the list matters.
  return {
    kind: 'group',
    w: 360,
    h: 160,
    items: [
      member('rounded', 0, 20, 200, 120),
      member('star5', 180, 10, 90, 90, 20),
      member('wordart shadow', 150, 100, 200, 50),
    ],
  }
}
