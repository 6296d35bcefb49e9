// Charts as parts of their own, which other programs draw and edit.

import { withoutGaps } from '../../../../../../common/cleaning'
import { seriesColors } from '../../../../drawing'
import { isRound, pageKind, zeroBound } from '../../../../drawing/charts'
import type { ChartSpec } from '../../../../drawing/spec'
import { escapeXml, type FilePlot, isStacked, RELATIONSHIP_TYPES, tag } from '../../../../office'
import { drawingThemeOf } from '../../../insert/drawings'
import { backingsOf, type DeckTheme, isDark, mix, type SlideElement, slideGround } from '../../../model'
import { directionOf } from '../../../text/direction'
import { columnLetter, SHEET, WORKBOOK_TYPE, workbookOf } from './chartData'
import type { Identity, SlideContext } from './context'
import { fitted } from './fitted'
import { DRAWING, OFFICE_TYPE } from './namespaces'
import { CHART, effectsXml, graphicFrame } from './objects'
import { fontXml, NO_FILL, NO_LINE, outline, solidFill, solidOf } from './paint'
import { outlineXml } from './shapes'

interface ChartLook {
  colors: readonly string[]
  ink: string
  grid: string
  font: string
}

const CHART_NAMESPACES = { 'xmlns:c': CHART, 'xmlns:r': RELATIONSHIP_TYPES }
const [CATEGORY_AXIS, VALUE_AXIS] = [1, 2]

/** One element with a `val` for each entry, in their order. */
const settings = (values: Record<string, string | number>) =>
  Object.entries(values)
    .map(([name, val]) => tag(`c:${name}`, { val }))
    .join('')

const words = (paragraph: string) => `<a:bodyPr/><a:lstStyle/><a:p>${paragraph}</a:p>`

const lettersXml = ({ ink, font }: ChartLook) => solidFill(ink) + fontXml(font)

/** `size` counts hundredths of a point. */
function titleXml(title: string | undefined, size: number, look: ChartLook): string {
  if (!title) return ''
  const heading =
    tag('a:pPr', { rtl: directionOf(title) === 'rtl' }) +
    `<a:r>${tag('a:rPr', { sz: size, b: 1 }, lettersXml(look))}<a:t>${escapeXml(title)}</a:t></a:r>`
  return tag('c:title', {}, `<c:tx><c:rich>${words(heading)}</c:rich></c:tx>${settings({ overlay: 0 })}`)
}

const shapeProperties = (xml: string) => tag('c:spPr', {}, xml)

function lookOf(theme: DeckTheme, bg?: string): ChartLook {
  const ground = `#${solidOf(bg, theme)}`
  const ink = isDark(ground) ? '#f2f4f7' : '#1d2733'
  return {
    colors: seriesColors(drawingThemeOf(theme, ground)),
    ink,
    grid: mix(ground, ink, 0.15),
    font: theme.font,
  }
}

function reference(kind: 'str' | 'num', cells: string, values: (string | number | null)[]): string {
  const cached = values.map((value, idx) =>
    value === null ? '' : tag('c:pt', { idx }, `<c:v>${escapeXml(String(value))}</c:v>`),
  )
  const cache = tag(`c:${kind}Cache`, {}, settings({ ptCount: values.length }) + cached.join(''))
  return tag(`c:${kind}Ref`, {}, `<c:f>${SHEET}!${cells}</c:f>${cache}`)
}

const plotsOf = (type: string) => pageKind(type).file!.plots

/** Of a mixture, the look says which series are lines. */
function plotAt({ type, look }: ChartSpec, index: number): FilePlot {
  const [plot, lines] = plotsOf(type)
  return lines && look?.lines?.includes(index) ? lines : plot
}

/** Its values beside its columns or points, where its file had them there. */
const valuesShown = ({ look }: ChartSpec): string =>
  look?.labels === 'values'
    ? tag(
        'c:dLbls',
        {},
        (look.format ? tag('c:numFmt', { formatCode: look.format, sourceLinked: 0 }) : '') +
          settings({
            showLegendKey: 0,
            showVal: 1,
            showCatName: 0,
            showSerName: 0,
            showPercent: 0,
            showBubbleSize: 0,
          }),
      )
    : ''

function seriesLook(chart: ChartSpec, index: number, { colors }: ChartLook): string {
  const { type, categories } = chart
  const { element } = plotAt(chart, index)
  const color = (i: number) => chart.look?.colors[i] || colors[i % colors.length]
  const filled = (i: number) => shapeProperties(solidFill(color(i)))
  if (element === 'areaChart') return shapeProperties(solidFill(`${color(index)}66`)) + valuesShown(chart) // those behind show through
  if (element === 'lineChart') {
    const marker = tag('c:marker', {}, settings({ symbol: 'circle', size: 6 }) + filled(index))
    const line = chart.look?.pointsOnly?.includes(index) ? NO_LINE : outline(color(index), 3)
    return shapeProperties(line) + marker + valuesShown(chart)
  }
  if (!isRound(type)) return filled(index) + settings({ invertIfNegative: 0 }) + valuesShown(chart)
  const shown = {
    showLegendKey: 0,
    showVal: 0,
    showCatName: 1,
    showSerName: 0,
    showPercent: 1,
    showBubbleSize: 0,
  }
  const slices = categories.map((_name, idx) => tag('c:dPt', {}, settings({ idx }) + filled(idx)))
  const { look } = chart
  if (look?.hasLegend)
    return (
      slices.join('') +
      tag(
        'c:dLbls',
        {},
        settings({
          ...shown,
          showCatName: 0,
          showVal: Number(look.labels === 'values'),
          showPercent: Number(look.labels === 'percent'),
        }),
      )
    )
  return (
    slices.join('') + tag('c:dLbls', {}, settings({ ...(!look?.isRing && { dLblPos: 'outEnd' }), ...shown }))
  )
}

function seriesXml(chart: ChartSpec, index: number, look: ChartLook): string {
  const { name, values } = chart.series[index]
  const letter = columnLetter(index + 1)
  const below = (column: string) => `$${column}$2:$${column}$${Math.max(2, values.length + 1)}`
  const children = [
    settings({ idx: index, order: index }),
    tag('c:tx', {}, reference('str', `$${letter}$1`, [name])),
    seriesLook(chart, index, look),
    tag('c:cat', {}, reference('str', below('A'), chart.categories)),
    tag('c:val', {}, reference('num', below(letter), values)),
    plotAt(chart, index).element === 'lineChart' ? settings({ smooth: Number(!!chart.look?.isSmooth) }) : '',
  ]
  return tag('c:ser', {}, children.join(''))
}

function axesXml({ type, series, look }: ChartSpec, drawn: ChartLook): string {
  const [{ barDir, grouping }] = plotsOf(type)
  const isLying = barDir === 'bar'
  const isDownward = isLying && !look?.isUpward
  const isPercent = grouping === 'percentStacked'
  const { xTitle, yTitle, gridlines } = look ?? {}
  const zero = zeroBound(pageKind(type), series)
  const { axisMin = zero.axisMin, axisMax = zero.axisMax } = look ?? {}
  const bounds = isPercent ? {} : withoutGaps({ max: axisMax, min: axisMin })
  const head = (axId: number, orientation: string, axPos: string, bounds = {}) =>
    settings({ axId }) +
    tag('c:scaling', {}, settings({ orientation, ...bounds })) +
    settings({ delete: 0, axPos })
  const ticks = (tickLblPos: string) => settings({ majorTickMark: 'none', minorTickMark: 'none', tickLblPos })
  const gridLine = shapeProperties(outline(drawn.grid, 1))
  const [under, beside] = [xTitle, yTitle].map(title => titleXml(title, 1200, drawn))
  const category = [
    head(CATEGORY_AXIS, isDownward ? 'maxMin' : 'minMax', isLying ? 'l' : 'b'),
    isLying ? beside : under,
    ticks('low'),
    gridLine,
    settings({ crossAx: VALUE_AXIS, crosses: 'autoZero' }),
  ]
  const value = [
    head(VALUE_AXIS, 'minMax', isLying ? 'b' : 'l', bounds),
    gridlines === false ? '' : tag('c:majorGridlines', {}, gridLine),
    isLying ? under : beside,
    tag('c:numFmt', { formatCode: isPercent ? '0%' : 'General', sourceLinked: 0 }),
    ticks('nextTo'),
    shapeProperties(NO_LINE),
    settings({ crossAx: CATEGORY_AXIS, crosses: isDownward ? 'max' : 'autoZero', crossBetween: 'between' }),
  ]
  return tag('c:catAx', {}, category.join('')) + tag('c:valAx', {}, value.join(''))
}

function plotXml(chart: ChartSpec, look: ChartLook): string {
  const { type } = chart
  const series = chart.series.map((_series, index) => seriesXml(chart, index, look))
  if (isRound(type)) {
    const [name, more] = chart.look?.isRing ? ['c:doughnutChart', { holeSize: 55 }] : ['c:pieChart', {}]
    return tag(
      name,
      {},
      settings({ varyColors: 1 }) + series.join('') + settings({ firstSliceAng: 0, ...more }),
    )
  }
  const axes = settings({ axId: CATEGORY_AXIS }) + settings({ axId: VALUE_AXIS })
  const plots = plotsOf(type).map(plot => {
    const { element, barDir, grouping = 'standard' } = plot
    const own = series.filter((_xml, index) => plotAt(chart, index) === plot).join('')
    const after: Record<string, Record<string, number>> = {
      lineChart: { marker: 1 },
      barChart: { gapWidth: 80, overlap: isStacked(grouping) ? 100 : 0 },
    }
    const before = settings({ ...(barDir && { barDir }), grouping, varyColors: 0 })
    return own && tag(`c:${element}`, {}, before + own + settings(after[element] ?? {}) + axes)
  })
  return plots.join('') + axesXml(chart, look)
}

const LEGENDS = { right: 'r', top: 't', bottom: 'b' }

const groundXml = (color?: string) => (color ? solidFill(color) : NO_FILL)

const USUAL_SIZE = 1200
const DRAWN_SIZE = 900 // of the words of a received chart, as it is drawn

/** The letters of one that came with a file are as large as they are seen, in hundredths of a point. */
const letterSize = ({ look }: ChartSpec, w: number) =>
  look?.w ? Math.round((DRAWN_SIZE * w) / look.w) : USUAL_SIZE

function chartSpace(
  chart: ChartSpec,
  look: ChartLook,
  workbookId: string,
  size: number,
  painted: string,
): string {
  const { title, type, series } = chart
  const { ground, plotGround, legendAt = 'bottom' } = chart.look ?? {}
  const drawn = [
    titleXml(title, Math.round((4 * size) / 3), look),
    settings({ autoTitleDeleted: Number(!title) }),
    tag('c:plotArea', {}, `<c:layout/>${plotXml(chart, look)}${shapeProperties(groundXml(plotGround))}`),
    (chart.look?.hasLegend ?? (!isRound(type) && series.length > 1))
      ? tag('c:legend', {}, settings({ legendPos: LEGENDS[legendAt], overlay: 0 }))
      : '',
    settings({ plotVisOnly: 1, dispBlanksAs: 'gap' }),
  ]
  const children = [
    settings({ roundedCorners: 0 }),
    tag('c:chart', {}, drawn.join('')),
    shapeProperties(groundXml(ground) + painted),
    tag('c:txPr', {}, words(tag('a:pPr', {}, tag('a:defRPr', { sz: size }, lettersXml(look))))),
    tag('c:externalData', { 'r:id': workbookId }, settings({ autoUpdate: 0 })),
  ]
  return tag('c:chartSpace', { ...CHART_NAMESPACES, 'xmlns:a': `${DRAWING}/main` }, children.join(''))
}

export function chartXml(
  slide: SlideContext,
  el: SlideElement,
  identity: Identity,
  chart: ChartSpec,
): string {
  const { writer, theme, deck, fit } = slide.file
  const number = ++slide.file.charts
  const [part, workbook] = [
    `charts/${slide.file.prefix ?? ''}chart${number}.xml`,
    `embeddings/${slide.file.prefix ?? ''}workbook${number}.xlsx`,
  ]
  writer.addMedia(`ppt/${workbook}`, workbookOf(chart), WORKBOOK_TYPE)
  const workbookId = writer.relate(`ppt/${part}`, 'package', `../${workbook}`)
  const { bg } = slideGround(deck.slides[slide.number - 1], backingsOf(deck))
  const look = lookOf(theme, chart.look?.ground ?? bg)
  const painted = outlineXml(el, theme) + effectsXml(el, theme)
  const space = chartSpace(chart, look, workbookId, letterSize(chart, el.w), painted)
  const xml = fitted(space, fit)
  writer.addXml(`ppt/${part}`, xml, `${OFFICE_TYPE}.drawingml.chart+xml`)
  const own = chart.look ? { ...identity.own, look: JSON.stringify(chart.look) } : identity.own
  return chartFrame(slide, el, { ...identity, own }, `../${part}`)
}

/** Shows the chart of a part. */
export function chartFrame(
  slide: SlideContext,
  el: SlideElement,
  identity: Identity,
  target: string,
): string {
  const link = tag('c:chart', { ...CHART_NAMESPACES, 'r:id': slide.relate('chart', target) })
  return graphicFrame(slide, el, identity, CHART, link)
}
