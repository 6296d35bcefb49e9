// Words that nobody would read on paper: they stand below the edge of a cell whose height is fixed, as on a label with a long name.

import type { Editor } from '@tiptap/core'
import { Selection } from '@tiptap/pm/state'
import { cached } from '../../../../common/cached'
import { zoomOf } from '../../editor/pageLayout/measure/elements'
import { COMMA, trWith } from '../../i18n'
import type { Dialogs } from '../../ui'

const MOST_NAMED = 3
const WORD = /[\p{L}\p{M}\p{N}]+/gu

/** By the words of a cell, without formatting marks: how many of its letters the user accepted as all that shows. */
const acceptedIn = cached((_editor: Editor) => new Map<string, number>())

/** The letters before the first word that is cut off; null where none is. Less than half a line below the edge is an ornament of its letters. */
function lettersShown(clip: HTMLElement, zoom: number): number | null {
  const room = Number.parseFloat(getComputedStyle(clip.parentElement!).paddingBottom) * zoom
  const edge = clip.getBoundingClientRect().bottom + room
  const isBelow = (range: Range) =>
    [...range.getClientRects()].some(({ top, height }) => top + height / 2 > edge)
  const range = document.createRange()
  const texts = document.createTreeWalker(clip, NodeFilter.SHOW_TEXT)
  let before = 0
  while (texts.nextNode()) {
    const text = texts.currentNode as Text
    if (text.parentElement!.closest('.ProseMirror-widget')) continue
    range.selectNodeContents(text)
    for (const { index, 0: word } of isBelow(range) ? text.data.matchAll(WORD) : []) {
      range.setStart(text, index)
      range.setEnd(text, index + word.length)
      if (isBelow(range)) return before + index
    }
    before += text.length
  }
  return null
}

/** To be asked where pages stand as on paper. False when the user would rather make room; the caret is in the first such cell then. */
export async function takesCutText(editor: Editor | null, dialogs: Dialogs): Promise<boolean> {
  if (!editor) return true
  const { view } = editor
  const accepted = acceptedIn(editor)
  const zoom = zoomOf(view)
  const cut = [...view.dom.querySelectorAll<HTMLElement>('.cell-clip')]
    .flatMap(clip => {
      const shown = lettersShown(clip, zoom)
      if (shown === null) return []
      return { pos: view.posAtDOM(clip, 0), words: clip.innerText.replaceAll('¶', '').trim(), shown }
    })
    .filter(({ words, shown }) => shown < (accepted.get(words) ?? Infinity))
  if (!cut.length) return true
  const names = cut.slice(0, MOST_NAMED).map(({ words }) => words.split('\n')[0])
  if (cut.length > MOST_NAMED) names.push('…')
  const message = trWith('ارتفاع هذه الخلايا ثابت، فلا يظهر آخر ما فيها على الورق: {0}', names.join(COMMA))
  if (await dialogs.confirm('نص لا يتسع في خليته', message, { submit: 'متابعة' })) {
    for (const { words, shown } of cut) accepted.set(words, Math.min(shown, accepted.get(words) ?? Infinity))
    return true
  }
  const { tr } = editor.state
  view.dispatch(tr.setSelection(Selection.near(tr.doc.resolve(cut[0].pos))).scrollIntoView())
  return false
}
