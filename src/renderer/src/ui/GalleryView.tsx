// The template gallery of every app: the blank card, a search, categories, and the cards that pass them.

import { type ReactNode, useState } from 'react'
import { tr, trAs } from '../i18n'
import { bestMatches } from '../lib/bestMatches'
import { Icon } from './icons/Icon'
import './styles/gallery.css'

/**
 * Draws the blank card first, then a search box and category buttons, then the cards that pass
 * both. The typed query and the chosen category are the state of the gallery itself, and the list
 * is worked out from them anew on each drawing. The blank card bypasses the filter, so it stays on
 * offer even when nothing matches. A press on any card hands its whole entry to the owner through
 * onPick.
 */
export interface GalleryEntry {
  id: string
  title: string // Arabic, or in the interface's language already
  description: string
  /**
   * An entry without categories is found only while no category is chosen.
   */
  categories?: readonly string[]
}

export interface GalleryCategory {
  id: string
  label: string
  en?: string
}

interface GalleryViewProps<Entry extends GalleryEntry> {
  blank: Entry
  entries: readonly Entry[]
  categories: readonly GalleryCategory[]
  /** The picture of a card: 192 px wide when `portrait`, otherwise 250. */
  thumb: (entry: Entry) => ReactNode
  onPick: (entry: Entry) => void
  portrait?: boolean
}

/** The entries of a category that the query finds, in either language. */
function filterEntries<Entry extends GalleryEntry>(
  entries: readonly Entry[],
  query: string,
  category: string | null,
): readonly Entry[] {
  // The category narrows the list before the query does, and null lets every entry through. With
  // "a" chosen, an entry of ["a", "b"] stays, while one of ["b"] or of none drops out.
  const offered = entries.filter(({ categories }) => !category || categories?.includes(category))
  // Each text is joined with its translation, so that a word typed in either language can match
  // whatever the interface shows.
  return bestMatches(query, offered, ({ title, description }) => [
    `${title} ${tr(title)}`,
    `${description} ${tr(description)}`,
  ])
}

export function GalleryView<Entry extends GalleryEntry>(props: GalleryViewProps<Entry>) {
  const { blank, entries, categories, thumb, onPick, portrait } = props
  const [query, setQuery] = useState('')
  // Null means no category. One at most is chosen, and pressing it again returns to null.
  const [category, setCategory] = useState<string | null>(null)
  const shown = filterEntries(entries, query, category)

  const card = (entry: Entry) => (
    <button
      key={entry.id}
      type="button"
      className="gallery-card"
      title={tr(entry.description)}
      onClick={() => onPick(entry)}
    >
      <span className="gallery-picture">{thumb(entry)}</span>
      <span>{tr(entry.title)}</span>
    </button>
  )

  return (
    <div className={portrait ? 'template-gallery portrait' : 'template-gallery'}>
      <div className="gallery-cards">{card(blank)}</div>
      <hr />
      <GallerySearch query={query} onQuery={setQuery} />
      <div className="gallery-chips">
        <span className="hint">{tr('عمليات بحث مقترحة:')}</span>
        {categories.map(({ id, label, en }) => (
          <button
            key={id}
            type="button"
            aria-pressed={id === category}
            onClick={() => setCategory(id === category ? null : id)}
          >
            {trAs(label, en)}
          </button>
        ))}
      </div>
      {shown.length ? (
        <div className="gallery-cards">{shown.map(card)}</div>
      ) : (
        <p className="hint" role="status">
          {tr('لا توجد قوالب تطابق هذا البحث.')}
        </p>
      )}
    </div>
  )
}

/**
 * Holds no text of its own: typing, Escape and the clear button all go through onQuery, the last
 * two with an empty string.
 */
function GallerySearch({ query, onQuery }: { query: string; onQuery: (query: string) => void }) {
  return (
    <div className="gallery-search">
      <input
        type="text"
        aria-label={tr('البحث في القوالب')}
        placeholder={tr('ابحث في القوالب')}
        value={query}
        onChange={event => onQuery(event.target.value)}
        onKeyDown={event => event.key === 'Escape' && onQuery('')}
      />
      {query ? (
        <button type="button" className="icon-btn" aria-label={tr('مسح البحث')} onClick={() => onQuery('')}>
          <Icon name="close" size={16} />
        </button>
      ) : (
        <Icon name="search" size={16} />
      )}
    </div>
  )
}
