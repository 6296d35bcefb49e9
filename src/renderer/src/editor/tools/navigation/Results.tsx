// The places where the searched text stands.

import type { Editor } from '@tiptap/core'
import { memo, useCallback, useMemo } from 'react'
import { tr, trWith } from '../../../i18n'
import { stop } from '../../../ui'
import { useFollow } from '../../actions'
import { goTo } from '../../view'
import { MOST_RESULTS, resultsFor, type SearchResult } from './results'

interface RowProps extends Omit<SearchResult, 'from' | 'to'> {
  index: number
  onOpen: (index: number) => void
}

// Without its position, which moves with every key: it is looked up when the row is pressed.
const Row = memo(({ index, before, match, after, onOpen }: RowProps) => (
  <button
    type="button"
    className="pane-row nav-result"
    dir="auto"
    onMouseDown={stop}
    onClick={() => onOpen(index)}
  >
    {before}
    <mark>{match}</mark>
    {after}
  </button>
))

export function Results({ editor, query }: { editor: Editor; query: string }) {
  const search = useMemo(() => resultsFor(query), [query])
  const doc = useFollow(editor, ({ state }) => state.doc)
  const results = useMemo(() => search(doc), [search, doc])
  const open = useCallback(
    (index: number) => {
      const result = search(editor.state.doc)[index]
      if (result) goTo(editor, result.from, result.to)
    },
    [editor, search],
  )
  const count = trWith('{0} نتيجة', results.length === MOST_RESULTS ? `${MOST_RESULTS}+` : results.length)
  return (
    <>
      <p className="hint nav-count" role="status">
        {query.trim() ? count : tr('اكتب في مربع البحث.')}
      </p>
      {results.map(({ before, match, after }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a result is nothing but its place in the list
        <Row key={index} index={index} before={before} match={match} after={after} onOpen={open} />
      ))}
    </>
  )
}
