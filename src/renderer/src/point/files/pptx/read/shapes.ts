// Shapes, lines, text boxes and placeholders.

import type { XmlElement } from '../../../../office'
import {
  type DeckTheme,
  type FieldKind,
  inkOn,
  NUMBER_SIGN,
  newId,
  type PlaceholderRole,
  plainText,
  type SlideElement,
  STAGE_H,
} from '../../../model'
import { FREE, isPresetFigure } from '../../../outlines'
import { isUnchosen } from '../../../text/language'
import { DATE_FIELDS, PPTX_SHAPES } from '../names'
import { isOwnObject } from '../ownMaster'
import { WHOLE } from '../units'
import { type Fill, fillIn, styleFill } from './fills'
import { type Frame, frameOf, lineFrame, type Mapping, rounded } from './frames'
import { freeformOf, freeOutline, guidesOf, hasArrowheads, PATTERN } from './freeform'
import { gradientOf } from './gradients'
import { type Ground, groundOf } from './ground'
import { wasOurs } from './masterBoxes'
import {
  attr,
  child,
  children,
  contentOf,
  first,
  flag,
  keyOf,
  lookUp,
  type Node,
  nearest,
  num,
} from './nodes'
import { objectProps, outlineOf, ownOf } from './objectProps'
import { type Align, paragraphsOf, plainTextOf, type Run, wordsIn } from './paragraphs'
import { patternOf, pictureOf } from './pictures'
import type { SlideScope } from './scope'
import { findPh, nonVisual, phOf, textStyleOf } from './template'
import { textOfBody } from './text'
import { widestLine } from './widths'

interface Role {
  ph?: PlaceholderRole
  field?: FieldKind
  size: number
  align: Align
  bulleted?: boolean
}

const BODY: Role = { ph: 'body', size: 28, align: 'left', bulleted: true }
const ROLES: Record<string, Role> = {
  title: { ph: 'title', size: 44, align: 'left' },
  ctrTitle: { ph: 'title', size: 44, align: 'center' },
  subTitle: { ph: 'subtitle', size: 28, align: 'center' },
  body: BODY,
  obj: BODY,
  sldNum: { field: 'slidenum', size: 12, align: 'left' },
  dt: { field: 'date', size: 12, align: 'left' },
  ftr: { field: 'footer', size: 12, align: 'left' },
}
export const roleOf = (type: string): PlaceholderRole | undefined => lookUp(ROLES, type)?.ph
const TEXT_BOX: Role = { size: 18, align: 'left' }
const SHAPE: Role = { size: 18, align: 'center' }
const MARGINS = 20 // px, of a box's two sides together
const BOTTOM_MARGIN = 12 // px
const TIGHTEST = 0.8 // tighter lines count on space between paragraphs, which a box does not have
const SLACK = 0.2
const FITS = ['normAutofit', 'spAutoFit', 'noAutofit']
const ON_PICTURE: Ground = { rough: false, bare: false }
const ANCHORS: Record<string, SlideElement['valign']> = { t: 'top', ctr: 'middle', b: 'bottom' }

function knownShape(preset: string): string | undefined {
  if (/^(straight|bent|curved)Connector\d$/.test(preset)) return 'line'
  return keyOf(PPTX_SHAPES, preset) ?? (isPresetFigure(preset) ? preset : undefined)
}

/** A file's callout has all of its frame for words, and points where its guides say. */
function shapeOf(preset: string, guides?: SlideElement['guides']): string {
  return guides && isPresetFigure(preset) ? preset : (knownShape(preset) ?? 'rect')
}

function fillOf(shapes: Node[], groupFill: Fill | undefined, { look, bg }: SlideScope): Fill | undefined {
  const [object] = shapes
  if (flag(object, 'useBgFill')) return { color: bg }
  if (child(object, 'spPr', 'grpFill')) return groupFill
  return nearest(
    shapes,
    shape => fillIn(child(shape, 'spPr'), look) ?? styleFill(child(shape, 'style', 'fillRef'), look),
  )
}

interface Paint {
  /** What a box cannot draw itself. */
  beneath?: SlideElement
  fill?: Fill
  outline?: Pick<SlideElement, 'line' | 'lineW'>
  free?: ReturnType<typeof freeOutline>
}

const presetOf = (properties: Node) => attr(child(properties, 'prstGeom'), 'prst')

/** `hasPlace` for words that a shape can hold. */
function paintOf(
  shapes: Node[],
  frame: Frame,
  groupFill: Fill | undefined,
  scope: SlideScope,
  hasPlace: boolean,
): Paint {
  const properties = child(shapes[0], 'spPr')
  const fill = fillOf(shapes, groupFill, scope)
  const outline = outlineOf(shapes, scope)
  const picture = child(properties, 'blipFill')
  if (picture) {
    // Behind the slides a texture has the outline of its shape. On them a picture stays one that can be worked on.
    const isPlain = presetOf(properties) === 'rect' && !child(picture, 'tile')
    const pattern = scope.isArtwork && !isPlain ? patternOf(picture, frame, scope) : undefined
    const drawn = pattern && freeformOf(properties, frame, { ...outline }, scope.source, pattern)
    return drawn
      ? { beneath: drawn }
      : { beneath: pictureOf(picture, frame, scope, { outline: presetOf(properties) }), outline }
  }
  // Behind the slides colours run into each other. A shape that can be worked on has one.
  const running = scope.isArtwork ? child(properties, 'gradFill') : undefined
  const gradient = running && gradientOf(running, frame, PATTERN, scope.look)?.xml
  const preset = presetOf(properties)
  const free =
    hasPlace && !gradient && (fill?.color || outline?.line)
      ? freeOutline(properties, frame, scope.source)
      : undefined
  if (free) return { fill, outline, free }
  const isDrawn = gradient || !preset || !isPresetFigure(preset) || phOf(shapes[0])
  const drawn =
    isDrawn && freeformOf(properties, frame, { fill: fill?.color, ...outline }, scope.source, gradient)
  if (drawn) return { beneath: drawn }
  if (preset && !knownShape(preset) && (fill?.color || outline?.line)) scope.source.losses.add('shapeKinds')
  return { fill, outline }
}

function wordsOf(shapes: Node[], role: Role, ground: Ground, scope: SlideScope): Partial<SlideElement> {
  const [object, ...inherited] = shapes
  const body = child(object, 'txBody')
  // By themselves only those of a cover without a layout stand in the middle, and those yet to be written on a shape.
  const isAlone = role.ph ? !inherited.some(Boolean) : !child(body, 'p')
  const align = isAlone ? role.align : 'left'
  const shrunk = child(body, 'bodyPr', 'normAutofit')
  const heritage = {
    lists: shapes.map(shape => child(shape, 'txBody', 'lstStyle')),
    fontRef: child(object, 'style', 'fontRef'),
    base: textStyleOf(phOf(object), scope.template),
    size: role.size,
    font: role.ph === 'title' ? scope.theme.titleFont : scope.theme.font,
    bulleted: !!role.bulleted,
    fontScale: (num(shrunk, 'fontScale') || WHOLE) / WHOLE,
    ground,
  }
  const paragraphs = paragraphsOf(body, heritage, scope)
  if (!paragraphs.length) return { size: rounded(role.size * scope.fit.scale), align }
  const written = paragraphs.find(({ runs }) => runs.length)
  const leading = written ?? (scope.isArtwork ? paragraphs[0] : undefined) // the words of a layout are still to come
  // A box has one spacing for all its lines.
  const usual = paragraphs.map(each => each.lineHeight).sort((a, b) => a - b)[(paragraphs.length - 1) >> 1]
  const lineHeight = Math.max(TIGHTEST, rounded(usual - (num(shrunk, 'lnSpcReduction') ?? 0) / WHOLE))
  const firstRun = first(body, 'rPr')
  const runs = paragraphs.flatMap(({ runs }) => runs)
  const letters = written ? runs : [paragraphs[0].blank]
  /** A box has one such look for all its words. */
  const shared = <Key extends keyof Run>(key: Key) =>
    letters.every(run => run[key] === letters[0][key]) ? letters[0][key] : undefined
  const caps = paragraphs.every(({ runs, blank }) =>
    (runs.length ? runs : [blank]).every(each => each.caps === 'all'),
  )
  const cols = nearest(shapes, shape => num(child(shape, 'txBody', 'bodyPr'), 'numCol')) ?? 1
  const lang = attr(firstRun, 'lang')
  const words = runs.map(({ text }) => text).join('')
  return {
    ...textOfBody(paragraphs, align, caps),
    ...(!written && { font: paragraphs[0].blank.font, bold: paragraphs[0].blank.bold }),
    lineHeight: lineHeight === 1 ? undefined : lineHeight,
    dir: leading && (leading.rtl ? 'rtl' : 'ltr'),
    caps: caps || undefined,
    spacing: shared('spacing'),
    textLine: shared('line'),
    textGlow: shared('glow'),
    textShadow: shared('shadow'),
    cols: cols > 1 ? cols : undefined,
    lang: lang && !isUnchosen(lang, words) ? lang : undefined,
    noProof: flag(firstRun, 'noProof') || undefined,
  }
}

/** A box that was cut to its words would break them here, where boxes have margins, always wrap and may differ in font. */
function withRoom(el: SlideElement, shapes: Node[], { theme, fit }: SlideScope): Partial<SlideElement> {
  const { x, w, align, rot } = el
  const bodies = shapes.map(shape => child(shape, 'txBody', 'bodyPr'))
  const hasNoMargins = ['lIns', 'rIns'].every(side => nearest(bodies, body => num(body, side)) === 0)
  const margins = hasNoMargins ? MARGINS : 0
  const lacking = () => widestLine(el, theme) + MARGINS - w
  const slack = attr(bodies[0], 'wrap') === 'none' ? Math.max(MARGINS, w * SLACK, lacking()) : 0
  const leftwards = rot || align === 'center' ? 0.5 : align === 'right' ? 1 : 0
  const [left, width] = [x - margins / 2 - slack * leftwards, w + margins + slack]
  // Words that were all on the slide stay there.
  const past = !rot && x >= 0 && x + w <= fit.stageW ? Math.max(0, left + width - fit.stageW) : 0
  return { x: rounded(past ? Math.max(0, left - past) : left), w: rounded(width) }
}

/** How high a box's words may grow. Beyond their fill or the slide's edge they would vanish. */
function headroomOf(
  { y, h, rot, valign, fill }: SlideElement,
  shapes: Node[],
  { part, carrying }: SlideScope,
): number | undefined {
  const fitOf = (shape: Node) => FITS.find(name => child(shape, 'txBody', 'bodyPr', name))
  if (nearest(shapes, fitOf) === 'normAutofit') return h
  if (carrying.isMade(part.name)) return undefined // it was laid out here
  if (fill && fill !== 'none') return h
  return rot || valign !== 'top' ? undefined : Math.max(h, STAGE_H - y - BOTTOM_MARGIN)
}

/** The words apart from the figure that they stand on, each in its own frame. */
function divided(
  { shape, guides, path, vw, vh, fill, line, lineW, shadow, ...words }: SlideElement,
  { figure, frame }: Record<'figure' | 'frame', Frame>,
): SlideElement[] {
  return [
    { id: newId(), kind: 'shape', ...figure, shape, guides, path, vw, vh, fill, line, lineW, shadow },
    { ...words, rot: undefined, flipH: undefined, flipV: undefined, ...frame, kind: 'text' },
  ]
}

function lineOf(object: XmlElement, frame: Frame, scope: SlideScope): SlideElement[] {
  const outline = outlineOf([object], scope)
  if (outline && !outline.line) return [] // drawn with nothing
  const properties = child(object, 'spPr')
  const isStraight = !/^(bent|curved)/.test(attr(child(properties, 'prstGeom'), 'prst') ?? '')
  const drawn =
    (!isStraight || hasArrowheads(properties)) && freeformOf(properties, frame, outline ?? {}, scope.source)
  if (drawn) return [Object.assign(drawn, objectProps(object, scope))]
  return [
    {
      id: newId(),
      kind: 'shape',
      shape: 'line',
      ...lineFrame(frame),
      ...outline,
      ...objectProps(object, scope),
    },
  ]
}

/** The field that a box shows and nothing else. A deck may number its slides in any box, as in that of the date. */
function fieldAlone(body: Node): string | undefined {
  const [field, ...others] = children(body, 'p')
    .flatMap(contentOf)
    .filter(node => wordsIn(node).trim())
  return others.length ? undefined : attr(field, 'type')
}

/** What has its colours from the theme has them from the next one too. */
function followTheme(el: SlideElement, theme: DeckTheme): void {
  const isArea = el.kind === 'shape' && el.fill !== 'none'
  const ink = isArea ? inkOn(el.fill ?? theme.accent) : el.ph === 'title' ? theme.title : theme.text
  if (el.color === ink) el.color = undefined
  if (isArea && el.fill === theme.accent) el.fill = undefined
}

/** Words on a picture, on a line or at the top of a freely drawn shape come in a box of their own, above it. */
export function readShape(
  object: XmlElement,
  mapping: Mapping,
  scope: SlideScope,
  groupFill?: Fill,
): SlideElement[] {
  const ph = phOf(object)
  const shapes = [object, ...findPh(ph, scope.template)]
  const frame = nearest(shapes, shape => frameOf(child(shape, 'spPr', 'xfrm'), mapping))
  if (!frame) return []
  const props = objectProps(object, scope)
  if (attr(ownOf(object), 'kind') === 'zoom' && props.action?.slide) {
    const { action, ...own } = props
    return [{ id: newId(), kind: 'zoom', ...frame, ...own, target: action.slide }]
  }
  const hasWords = !!plainTextOf(child(object, 'txBody')).trim()
  const preset =
    attr(child(object, 'spPr', 'prstGeom'), 'prst') ?? (object.local === 'cxnSp' ? 'line' : undefined)
  const isLine = !!preset && shapeOf(preset) === 'line'
  if (isLine && !hasWords) return lineOf(object, frame, scope)

  const placed = lookUp(ROLES, ph?.type)
  if (ph && !placed?.ph && placed?.field !== 'slidenum' && !hasWords) return []
  const anchor = nearest(shapes, shape => lookUp(ANCHORS, attr(child(shape, 'txBody', 'bodyPr'), 'anchor')))
  // A shape's words stand in its middle, so a rectangle that has them at its top becomes a filled text box.
  const isAtTop = (anchor ?? 'top') === 'top'
  const { beneath, fill, outline, free }: Paint = isLine
    ? { beneath: lineOf(object, frame, scope)[0] }
    : paintOf(shapes, frame, groupFill, scope, hasWords && !isAtTop && !ph)
  if (beneath && !hasWords) return [Object.assign(beneath, outline, props)]

  const isTextBox = flag(child(nonVisual(object), 'cNvSpPr'), 'txBox') || (hasWords && isAtTop)
  const isFigure = preset !== 'rect' || (!isTextBox && !!(fill?.color || (outline?.line && !hasWords)))
  const isShape = !!free || (!!preset && !ph && !isLine && isFigure)
  if (!isShape && !ph && !child(object, 'txBody', 'p') && !fill?.color && !outline?.line) return []

  const role = placed ?? (isShape && !free ? SHAPE : TEXT_BOX)
  const alone = role.ph ? undefined : fieldAlone(child(object, 'txBody'))
  // Other programs have further formats, and each date a language of its own: its words stay as they are there.
  const isOwn =
    scope.carrying.isMade(scope.part.name) || isOwnObject(object) || wasOurs(scope, scope.template)
  const fmt = isOwn ? keyOf(DATE_FIELDS, alone) : undefined
  const field = alone === 'slidenum' ? alone : fmt ? 'date' : role.field
  const words = wordsOf(shapes, role, beneath?.kind === 'image' ? ON_PICTURE : groundOf(frame, fill, scope), {
    ...scope,
    isNumbering: field === 'slidenum',
  })
  const guides = preset && isPresetFigure(preset) ? guidesOf(child(object, 'spPr', 'prstGeom')) : undefined
  const el: SlideElement = {
    id: newId(),
    kind: isShape ? 'shape' : 'text',
    ...frame,
    ph: role.ph,
    field,
    fmt,
    shape: free ? FREE : isShape && preset ? shapeOf(preset, guides) : undefined,
    ...free,
    guides: isShape ? guides : undefined,
    fill: fill?.color ?? (isShape ? 'none' : undefined),
    ...outline,
    ...words,
    bold: words.bold ?? (role.ph === 'title' ? false : undefined),
    valign: isShape && anchor !== 'bottom' ? 'middle' : (anchor ?? (role.field ? 'middle' : 'top')),
    ...props,
  }
  const shown = plainText(el.text).trim()
  if (fmt || (field === 'slidenum' && (shown === NUMBER_SIGN || !shown.includes(NUMBER_SIGN))))
    el.text = undefined
  // A diagram's shape may be turned and its words turned back, or others lie on it where it would have them.
  const wordsFrame = isShape && hasWords ? frameOf(child(object, 'txXfrm'), mapping) : undefined
  const apart = wordsFrame?.rot || scope.bearers?.has(object) ? wordsFrame : undefined
  if (!apart) followTheme(el, scope.theme)
  const headroom = hasWords && headroomOf(apart ? { ...el, h: apart.h } : el, shapes, scope)
  if (headroom) scope.headroom.set(el.id, headroom)
  if (fill?.rough) scope.roughEls.add(el)
  if (!isShape && !el.fill && !el.line) {
    const room = withRoom(el, shapes, scope)
    if (room.w !== el.w) scope.frames.set(el.id, { x: el.x, y: el.y, w: el.w, h: el.h })
    Object.assign(el, room)
  }
  if (apart) {
    const rot = rounded(((frame.rot ?? 0) + (apart.rot ?? 0) + 360) % 360) || undefined
    const [figure, words] = divided(el, { figure: frame, frame: { ...apart, rot } })
    followTheme(figure, scope.theme)
    return [beneath ?? figure, words]
  }
  return beneath ? [beneath, el] : [el]
}
