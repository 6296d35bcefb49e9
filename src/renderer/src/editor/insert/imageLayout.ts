// Picture layout: decorations that float, hide, turn and mirror pictures with their whole frame.
import { Extension } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { type Place, placesOf } from '../positions/objectPositions'
import { pictureTransform, turnedRoom } from './pictures'

const key = new PluginKey<DecorationSet>('imageLayout')

export const ImageLayout = Extension.create({
  name: 'imageLayout',
  addProseMirrorPlugins: () => [
    new Plugin({
      key,
      state: {
        init: (_config, state) => pictureDecorations(state.doc),
        apply: (tr, decorations) => (tr.docChanged ? pictureDecorations(tr.doc) : decorations),
      },
      props: { decorations: state => key.getState(state) },
    }),
  ],
})

function pictureDecorations(doc: PmNode): DecorationSet {
  const decorations: Decoration[] = []
  for (const place of placesOf(doc, 'image')) {
    const { node, pos } = place
    const classes = pictureClasses(node.attrs)
    const transform = pictureTransform(node.attrs)
    const indent = classes.includes('img-wrap') ? 0 : firstIndent(doc, place)
    if (!classes && !transform && !indent) continue
    const room = transform && standsInText(doc, node, pos) ? roomStyle(node.attrs) : ''
    const style = [
      transform && `transform: ${transform}${room}`,
      widthStyle(node.attrs),
      indent && `--first-indent: ${indent}px`,
    ]
      .filter(Boolean)
      .join('; ')
    decorations.push(
      Decoration.node(pos, pos + node.nodeSize, {
        ...(classes && { class: classes }),
        ...(style && { style }),
      }),
    )
  }
  return DecorationSet.create(doc, decorations)
}

/** Also where it was placed on its page before it came into a list or a table. */
const standsInText = (doc: PmNode, { attrs }: PmNode, pos: number): boolean =>
  attrs.posX == null || doc.resolve(pos).depth !== 1

/** How much shorter the line is that a picture begins. Where it found no room there, an empty line would stand above it. */
function firstIndent(doc: PmNode, { node, pos, parent }: Place): number {
  const indent = Number(parent.attrs.textIndent)
  if (!(indent > 0) || parent.firstChild !== node) return 0
  const $pos = doc.resolve(pos)
  return $pos.parentOffset || /Item$/.test($pos.node(-1).type.name) ? 0 : indent
}

/** In the text, the lines make room for a picture as it stands there. It is no larger than its column and its page. */
function roomStyle(attrs: Record<string, any>): string {
  const { x, y } = turnedRoom(attrs)
  if (!x && !y) return ''
  const [width, height] = [Number(attrs.width), Number(attrs.height)]
  const most = [
    `100% * ${width / (width + 2 * x)}`,
    `var(--highest) * ${width / Math.max(height, height + 2 * y)}`,
  ]
  const room = (name: string, px: number) => `--turned-${name}: calc(var(--turned) * ${px / width})`
  return `; --turned-most: min(${most.join(', ')}); --turned: min(${width}px, var(--turned-most)); ${room('x', x)}; ${room('y', y)}`
}

/** Text stands beside a picture only where that leaves room for a word, and none gets narrower beside another. */
function widthStyle({ posX, wrap, wrapType, width, height }: Record<string, any>): string {
  const isApart = /^(left|right)$/.test(wrap) || wrapType === 'topBottom'
  if (posX != null || !isApart || !(width > 0)) return ''
  return `--width: ${Number(width)}px${height > 0 ? `; --ratio: ${width / height}` : ''}`
}

/** A picture placed on its page neither floats nor stands alone in the text. */
export function pictureClasses({ posX, wrap, wrapType, hidden, ink }: Record<string, any>): string {
  const inText = posX === null || posX === undefined
  return [
    inText && wrap === 'left' && 'img-wrap-left',
    inText && wrap === 'right' && 'img-wrap-right',
    inText && wrapType === 'topBottom' && 'img-wrap-block',
    hidden && 'object-hidden',
    ink && (inText ? 'ink-stroke' : 'ink-stroke ink-spot'),
  ]
    .filter(Boolean)
    .join(' ')
}
