// The sources of a document beside those that the user keeps on this device.

import { useState } from 'react'
import { tr } from '../../../i18n'
import { searchText } from '../../../lib/textSearch'
import { IS_GONE, Modal, SearchBox } from '../../../ui'
import { type PaneProps, useFollow } from '../../actions'
import {
  addSources,
  authorsText,
  type CitationSource,
  deleteSource,
  namedTags,
  readMasterList,
  writeMasterList,
} from '../../references'
import { forbidsEdits, PROTECTED } from '../../review'
import { saveEdited } from './citations'
import { SourceDialog } from './SourceDialog'
import { useSources } from './useSources'

/**
 * Shows two lists of sources side by side, the user's own on this device and the document's, with
 * buttons that copy, delete, edit and create. One pick is shared by both lists, and the buttons
 * follow from where it lies. The document's sources are followed live, whereas the user's list is
 * read from storage and read again after each write. New and edited sources come back from
 * SourceDialog and always go to the document.
 */
interface Pick {
  list: 'master' | 'document'
  tag: string
}

interface SourceListProps {
  title: string
  sources: readonly CitationSource[]
  cited?: readonly string[]
  picked?: CitationSource
  onPick: (tag: string) => void
}

/**
 * A surname 'Smith', the title 'Trees' and the year 2001 give 'Smith: Trees (2001)'; a missing
 * surname or year is left out with its punctuation.
 */
const nameOf = ({ authors, title, year }: CitationSource) =>
  `${authors[0]?.last ? `${authors[0].last}: ` : ''}${title}${year ? ` (${year})` : ''}`

/**
 * The picked row is found by identity, so picked must be an object out of the same sources, not an
 * equal copy.
 */
function SourceList({ title, sources, cited, picked, onPick }: SourceListProps) {
  return (
    <section aria-label={tr(title)}>
      <h3>{tr(title)}</h3>
      <div className="source-list">
        {sources.map(source => (
          <button
            key={source.tag}
            type="button"
            className="pane-row"
            dir="auto"
            aria-current={source === picked}
            onClick={() => onPick(source.tag)}
          >
            {`${cited?.includes(source.tag) ? '✓ ' : ''}${nameOf(source)}`}
          </button>
        ))}
      </div>
    </section>
  )
}

/**
 * Needs the editor for adding sources and for knowing which are cited, and the ydoc for reading
 * and deleting them.
 */
export function ManageSources({ editor, actions, onClose }: PaneProps) {
  const { ydoc, userId, toast, layout } = actions
  const isClosed = forbidsEdits(layout.protection.mode) // sources are part of the text that cites them
  const sources = useSources(ydoc)
  const cited = useFollow(editor, ({ state }) => namedTags(state.doc))
  const [master, setMaster] = useState(() => readMasterList(userId))
  const [query, setQuery] = useState('')
  // Holds a list and a tag instead of the source itself, so the pick survives when a source is
  // replaced by a newer object with the same tag.
  const [pick, setPick] = useState<Pick | null>(null)
  const [editing, setEditing] = useState<{ source?: CitationSource } | null>(null)

  const isPicked = ({ tag }: CitationSource) => tag === pick?.tag
  // At most one of these two is set, as the pick names a single list. Both are looked up in the
  // unfiltered lists, so a search that hides the picked row does not unpick it. Once its tag is
  // gone the result is undefined, and the buttons that need it are disabled.
  const inMaster = pick?.list === 'master' ? master.find(isPicked) : undefined
  const inDocument = pick?.list === 'document' ? sources.find(isPicked) : undefined
  const isCited = !!inDocument && cited.includes(inDocument.tag)
  // Query and source go through the same searchText, so they are compared in the same form. An
  // empty query is contained in everything and shows all.
  const wanted = searchText(query.trim())
  const matches = ({ title, tag, year, authors }: CitationSource) =>
    searchText([title, tag, year, authorsText(authors)].join(' ')).includes(wanted)

  /** Read anew: another window may have written the list meanwhile. */
  const replaceInMaster = (...added: CitationSource[]) => {
    // Takes out whatever has the picked tag and appends what was given. With 'A' picked in the
    // document, a list of A and B becomes B and the document's A; with no argument A is just
    // deleted.
    const kept = readMasterList(userId).filter(source => !isPicked(source))
    if (!writeMasterList(userId, [...kept, ...added])) toast('تعذّر حفظ قائمتك الرئيسية على هذا الجهاز')
    // Read back even after a failed write, so that the list shows what is really stored.
    setMaster(readMasterList(userId))
  }
  const remove = () => {
    if (inDocument) deleteSource(ydoc, inDocument.tag)
    else replaceInMaster()
    setPick(null)
  }
  // Without seen the source is new and keeps its tag. Otherwise saveEdited gets both the new and
  // the earlier form and answers with the tag to pick, or with null if the source is gone, in
  // which case the pick stays as it was.
  const save = (source: CitationSource, seen?: CitationSource) => {
    setEditing(null)
    if (!seen) addSources(editor, [source])
    const tag = seen ? saveEdited(editor, ydoc, source, seen) : source.tag
    if (tag === null) return toast(IS_GONE)
    setPick({ list: 'document', tag })
  }
  // Stands as the hint on the buttons that protection disables. Copying to the user's list and
  // deleting from it remain possible, as neither touches the document.
  const protectedHint = isClosed ? tr(PROTECTED) : undefined
  // A falsy run disables its button. A source of the document that is cited can't be deleted,
  // whatever the protection, and its hint gives that reason first.
  const buttons = [
    {
      label: 'نسخ إلى المستند',
      run: !isClosed && inMaster && (() => addSources(editor, [inMaster])),
      hint: protectedHint,
    },
    { label: 'نسخ إلى قائمتي', run: inDocument && (() => replaceInMaster(inDocument)) },
    {
      label: 'حذف',
      run: (inMaster || (inDocument && !isClosed)) && !isCited && remove,
      hint: isCited ? tr('هذا المصدر مستشهد به في النص') : inDocument && protectedHint,
    },
    {
      label: 'تعديل',
      run: !isClosed && inDocument && (() => setEditing({ source: inDocument })),
      hint: protectedHint,
    },
    { label: 'جديد…', run: !isClosed && (() => setEditing({})), hint: protectedHint },
  ]

  return (
    <>
      <Modal wide title="إدارة المصادر" onClose={onClose}>
        <SearchBox label="بحث في المصادر" placeholder="بحث" value={query} onChange={setQuery} />
        <div className="source-columns">
          <SourceList
            title="قائمتي الرئيسية (على هذا الجهاز)"
            sources={master.filter(matches)}
            picked={inMaster}
            onPick={tag => setPick({ list: 'master', tag })}
          />
          <div className="source-buttons">
            {buttons.map(({ label, run, hint }) => (
              <button
                key={label}
                type="button"
                className="btn"
                title={hint}
                disabled={!run}
                onClick={run || undefined}
              >
                {tr(label)}
              </button>
            ))}
          </div>
          <SourceList
            title="في هذا المستند"
            sources={sources.filter(matches)}
            cited={cited}
            picked={inDocument}
            onPick={tag => setPick({ list: 'document', tag })}
          />
        </div>
      </Modal>
      {editing && (
        <SourceDialog
          initial={editing.source}
          taken={sources.map(({ tag }) => tag)}
          onDone={save}
          onClose={() => setEditing(null)}
        />
      )}
    </>
  )
}
