// File lists: the row of a document or file with its tools, and long lists that are drawn as far as one looks.

import { Fragment, memo, type ReactNode, useEffect, useRef, useState } from 'react'
import type { RecentFile } from '../../../../bridge'
import { nameInOrder, tr, trWith } from '../../i18n'
import type { AppKind } from '../../lib/apps'
import { exactDate, friendlyDate } from '../../lib/fileWords'
import { arrowKeys, Icon, type IconName } from '../../ui'
import { type FileListRow, isNameless } from './rows'

/**
 * Draws the rows of documents and files, and the list and search field around them. A row keeps no
 * state: it reports clicks through the actions handed to it. The list draws a first portion, holds
 * room for the rest and draws more as that room comes near. The search keys find rows through the
 * class of their opening button, so renaming that class in the markup breaks them.
 */
const FILE_ICONS: Record<AppKind, IconName> = {
  word: 'file-text',
  sheet: 'file-sheet',
  point: 'file-slides',
  pdf: 'file-pdf',
}

/**
 * Documents are addressed by id and files by their whole record, while stars go by the row's key,
 * which both kinds have.
 */
export interface RowActions {
  app: AppKind
  favorites: readonly string[]
  toggleFavorite: (key: string) => void
  onOpenDoc: (id: string) => void
  onOpenFile: (file: RecentFile) => void
  onRename: (id: string, title: string) => void
  onRemove: (id: string, title: string) => void
  onForget: (file: RecentFile) => void
}

interface FileRowProps {
  row: FileListRow
  actions: RowActions
  friendly?: boolean // friendly dates, else exact ones
}

export function FileRow({ row, actions, friendly }: FileRowProps) {
  const { title, where, modified, note, doc, file } = row
  const starred = actions.favorites.includes(row.key)
  const exact = exactDate(modified)
  // A row may carry a file, a document or both. The file wins when the row is opened, though the
  // tools of each are shown.
  const open = () => (file ? actions.onOpenFile(file) : doc && actions.onOpenDoc(doc.id))
  return (
    <li className="file-row">
      <button type="button" className="file-row-open" onClick={open}>
        <Icon name={FILE_ICONS[actions.app]} size={24} />
        <span className="file-row-words">
          <span>
            <b dir="auto">{nameInOrder(title)}</b>
            {row.firstWords && isNameless(row) && (
              <span className="file-row-first" dir="auto">
                {row.firstWords}
              </span>
            )}
          </span>
          <FolderPath path={where} note={note} />
        </span>
        <time className="file-row-date" title={exact} translate="no">
          {friendly ? friendlyDate(modified) : exact}
        </time>
      </button>
      <span className="file-row-tools">
        <Tool
          icon="star"
          label={trWith('المفضلة: {0}', title)}
          title="إضافة إلى المفضلة"
          pressed={starred}
          onClick={() => actions.toggleFavorite(row.key)}
        />
        {doc && (
          <>
            <Tool
              icon="pencil"
              label={trWith('إعادة تسمية {0}', doc.title)}
              title="إعادة تسمية"
              onClick={() => actions.onRename(doc.id, doc.title)}
            />
            <Tool
              icon="trash"
              label={trWith('حذف {0}', doc.title)}
              title="حذف"
              onClick={() => actions.onRemove(doc.id, doc.title)}
            />
          </>
        )}
        {file && (
          <Tool
            icon="close"
            label={trWith('إزالة {0} من القائمة', title)}
            title="إزالة من القائمة"
            onClick={() => actions.onForget(file)}
          />
        )}
      </span>
    </li>
  )
}

/** The parts stand in the interface's order, each in its own direction. */
export function FolderPath({ path, note }: { path: string; note?: string }) {
  // Each part gets its own `bdi`, with the separators outside: a folder name written in the other
  // direction can't pull its neighbours or the arrows out of order.
  return (
    <small translate="no">
      {path.split(' » ').map((part, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a path may name two folders alike
        <Fragment key={index}>
          {index > 0 && ' » '}
          <bdi>{part}</bdi>
        </Fragment>
      ))}
      {note && <b className="file-row-note"> · {note}</b>}
    </small>
  )
}

interface ToolProps {
  icon: IconName
  label: string // with the user's own words, so not translated again
  title: string
  /**
   * Left undefined for a plain button, which then has no `aria-pressed` and isn't announced as a
   * toggle.
   */
  pressed?: boolean
  onClick: () => void
}

function Tool({ icon, label, title, pressed, onClick }: ToolProps) {
  return (
    <button
      type="button"
      className="icon-btn"
      aria-label={label}
      title={tr(title)}
      aria-pressed={pressed}
      translate="no"
      onClick={onClick}
    >
      <Icon name={icon} size={18} />
    </button>
  )
}

/** As many rows as the first look at a page needs. */
export const FIRST_ROWS = 16
/**
 * Added each time the end of the drawn rows comes near.
 */
const MORE = 40

interface LongListProps<T> {
  items: readonly T[]
  className?: string
  /** px of one item, for the room that the rest takes up. */
  height: number
  first?: number // drawn at once
  children: (item: T) => ReactNode
}

/** Draws the first items at once and the others when one scrolls near them. */
export function LongList<T>({ items, className, height, first = FIRST_ROWS, children }: LongListProps<T>) {
  // This only grows while the list is mounted, and `first` counts only at mounting. A caller that
  // wants to begin again has to give the list a new key.
  const [shown, setShown] = useState(first)
  const end = useRef<HTMLLIElement>(null)
  // With 100 items and 16 drawn, 84 are left, and at 56 px each the last element is 4704 px high.
  // The scroll bar thus has nearly its final length from the start. The lower bound of 0 covers
  // lists shorter than what may be drawn.
  const rest = Math.max(0, items.length - shown)

  // Runs again whenever the rest changes. A new observer reports once on its own where the element
  // stands, so if the end is still near after 40 more rows, the next 40 follow. One observer kept
  // throughout would stay silent as long as the element never left the zone.
  useEffect(() => {
    if (!rest || !end.current) return
    const watcher = new IntersectionObserver(
      entries => entries.some(entry => entry.isIntersecting) && setShown(count => count + MORE),
      { rootMargin: '600px' },
    )
    watcher.observe(end.current)
    return () => watcher.disconnect()
  }, [rest])

  return (
    <ul className={className}>
      {items.slice(0, shown).map(children)}
      {rest > 0 && <li ref={end} aria-hidden="true" style={{ height: rest * height }} />}
    </ul>
  )
}

/**
 * What the lists reserve for one row that isn't drawn yet, in px. It has to agree with the row's
 * height in the styles, or the page jumps as rows are drawn.
 */
export const ROW_HEIGHT = 56

/**
 * Looks through the whole page, so it finds the topmost row in document order, or null when no row
 * is drawn.
 */
const firstFile = () => document.querySelector<HTMLElement>('.file-row-open')
/** For what holds the lists. */
export const throughFiles = arrowKeys('.file-row-open')

/**
 * Escape empties the search, the down arrow moves into the list and Enter opens its first row. The
 * last two do nothing when there is no row.
 */
const SEARCH_KEYS: Readonly<Record<string, ((onChange: (text: string) => void) => void) | undefined>> = {
  Escape: onChange => onChange(''),
  ArrowDown: () => firstFile()?.focus(),
  Enter: () => firstFile()?.click(),
}

/**
 * Being a memo, it is drawn again only when a prop changes, which helps only if the caller passes
 * the same `onChange` each time.
 */
export const SearchBox = memo(function SearchBox({
  label,
  placeholder = label,
  value,
  onChange,
}: {
  label: string
  placeholder?: string
  value: string
  onChange: (text: string) => void
}) {
  return (
    <span className="search-box">
      <Icon name="search" size={16} />
      <input
        type="search"
        dir="auto"
        aria-label={tr(label)}
        placeholder={tr(placeholder)}
        value={value}
        onChange={event => onChange(event.target.value)}
        onKeyDown={event => {
          const run = SEARCH_KEYS[event.key]
          // In an empty box only the down arrow is taken over. Enter there must not open a file
          // nobody searched for, and Escape is left to whatever else listens.
          if (!run || (!value && event.key !== 'ArrowDown')) return
          // Comes after the check above, so keys that aren't handled here keep their usual effect
          // in the field.
          event.preventDefault()
          run(onChange)
        }}
      />
    </span>
  )
})
