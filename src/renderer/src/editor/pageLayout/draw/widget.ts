// Elements that stand in the text and are no part of it.
import { Decoration } from '@tiptap/pm/view'

interface WidgetOptions {
  side?: number
  marks?: []
}

const DROPPING = ['dragenter', 'dragover', 'drop'] // also on the white foot of a page

const DIVIDED = 'table, ul, ol' // but no row or item begins where one goes on on the next page

/** Other events in a widget are no business of the editor, which reads neither its text nor a selection in it. */
export function widget(
  pos: number,
  key: string,
  draw: () => HTMLElement,
  options: WidgetOptions = {},
): Decoration {
  return Decoration.widget(pos, draw, {
    side: -1,
    ...options,
    key,
    ignoreSelection: true,
    stopEvent: ({ type, target }) =>
      !DROPPING.includes(type) || (target as Element).closest(DIVIDED) !== null,
  })
}
