// Slides of another size in a file that came: what lies on them, on their layouts and on their masters follows.
import { type Archive, type Edit, edited, parseXml, readRelationships, spansOf, tag } from '../../../office'
import { movedArtwork, movedEl, movedX, movedY, STAGE_H, type StageMove } from '../../model'
import { ownObjectsOn } from './ownMaster'
import { attr, child, children, num } from './read/nodes'
import { phOf } from './read/template'
import { areaOf, fitOf, type SlideSize } from './slideSize'

export interface SizeChange {
  /** Of the file's slides. */
  before: SlideSize
  /** From the stage on which they lie. */
  move: StageMove
}

const PLACE = /<a:(?:off|chOff|ext|chExt) [^<>]*/g
const MEASURED = /<a:(?:gridCol|tr|tcPr|bodyPr|pPr|lvl\dpPr|spcPts|rPr|defRPr|endParaRPr)\s[^<>]*/g
const LENGTH = /\s(w|h|sz|spc|val|mar[LRTB]|indent|[ltrb]Ins)="(-?\d+)"/g
const SMALLEST_TYPE = 600
const MOTION = /(<p:animMotion\b[^>]*?\spath=")([^"]*)/g

/** All of the stage, in the measures that the file has. */
export function sizeAfter({ before, move }: SizeChange): SlideSize {
  const { sx, sy } = fitOf(before, move.from).mapping
  return { cx: Math.round(move.to / sx), cy: Math.round(STAGE_H / sy) }
}

/** How the XML of a part changes. */
function movedBy({ before, move }: SizeChange) {
  const { mapping } = fitOf(before, move.from)
  const start: Record<string, number> = {
    x: movedX(move, mapping.x) / mapping.sx,
    y: movedY(move, mapping.y) / mapping.sy,
  }
  const lengths = (xml: string) =>
    move.by === 1
      ? xml
      : xml.replace(MEASURED, element =>
          element.replace(LENGTH, (_all, name: string, length: string) => {
            const scaled = Math.round(Number(length) * move.by)
            return ` ${name}="${name === 'sz' ? Math.max(SMALLEST_TYPE, scaled) : scaled}"`
          }),
        )
  /** `isInside`: in a drawing of its own, which moves as a whole. */
  const placed = (xml: string, isInside = false) =>
    lengths(xml).replace(PLACE, element =>
      element.replace(/\s(x|y|cx|cy)="(-?\d+)"/g, (_all, name: string, length: string) => {
        const from = isInside ? 0 : (start[name] ?? 0)
        return ` ${name}="${Math.round(Number(length) * move.by + from)}"`
      }),
    )

  return { lengths, placed }
}

/** Motion paths count in parts of the slide. */
function movedPaths(xml: string, { before, move }: SizeChange): string {
  const { w, h } = areaOf(fitOf(before, move.from))
  const shares = [(w * move.by) / move.to, (h * move.by) / STAGE_H]
  return xml.replace(MOTION, (_all, head: string, path: string) => {
    let at = 0
    return (
      head + path.replace(/-?\d*\.?\d+(?:e[-+]?\d+)?/gi, n => `${+(Number(n) * shares[at++ % 2]).toFixed(5)}`)
    )
  })
}

/** Of a master or a layout. */
export function movedBacking(change: SizeChange): (xml: string) => string {
  const { placed } = movedBy(change)
  return xml => withBands(xml, placed(xml), change)
}

/** Of a chart: the letters. Its frame belongs to the slide. */
export const sizedChart = (change: SizeChange): ((xml: string) => string) => movedBy(change).lengths

/** `main` is the part of the presentation. */
export function withSize(archive: Archive, main: string, change: SizeChange): Map<string, string> {
  const { lengths, placed } = movedBy(change)
  const parts = new Map<string, string>()
  const related = (part: string, kind: RegExp) =>
    [...readRelationships(archive, part).values()].flatMap(one =>
      !one.external && kind.test(one.kind) && archive.has(one.target) ? one.target : [],
    )
  const apply = (part: string, next: (xml: string) => string) => parts.set(part, next(archive.text(part)!))
  for (const slide of related(main, /^slide$/)) {
    apply(slide, xml => withBands(xml, movedPaths(placed(xml), change), change, true))
    for (const part of related(slide, /^diagramDrawing$/)) apply(part, xml => placed(xml, true))
    for (const part of related(slide, /^chart$/)) apply(part, sizedChart(change))
  }
  for (const master of related(main, /^slideMaster$/))
    for (const part of [master, ...related(master, /^slideLayout$/)]) apply(part, movedBacking(change))
  apply(main, xml => lengths(withUsualType(withSlideSize(xml, sizeAfter(change)), change.move.by)))
  return parts
}

const USUAL_TYPE = [1, 2, 3, 4, 5, 6, 7, 8, 9]
  .map(level => tag(`a:lvl${level}pPr`, {}, tag('a:defRPr', { sz: 1800 })))
  .join('')
const BEHIND_TYPE = /(?=<p:(?:modifyVerifier|extLst)\b|<\/p:presentation>)/

/** Words that no part gives a size have 18 points, on slides of any size. Where letters change, that has to be said. */
function withUsualType(xml: string, by: number): string {
  if (by === 1 || xml.includes('<p:defaultTextStyle')) return xml
  return xml.replace(BEHIND_TYPE, () => tag('p:defaultTextStyle', {}, USUAL_TYPE))
}

function withSlideSize(xml: string, { cx, cy }: SlideSize): string {
  return xml.replace(/<p:sldSz\b[^>]*>/, tag('p:sldSz', { cx, cy }))
}

const FOOTERS = ['sldNum', 'dt', 'ftr']

/**
 * Artwork that reached from edge to edge does so again, and footers stand on it. `moved` is the same part with all in
 * its new place.
 */
function withBands(
  source: string,
  moved: string,
  { before: size, move }: SizeChange,
  isSlide = false,
): string {
  const { x, y, sx, sy } = fitOf(size, move.from).mapping
  const [before, after] = [source, moved].map(xml => parseXml(xml))
  const spans = spansOf(moved, after)
  const objects = [before, after].map(root => children(child(root, 'cSld', 'spTree')))
  const onMaster = isSlide && move.by !== 1 ? ownObjectsOn(objects[0]) : []
  const edits = objects[0].flatMap((object, i): Edit[] => {
    const xfrm = [object, objects[1][i]].map(
      each => child(each, 'spPr', 'xfrm') ?? child(each, 'grpSpPr', 'xfrm') ?? child(each, 'xfrm'),
    )
    const [off, ext] = [child(xfrm[0], 'off'), child(xfrm[0], 'ext')]
    const ph = phOf(object)
    const isFooter = FOOTERS.includes(ph?.type ?? '')
    if (!off || !ext || (!isFooter && !onMaster.includes(object) && (ph || isSlide))) return []
    const box = {
      ...{ x: x + (num(off, 'x') ?? 0) * sx, y: y + (num(off, 'y') ?? 0) * sy },
      ...{ w: (num(ext, 'cx') ?? 0) * sx, h: (num(ext, 'cy') ?? 0) * sy },
    }
    const rot = Number(attr(xfrm[0], 'rot')) || undefined
    const el = { kind: 'shape', ...box, rot } as const
    const now = isFooter ? { ...box, ...movedEl(el, move, true) } : movedArtwork(el, move)
    const isAs = (one: number, other: number) => Math.abs(one - other) < 1
    const isMovedAlone = isAs(now.x, movedX(move, box.x)) && isAs(now.y, movedY(move, box.y))
    if (isMovedAlone && isAs(now.w, box.w * move.by) && isAs(now.h, box.h * move.by)) return []
    const [offNow, extNow] = [child(xfrm[1], 'off')!, child(xfrm[1], 'ext')!]
    const emu = (length: number, scale: number) => Math.round(length / scale)
    return [
      { ...spans.get(offNow)!, xml: tag(offNow.name, { x: emu(now.x, sx), y: emu(now.y, sy) }) },
      { ...spans.get(extNow)!, xml: tag(extNow.name, { cx: emu(now.w, sx), cy: emu(now.h, sy) }) },
    ]
  })
  return edited(moved, edits)
}
