// Placed pictures that are pasted into a text with other paper or margins: they follow these as they do in their own text.
import { Extension } from '@tiptap/core'
import type { Slice } from '@tiptap/pm/model'
import { sendAlong } from '../../input/alongClipboard'
import type { NodeJson } from '../../schema/json'
import { isPlaced } from '../../schema/spots'
import type { DocLayout } from '../model'
import { type Sides, sidesOf, spotOn } from './paper'

function holdsPlaced({ content }: Slice): boolean {
  let isFound = false
  content.descendants(node => {
    isFound ||= isPlaced(node)
    return !isFound
  })
  return isFound
}

/** Any page can write to the clipboard. */
const areSides = (given: unknown): given is Sides =>
  Array.isArray(given) &&
  given.length === 2 &&
  given.every(side => [side?.paper, side?.start, side?.room].every(Number.isFinite))

const placedAnew = (node: NodeJson, was: Sides, is: Sides): NodeJson => ({
  ...node,
  ...(node.type === 'image' &&
    Number.isFinite(node.attrs?.posX) &&
    Number.isFinite(node.attrs?.posY) && { attrs: { ...node.attrs, ...spotOn(node.attrs!, was, is) } }),
  ...(node.content && { content: node.content.map(child => placedAnew(child, was, is)) }),
})

export const OtherPaper = Extension.create<{ getLayout: () => DocLayout }>({
  name: 'otherPaper',
  priority: 90, // after the references, which travel with the content too
  addOptions: () => ({
    getLayout: () => {
      throw new Error('getLayout is required')
    },
  }),
  onBeforeCreate() {
    const { editor, options } = this
    sendAlong(editor, {
      fields: slice => (holdsPlaced(slice) ? { sides: sidesOf(options.getLayout()) } : null),
      adapt: json => {
        const { sides, ...slice } = json.includes('"sides":') ? JSON.parse(json) : {}
        if (!areSides(sides)) return { json }
        return { json: JSON.stringify(placedAnew(slice, sides, sidesOf(options.getLayout()))) }
      },
    })
  },
})
