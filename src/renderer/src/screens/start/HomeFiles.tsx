// The start screen's list: everything recent, or what is starred.

import { useEffect, useMemo, useRef, useState } from 'react'
import type { RecentFile, Session } from '../../../../bridge'
import { tr } from '../../i18n'
import { type DocKind, FILE_WORDS } from '../../lib/apps'
import type { DocEntry, DocStore } from '../../lib/docStore'
import { useRecentFiles } from '../../lib/recentFiles'
import { tabKeys } from '../../ui'
import { FileRow, LongList, ROW_HEIGHT, type RowActions, SearchBox } from './FileList'
import { useFavorites } from './favorites'
import { useFirstWords } from './firstWords'
import { buildRows, matches, withFirstWords, wordsOf } from './rows'

/**
 * Joins stored documents and recent files into rows, narrows them by tab and search, and draws
 * what is left. The rows are built first and filtered on every render, so typing doesn't build
 * them again. Two searches apply together: the one from the top of the screen and the list's own.
 * Until the recent files are known neither rows nor an empty message appear, as "nothing here"
 * might prove wrong a moment later.
 */
export interface FileListProps {
  session: Session
  store: DocStore
  docs: readonly DocEntry[] // this app's
  topQuery: string
  app: DocKind
  accountLabel: string
  onOpenDoc: (id: string) => void
  onOpenFile: (file: RecentFile) => void
  onRename: (id: string, title: string) => void
  onRemove: (id: string, title: string) => void
}

const TABS = { recent: 'الأخيرة', favorites: 'المفضلة' }
/**
 * Taken from the keys of `TABS`, so a new tab there also needs its own case in the filter and in
 * the empty message.
 */
type Tab = keyof typeof TABS

export function HomeFiles(props: FileListProps) {
  const { session, store, docs, topQuery, app, accountLabel } = props
  const { files, areKnown, forget } = useRecentFiles(store.links())
  const { favorites, toggle } = useFavorites(session, app)
  const [tab, setTab] = useState<Tab>('recent')
  const [query, setQuery] = useState('')
  const list = useRef<HTMLElement>(null)

  // In a low window the list begins below its edge, and the search at the top would seem to find nothing.
  useEffect(() => {
    if (topQuery) list.current?.scrollIntoView({ block: 'nearest' })
  }, [topQuery])

  const firstWords = useFirstWords(session.user.id, docs)
  // Neither query nor tab is among the dependencies: they only choose from these rows.
  const rows = useMemo(
    () => withFirstWords(buildRows(store, docs, files, accountLabel, app), firstWords),
    [store, docs, files, accountLabel, app, firstWords],
  )
  const words = wordsOf(topQuery, query)
  // The favourites tab filters the rows at hand, so a starred key without a row shows nothing. The
  // rows keep their order there, whatever the order of starring.
  const shown = rows.filter(row => matches(row, words) && (tab === 'recent' || favorites.includes(row.key)))
  // The callbacks come along with the spread props; only the stars and the forgetting are added
  // here.
  const actions: RowActions = { ...props, favorites, toggleFavorite: toggle, onForget: forget }

  // The search goes first: with words typed, an empty favourites tab says that nothing was found,
  // not how to star a file. Without words the tab decides. The list below takes the tab as its
  // key, so changing tabs starts it again at its first rows.
  const empty = words.length
    ? 'لا توجد نتائج لهذا البحث.'
    : tab === 'favorites'
      ? 'الملفات التي تضع عليها نجمة تظهر هنا.'
      : FILE_WORDS[app].none
  return (
    <section ref={list} className="files">
      <div className="files-head">
        <div className="tabs" role="tablist" onKeyDown={tabKeys}>
          {(Object.keys(TABS) as Tab[]).map(id => (
            <button key={id} type="button" role="tab" aria-selected={id === tab} onClick={() => setTab(id)}>
              {tr(TABS[id])}
            </button>
          ))}
        </div>
        <SearchBox label="البحث عن ملف" value={query} onChange={setQuery} />
      </div>
      {!areKnown ? null : shown.length ? (
        <>
          <div className="files-columns">
            <span>{tr('الاسم')}</span>
            <span>{tr('تاريخ التعديل')}</span>
          </div>
          <LongList key={tab} items={shown} height={ROW_HEIGHT}>
            {row => <FileRow key={row.key} row={row} actions={actions} friendly />}
          </LongList>
        </>
      ) : (
        <p className="files-empty">{tr(empty)}</p>
      )}
    </section>
  )
}
