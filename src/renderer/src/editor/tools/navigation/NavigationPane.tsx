// The navigation pane: the way through a document by its headings, its pages or a search.

import { useState } from 'react'
import { tr } from '../../../i18n'
import { DialogTabs, PaneHead, SearchBox } from '../../../ui'
import type { PaneProps } from '../../actions'
import { useEditable } from '../../actions/useEditable'
import { Headings, useFolded } from './Headings'
import { Pages } from './Pages'
import { Results } from './Results'
import './navigation.css'

/**
 * Puts a search box and three tabs above a body in which only the chosen tab is mounted. The tab,
 * the query and the folds are therefore held here, and outlast a change of tab. Typing in the box
 * sets the query, which Results reads, and can bring that tab to the front.
 */
const TABS = [
  { value: 'headings', label: 'العناوين' },
  { value: 'pages', label: 'الصفحات' },
  { value: 'results', label: 'النتائج' },
] as const

export function NavigationPane({ editor, onClose }: PaneProps) {
  const [tab, setTab] = useState<(typeof TABS)[number]['value']>('headings')
  const [query, setQuery] = useState('')
  const folds = useFolded(editor)
  const canMove = useEditable(editor)
  const search = (text: string) => {
    setQuery(text)
    // The query is stored as typed, spaces included, and trimmed only for this test. Emptying the
    // box leaves the chosen tab as it is.
    if (text.trim()) setTab('results')
  }
  return (
    <aside className="side-pane navigation-pane" aria-label={tr('التنقل')}>
      <PaneHead title="التنقل" icon="navigation-pane" onClose={onClose} />
      <div className="nav-top">
        <SearchBox label="البحث في المستند" value={query} onChange={search} />
        <DialogTabs options={TABS} value={tab} onChange={setTab} />
      </div>
      <div className="pane-body">
        {tab === 'headings' && <Headings editor={editor} canMove={canMove} {...folds} />}
        {tab === 'pages' && <Pages editor={editor} />}
        {tab === 'results' && <Results editor={editor} query={query} />}
      </div>
    </aside>
  )
}
