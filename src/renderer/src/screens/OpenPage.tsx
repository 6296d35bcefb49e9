// The Open section: the places on one side, the files of the chosen place by date on the other.

import { useMemo, useState } from 'react'
import { bridge } from '../../../bridge'
import { tr } from '../i18n'
import { FILE_WORDS } from '../lib/apps'
import { exactDate, lastPart, shortFolder, wholePath } from '../lib/fileWords'
import { useRecentFiles } from '../lib/recentFiles'
import { Icon, type IconName, tabKeys } from '../ui'
import {
  FIRST_ROWS,
  FileRow,
  FolderPath,
  LongList,
  ROW_HEIGHT,
  type RowActions,
  SearchBox,
} from './start/FileList'
import { useFavorites } from './start/favorites'
import { useFirstWords } from './start/firstWords'
import type { FileListProps } from './start/HomeFiles'
import {
  accountRows,
  buildRows,
  type FileListRow,
  groupByDate,
  matches,
  type RecentFolder,
  recentFolders,
  withFirstWords,
  wordsOf,
} from './start/rows'

/**
 * Folders shown among the places before the button for more; that button appears from the sixth
 * folder on.
 */
const QUICK = 5
const STAR_HINT = 'الملفات التي تريد العثور عليها لاحقًا بسهولة. اضغط النجمة التي تظهر عند المرور فوق الملف.'

type Place = 'recent' | 'account'
type Tab = 'files' | 'folders'

interface OpenPageProps extends FileListProps {
  onBrowse: (folder?: string) => void
}

/**
 * Two choices are independent here: place decides what the rows are built from, tab whether files
 * or folders are listed. The folders come from the recent files whichever place is chosen.
 */
export function OpenPage(props: OpenPageProps) {
  const { session, store, docs, topQuery, app, accountLabel, onBrowse } = props
  // Until areKnown is true the list stays blank, so that the words for an empty list do not show
  // before the files have arrived.
  const { files, areKnown, forget } = useRecentFiles(store.links())
  const { favorites, toggle } = useFavorites(session, app)
  const [place, setPlace] = useState<Place>('recent')
  const [tab, setTab] = useState<Tab>('files')
  const [query, setQuery] = useState('')

  const firstWords = useFirstWords(session.user.id, docs)
  // Building is kept apart from searching: the search words are no input of this memo, and the
  // filter runs on the finished rows in the markup.
  const rows = useMemo(
    () =>
      withFirstWords(
        place === 'recent'
          ? buildRows(store, docs, files, accountLabel, app)
          : accountRows(docs, accountLabel),
        firstWords,
      ),
    [place, store, docs, files, accountLabel, app, firstWords],
  )
  const folders = useMemo(() => recentFolders(files), [files])
  const words = wordsOf(topQuery, query)
  // The handlers from the props, such as renaming and removing, pass through unchanged; favorites
  // and forgetting are added here because they come from this page's hooks.
  const actions: RowActions = { ...props, favorites, toggleFavorite: toggle, onForget: forget }
  const searching = !!(topQuery || query)

  return (
    <div className="open-page">
      <h1>{tr('فتح')}</h1>
      <Places
        place={place}
        setPlace={setPlace}
        folders={folders}
        accountLabel={accountLabel}
        email={session.local ? undefined : session.user.email}
        onBrowse={onBrowse}
      />
      <section className="files">
        <div className="files-head">
          <div className="tabs" role="tablist" onKeyDown={tabKeys}>
            {(['files', 'folders'] as const).map(id => (
              <button key={id} type="button" role="tab" aria-selected={id === tab} onClick={() => setTab(id)}>
                {tr(id === 'files' ? FILE_WORDS[app].many : 'مجلدات')}
              </button>
            ))}
          </div>
          <SearchBox label="البحث عن ملف" value={query} onChange={setQuery} />
        </div>
        <div className="files-columns">
          <span>{tr('الاسم')}</span>
          <span>{tr('تاريخ التعديل')}</span>
        </div>
        {!areKnown ? null : tab === 'files' ? (
          <Files
            rows={rows.filter(row => matches(row, words))}
            actions={actions}
            empty={searching ? 'لا توجد نتائج لهذا البحث.' : FILE_WORDS[app].none}
          />
        ) : (
          <Folders folders={folders} onBrowse={onBrowse} />
        )}
      </section>
    </div>
  )
}

interface PlacesProps {
  place: Place
  setPlace: (place: Place) => void
  folders: readonly RecentFolder[]
  accountLabel: string
  email?: string // absent for the account of this computer
  onBrowse: (folder?: string) => void
}

/**
 * A missing email also marks the account of this computer: the drive icon takes the place of the
 * cloud, and no note stands under the label.
 */
function Places({ place, setPlace, folders, accountLabel, email, onBrowse }: PlacesProps) {
  const [all, setAll] = useState(false)
  // Asks the host for the documents folder and browses from there. When no folder comes back
  // nothing opens, not even browsing without a folder, which is what the last button does.
  const browseDocuments = async () => {
    const folder = await bridge?.files.documents()
    if (folder) onBrowse(folder)
  }
  return (
    <div className="places">
      <PlaceButton
        icon="clock"
        label={tr('الأخيرة')}
        chosen={place === 'recent'}
        onClick={() => setPlace('recent')}
      />
      <PlaceButton
        icon={email === undefined ? 'drive' : 'cloud'}
        label={accountLabel}
        note={email}
        chosen={place === 'account'}
        onClick={() => setPlace('account')}
      />
      {folders.length > 0 && (
        <>
          <h2>{tr('وصول سريع')}</h2>
          {(all ? folders : folders.slice(0, QUICK)).map(({ path }) => (
            <PlaceButton
              key={path}
              icon="folder"
              label={lastPart(path)}
              note={shortFolder(path)}
              title={wholePath(path)}
              own
              onClick={() => onBrowse(path)}
            />
          ))}
          {folders.length > QUICK && (
            <button type="button" className="link-btn" aria-expanded={all} onClick={() => setAll(!all)}>
              {tr(all ? 'إظهار أقل' : 'إظهار المزيد')}
            </button>
          )}
        </>
      )}
      <hr />
      <PlaceButton icon="monitor" label={tr('هذا الكمبيوتر')} onClick={browseDocuments} />
      <PlaceButton icon="folder-open" label={tr('استعراض')} onClick={() => onBrowse()} />
    </div>
  )
}

interface PlaceButtonProps {
  icon: IconName
  label: string
  note?: string
  title?: string
  /**
   * Gives the label dir auto, as a folder's name may run either way whatever the language of the
   * page, and draws the note as a FolderPath. Otherwise the note is a plain left-to-right line,
   * which suits an email.
   */
  own?: boolean // the label is a folder's name
  chosen?: boolean
  onClick: () => void
}

/**
 * The label arrives translated, unlike that of NavItem, because folder names are no keys for tr. A
 * false chosen is turned into undefined, since React would otherwise write the attribute out with
 * the value false.
 */
function PlaceButton({ icon, label, note, title, own, chosen, onClick }: PlaceButtonProps) {
  return (
    <button
      type="button"
      className="place"
      aria-current={chosen || undefined}
      title={title}
      onClick={onClick}
    >
      <Icon name={icon} />
      <span>
        <b dir={own ? 'auto' : undefined}>{label}</b>
        {note && (own ? <FolderPath path={note} /> : <small dir="ltr">{note}</small>)}
      </span>
    </button>
  )
}

function Files({ rows, actions, empty }: { rows: FileListRow[]; actions: RowActions; empty: string }) {
  // Taken from the rows that are left after the search. A starred file is drawn twice, here and in
  // its date group, as the groups are built from all these rows.
  const starred = rows.filter(row => actions.favorites.includes(row.key))
  const groups = useMemo(() => groupByDate(rows), [rows])
  // Counts down while the markup below is built, so the order of the take calls is the order of
  // the lists: favorites first, then the groups from the top. Being a plain variable, it starts
  // full at each render. Were it 30, with lists of 4, 20 and 12 rows, take would give 4, 20 and 6,
  // and 0 to any list after them.
  let room = FIRST_ROWS // for all groups together
  const take = (count: number) => {
    const first = Math.min(count, room)
    room -= first
    return first
  }
  const draw = (row: FileListRow) => <FileRow key={row.key} row={row} actions={actions} />
  return (
    <>
      <h2>{tr('المفضلة')}</h2>
      {starred.length ? (
        <LongList items={starred} height={ROW_HEIGHT} first={take(starred.length)}>
          {draw}
        </LongList>
      ) : (
        <p className="hint">{tr(STAR_HINT)}</p>
      )}
      {groups.map(group => (
        <div key={group.label}>
          <h2>{tr(group.label)}</h2>
          <LongList items={group.rows} height={ROW_HEIGHT} first={take(group.rows.length)}>
            {draw}
          </LongList>
        </div>
      ))}
      {!rows.length && <p className="files-empty">{tr(empty)}</p>}
    </>
  )
}

/**
 * A row opens no list of its own: it starts browsing in that folder, as the quick places do.
 */
function Folders({
  folders,
  onBrowse,
}: {
  folders: readonly RecentFolder[]
  onBrowse: OpenPageProps['onBrowse']
}) {
  if (!folders.length) {
    return <p className="files-empty">{tr('تظهر هنا المجلدات التي فتحت منها ملفات أو حفظت فيها.')}</p>
  }
  return (
    <ul>
      {folders.map(({ path, modified }) => (
        <li key={path} className="file-row">
          <button
            type="button"
            className="file-row-open"
            title={wholePath(path)}
            onClick={() => onBrowse(path)}
          >
            <Icon name="folder" size={24} />
            <span className="file-row-words">
              <b dir="auto">{lastPart(path)}</b>
              <FolderPath path={shortFolder(path)} />
            </span>
            <time className="file-row-date">{exactDate(modified)}</time>
          </button>
        </li>
      ))}
    </ul>
  )
}
