// Another theme in the file that came: its colours and fonts go into the parts that say them. What has them from there has
// the new ones; all else keeps the colours that it had.
import {
  type Archive,
  type Edit,
  edited,
  elementsIn,
  parseXml,
  readRelationships,
  spansOf,
  tag,
  textIn,
  type XmlElement,
} from '../../../../office'
import { accentsOf, cellFillAfter, type DeckTheme, inkAfter, inkOn, isDark } from '../../../model'
import { BAND_NAME } from '../names'
import { isOwnObject } from '../ownMaster'
import { colorIn, type Palette, schemeColor } from '../read/colors'
import { all, attr, child, children, first, lookUp, type Node } from '../read/nodes'
import { isFontFor } from '../read/paragraphs'
import { ownColorMap, phOf } from '../read/template'
import { backgroundXml, themeGround } from '../write/masters'
import { effectsXml } from '../write/objects'
import { fontName, geometry, hex, schemeFill, transform } from '../write/paint'
import { withLook } from './changedLooks'
import { MAIN } from './presentation'
import { explained, filledStyles, themedStyles } from './tableStyles'
import { LETTERS, onTurnedGround, showsSlide, withInk } from './turnedCharts'

export interface ThemeChange {
  before: DeckTheme
  now: DeckTheme
  /** What stands behind the slides is still the file's own. */
  holdsDesign: boolean
  stageW: number
}

const ENTRIES: Record<string, string> = { tx1: 'dk1', bg1: 'lt1', tx2: 'dk2', bg2: 'lt2' }
const ACCENTS = [1, 2, 3, 4, 5, 6].map(number => `accent${number}`)
/** The last one is told first: an accent may have the colour of the words. */
const NAMES = [...ACCENTS, 'bg2', 'bg1', 'tx2', 'tx1']
/** Links without a colour of their own, and in other programs also most that have one. */
const LINKS = ['hlink', 'folHlink']
const COLORS = ['schemeClr', 'srgbClr', 'sysClr', 'prstClr', 'scrgbClr', 'hslClr']
const SCRIPTS: Record<string, string> = { latin: 'lt', ea: 'ea', cs: 'cs' }
const TITLES = ['title', 'ctrTitle']

const entryOf = (name: string, map: Node) => lookUp(map?.attributes ?? {}, name) ?? ENTRIES[name] ?? name

interface Words {
  /** What their colour is the theme's for. */
  role?: 'title' | 'text'
  /** Their colour now, where the area under them changes with the theme. */
  ink?: string
}

/** The first of a theme's fills is one colour, the others run from one shade to another. */
const isPlainFill = (fill: XmlElement) => fill.local === 'fillRef' && attr(fill, 'idx') === '1'

interface Scheme extends Palette {
  /** The colours that are others now, by the names that the theme part has for them. */
  colors: ReadonlyMap<string, string>
  /** What slides call the new ones. */
  names: Readonly<Record<string, string>>
}

function schemeFor(palette: Palette, { before, now, holdsDesign }: ThemeChange): Scheme {
  const accents = accentsOf(now)
  const colors = new Map<string, string>()
  for (const [i, color] of accentsOf(before).entries())
    if (color !== accents[i]) colors.set(ACCENTS[i], accents[i])
  const colorOf = (name: string) =>
    colors.get(entryOf(name, palette.map)) ?? schemeColor(name, palette)?.slice(0, 7)
  const set = (name: string, color: string) => colors.set(entryOf(name, palette.map), color)
  const has = (color: string) => NAMES.some(name => colorOf(name) === color)
  if (!holdsDesign) {
    set('bg1', now.bg)
    set('bg2', now.bg2 ?? now.bg)
  }
  if (!holdsDesign || !has(now.text)) set('tx1', now.text)
  if (!holdsDesign || !has(now.title)) set('tx2', now.title)
  for (const name of LINKS) if (colorOf(name) === before.text) set(name, now.text)
  const names = Object.fromEntries(NAMES.flatMap(name => (colorOf(name) ? [[colorOf(name)!, name]] : [])))
  return { ...palette, colors, names }
}

function themePart(
  source: string,
  colors: ReadonlyMap<string, string>,
  { before, now }: ThemeChange,
): string {
  const root = parseXml(source)
  const spans = spansOf(source, root)
  const elements = child(root, 'themeElements')
  const edits: Edit[] = children(child(elements, 'clrScheme')).flatMap(entry => {
    const color = colors.get(entry.local)
    const xml = color && tag(entry.name, {}, tag('a:srgbClr', { val: hex(color) }))
    return xml ? [{ ...spans.get(entry)!, xml }] : []
  })
  for (const [scheme, font] of [
    ['majorFont', 'titleFont'],
    ['minorFont', 'font'],
  ] as const) {
    if (before[font] === now[font]) continue
    for (const face of children(child(elements, 'fontScheme', scheme)))
      if (face.local in SCRIPTS)
        edits.push({ ...spans.get(face)!, xml: tag(face.name, { typeface: fontName(now[font]) }) })
  }
  return edited(source, edits)
}

/** A part of slides, layouts or masters in which each colour and font either follows the theme or stays what it was. */
function following(
  source: string,
  scheme: Scheme,
  change: ThemeChange,
  filled: ReadonlySet<string> = new Set(),
): string {
  const root = parseXml(source)
  const spans = spansOf(source, root)
  const { before, now } = change
  const { colors, names } = scheme
  const look = { ...scheme, map: ownColorMap(root) ?? scheme.map }
  const [accents, nextAccents] = [before, now].map(accentsOf)
  const edits: Edit[] = []
  const replace = (node: XmlElement, xml: string) => edits.push({ ...spans.get(node)!, xml })
  const color = (node: XmlElement, [fill, holder]: readonly XmlElement[], words: Words) => {
    const seen = colorIn({ ...fill, children: [node] }, look)
    // Areas of charts have their series' colour, and let those behind them show through.
    const was = root.local === 'chartSpace' ? seen?.slice(0, 7) : seen
    const opacity = was === seen ? undefined : first(node, 'alpha')
    const { start = 0, end = 0 } = (opacity && spans.get(opacity)) ?? {}
    const isLetters =
      fill.local === 'fontRef' || (fill.local === 'solidFill' && LETTERS.includes(holder?.local ?? ''))
    const isLine = holder?.local === 'ln'
    const isArea = isPlainFill(fill) || (fill.local === 'solidFill' && (holder?.local === 'spPr' || isLine))
    // What slides have behind them of their own stays as it was.
    const isGround = (holder?.local === 'bgPr' || fill.local === 'bgRef') && root.local !== 'sld'
    const ofArea = isGround && was === before.title ? 'title' : 'accent'
    const isBullet = fill.local === 'buClr'
    const isCell = holder?.local === 'tcPr' && fill.local === 'solidFill'
    const isBorder = /^ln[LRTB]$/.test(holder?.local ?? '')
    const ofWords = isBorder ? 'text' : words.role
    const role = isLetters || isBullet || isBorder ? ofWords : isArea || isGround ? ofArea : undefined
    const ofCell = isCell ? cellFillAfter(was, before, now) : undefined
    const isFollowing = isArea || isGround || isBullet
    const after = isFollowing
      ? nextAccents[accents.indexOf(was ?? '')]
      : isLetters && words.role && inkAfter(was, before, now, now.bg)
    const follower = after ? names[after] : undefined
    const name = node.local === 'schemeClr' ? (attr(node, 'val') ?? '') : ''
    const next = colors.get(entryOf(name, look.map))
    if (words.ink && isLetters && was === inkOn(before.accent)) {
      replace(node, tag('a:srgbClr', { val: hex(words.ink) }))
    } else if (role && was === before[role]) {
      if (now[role] !== was || next) replace(node, tag('a:schemeClr', { val: names[now[role]] }))
    } else if (follower) {
      replace(node, tag('a:schemeClr', { val: follower }, source.slice(start, end)))
    } else if (ofCell) {
      const name = names[ofCell]
      replace(node, name ? tag('a:schemeClr', { val: name }) : tag('a:srgbClr', { val: hex(ofCell) }))
    } else if (next) {
      const [plain, { from, to }] = [schemeColor(name, look), spans.get(node)!]
      if (plain) replace(node, tag('a:srgbClr', { val: hex(plain) }, source.slice(from, to)))
    }
  }
  const wordsOn = (fill: XmlElement): Words => {
    const ink = inkOn(now.accent)
    return colorIn(fill, look) === before.accent && ink !== inkOn(before.accent) ? { ink } : {}
  }
  /** Words on an area are dark or light by its colour, and have none of the theme's own. */
  const wordsIn = (shape: XmlElement): Words => {
    const role = TITLES.includes(phOf(shape)?.type ?? '') ? 'title' : 'text'
    const own = children(child(shape, 'spPr')).find(({ local }) => /Fill$/.test(local))
    const fill = own ?? child(shape, 'style', 'fillRef')
    if (phOf(shape) || !fill || fill.local === 'noFill' || attr(fill, 'idx') === '0') return { role }
    return isPlainFill(fill) || fill.local === 'solidFill' ? wordsOn(fill) : {}
  }
  /** The words of cells with a colour have none of the theme's either. */
  const isColored = (node: XmlElement) =>
    node.local === 'tbl' &&
    filled.has(textIn(child(node, 'tblPr', 'tableStyleId') ?? { ...node, children: [] }))
  const font = (node: XmlElement, isTitle: boolean) => {
    const [own, kind] = isTitle ? (['titleFont', 'mj'] as const) : (['font', 'mn'] as const)
    const isOwn =
      before[own] !== now[own] && isFontFor(before[own], attr(node, 'typeface') ?? '', node.local !== 'latin')
    if (isOwn) replace(node, tag(node.name, { typeface: `+${kind}-${SCRIPTS[node.local]}` }))
  }
  const visit = (node: XmlElement, above: readonly XmlElement[], words: Words): void => {
    const { local } = node
    if (COLORS.includes(local)) color(node, above, words)
    else if (local in SCRIPTS && LETTERS.includes(above[0]?.local ?? '')) font(node, words.role === 'title')
    const own: Words = local === 'titleStyle' ? { role: 'title' } : local === 'sp' ? wordsIn(node) : words
    const ofCell = local === 'tc' ? child(node, 'tcPr', 'solidFill') : undefined
    const inside = ofCell ? wordsOn(ofCell) : isColored(node) ? {} : own
    for (const each of elementsIn(node)) visit(each, [node, above[0]], inside)
  }
  visit(root, [], { role: 'text' })
  return edited(source, edits)
}

/** A master or a layout without what the file had behind its slides. */
function bare(source: string, { now, stageW }: ThemeChange, ground?: string): string {
  const root = parseXml(source)
  const spans = spansOf(source, root)
  const [content, tree] = [child(root, 'cSld'), child(root, 'cSld', 'spTree')]
  if (!content || !tree) return source
  const edits: Edit[] = []
  const artwork = children(tree).filter(
    each =>
      !['nvGrpSpPr', 'grpSpPr', 'extLst'].includes(each.local) &&
      !isOwnObject(each) &&
      !all({ ...tree, children: [each] }, 'ph').length,
  )
  // Colours and fonts that a layout had of its own.
  const own = children(tree, 'sp')
    .filter(shape => !['ftr', 'dt', 'sldNum'].includes(phOf(shape)?.type ?? ''))
    .flatMap(shape => all(shape, 'lstStyle'))
    .flatMap(list => all(list, 'defRPr').flatMap(letters => children(letters)))
  for (const each of [...artwork, ...own, ...children(content, 'bg')])
    edits.push({ ...spans.get(each)!, xml: '' })
  const { from } = spans.get(content)!
  if (ground) edits.push({ start: from, end: from, xml: ground })
  const hidesMaster = attr(root, 'showMasterSp') === '0'
  const head = child(tree, 'grpSpPr')
  if (now.band && head && (ground || hidesMaster)) {
    const at = spans.get(head)!.end
    edits.push({ start: at, end: at, xml: bandXml(stageW) })
  }
  const override = ownColorMap(root)
  if (override) edits.push({ ...spans.get(override)!, xml: '<a:masterClrMapping/>' })
  return edited(source, edits)
}

const bandXml = (w: number) =>
  `<p:sp><p:nvSpPr><p:cNvPr id="9999" name="${BAND_NAME}"/><p:cNvSpPr/><p:nvPr userDrawn="1"/></p:nvSpPr><p:spPr>` +
  `${transform({ x: 0, y: 0, w, h: 10 }) + geometry('rect') + schemeFill('accent1')}<a:ln><a:noFill/></a:ln></p:spPr></p:sp>`

/** Shapes get the shadows of the theme, where they have no effects of their own. */
function shaded(source: string, { now }: ThemeChange): string {
  const root = parseXml(source)
  const spans = spansOf(source, root)
  const effectLst = effectsXml({ id: '', kind: 'shape', x: 0, y: 0, w: 0, h: 0 }, now)
  const edits = all(child(root, 'cSld', 'spTree'), 'sp').flatMap((shape): Edit[] => {
    const look = child(shape, 'spPr')
    const isText = attr(child(shape, 'nvSpPr', 'cNvSpPr'), 'txBox') || phOf(shape)
    if (!look || isText || child(look, 'effectLst') || child(look, 'effectDag')) return []
    const { start, end } = spans.get(look)!
    return [{ start, end, xml: withLook(source.slice(start, end), { children: { effectLst } }) }]
  })
  return edited(source, edits)
}

export interface ThemedParts {
  parts: Map<string, string>
  /** What slides call the new colours. */
  names: Readonly<Record<string, string>>
  /** Of words that say nothing of their own, and would have another colour now. */
  left: ReadonlySet<string>
}

/** The parts that say it, with the new theme. */
export function withTheme(archive: Archive, change: ThemeChange): ThemedParts {
  const left = new Set<string>()
  let names: ThemedParts['names'] | undefined
  const parts = new Map<string, string>()
  const textOf = (part: string) => parts.get(part) ?? archive.text(part)
  const related = (part: string, kind: RegExp) =>
    [...readRelationships(archive, part).values()].flatMap(one =>
      !one.external && kind.test(one.kind) && archive.has(one.target) ? one.target : [],
    )
  const apply = (part: string, next: (source: string) => string) => {
    const source = textOf(part)
    const xml = source && next(source)
    if (xml && xml !== source) parts.set(part, xml)
  }
  const slides = related(MAIN, /^slide$/)
  const [styles] = related(MAIN, /^tableStyles$/)
  const named = slides.flatMap(slide =>
    [...archive.text(slide)!.matchAll(/tableStyleId>([^<]+)/g)].map(([, id]) => id),
  )
  if (styles) apply(styles, xml => explained(xml, named))
  const filled = new Set(
    filledStyles(styles ? parseXml(textOf(styles)!) : undefined).map(style => attr(style, 'styleId')!),
  )
  for (const master of related(MAIN, /^slideMaster$/)) {
    const [theme] = related(master, /^theme$/)
    const source = theme && archive.text(theme)
    if (!source) continue
    const map = child(parseXml(archive.text(master)!), 'clrMap')
    const palette = { scheme: child(parseXml(source), 'themeElements', 'clrScheme'), map }
    const scheme = schemeFor(palette, change)
    // What text boxes have from no layout stands in the main part.
    if (!names) {
      apply(MAIN, xml => following(xml, scheme, change))
      if (styles) apply(styles, xml => themedStyles(xml, scheme, name => entryOf(name, map)))
    }
    names ??= scheme.names
    for (const name of NAMES)
      if (scheme.colors.has(entryOf(name, map))) left.add(schemeColor(name, palette)?.slice(0, 7) ?? '')
    const layouts = related(master, /^slideLayout$/)
    const own = slides.filter(slide =>
      related(slide, /^slideLayout$/).some(layout => layouts.includes(layout)),
    )
    const drawn = own.flatMap(slide => related(slide, /^(chart|diagramDrawing)$/))
    for (const part of [master, ...layouts, ...own, ...drawn])
      apply(part, xml => following(xml, scheme, change, filled))
    const isTurned = isDark(change.before.bg) !== isDark(change.now.bg)
    const showing = own.filter(slide => isTurned && !child(parseXml(archive.text(slide)!), 'cSld', 'bg'))
    const ink = scheme.names[change.now.text]
    for (const chart of showing
      .flatMap(slide => related(slide, /^chart$/))
      .filter(one => showsSlide(textOf(one)!))) {
      apply(chart, xml => onTurnedGround(xml, ink))
      for (const own of related(chart, /^themeOverride$/))
        apply(own, xml => withInk(xml, [ENTRIES.tx1, entryOf(ink, undefined)], change.now.text))
    }
    if (!change.holdsDesign) {
      apply(master, xml => bare(xml, change, backgroundXml(themeGround(change.now))))
      for (const layout of layouts) apply(layout, xml => bare(xml, change))
    }
    if (change.now.effect && change.now.effect !== change.before.effect)
      for (const slide of own) apply(slide, xml => shaded(xml, change))
    apply(theme, xml => themePart(xml, scheme.colors, change))
  }
  return { parts, names: names ?? {}, left }
}
