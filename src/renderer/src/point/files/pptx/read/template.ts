// What a slide inherits from its layout, its master and its theme.

import type { XmlElement } from '../../../../office'
import type { Look } from './fills'
import { all, attr, child, children, first, lookUp, type Node } from './nodes'
import { type Part, relatedPart, type Source } from './source'

export interface Placeholder {
  type: string
  idx?: string
}

interface Holder extends Placeholder {
  shape: XmlElement
}

export interface Template {
  look: Look
  layout: Part
  master: Part
  theme: Part
  fonts: Node
  layoutHolders: Holder[]
  masterHolders: Holder[]
  textStyles: Node
  defaultText: Node
}

const MOST_OBJECTS = 80 // of a layout or a master: each box of a slide is held against them
const GENERAL: Record<string, string> = { ctrTitle: 'title', subTitle: 'body', obj: 'body' }
const TEXT_STYLES: Record<string, string> = { title: 'titleStyle', body: 'bodyStyle' }

const generalType = (type: string) => lookUp(GENERAL, type) ?? type

/** An object's name, description, link and role. */
export const nonVisual = (object: Node): Node => children(object).find(({ local }) => local.startsWith('nv'))

export function phOf(object: Node): Placeholder | undefined {
  const ph = first(nonVisual(object), 'ph')
  return ph && { type: attr(ph, 'type') ?? 'body', idx: attr(ph, 'idx') }
}

function placeholdersOf(root: Node): Holder[] {
  const holders = all(root, 'sp').flatMap(shape => {
    const ph = phOf(shape)
    return ph ? [{ ...ph, shape }] : []
  })
  return holders.slice(0, MOST_OBJECTS)
}

/** A slide or a layout may say otherwise than its master which colours are text and background. */
export const ownColorMap = (root: Node): Node => child(root, 'clrMapOvr', 'overrideClrMapping')

export function readTemplate(source: Source, presentation: Part, layoutName: string | undefined): Template {
  const layout = source.shared(layoutName)
  const master = source.shared(relatedPart(layout, 'slideMaster'))
  const themeName =
    relatedPart(master, 'theme') ?? relatedPart(presentation, 'theme') ?? 'ppt/theme/theme1.xml'
  const theme = source.shared(themeName)
  const elements = child(theme.root, 'themeElements')
  return {
    look: {
      scheme: child(elements, 'clrScheme'),
      styles: child(elements, 'fmtScheme'),
      map: ownColorMap(layout.root) ?? child(master.root, 'clrMap'),
    },
    ...{ layout, master, theme },
    fonts: child(elements, 'fontScheme'),
    layoutHolders: placeholdersOf(layout.root),
    masterHolders: placeholdersOf(master.root),
    textStyles: child(master.root, 'txStyles'),
    defaultText: child(presentation.root, 'defaultTextStyle'),
  }
}

/** The shapes of the layout and of the master that a placeholder takes after, the nearer first. */
export function findPh(ph: Placeholder | undefined, { layoutHolders, masterHolders }: Template): Node[] {
  if (!ph) return []
  const sameType = ({ type }: Holder) => type === ph.type
  const sameIdx = ({ idx }: Holder) => idx !== undefined && idx === ph.idx
  const sameKind = ({ type }: Holder) => generalType(type) === generalType(ph.type)
  const inLayout =
    layoutHolders.find(each => sameIdx(each) && sameType(each)) ??
    layoutHolders.find(sameType) ??
    layoutHolders.find(sameIdx) ??
    layoutHolders.find(sameKind)
  // A master numbers its placeholders by itself: there the number of a subtitle may be that of the footer.
  const inMaster = masterHolders.find(sameType) ?? masterHolders.find(sameKind) ?? masterHolders.find(sameIdx)
  return [inLayout?.shape, inMaster?.shape]
}

/** The levels of text that hold where no shape says anything. */
export function textStyleOf(ph: Placeholder | undefined, { textStyles, defaultText }: Template): Node {
  const name = ph && lookUp(TEXT_STYLES, generalType(ph.type))
  return name ? child(textStyles, name) : defaultText
}
