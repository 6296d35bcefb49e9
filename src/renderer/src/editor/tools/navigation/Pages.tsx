// The pages of a document, each with its first words.

import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { memo, useCallback } from 'react'
import { tr } from '../../../i18n'
import { stop } from '../../../ui'
import { useFollow } from '../../actions'
import { pageAt } from '../../positions'
import { firstUnits } from '../../references/model/texts'
import { goTo } from '../../view'

/**
 * Draws a card for each page, showing the start of the first block with words that begins there.
 * The words are cached by block, while the page of each block is asked for anew on each pass.
 * Cards hold no positions: a press looks the block up again in the present state and goes to it.
 */
const LETTERS = 70

/**
 * Document nodes are immutable, so an edited block is a new key and is read afresh, while entries
 * of dropped blocks can be collected.
 */
const beginnings = new WeakMap<PmNode, string>()

function beginningOf(block: PmNode): string {
  let text = beginnings.get(block)
  // Compared with undefined, so that the empty text of a blank block counts as cached too.
  if (text === undefined) {
    text = firstUnits(block.textBetween(0, block.content.size, ' ', '').trim(), LETTERS)
    beginnings.set(block, text)
  }
  return text
}

/** By page, the first block with words that starts on it. */
function firstBlocks(editor: Editor): Map<number, { pos: number; text: string }> {
  const first = new Map<number, { pos: number; text: string }>()
  editor.state.doc.forEach((block, pos) => {
    const text = beginningOf(block)
    const page = pageAt(editor, pos)
    // Blocks come in document order, so the first one to claim a page keeps it.
    if (text && !first.has(page)) first.set(page, { pos, text })
  })
  return first
}

const Page = memo(
  ({ page, text, onOpen }: { page: number; text: string; onOpen: (page: number) => void }) => (
    <button
      type="button"
      className="choice-card nav-page"
      aria-label={tr(`صفحة ${page}`)}
      disabled={!text}
      onMouseDown={stop}
      onClick={() => onOpen(page)}
    >
      <span dir="auto">{text}</span>
      <b>{page}</b>
    </button>
  ),
)

export function Pages({ editor }: { editor: Editor }) {
  const texts = useFollow(editor, () => {
    const first = firstBlocks(editor)
    // Pages count from 1 and the array from 0. A page on which no block with words begins gets an
    // empty text, which disables its card.
    return Array.from(
      { length: editor.storage.pagination.pages },
      (_, index) => first.get(index + 1)?.text ?? '',
    )
  })
  const open = useCallback(
    (page: number) => {
      const first = firstBlocks(editor).get(page)
      if (first) goTo(editor, first.pos)
    },
    [editor],
  )
  return (
    <div className="nav-pages">
      {texts.map((text, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a page is its number
        <Page key={index} page={index + 1} text={text} onOpen={open} />
      ))}
    </div>
  )
}
