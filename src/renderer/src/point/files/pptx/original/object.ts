// One object of a slide with what was changed of it: its words, its frame, its paint and its name. All else stays.
import { type Edit, edited, escapeXml, isSameRecord, type Span, type XmlElement } from '../../../../office'
import { type Box, inkOn, PX_PER_POINT, type RichText, type SlideElement } from '../../../model'
import { all, attr, child, num } from '../read/nodes'
import { identityOf, paintOf } from '../read/objectProps'
import { PER_DEGREE } from '../units'
import type { SlideContext } from '../write/context'
import { fitted } from '../write/fitted'
import { effectsOf } from '../write/objects'
import { emu, points, transform } from '../write/paint'
import { fillXml } from '../write/shapes'
import { paragraphsXml, runsRightToLeft } from '../write/text'
import { type CellEdits, cellEdits, turnedTableEdit, withoutSides } from './cells'
import { type Letters, restyled, type ShapeLook, withLook, withShapeLook } from './changedLooks'
import { changeChart, paintChart } from './chart'
import { changeDiagram, type PartsOfSlide, paintDiagram } from './diagram'
import { Unpatchable } from './unpatchable'
import { type BoxWords, wordsEdits } from './words'

export interface Scene {
  context: SlideContext
  source: string
  spans: ReadonlyMap<XmlElement, Span>
  /** In the file, of elements that got more room here. */
  frames: Readonly<Record<string, Box>>
  parts: PartsOfSlide
  /** By which the file has the letters of the object drawn smaller than it says. */
  shrink?: number
}

/** An element as the file had it, as its record is now, and as it goes to the writer. */
export interface Changed {
  was: SlideElement
  is: SlideElement
  el: SlideElement
  fields: readonly string[]
  /** Before it, how many of its object had the same words. */
  nth: number
}

export const changesOf = (was: object, is: object): string[] =>
  [...new Set([...Object.keys(was), ...Object.keys(is)])].filter(
    name => !isSameRecord(was[name as keyof object], is[name as keyof object]),
  )

const FRAME = ['x', 'y', 'w', 'h']
const TURNS = ['rot', 'flipH', 'flipV']
const WORDS = ['text', 'size', 'color', 'font', 'bold', 'align']
const PAINT = ['fill', 'line', 'lineW']
const EFFECTS = { shadow: 'outerShdw', glow: 'glow' } as const
const NAMES: Record<string, string> = { name: 'name', alt: 'descr', hide: 'hidden' }
const ANCHORS = { top: 't', middle: 'ctr', bottom: 'b' }

const WHOLE = 100_000 // per cent, as files count them

function shrinkOf(object: XmlElement): number {
  return (num(child(object, 'txBody', 'bodyPr', 'normAutofit'), 'fontScale') || WHOLE) / WHOLE
}

/** Undefined where the object is to be written anew. `path` leads to it from the slide's tree. */
export function objectEdits(
  around: Scene,
  path: readonly XmlElement[],
  changed: Changed,
): Edit[] | undefined {
  const object = path.at(-1)!
  const scene = { ...around, shrink: shrinkOf(object) }
  const { fields } = changed
  const left = new Set(fields)
  const take = (names: readonly string[]) => names.filter(name => left.delete(name)).length > 0
  const edits: (Edit[] | undefined)[] = []
  const { was, is } = changed
  let growth = 1
  try {
    if (object.local === 'graphicFrame' && is.table && take(['table', 'dir'])) {
      const cells = tableEdits(scene, object, changed)
      growth = cells?.growth ?? 1
      edits.push(cells?.edits)
    }
    if (object.local === 'graphicFrame' && left.has('drawing')) {
      changeChart(object, scene.parts, was.drawing ?? '{}', is.drawing ?? '{}', scene.context.colorNames)
      take(['drawing', 'src'])
      if (Math.abs(was.h - is.h) < 1) take(['h']) // the new picture has whole pixels
      edits.push([])
    }
    const isChart = object.local === 'graphicFrame' && !!child(object, 'graphic', 'graphicData', 'chart')
    if (isChart && take([...Object.keys(EFFECTS), 'line', 'lineW'])) {
      paintChart(object, scene.parts, shapeLookOf(scene, changed))
      edits.push([])
    }
    const isInDiagram = object.local === 'graphicFrame' && !!child(object, 'graphic', 'graphicData', 'relIds')
    if (isInDiagram && changed.was.text && take(PAINT)) {
      const words = { text: changed.was.text, nth: changed.nth }
      paintDiagram(object, scene.parts, words, shapeLookOf(scene, changed))
      edits.push([])
    }
    if (object.local === 'graphicFrame' && left.has('text') && take(WORDS)) {
      changeDiagram(
        object,
        scene.parts,
        boxes(scene, changed),
        changed.nth,
        wordsPart(scene, changed.el).write,
      )
      edits.push([])
    }
    const hasOtherInk = !!was.text && !!is.text && !is.color && inkOf(scene, was) !== inkOf(scene, is)
    if (object.local === 'sp' && (take(WORDS) || hasOtherInk)) edits.push(textEdits(scene, object, changed))
    const frame = take([...FRAME]) ? frameEdits(scene, path, changed.was, changed.is, growth) : []
    const turned = take(TURNS) ? turnEdits(scene, path, changed) : []
    edits.push(frame, turned)
    const isPainted = take(PAINT)
    if ((take(Object.keys(EFFECTS)) || isPainted) && frame && turned)
      edits.push(paintEdits(scene, object, changed, [...frame, ...turned]))
    if (take(['valign'])) edits.push(anchorEdits(scene, object, changed))
    if (take(Object.keys(NAMES))) edits.push(nameEdits(scene, object, changed))
  } catch (error) {
    if (error instanceof Unpatchable) return undefined
    throw error
  }
  return left.size || edits.some(each => !each) ? undefined : edits.flatMap(each => each!)
}

const scaleOf = ({ context, shrink = 1 }: Scene): number => (context.file.fit?.scale ?? 1) * shrink

function wordsPart(scene: Scene, el: SlideElement) {
  const { context, source, spans, shrink = 1 } = scene
  const write = (one: RichText) =>
    fitted(paragraphsXml(context, el, { type: 'doc', content: [one] }), context.file.fit).replace(
      / sz="(\d+)"/g,
      (_all, size) => ` sz="${Math.round(size / shrink)}"`,
    )
  return { source, spans, scale: scaleOf(scene), write }
}

function tableEdits(scene: Scene, object: XmlElement, { was, is, el }: Changed): CellEdits | undefined {
  if (!was.table || !is.table) return undefined
  const grown = { across: is.w / was.w, down: is.h / was.h }
  const part = wordsPart(scene, el)
  if (was.dir === is.dir) return cellEdits(object, was.table, is.table, grown, part)
  const cells = cellEdits(object, withoutSides(was.table), withoutSides(is.table), grown, part)
  const rtl = runsRightToLeft(scene.context, is)
  return cells && { ...cells, edits: [turnedTableEdit(object, is.table, rtl, cells.edits, part)] }
}

function textEdits(scene: Scene, object: XmlElement, changed: Changed): Edit[] | undefined {
  const body = child(object, 'txBody')
  if (!body) return undefined
  const { was, is } = changed
  if (!was.text && !is.text && was.field) {
    const [before, now] = boxes(scene, {
      ...changed,
      was: { ...was, text: NO_WORDS },
      is: { ...is, text: NO_WORDS },
    })
    return before.align === now.align ? lettersEdits(body, before.letters!, now.letters!, scene) : undefined
  }
  return wordsEdits(body, ...boxes(scene, changed), wordsPart(scene, changed.el))
}

const NO_WORDS: RichText = { type: 'doc' }

/** Of a number or a date, whose words come from elsewhere. */
function lettersEdits(body: XmlElement, was: Letters, is: Letters, { source, spans }: Scene): Edit[] {
  return ['r', 'fld'].flatMap(name =>
    all(body, name).map((run): Edit => {
      const own = child(run, 'rPr')
      const { start, end } = own
        ? spans.get(own)!
        : { start: spans.get(run)!.from, end: spans.get(run)!.from }
      return { start, end, xml: restyled(source.slice(start, end) || '<a:rPr/>', was, is) }
    }),
  )
}

/** Words on a shape are dark or light by its colour here, and by nothing in a file. */
function inkOf({ context: { file } }: Scene, { kind, fill }: Partial<SlideElement>): string | undefined {
  if (kind !== 'shape') return undefined
  return fill === 'none' ? file.theme.text : inkOn(fill ?? file.theme.accent)
}

function boxes(scene: Scene, { was, is }: Changed): [BoxWords, BoxWords] {
  if (!was.text || !is.text) throw new Unpatchable('no words')
  const { file, colorNames } = scene.context
  const scale = scaleOf(scene)
  const named = (color: string) => colorNames[color] ?? color
  const boxOf = ({ text, size, bold, align, ...el }: SlideElement): BoxWords => {
    const isTitle = el.ph === 'title'
    // The file may give its words another colour than the theme's once their own is gone.
    const isFreed = !!was.color && !is.color
    const follows = (file.hasTheme || isFreed) && el.kind === 'text'
    const own = inkOf(scene, el)
    const color = el.color ?? (follows ? named(isTitle ? file.theme.title : file.theme.text) : own)
    const font = el.font ?? (follows ? (isTitle ? '+mj' : '+mn') : undefined)
    const letters: Letters = { size: size && size / scale, color, font, bold }
    return { text: text!, letters, align, dir: el.dir }
  }
  return [boxOf(was), boxOf(is)]
}

/**
 * By how far it was moved: the reader may have given a box more room than the file has. `growth` is that of a table for
 * its rows.
 */
function frameEdits(
  { context: { file }, source, spans, frames }: Scene,
  path: readonly XmlElement[],
  before: SlideElement,
  el: SlideElement,
  growth = 1,
): Edit[] | undefined {
  const object = path.at(-1)!
  const properties = child(object, 'spPr')
  const xfrm = child(properties, 'xfrm') ?? child(object, 'xfrm')
  let [sx, sy] = file.fit ? [file.fit.mapping.sx, file.fit.mapping.sy] : [1 / emu(1), 1 / emu(1)]
  for (const group of path.slice(1, -1)) {
    const own = child(group, 'grpSpPr', 'xfrm')
    if (!own || attr(own, 'rot') || attr(own, 'flipH') || attr(own, 'flipV')) return undefined
    const [outer, inner] = [child(own, 'ext'), child(own, 'chExt')]
    sx *= (num(outer, 'cx') ?? 1) / (num(inner, 'cx') || 1)
    sy *= (num(outer, 'cy') ?? 1) / (num(inner, 'cy') || 1)
  }
  if (before.shape === 'line' && (before.w !== el.w || before.h !== el.h)) return undefined
  const own = frames[before.id] ?? before
  const isGrown = growth !== 1 && Math.abs(el.h - before.h * growth) < 1 // in whole pixels
  if (growth !== 1 && !isGrown) return undefined
  const [across, down] = [el.w / (before.w || 1), isGrown ? 1 : el.h / (before.h || 1)]
  const now = {
    ...{ x: el.x + own.x - before.x, y: el.y + own.y - before.y },
    ...{ w: Math.max(0, el.w + own.w - before.w), h: Math.max(0, el.h + own.h - before.h) },
  }
  if (!xfrm) {
    const span = properties && spans.get(properties)!
    if (!span) return undefined
    const xml = fitted(transform({ ...el, ...now }), file.fit)
    if (span.from < span.end) return [{ start: span.from, end: span.from, xml }]
    return [{ ...span, xml: `<p:spPr>${xml}</p:spPr>` }]
  }
  const [off, ext] = [child(xfrm, 'off'), child(xfrm, 'ext')]
  if (!off || !ext) return undefined
  const scaled = (name: string, side: string, by: number): Edit[] =>
    by === 1
      ? []
      : all(object, name).map(node => {
          const { start, from } = spans.get(node)!
          const length = `${side}="${Math.round((num(node, side) ?? 0) * by)}"`
          const head = source.slice(start, from).replace(RegExp(`\\b${side}="[^"]*"`), length)
          return { start, end: from, xml: head }
        })
  const isTable = object.local === 'graphicFrame'
  const [x, y, cx, cy] = [num(off, 'x'), num(off, 'y'), num(ext, 'cx'), num(ext, 'cy')].map(one => one ?? 0)
  const placed = (node: XmlElement, a: string, b: string, [one, other]: number[]): Edit => ({
    ...spans.get(node)!,
    xml: `<${node.name} ${a}="${Math.round(one)}" ${b}="${Math.round(other)}"/>`,
  })
  return [
    ...(isTable ? scaled('gridCol', 'w', across) : []),
    ...(isTable ? scaled('tr', 'h', down) : []),
    placed(off, 'x', 'y', [x + (now.x - own.x) / sx, y + (now.y - own.y) / sy]),
    placed(ext, 'cx', 'cy', [(cx * now.w) / (own.w || 1), cy * (isGrown ? growth : now.h / (own.h || 1))]),
  ]
}

/** Only where nothing around it is turned, and for what is no line: that one lies otherwise in files. */
function turnEdits(
  { source, spans }: Scene,
  path: readonly XmlElement[],
  { was, is }: Changed,
): Edit[] | undefined {
  const xfrm = child(path.at(-1), 'spPr', 'xfrm')
  if (!xfrm || path.length > 2 || was.shape === 'line') return undefined
  const { start, from } = spans.get(xfrm)!
  const rot = Math.round(((((is.rot ?? 0) % 360) + 360) % 360) * PER_DEGREE)
  const now = Object.entries({ rot, flipH: Number(!!is.flipH), flipV: Number(!!is.flipV) })
  const attributes = now.map(([name, value]) => (value ? ` ${name}="${value}"` : '')).join('')
  const head = source.slice(start, from).replace(/\s+(rot|flipH|flipV)="[^"]*"/g, '')
  return [{ start, end: from, xml: head.replace(/^<[\w:]+/, `$&${attributes}`) }]
}

function shapeLookOf({ context }: Scene, { is, fields }: Changed): ShapeLook {
  const hasLine = fields.includes('line') || fields.includes('lineW')
  const { fit, theme } = context.file
  const width = points((is.lineW ?? 2) / PX_PER_POINT) / (fit?.scale ?? 1)
  const now = effectsOf(is, theme)
  const effects = (['shadow', 'glow'] as const)
    .filter(field => fields.includes(field))
    .map(field => [EFFECTS[field], fitted(now[EFFECTS[field]], fit)])
  return {
    fill: fields.includes('fill') ? fillXml(is, context) : undefined,
    line: hasLine ? (is.line ?? 'none') : undefined,
    lineW: is.line ? Math.round(width) : undefined,
    effects: effects.length ? Object.fromEntries(effects) : undefined,
  }
}

/** `inner` are edits of the same properties. */
function paintEdits(
  scene: Scene,
  object: XmlElement,
  changed: Changed,
  inner: readonly Edit[],
): Edit[] | undefined {
  const { source, spans } = scene
  const properties = paintOf(object)
  const table = child(object, 'graphic', 'graphicData', 'tbl')
  const start = table && spans.get(table)!.from
  const span = properties ? spans.get(properties) : start && { start, end: start }
  const isPainted = PAINT.some(field => changed.fields.includes(field))
  if (!span || (isPainted && (table || child(properties, 'blipFill') || changed.was.shape === 'line')))
    return undefined
  const xml = edited(
    source.slice(0, span.end),
    inner.filter(edit => edit.start >= span.start && edit.end <= span.end),
  ).slice(span.start)
  const look = withShapeLook(xml || '<a:tblPr/>', shapeLookOf(scene, changed))
  return [{ start: span.start, end: span.end, xml: look }]
}

function anchorEdits({ source, spans }: Scene, object: XmlElement, { is }: Changed): Edit[] | undefined {
  const body = child(object, 'txBody', 'bodyPr')
  const span = body && spans.get(body)
  if (!span) return undefined
  const anchor = ANCHORS[is.valign ?? 'top']
  return [{ ...span, xml: withLook(source.slice(span.start, span.end), { attributes: { anchor } }) }]
}

function nameEdits(
  { source, spans }: Scene,
  object: XmlElement,
  { is, fields }: Changed,
): Edit[] | undefined {
  const identity = identityOf(object)
  const span = identity && spans.get(identity)
  if (!span || (fields.includes('name') && !is.name)) return undefined
  let head = source.slice(span.start, span.from)
  for (const field of fields.filter(each => NAMES[each])) {
    const value = is[field as 'name' | 'alt' | 'hide']
    const text = typeof value === 'string' ? escapeXml(value) : value && '1'
    head = head.replace(RegExp(`\\s${NAMES[field]}="[^"]*"`), '')
    if (text) head = head.replace(/^<[\w:]+/, `$& ${NAMES[field]}="${text}"`)
  }
  return [{ start: span.start, end: span.from, xml: head }]
}
