// The replay of a document's ink: one stroke after the other, in the order of the text.
import type { Editor } from '@tiptap/core'
import { drawOver, replayMs } from '../../ink'
import { pictureAt, storedSpec, strokesOf } from './strokes'

const REST_MS = 40

/** Gives the function that stops it: all ink shows again at once, and `onDone` is not called. */
export function replayStrokes({ view, state }: Editor, onDone: () => void): () => void {
  const strokes = strokesOf(state.doc).flatMap(({ node, pos }) => {
    const [spec, picture] = [storedSpec(node), pictureAt(view, pos)]
    return spec && picture ? [{ spec, picture }] : []
  })
  for (const { picture } of strokes) picture.style.visibility = 'hidden'

  let drawing: HTMLElement | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  const play = (index: number) => {
    if (index === strokes.length) return onDone()
    const { spec, picture } = strokes[index]
    drawing = drawOver(spec, picture.offsetWidth, picture.offsetHeight)
    picture.after(drawing)
    timer = setTimeout(() => {
      drawing?.remove()
      picture.style.visibility = ''
      play(index + 1)
    }, replayMs(spec) + REST_MS)
  }
  play(0)

  return () => {
    clearTimeout(timer)
    drawing?.remove()
    for (const { picture } of strokes) picture.style.visibility = ''
  }
}
