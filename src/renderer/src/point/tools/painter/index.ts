// Format Painter: it takes the look of one element and gives it to the next one that is pressed.

import type { ArmedTool, Controller } from '../../commands'
import {
  type ElementPatch,
  firstMarks,
  mapMarks,
  type SlideElement,
  type TextMark,
  textKind,
} from '../../model'
import { withBoxHeights } from '../../stage/boxHeight'

export interface PainterCommands {
  readonly painterOn: boolean
  painter(): void
}

declare module '../../commands/contract' {
  interface PointCommands extends PainterCommands {}
}

const PICTURE_KEYS = ['line', 'lineW', 'shadow', 'glow'] as const
const STYLE_KEYS = [
  ...PICTURE_KEYS,
  ...(['size', 'color', 'bold', 'font', 'fill', 'align', 'valign'] as const),
  ...(['textShadow', 'spacing', 'lineHeight', 'dir', 'cols'] as const),
]

const painterSlice = () => ({ source: null as SlideElement | null })

function hold(controller: Controller, source: SlideElement | null): void {
  controller.slice(painterSlice).source = source
  controller.redraw()
}

const isLink = ({ type }: TextMark) => type === 'link'

/** How the source's letters look. Their size goes with them as their own, so that clearing it leads back. */
function lettersLook({ text, size }: SlideElement): TextMark[] {
  const marks = firstMarks(text).filter(mark => !isLink(mark))
  const style = marks.find(({ type }) => type === 'textStyle')?.attrs
  if (!size || style?.fontSize) return marks
  const attrs = { ...style, fontSize: `${size}pt` }
  return [...marks.filter(({ type }) => type !== 'textStyle'), { type: 'textStyle', attrs }]
}

/**
 * What the source lacks is taken from the target. Links are no look: each stays where it is. So do the lines of a
 * placeholder, whose height in it is the layout's.
 */
function lookFor(target: SlideElement, source: SlideElement): ElementPatch {
  const keys = target.kind === 'image' || target.kind === 'ink' ? PICTURE_KEYS : STYLE_KEYS
  const patch: ElementPatch = Object.fromEntries(keys.map(key => [key, source[key]]))
  if (target.ph) delete patch.valign
  if (textKind(target) && target.text) {
    const look = lettersLook(source)
    patch.text = mapMarks(target.text, marks => [...marks.filter(isLink), ...look])
  }
  return patch
}

export const FORMAT_PAINTER: ArmedTool = {
  isArmed: controller => !!controller.slice(painterSlice).source,
  disarm: controller => hold(controller, null),
  press(controller, target) {
    const { source } = controller.slice(painterSlice)
    const { deck, slide } = controller
    if (source && slide)
      withBoxHeights(deck, () => deck.updateEl(slide.id, target.id, lookFor(target, source)))
    hold(controller, null)
  },
}

export const painterCommands = (controller: Controller): PainterCommands => ({
  get painterOn() {
    return FORMAT_PAINTER.isArmed(controller)
  },
  painter() {
    const [source] = controller.selection
    if (FORMAT_PAINTER.isArmed(controller)) return hold(controller, null)
    if (!source) return
    controller.disarm()
    hold(controller, source)
    controller.select([])
    controller.host.toast('انقر على العنصر الذي تريد نقل التنسيق إليه')
  },
})
