// Styles of the gallery that are several settings at once. What another style is chosen for has them no longer.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { liftTarget } from '@tiptap/pm/transform'
import { selectedParagraphs } from '../../lib/selectedParagraphs'
import { LEAVES_LOOK } from '../schema/emptyLook'
import { blockLook, commonLook, leaveToStyle, letterLook } from './ownLooks'

interface QuickStyle {
  level: number // of a heading; 0 for text
  line: Readonly<Record<string, string | number>>
  letters?: Readonly<Record<string, string>>
}

export const QUICK_STYLES = {
  title: { level: 1, line: { textAlign: 'center' }, letters: { fontSize: '28pt' } },
  subtitle: { level: 0, line: { spaceAfter: 12 }, letters: { fontSize: '14pt', color: '#5e6b78' } },
  nospacing: { level: 0, line: { spaceAfter: 0 } },
} satisfies Record<string, QuickStyle>

const lookOf = ({ line, letters = {} }: QuickStyle) => ({ ...blockLook(line), ...letterLook(letters) })

/** The one that a paragraph wears. Its colour may have been changed since. */
function quickStyleOf(node: PmNode): QuickStyle | undefined {
  const level = node.type.name === 'heading' ? node.attrs.level : 0
  const { size } = commonLook([node])
  return Object.values<QuickStyle>(QUICK_STYLES).find(
    style =>
      style.level === level &&
      Object.entries(style.line).every(([name, value]) => node.attrs[name] === value) &&
      (!style.letters || !node.childCount || lookOf(style).size === size),
  )
}

/** As a step of a chain: the selected paragraphs have no quick style and no named one any more. */
export function leaveLooks({ tr }: { tr: Transaction }): true {
  for (const { node, pos } of selectedParagraphs(tr.selection)) {
    const worn = quickStyleOf(node)
    if (worn) leaveToStyle(tr, { node, pos }, lookOf(worn))
    if (worn && !node.childCount) tr.setMeta(LEAVES_LOOK, true)
    for (const name of ['namedStyle', 'fileStyle']) if (node.attrs[name]) tr.setNodeAttribute(pos, name, null)
  }
  return true
}

/** They stand in no quotation either. */
export function leaveStyles({ tr }: { tr: Transaction }): true {
  for (const { pos } of selectedParagraphs(tr.selection).toReversed()) {
    const $line = tr.doc.resolve(pos + 1)
    const range = $line.node(-1).type.name === 'blockquote' && $line.blockRange()
    const target = range ? liftTarget(range) : null
    if (range && target !== null) tr.lift(range, target)
  }
  return leaveLooks({ tr })
}
