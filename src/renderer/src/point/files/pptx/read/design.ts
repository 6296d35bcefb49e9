// The design of a file: its colours and fonts, what stands behind its slides, and the boxes of its layouts.

import type { XmlElement } from '../../../../office'
import {
  type Backing,
  type DeckTheme,
  type FileBacking,
  type FileDesign,
  type FileLayout,
  joinedBacking,
  type LayoutId,
  type LevelLook,
  type OwnTheme,
  type RichText,
  roomOf,
  type SlideElement,
  WHITE,
} from '../../../model'
import type { CarriedFonts } from '../carried'
import { backgroundOf } from './backgrounds'
import type { Carrying } from './carrying'
import { schemeColor } from './colors'
import { fillIn } from './fills'
import { asOnMaster, ourBoxes, repeatsOneMaster, wasOurs } from './masterBoxes'
import { all, attr, child, children, contentOf, first, flag, lookUp, type Node, num } from './nodes'
import { readObjects } from './objects'
import { bulletIn } from './paragraphs'
import type { DeckScope, SlideScope } from './scope'
import { readShape } from './shapes'
import type { Part } from './source'
import { findPh, phOf, type Template, textStyleOf } from './template'

const LAYOUTS: Record<string, LayoutId> = {
  title: 'title',
  obj: 'titleContent',
  tx: 'titleContent',
  secHead: 'section',
  twoObj: 'twoContent',
  titleOnly: 'titleOnly',
  picTx: 'pictureCaption',
  blank: 'blank',
}
const ACCENTS = [1, 2, 3, 4, 5, 6].map(number => `accent${number}`)
const MOST_LAYOUTS = 200

const KINDS = new Set(Object.values(LAYOUTS)).size
const isNamed = ({ layout }: Template) => !!lookUp(LAYOUTS, attr(layout.root, 'type'))

const BODIES = ['body', 'obj', 'chart', 'tbl', 'dgm', 'media', 'clipArt']

/** Two columns, and not a line under the title. */
function standBeside(holders: readonly XmlElement[]): boolean {
  const spans = holders.flatMap(holder => {
    const xfrm = child(holder, 'spPr', 'xfrm')
    const [from, length] = [num(child(xfrm, 'off'), 'x'), num(child(xfrm, 'ext'), 'cx')]
    return from === undefined || length === undefined ? [] : [[from, from + length]]
  })
  return spans.some(([from]) => spans.some(([, to]) => to <= from))
}

/** Many a layout names no kind, or one that the deck has not: then its boxes tell. LibreOffice calls its title slide "tx". */
export function layoutIdOf({ layout }: Template): LayoutId | undefined {
  const named = lookUp(LAYOUTS, attr(layout.root, 'type'))
  const types = all(layout.root, 'ph').map(ph => attr(ph, 'type') ?? 'obj')
  const has = (type: string) => types.includes(type)
  if (!layout.root || (named && !(named === 'titleContent' && has('subTitle')))) return named
  const bodies = all(layout.root, 'sp').filter(shape => BODIES.includes(phOf(shape)?.type ?? ''))
  if (has('subTitle') || (has('ctrTitle') && !bodies.length)) return 'title'
  if (has('pic') && bodies.length) return 'pictureCaption'
  if (bodies.length) return standBeside(bodies) ? 'twoContent' : 'titleContent'
  return has('title') ? 'titleOnly' : 'blank'
}

const FORGOTTEN_SIZE = 1800 // no title of ours is that small

/**
 * Once LibreOffice has saved its own file again, its masters no longer know the looks of words. Those of a presentation of this
 * program still stand in its colours, and on the slides.
 */
const hasForgotten = ({ textStyles, masterHolders }: Template) =>
  !textStyles &&
  num(first(masterHolders.find(({ type }) => type === 'title')?.shape, 'rPr'), 'sz') === FORGOTTEN_SIZE

function wordsOn(slide: Node, role: 'title' | 'body'): Node {
  const letters = all(slide, 'sp').map(shape => ({
    isTitle: /title/i.test(phOf(shape)?.type ?? '') && phOf(shape)?.type !== 'subTitle',
    words: first(shape, 'rPr'),
  }))
  const worded = letters.filter(({ words }) => words)
  return (worded.find(({ isTitle }) => isTitle === (role === 'title')) ?? worded[0])?.words
}

/** Of the words of a title or a body, as the master has them. Where it has no styles, as LibreOffice's, its boxes show them. */
function usualWords(
  { textStyles, masterHolders, look, fonts }: Template,
  role: 'title' | 'body',
  scheme: string,
  shown?: Node,
) {
  const words = child(textStyles, `${role}Style`, 'lvl1pPr', 'defRPr')
  const sample = shown ?? first(masterHolders.find(({ type }) => type === role)?.shape, 'rPr')
  const typeface = (script: string) => {
    const own = attr(child(words ?? sample, script), 'typeface')
    const named = child(
      fonts,
      own?.startsWith('+mn') ? 'minorFont' : own?.startsWith('+mj') ? 'majorFont' : scheme,
    )
    const arabic = children(named, 'font').find(font => attr(font, 'script') === 'Arab')
    return own && own[0] !== '+'
      ? own
      : (attr(child(named, script), 'typeface') ?? (script === 'cs' ? attr(arabic, 'typeface') : undefined))
  }
  const families = new Set(
    [typeface('latin'), typeface('cs')].filter(name => name && /^[\p{L}\p{N} _-]+$/u.test(name)),
  )
  return {
    color: fillIn(words ?? sample, look)?.color?.slice(0, 7) ?? schemeColor('tx1', look),
    font: families.size ? [...[...families].map(name => `'${name}'`), 'sans-serif'].join(', ') : undefined,
  }
}

/** Nothing for a file that names no colours. */
export function ownThemeOf(
  template: Template,
  plain: DeckTheme,
  deck: DeckScope,
  slide: Node,
): OwnTheme | undefined {
  const { look, master, theme } = template
  const accents = ACCENTS.flatMap(name => schemeColor(name, look) ?? [])
  if (accents.length < ACCENTS.length) return undefined
  const isForgotten = wasOurs(deck, template) && hasForgotten(template)
  const shown = (role: 'title' | 'body') => (isForgotten ? wordsOn(slide, role) : undefined)
  const [title, body] = [
    usualWords(template, 'title', 'majorFont', shown('title')),
    usualWords(template, 'body', 'minorFont', shown('body')),
  ]
  const inkOf = (name: string) => (isForgotten ? schemeColor(name, look) : undefined)
  return {
    bg:
      backgroundOf(master.root, { part: master, theme, look }, deck)?.bg ?? schemeColor('bg1', look) ?? WHITE,
    title: inkOf('tx2') ?? title.color ?? plain.title,
    text: inkOf('tx1') ?? body.color ?? plain.text,
    accents,
    font: body.font ?? plain.font,
    titleFont: title.font ?? plain.titleFont,
  }
}

export function artworkScope(part: Part, template: Template, deck: DeckScope): SlideScope {
  return {
    ...deck,
    part,
    template,
    place: 0,
    look: template.look,
    bg: deck.theme.bg,
    isArtwork: true,
    beneath: [],
    els: [],
    elsByShape: new Map(),
    roughAreas: [],
    roughEls: new Set(),
  }
}

/** What stands on a master or a layout, without its placeholders. */
export function artworkOn(part: Part, template: Template, deck: DeckScope): SlideElement[] {
  const scope = artworkScope(part, template, deck)
  readObjects(child(part.root, 'cSld', 'spTree'), { mapping: deck.fit.mapping, isArtwork: true }, scope)
  return scope.els
}

const sampleLine = (holder: Node, level: number) =>
  children(child(holder, 'txBody'), 'p').find(line => (num(child(line, 'pPr'), 'lvl') ?? 0) === level)

/** A layout's box has the words that ask for others. Where its master has no styles, as in LibreOffice's, they show the look. */
function emptied(shape: XmlElement, template: Template, level = 0): XmlElement {
  const body = child(shape, 'txBody')
  if (!body) return shape
  const hasStyles = !!child(template.textStyles, 'titleStyle')
  const sample = hasStyles ? undefined : sampleLine(findPh(phOf(shape), template)[1], level)
  const own = hasStyles || level ? undefined : first(body, 'endParaRPr')
  const end = own ?? child(sample, 'endParaRPr')
  const look = contentOf(child(sample, 'pPr')).filter(({ local }) => /^(bu|spc)/.test(local))
  const indents = ['marL', 'indent'].flatMap(name => {
    const length = attr(child(sample, 'pPr'), name)
    return length ? [[name, length]] : []
  })
  // The right is the usual side of a line that runs from there.
  const sided = [sampleLine(shape, level), sample]
    .map(line => child(line, 'pPr'))
    .find(line => attr(line, 'algn'))
  const sides = ['algn', 'rtl'].flatMap(name => {
    const said = hasStyles ? undefined : attr(sided, name)
    return said ? [[name, said]] : []
  })
  const attributes = { lvl: String(level), ...Object.fromEntries([...sides, ...indents]) }
  const properties = { name: 'a:pPr', local: 'pPr', attributes, children: look }
  const empty = { name: 'a:p', local: 'p', attributes: {}, children: [properties, ...(end ? [end] : [])] }
  const bare = { ...body, children: [...children(body).filter(({ local }) => local !== 'p'), empty] }
  return { ...shape, children: children(shape).map(each => (each === body ? bare : each)) }
}

const LEVELS = [0, 1, 2, 3, 4]

/** Where a master has no styles, the lines of its box may show the first levels alone. */
const isShown = (shape: XmlElement, template: Template, level: number) =>
  !level || !!child(template.textStyles, 'bodyStyle') || !!sampleLine(findPh(phOf(shape), template)[1], level)

/** Whether the empty line of a box has no bullet. */
function isPlain(shape: XmlElement, template: Template, level: number): boolean {
  const ph = phOf(shape)
  const lists = [shape, ...findPh(ph, template)].map(each => child(each, 'txBody', 'lstStyle'))
  const inherited = [...lists, textStyleOf(ph, template)].map(list => child(list, `lvl${level + 1}pPr`))
  return bulletIn([child(shape, 'txBody', 'p', 'pPr'), ...inherited])?.local === 'buNone'
}

const firstLine = (node?: RichText): RichText | undefined =>
  node?.type === 'paragraph' ? node : node?.content?.length ? firstLine(node.content[0]) : undefined

/** From the same box with an empty line of each level. */
function levelsOf(
  lines: readonly SlideElement[],
  plain: readonly boolean[],
  theme: DeckTheme,
): LevelLook[] | undefined {
  const [{ size = 1, color }] = lines
  const levels = lines.map((line, level): LevelLook => {
    const { bullet, room } = firstLine(line.text)?.attrs ?? {}
    const scale = Math.round((1000 * (line.size ?? size)) / size) / 1000
    return {
      ...(scale !== 1 && { scale }),
      ...(line.color !== color && { color: line.color ?? theme.text }),
      ...(bullet && { bullet }),
      ...(roomOf(room)?.start !== undefined && { room }),
      ...(plain[level] && { plain: true }),
    }
  })
  return levels.some(level => Object.keys(level).length) ? levels : undefined
}

/** Reads each layout when the first slide asks for it. */
export class Designs {
  readonly #masters = new Map<string, FileBacking>()
  readonly #layouts = new Map<string, FileLayout>()
  readonly #named = new Set<FileLayout>()
  /** How often each was asked for. */
  readonly #uses = new Map<FileLayout, number>()

  constructor(
    private readonly deck: DeckScope,
    private readonly carrying: Carrying,
  ) {}

  /** Undefined for a slide without a layout, and for the plain one that this program writes. */
  layoutOf(template: Template): FileLayout | undefined {
    const { layout, master, look, theme } = template
    if (!layout.root || !master.root || this.carrying.isMade(layout.name)) return undefined
    const known = this.#layouts.get(layout.name)
    if (known) this.#uses.set(known, (this.#uses.get(known) ?? 1) + 1)
    if (known || this.#layouts.size >= MOST_LAYOUTS) return known
    const isOurs = wasOurs(this.deck, template)
    const kind = layoutIdOf(template)
    const id = this.carrying.keepLayout(layout.name, {
      bodies: holdersOf(layout.root),
      ...((isOurs || repeatsOneMaster(this.deck)) && { isForeign: true }),
      colors: colorNames(template),
    })
    const hidesMaster = flag(layout.root, 'showMasterSp') === false || undefined
    const read: FileLayout = {
      ...{ id, master: this.#masterOf(template).id, layout: kind, hidesMaster },
      ...backgroundOf(layout.root, { part: layout, theme, look }, this.deck),
      els: artworkOn(layout, template, this.deck),
      boxes: isOurs ? ourBoxes(kind, this.deck) : this.#boxes(layout, template),
    }
    this.#layouts.set(layout.name, read)
    if (isNamed(template)) this.#named.add(read)
    return read
  }

  /** With that of its master. */
  backingOf(layout: FileLayout | undefined): Backing | undefined {
    const master = [...this.#masters.values()].find(({ id }) => id === layout?.master)
    return layout && joinedBacking(layout, master)
  }

  #masterOf(template: Template): FileBacking {
    const { master, look, theme } = template
    const known = this.#masters.get(master.name)
    if (known) return known
    const read: FileBacking = {
      id: `m${this.#masters.size}`,
      ...backgroundOf(master.root, { part: master, theme, look }, this.deck),
      els: artworkOn(master, template, this.deck),
    }
    this.#masters.set(master.name, read)
    return read
  }

  #boxes(part: Part, template: Template): SlideElement[] {
    const scope = artworkScope(part, template, this.deck)
    const shapes = children(child(part.root, 'cSld', 'spTree'), 'sp')
    const own = repeatsOneMaster(this.deck) ? shapes.map(shape => asOnMaster(shape, template)) : shapes
    return own.flatMap(shape => {
      const bare = LEVELS.map(level => emptied(shape, template, level))
      const at = (level: number) =>
        readShape(bare[level], this.deck.fit.mapping, scope).filter(({ ph }) => ph)
      const shown = LEVELS.filter(level => isShown(shape, template, level))
      const plain = bare.map((each, level) => isPlain(each, template, level))
      // A box in which lines begin on their usual side has them begin on that of the deck that is written in it.
      const isUsual = ({ align, dir }: SlideElement) => align === (dir === 'rtl' ? 'right' : 'left')
      return (phOf(shape) ? at(0) : []).map(({ name: _name, text: _text, dir, align, ...box }) => ({
        ...box,
        ...(!isUsual({ ...box, dir, align }) && { align }),
        ...(box.ph === 'body' && { levels: levelsOf(shown.flatMap(at), plain, this.deck.theme) }),
      }))
    })
  }

  /** The usual layouts of the masters in use are read too: a new slide may need them. */
  finish(templates: Iterable<Template>, templateOf: (layout: string) => Template): FileDesign | undefined {
    for (const { master } of new Map([...templates].map(each => [each.master.name, each])).values()) {
      if (!this.#masters.has(master.name)) continue
      const usual = new Map<LayoutId, Template>()
      for (const { kind, target } of master.related.values()) {
        if (kind !== 'slideLayout' || [...usual.values()].filter(isNamed).length === KINDS) continue
        const template = templateOf(target)
        const layout = layoutIdOf(template)
        const known = layout && usual.get(layout)
        if (layout && (!known || (isNamed(template) && !isNamed(known)))) usual.set(layout, template)
      }
      for (const template of usual.values()) this.layoutOf(template)
    }
    if (!this.#layouts.size) return undefined
    // New slides take the first of a kind: one that says so, and of these the one that most slides have. In some files
    // nothing else tells a cover from the rest.
    const uses = (layout: FileLayout) => this.#uses.get(layout) ?? 1
    const layouts = [...this.#layouts.values()].sort((a, b) => uses(b) - uses(a))
    const [named, others] = [true, false].map(is => layouts.filter(each => this.#named.has(each) === is))
    return { masters: [...this.#masters.values()], layouts: [...named, ...others] }
  }
}

/** How the bodies of a layout are told apart. */
const holdersOf = (root: Node): string[] =>
  all(root, 'ph')
    .filter(ph => ['obj', 'body', undefined].includes(attr(ph, 'type')))
    .map(ph => [attr(ph, 'type') ?? '', attr(ph, 'idx') ?? ''].join(' '))

export const colorNames = (template: Template): Record<string, string> =>
  Object.fromEntries(
    [...ACCENTS, 'tx2', 'bg2', 'bg1', 'tx1'].flatMap(name => {
      const color = schemeColor(name, template.look)
      return color ? [[color, name]] : []
    }),
  )

/** Nothing for a theme that names none. */
export function themeFonts({ fonts }: Template): CarriedFonts | undefined {
  const [title, text] = ['majorFont', 'minorFont'].map(name => attr(child(fonts, name, 'latin'), 'typeface'))
  return title && text ? { title, text } : undefined
}
