// The find bar: a query with its options, the way from hit to hit, and replacing.

import type { Editor } from '@tiptap/core'
import { type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { tr, trWith } from '../../../i18n'
import { Icon, IconButton } from '../../../ui'
import { type FindRequest, useFollow } from '../../actions'
import { useEditable } from '../../actions/useEditable'
import type { SearchOptions } from '../../find/model/find'
import { endSearch, replaceAll, replaceCurrent, searchInfo, setSearch, stepSearch } from '../../find/search'

/**
 * Runs a search in the editor from a bar of inputs, and steps through or replaces its hits. Query
 * and options are React state that an effect pushes into the editor's search; the hit count and
 * index come back through useFollow and decide which buttons work. A repeated request while the
 * bar is open does not remount it, so a layout effect takes over the new query and the focus.
 * Closing ends the search and, from the bar's own controls, returns the focus to the text.
 */
interface FindBarProps extends FindRequest {
  editor: Editor
  toast: (text: string) => void
  onClose: () => void
}

/**
 * Both format lists share these. The empty value means no format and leaves FormatChoice as
 * undefined.
 */
const FORMATS = [
  { value: '', label: 'بلا تنسيق' },
  { value: 'bold', label: 'غامق' },
  { value: 'italic', label: 'مائل' },
  { value: 'underline', label: 'تسطير' },
  { value: 'strike', label: 'يتوسطه خط' },
  { value: 'highlight', label: 'تمييز' },
]

const MOST_SELECTED = 100 // letters; a longer selection is no query

function startQuery(editor: Editor, asked: string | undefined): string {
  const { doc, selection } = editor.state
  // A given query wins over the selection. An empty one counts as none, so selected text can still
  // fill the box.
  if (asked || selection.empty) return asked ?? ''
  // A selected paragraph may end where the next one begins; no hit reaches over two.
  const [text = '', ...others] = doc
    .textBetween(selection.from, selection.to, '\n')
    .split('\n')
    .filter(Boolean)
  // "abc\n" leaves one piece and becomes the query; "abc\ndef" leaves two and gives an empty box.
  // The limit is exclusive: 99 letters pass, 100 do not.
  return text.length < MOST_SELECTED && !others.length ? text : ''
}

export function FindBar({ editor, replace, query: asked, count, toast, onClose }: FindBarProps) {
  // Read once, when the bar opens. Later selections do not disturb what was typed.
  const [query, setQuery] = useState(() => startQuery(editor, asked))
  const [replacement, setReplacement] = useState('')
  const [options, setOptions] = useState<SearchOptions>({})
  const [showsOptions, setShowsOptions] = useState(false)
  const [replaces, setReplaces] = useState(replace)
  const box = useRef<HTMLInputElement>(null)
  const byBox = useRef<HTMLInputElement>(null)
  const info = useFollow(editor, ({ state }) => searchInfo(state))
  // Replacing needs both an editable document and a hit, while stepping needs only a hit.
  const canReplace = useEditable(editor) && info.count > 0

  // The one way by which query and options reach the search: the handlers below only set state.
  useEffect(() => setSearch(editor, query, options), [editor, query, options])
  // Ends the search when the bar goes away, unless the editor was destroyed before it.
  useEffect(() => () => void (editor.isDestroyed || endSearch(editor)), [editor])

  // After a replacement the keyboard is in the text. Heard before the editor, which uses up every Escape.
  useEffect(() => {
    const { dom } = editor.view
    const closeByEscape = (event: globalThis.KeyboardEvent) => {
      // Keys from the bar have another target and are left to onKeyDown. An Escape during
      // composition belongs to the input method.
      if (event.target !== dom || event.key !== 'Escape' || event.isComposing) return
      event.preventDefault()
      event.stopPropagation()
      onClose()
    }
    // The capture flag puts this ahead of the bubbling listeners on the same element. The removal
    // must pass the same flag, or the listener would stay attached.
    dom.addEventListener('keydown', closeByEscape, true)
    return () => dom.removeEventListener('keydown', closeByEscape, true)
  }, [editor, onClose])

  // Asked for once more while it is open: with another query, or now to replace.
  // biome-ignore lint/correctness/useExhaustiveDependencies: `count` tells the same request apart from the one before
  useLayoutEffect(() => {
    // A request can open the replace part but does not close it, and one without a query leaves
    // the typed query as it is.
    if (replace) setReplaces(true)
    if (asked) setQuery(asked)
    box.current?.focus()
    // With the old query selected, the next typing replaces it.
    box.current?.select()
  }, [replace, asked, count])

  // Merges into the latest options, so two changes in one batch do not undo each other.
  const set = (change: Partial<SearchOptions>) => setOptions(before => ({ ...before, ...change }))
  const onKeyDown = (event: KeyboardEvent) => {
    const inBox = event.target === box.current
    // Enter steps only from the query box; in the replacement box or on a button it keeps its
    // usual effect.
    const isStep = inBox && event.key === 'Enter'
    // Past the buttons between them: typed blindly there, the new words would be lost, and the old ones too.
    const isOnward = inBox && event.key === 'Tab' && !event.shiftKey && !!byBox.current
    // While letters are being composed, Enter and Escape belong to the input method. Keys that the
    // bar has no use for go on untouched.
    if (event.nativeEvent.isComposing || !(isStep || isOnward || event.key === 'Escape')) return
    event.preventDefault()
    event.stopPropagation()
    // Shift+Enter steps backwards.
    if (isStep) stepSearch(editor, event.shiftKey ? -1 : 1)
    else if (isOnward) byBox.current?.focus()
    else close()
  }
  const close = () => {
    // The focus is given to the text here because the focused input disappears with the bar.
    // closeByEscape can skip this, since there the text has the focus already.
    onClose()
    editor.view.focus()
  }
  // A button without a hit is disabled and would drop the keyboard. It goes to the text, where undo takes it back, and
  // behind the new words, which the next key would delete if they were selected.
  const leaveForText = () => {
    // Collapses the selection to its end, so the caret stands after the replaced words.
    editor.commands.setTextSelection(editor.state.selection.to)
    editor.view.focus()
  }
  const replaceThis = () => {
    replaceCurrent(editor, replacement)
    // Asks the state anew: info still holds the count from the render before the replacement.
    if (!searchInfo(editor.state).count) leaveForText()
  }
  const replaceEvery = () => {
    const count = replaceAll(editor, replacement)
    // A null result shows no message, whereas a count of 0 is reported. The focus goes to the text
    // either way.
    if (count !== null) toast(trWith('تم استبدال {0} نتيجة', count))
    leaveForText()
  }
  // Draws one checkbox for a boolean option; an option not yet set counts as unticked. Wildcards
  // disable the whole-word box without clearing its value, so the tick is back when wildcards are
  // turned off.
  const check = (
    name: 'matchCase' | 'wholeWord' | 'wildcards' | 'ignoreDiacritics' | 'ignoreHamza',
    label: string,
  ) => (
    <label className="check" title={name === 'wildcards' ? tr(WILDCARD_HELP) : undefined}>
      <input
        type="checkbox"
        checked={!!options[name]}
        disabled={name === 'wholeWord' && options.wildcards}
        onChange={event => set({ [name]: event.target.checked })}
      />
      {tr(label)}
    </label>
  )

  return (
    <search className="find-bar" aria-label={tr('بحث')} onKeyDown={onKeyDown}>
      <div className="find-row">
        <span className="search-box">
          <Icon name="search" size={16} />
          <input
            ref={box}
            type="search"
            dir="auto"
            aria-label={tr('بحث')}
            placeholder={tr('بحث في المستند')}
            value={query}
            onChange={event => setQuery(event.target.value)}
          />
        </span>
        <output className="find-count">{query || options.format ? countText(info) : ''}</output>
        {STEPS.map(({ by, icon, label }) => (
          <IconButton
            key={by}
            icon={icon}
            name={tr(label)}
            title={tr(label)}
            disabled={!info.count}
            onClick={() => stepSearch(editor, by)}
          />
        ))}
        {check('matchCase', 'مطابقة حالة الأحرف')}
        <button
          type="button"
          className="btn"
          aria-expanded={showsOptions}
          onClick={() => setShowsOptions(!showsOptions)}
        >
          {tr('خيارات')}
        </button>
        {replaces ? (
          <span className="find-replace">
            <input
              ref={byBox}
              type="text"
              dir="auto"
              aria-label={tr('استبدال بـ')}
              placeholder={tr('استبدال بـ')}
              value={replacement}
              onChange={event => setReplacement(event.target.value)}
            />
            <button type="button" className="btn" disabled={!canReplace} onClick={replaceThis}>
              {tr('استبدال')}
            </button>
            <button type="button" className="btn" data-once disabled={!canReplace} onClick={replaceEvery}>
              {tr('استبدال الكل')}
            </button>
          </span>
        ) : (
          <button type="button" className="btn" onClick={() => setReplaces(true)}>
            {tr('استبدال')}
          </button>
        )}
        <button
          type="button"
          className="icon-btn find-close"
          aria-label={tr('إغلاق البحث')}
          title={tr('إغلاق')}
          onClick={close}
        >
          <Icon name="close" size={16} />
        </button>
      </div>
      {showsOptions && (
        <div className="find-row find-options">
          {check('wholeWord', 'كلمات كاملة فقط')}
          {check('wildcards', 'استخدام أحرف البدل')}
          {check('ignoreDiacritics', 'تجاهل التشكيل')}
          {check('ignoreHamza', 'تجاهل الهمزة')}
          <FormatChoice label="البحث عن تنسيق" value={options.format} onChange={format => set({ format })} />
          {replaces && (
            <FormatChoice
              label="الاستبدال بتنسيق"
              value={options.replaceFormat}
              onChange={replaceFormat => set({ replaceFormat })}
            />
          )}
        </div>
      )}
    </search>
  )
}

/**
 * Declared below the component but read only when it renders, by which time the module has been
 * evaluated. The step is both the direction and the React key.
 */
const STEPS = [
  { by: -1, icon: 'up', label: 'السابق' },
  { by: 1, icon: 'down', label: 'التالي' },
] as const

const WILDCARD_HELP = '؟ حرف واحد، * أي نص، [أب] أحد هذه الأحرف، < بداية كلمة، > نهاية كلمة'

/**
 * A stopped search is reported before the count is looked at. The index counts from 0, so index 0
 * of 12 hits reads as 1 of 12.
 */
function countText({ count, index, stopped }: ReturnType<typeof searchInfo>): string {
  if (stopped) return tr('النمط معقد جدًا')
  return count ? tr(`${index + 1} من ${count}`) : tr('لا نتائج')
}

interface FormatChoiceProps {
  label: string
  value: string | undefined
  onChange: (format: string | undefined) => void
}

/**
 * A select holds strings only, so undefined is shown as '' and '' is handed back as undefined,
 * which clears the format in the options.
 */
function FormatChoice({ label, value, onChange }: FormatChoiceProps) {
  return (
    <label className="check">
      {tr(label)}
      <select value={value ?? ''} onChange={event => onChange(event.target.value || undefined)}>
        {FORMATS.map(format => (
          <option key={format.value} value={format.value}>
            {tr(format.label)}
          </option>
        ))}
      </select>
    </label>
  )
}
