// Boxes of layouts in files of LibreOffice, which writes layouts of its own in place of those that it read. Where it has several
// masters, all layouts repeat how one of these has its title and its words, so the boxes of each master itself tell where its
// own stand and how they look. It makes a master of each layout: the one of a photograph with its caption tells nothing of a
// list. Of this program's own layouts nobody has to guess.

import type { XmlElement } from '../../../../office'
import { type Box, layoutBoxes, newId, type SlideElement } from '../../../model'
import { THEME_NAME } from '../names'
import { attr, child, children, first, type Node, num } from './nodes'
import type { DeckScope } from './scope'
import { findPh, type Placeholder, phOf, type Template } from './template'

const WORDS = ['body', 'obj']
/** What a box has that says nothing of it, in EMU. */
const USUAL_ROOM = { lIns: '91440', tIns: '45720', rIns: '91440', bIns: '45720' }

export const repeatsOneMaster = ({ isLibreOffice, presentation }: DeckScope): boolean =>
  isLibreOffice && children(child(presentation.root, 'sldMasterIdLst')).length > 1

/** What of a presentation of this program is left once it was saved there is the name of its theme. */
export const wasOurs = ({ isLibreOffice }: DeckScope, { theme }: Template): boolean =>
  isLibreOffice && attr(theme.root, 'name') === THEME_NAME

export const ourBoxes = (layout = 'blank', { fit }: DeckScope): SlideElement[] =>
  layoutBoxes(layout, fit.stageW).map(box => ({ ...box, id: newId() }))

function frameIn(shape: Node): Box | undefined {
  const [off, ext] = ['off', 'ext'].map(name => child(shape, 'spPr', 'xfrm', name))
  const [x, y, w, h] = [num(off, 'x'), num(off, 'y'), num(ext, 'cx'), num(ext, 'cy')]
  return x === undefined || y === undefined || !w || !h ? undefined : { x, y, w, h }
}

const isFor = (role: string, { type }: Placeholder) =>
  role === 'title' ? type === 'title' : WORDS.includes(type)

/** Around all boxes for a title or for words. */
function areaOf(holders: Template['masterHolders'], role: string): Box | undefined {
  const frames = holders.filter(each => isFor(role, each)).flatMap(({ shape }) => frameIn(shape) ?? [])
  if (!frames.length) return undefined
  const [x, y] = [Math.min(...frames.map(each => each.x)), Math.min(...frames.map(each => each.y))]
  const [right, bottom] = [
    Math.max(...frames.map(each => each.x + each.w)),
    Math.max(...frames.map(each => each.y + each.h)),
  ]
  return { x, y, w: right - x, h: bottom - y }
}

const node = (local: string, attributes: XmlElement['attributes'], inside: XmlElement['children'] = []) => ({
  ...{ name: `a:${local}`, local, attributes },
  children: inside,
})

/** Takes the frame from one area to the other. */
function movedFrame({ x, y, w, h }: Box, from: Box, to: Box): XmlElement {
  const [across, down] = [to.w / from.w, to.h / from.h]
  const whole = (value: number) => String(Math.round(value))
  return node('xfrm', {}, [
    node('off', { x: whole(to.x + (x - from.x) * across), y: whole(to.y + (y - from.y) * down) }),
    node('ext', { cx: whole(w * across), cy: whole(h * down) }),
  ])
}

const withChildren = (element: XmlElement, change: (each: XmlElement) => XmlElement): XmlElement => ({
  ...element,
  children: children(element).map(change),
})

/** A layout's box for a title or for words, as its own master has these. */
export function asOnMaster(shape: XmlElement, template: Template): XmlElement {
  const ph = phOf(shape)
  const role = ph && ['title', 'words'].find(each => isFor(each, ph))
  const own = findPh(ph, template)[1]
  if (!role || !own) return shape
  const { layoutHolders, masterHolders } = template
  const [from, to] = [layoutHolders, masterHolders].map(holders => areaOf(holders, role))
  const frame = frameIn(shape)
  const xfrm = frame && from && to && movedFrame(frame, from, to)
  const room = child(own, 'txBody', 'bodyPr')
  const letters = first(child(own, 'txBody', 'p'), 'rPr')
  return withChildren(shape, part => {
    if (part.local === 'spPr') return withChildren(part, each => (each.local === 'xfrm' && xfrm) || each)
    if (part.local !== 'txBody') return part
    return withChildren(part, each => {
      if (each.local === 'bodyPr' && room)
        return { ...each, attributes: { ...USUAL_ROOM, ...room.attributes } }
      if (each.local !== 'p' || !letters) return each
      const others = children(each).filter(({ local }) => local !== 'endParaRPr')
      return { ...each, children: [...others, { ...letters, name: 'a:endParaRPr', local: 'endParaRPr' }] }
    })
  })
}
