// The dialog in which a function is picked, by a search or by its category.

import { useState } from 'react'
import { tr } from '../../../i18n'
import { searchText } from '../../../lib/textSearch'
import { ChoiceInput } from '../../../ui'
import { FUNCTION_CATEGORIES, FUNCTION_INFO, FUNCTION_NAMES } from '../../calc'
import { type Hosted, type HostedProps, useCommands } from '../../commands'
import { ListBox, OkDialog } from '../parts'
import './insertFunction.css'

/**
 * Lets the user find a function by text or by category and then inserts it through the sheet's
 * commands. The list of names is worked out again on each render from the search and the category,
 * and a non-empty search overrides the category. The chosen name is separate state, so the search
 * handler has to move it along with the results. Opening an entry in the list and submitting the
 * dialog both close it and insert.
 */
export const FUNCTION_DIALOG: Hosted = { slot: 'function', View: InsertFunctionDialog }

/**
 * No category needs to define "all": an id that is not found makes namesFor return the full list.
 */
const CATEGORIES = [
  ...FUNCTION_CATEGORIES.map(({ id, label }) => ({
    value: id,
    label: id === 'common' ? 'الأكثر استخدامًا' : label,
  })),
  { value: 'all', label: 'الكل' },
]

/** What people look for that no description says. */
const USED_FOR: Readonly<Record<string, string>> = { DATEDIF: 'العمر' }

function namesFor(search: string, category: string): readonly string[] {
  // Names are matched in upper case, so "sum" finds every name that contains SUM.
  const query = search.trim().toUpperCase()
  // Descriptions are translated before they are compared, so the search works on the words that
  // the user sees. Both sides go through searchText to be comparable.
  const isDescribed = (name: string) =>
    [FUNCTION_INFO[name]?.[1], USED_FOR[name]].some(
      words => words && searchText(tr(words)).includes(searchText(query)),
    )
  if (query) return FUNCTION_NAMES.filter(name => name.includes(query) || isDescribed(name))
  const listed = FUNCTION_CATEGORIES.find(({ id }) => id === category)?.names
  // Names that a category lists but FUNCTION_NAMES lacks are dropped, so they cannot be picked.
  return listed?.filter(name => FUNCTION_NAMES.includes(name)) ?? FUNCTION_NAMES
}

function InsertFunctionDialog({ onClose }: HostedProps<void>) {
  const cmd = useCommands()
  const [search, setSearch] = useState('')
  const [category, setCategory] = useState('common')
  const [chosen, setChosen] = useState('SUM')
  const names = namesFor(search, category)
  // A function without an entry, or with a shorter one, gets these defaults for its arguments and
  // description.
  const [args = '…', description = 'دالة من دوال Excel.'] = FUNCTION_INFO[chosen] ?? []

  const pick = (name: string) => {
    onClose()
    cmd.insertFunction(name)
  }
  // Enter after a search takes what was searched for, not the function that was chosen before it.
  const onSearch = (text: string) => {
    const query = text.trim().toUpperCase()
    // Worked out from the new text, because the names of this render still belong to the previous
    // search.
    const names = namesFor(text, category)
    setSearch(text)
    // A name that starts with the query wins over one that merely contains it or matches by
    // description. With no results, or once the search is cleared, the previous choice stays.
    if (query) setChosen(names.find(name => name.startsWith(query)) ?? names[0] ?? chosen)
  }

  return (
    <OkDialog
      title="إدراج دالة"
      className="insert-function"
      disabled={!names.length}
      onSubmit={() => pick(chosen)}
      onClose={onClose}
    >
      <input
        type="search"
        dir="auto"
        autoFocus
        aria-label={tr('ابحث عن دالة')}
        placeholder={tr('ابحث عن دالة')}
        value={search}
        onChange={({ target }) => onSearch(target.value)}
      />
      <ChoiceInput
        label="الفئة"
        options={CATEGORIES}
        value={category}
        disabled={!!search}
        onChange={setCategory}
      />
      <ListBox
        label="الدوال"
        dir="ltr"
        rows={8}
        entries={names.map(name => ({ value: name, text: name }))}
        value={chosen}
        onChange={setChosen}
        onOpen={pick}
      />
      <div className="function-about">
        {names.length ? (
          <>
            <b dir="ltr" translate="no">{`${chosen}(${args})`}</b>
            <p className="hint">{tr(description)}</p>
          </>
        ) : (
          <p className="hint">{tr('لا نتائج')}</p>
        )}
      </div>
    </OkDialog>
  )
}
