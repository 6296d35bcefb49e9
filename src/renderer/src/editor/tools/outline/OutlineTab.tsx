// The Outline tab: levels of blocks, moving and folding sections, and what the outline shows.

import { Btn, CheckBox, ChoiceInput, Group, Icon } from '../../../ui'
import { type EditorContext, type RibbonTab, useFollow } from '../../actions'
import { expandCollapse, levelOf, moveOutline, outlineState, setOutline, setOutlineLevel } from '../../view'
import { BODY_TEXT, DEEPEST_LEVEL } from '../../view/model/outline'
import './outline.css'

/**
 * Index 0 gives level 1, so the choices run from 1 up to and including the deepest level.
 */
const LEVELS = Array.from({ length: DEEPEST_LEVEL }, (_, i) => ({ value: i + 1, label: `المستوى ${i + 1}` }))
const BLOCK_LEVELS = [{ value: BODY_TEXT, label: 'نص أساسي' }, ...LEVELS]
/**
 * The last choice lies one above the deepest level, so it cannot be mistaken for a real one.
 */
const SHOWN_LEVELS = [...LEVELS, { value: DEEPEST_LEVEL + 1, label: 'كل المستويات' }]

/**
 * Level 3 becomes 2, level 1 stays where it is, and body text enters the outline at its deepest
 * level.
 */
const promoted = (level: number) => (level === BODY_TEXT ? DEEPEST_LEVEL : Math.max(1, level - 1))
/**
 * The way down mirrors this: level 3 becomes 4, the deepest level drops to body text, and body
 * text stays body text.
 */
const demoted = (level: number) => (level === BODY_TEXT || level === DEEPEST_LEVEL ? BODY_TEXT : level + 1)

function OutlineTab({ editor, actions }: EditorContext) {
  // The level is that of the block in which the selection starts, so with several blocks selected
  // the box shows the first one's.
  const level = useFollow(editor, ({ state }) => levelOf(state.selection.$from.parent))
  const { showLevel, formatting, firstLineOnly } = useFollow(editor, outlineState)
  const button = (glyph: string, label: string, run: () => void) => (
    <Btn icon={<span className="outline-glyph">{glyph}</span>} label={label} onClick={run} />
  )
  // Lists and boxes take the keyboard; it goes back to the text.
  const set = (patch: Parameters<typeof setOutline>[1]) => {
    setOutline(editor, patch)
    editor.view.focus()
  }
  // Takes a level or a function from one level to another. The buttons hand over `promoted` and
  // `demoted` uncalled, because `level` describes just the first selected block and would be the
  // wrong start for others at different levels.
  const setLevel = (wanted: Parameters<typeof setOutlineLevel>[1]) => {
    setOutlineLevel(editor, wanted)
    editor.view.focus()
  }
  return (
    <>
      <Group title="أدوات المخطط التفصيلي">
        <div className="rb-rows outline-tools">
          <div className="rb-row">
            {button('«', 'ترقية إلى عنوان 1', () => setLevel(1))}
            {button('‹', 'ترقية', () => setLevel(promoted))}
            <ChoiceInput label="مستوى المخطط" value={level} options={BLOCK_LEVELS} onChange={setLevel} />
            {button('›', 'تخفيض', () => setLevel(demoted))}
            {button('»', 'تخفيض إلى نص أساسي', () => setLevel(BODY_TEXT))}
          </div>
          <div className="rb-row">
            {button('▲', 'نقل لأعلى', () => moveOutline(editor, true))}
            {button('▼', 'نقل لأسفل', () => moveOutline(editor, false))}
            {button('+', 'توسيع', () => expandCollapse(editor, false))}
            {button('−', 'طي', () => expandCollapse(editor, true))}
            <ChoiceInput
              label="إظهار المستوى"
              value={showLevel}
              options={SHOWN_LEVELS}
              onChange={showLevel => set({ showLevel })}
            />
          </div>
        </div>
        <div className="rb-checks">
          <CheckBox
            label="إظهار تنسيق النص"
            value={formatting}
            onChange={formatting => set({ formatting })}
          />
          <CheckBox
            label="إظهار السطر الأول فقط"
            value={firstLineOnly}
            onChange={firstLineOnly => set({ firstLineOnly })}
          />
        </div>
      </Group>
      <Group title="إغلاق">
        <Btn
          large
          icon={<Icon name="cancel" />}
          label="إغلاق طريقة عرض المخطط التفصيلي"
          onClick={() => actions.setView({ mode: 'print' })}
        />
      </Group>
    </>
  )
}

export const outlineTab: RibbonTab = {
  label: 'مخطط تفصيلي',
  Panel: OutlineTab,
  // The tab depends on the view mode alone, so its close button needs to do no more than set the
  // mode to print for the tab to go too.
  shown: ({ actions }) => actions.view.mode === 'outline',
  selects: true,
  after: 'عرض',
}
