// The status bar: where the caret is, how long the text is, and how it is shown.

import { tr, trWith } from '../../i18n'
import { Icon, stop } from '../../ui'
import type { EditorContext, StatusItem, ViewState } from '../actions'
import { useFollow } from '../actions'
import { countWords } from '../text/model/wordCount'
import { VIEW_NAMES } from '../view'
import { STATUS_ITEMS, VIEWS } from './lists'
import { LEAST_ZOOM, MOST_ZOOM, ZOOM_STEP } from './zoom'

/**
 * Draws the status bar from two lists of items, its own and those of STATUS_ITEMS, and gives each
 * the same editor context. Items marked `end` are grouped in a block after the others. Page and
 * word counts follow the editor through useFollow, while tracking, view and zoom are read from the
 * actions. Zoom is a factor shown as a rounded percentage, so 1.25 reads 125%.
 */
const percent = (zoom: number) => `${Math.round(zoom * 100)}%`

export function StatusBar(context: EditorContext) {
  // OWN_ITEMS is declared at the end of the file, which works because it is read on render and not
  // while the module loads. On either side the own items come first.
  const items = [...OWN_ITEMS, ...STATUS_ITEMS]
  const show = ({ name, Item }: StatusItem) => <Item key={name} {...context} />
  return (
    <footer className="status-bar">
      {items.filter(({ end }) => !end).map(show)}
      <div className="status-end">{items.filter(({ end }) => end).map(show)}</div>
    </footer>
  )
}

function Page({ editor }: EditorContext) {
  // `from` is the lower end of the selection, so one that runs from page 2 to page 4 shows 2.
  const { page, pages } = useFollow(editor, ({ state, storage }) => ({
    page: storage.pagination.pageAt(state.selection.from),
    pages: storage.pagination.pages,
  }))
  return <span>{tr(`صفحة ${page} من ${pages}`)}</span>
}

/**
 * Counts the whole document; selecting a part of it does not change the number.
 */
function Words({ editor }: EditorContext) {
  const words = useFollow(editor, ({ state }) => countWords(state.doc))
  return <span>{trWith('{0} كلمة', words)}</span>
}

const Tracking = ({ actions }: EditorContext) =>
  actions.tracking ? <span>{tr('تعقب التغييرات: قيد التشغيل')}</span> : null

function Views({ actions }: EditorContext) {
  const { view, setView } = actions
  // A view without an icon gives an empty array, which flatMap drops, so print, read and web get
  // buttons and outline and draft do not. While focus is on, no mode button shows as pressed. The
  // focus button sends the opposite of its present state, so a second press turns it off.
  const views: {
    label: string
    icon: Parameters<typeof Icon>[0]['name']
    on: boolean
    patch: Partial<ViewState>
  }[] = [
    ...Object.values(VIEWS).flatMap(({ mode, icon }) =>
      icon
        ? {
            label: VIEW_NAMES[mode],
            icon,
            on: view.mode === mode && !view.focus,
            patch: { mode, immersive: false },
          }
        : [],
    ),
    { label: 'التركيز', icon: 'focus', on: view.focus, patch: { focus: !view.focus } },
  ]
  return (
    <fieldset className="status-views" aria-label={tr('طرق العرض')}>
      {views.map(({ label, icon, on, patch }) => (
        <button
          key={label}
          type="button"
          className="icon-btn"
          aria-pressed={on}
          aria-label={tr(label)}
          title={tr(label)}
          onMouseDown={stop}
          onClick={() => setView(patch)}
        >
          <Icon name={icon} size={16} />
        </button>
      ))}
    </fieldset>
  )
}

/**
 * The slider works in the same factor as `zoom`, and its value arrives as a string, hence Number.
 * The value text gives assistive technology the percentage in place of the raw factor.
 */
function Zoom({ actions: { zoom, setZoom } }: EditorContext) {
  return (
    <div className="status-zoom">
      <output>{percent(zoom)}</output>
      <input
        type="range"
        aria-label={tr('التكبير')}
        title={tr('التكبير')}
        aria-valuetext={percent(zoom)}
        min={LEAST_ZOOM}
        max={MOST_ZOOM}
        step={ZOOM_STEP}
        value={zoom}
        onChange={event => setZoom(Number(event.target.value))}
      />
    </div>
  )
}

const OWN_ITEMS: readonly StatusItem[] = [
  { name: 'page', Item: Page },
  { name: 'words', Item: Words },
  { name: 'tracking', Item: Tracking },
  { name: 'views', Item: Views, end: true },
  { name: 'zoom', Item: Zoom, end: true },
]
