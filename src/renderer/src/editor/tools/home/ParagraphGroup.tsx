// The looks of the selected paragraphs: lists, indents, alignment, direction, colours, lines and spacing.

import type { Editor } from '@tiptap/core'
import { CellSelection } from '@tiptap/pm/tables'
import { tr } from '../../../i18n'
import { ChoiceMenu, Group, Icon, Popover, Split, Swatches } from '../../../ui'
import { type EditorContext, useFollow } from '../../actions'
import { CommandBtn } from '../../actions/CommandBtn'
import type { ListName } from '../../paragraph'
import { sortSelection } from '../../text'
import {
  BORDER_OPTIONS,
  BULLET_STYLES,
  LINE_HEIGHTS,
  MULTILEVEL_STYLES,
  NUMBER_STYLES,
  SHADING_COLORS,
} from '../formatting/choices'
import { explainHeadings, PARAGRAPH_COMMANDS } from '../formatting/commands'
import { selectionLook } from '../formatting/look'
import { numberRows } from '../formatting/rowNumbers'
import { shownLook, styleAt, styleLook } from '../formatting/selectionLook'
import { FOR_LETTERS, lettersEditor } from '../notes/openNote'
import { askSort } from '../table/forms'
import { styleClauses } from './clauseNumbers'

/**
 * Draws the paragraph group and applies its picks to the selected paragraphs. Simple looks such as
 * borders, shading and spacing go through setBlock, while lists and sorting first decide which
 * kind of content they are dealing with. The menus show what the state and layout give at the
 * moment. Only the alignment and direction buttons follow the editor of an open note; the others
 * keep the editor of the context.
 */
const LINE_CHOICES = LINE_HEIGHTS.map(value => ({ value, label: String(value) }))
const SORT_CHOICES = [
  { value: 'asc', label: 'تصاعدي (أ إلى ي)' },
  { value: 'desc', label: 'تنازلي (ي إلى أ)' },
]

/** After a paragraph whose style has none, in px. */
const USUAL_SPACE = 11

/**
 * Takes the focus back to the text in the same chain, so callers only have to close their menu.
 */
const setBlock = (editor: Editor, attributes: Record<string, unknown>) =>
  editor.chain().focus().setBlockAttr(attributes).run()

export function ParagraphGroup(context: EditorContext) {
  const { editor, actions } = context
  const button = (name: keyof typeof PARAGRAPH_COMMANDS) => (
    <CommandBtn command={PARAGRAPH_COMMANDS[name]} context={context} />
  )
  // Takes the list first and returns the function that draws the menu once it is given `close`.
  // That way one body serves bullets, numbers and multilevel lists.
  const listMenu =
    (list: ListName, options: typeof NUMBER_STYLES, allLevels?: boolean) => (close: () => void) => (
      <ChoiceMenu
        options={options}
        onPick={style => {
          close()
          // The order matters: the first handler that returns true ends the pick. Clauses are
          // asked for ordered lists only, and table rows only for multilevel styles. A bullet
          // style therefore passes both and goes straight to setListStyle.
          if (list === 'orderedList' && styleClauses(context, style, allLevels)) return editor.view.focus()
          if (allLevels && numberRows(context, style)) return editor.view.focus()
          editor.chain().focus().setListStyle(list, style, allLevels).run()
          // Reached only when an ordinary list style was applied, as both handlers above return
          // early.
          explainHeadings(context)
        }}
      />
    )
  const sort = (direction: string) => {
    // Selected cells are sorted through a form that asks for more, so they must be caught before
    // sortSelection, which is for paragraphs and list items.
    if (editor.state.selection instanceof CellSelection) return void askSort(context, direction)
    const isSorted = sortSelection(editor, direction)
    editor.view.focus()
    // A false result means there was nothing to sort, such as a single paragraph, and the user is
    // told what to select.
    if (isSorted) return
    void actions.dialogs.info('حدّد ما تريد فرزه', 'حدّد فقرتين أو أكثر، أو عدة عناصر من قائمة، ثم اختر الفرز.')
  }
  return (
    <Group title="فقرة" onMore={() => actions.openDialog('paragraph')}>
      <div className="rb-rows">
        <div className="rb-row">
          <Split label="التعداد النقطي" button={button('bullets')}>
            {listMenu('bulletList', BULLET_STYLES)}
          </Split>
          <Split label="التعداد الرقمي" button={button('numbers')}>
            {listMenu('orderedList', NUMBER_STYLES)}
          </Split>
          <Popover icon={<Icon name="multilevel" />} label="قائمة متعددة المستويات">
            {listMenu('orderedList', MULTILEVEL_STYLES, true)}
          </Popover>
          {button('tasks')}
          {button('outdent')}
          {button('indent')}
          <Popover icon={<Icon name="sort" />} label="فرز">
            {close => (
              <ChoiceMenu
                options={SORT_CHOICES}
                onPick={direction => {
                  close()
                  sort(direction)
                }}
              />
            )}
          </Popover>
          {button('formattingMarks')}
        </div>
        <div className="rb-row">
          <Sides {...context} />
          <Shading {...context} />
          <Popover icon={<Icon name="border-outside" />} label="حدود الفقرة">
            {close => (
              <ChoiceMenu
                options={BORDER_OPTIONS}
                current={selectionLook(editor.state).block.border ?? null}
                onPick={border => {
                  // borderLine is reset along with the border, or a line chosen for the earlier
                  // border would stay on the new one.
                  setBlock(editor, { border, borderLine: null })
                  close()
                }}
              />
            )}
          </Popover>
          <Popover icon={<Icon name="line-spacing" />} label="تباعد الأسطر">
            {close => <SpacingMenu {...context} close={close} />}
          </Popover>
        </div>
      </div>
    </Group>
  )
}

/** Paragraphs of an open note have these, too. */
function Sides({ editor: main, actions }: EditorContext) {
  // Swaps the main editor for the one whose letters are being edited; the commands below get it in
  // a context of their own.
  const editor = useFollow(main, lettersEditor)
  const button = (name: keyof typeof PARAGRAPH_COMMANDS) => (
    <CommandBtn command={PARAGRAPH_COMMANDS[name]} context={{ editor, actions }} />
  )
  // The inner row is fixed to right-to-left, so the button for aligning right stands on the right
  // and the one for left on the left, whatever the direction of the window.
  return (
    <span className="rb-row" {...{ [FOR_LETTERS]: '' }}>
      <span className="rb-row" dir="rtl">
        {button('alignRight')}
        {button('alignCenter')}
        {button('alignLeft')}
      </span>
      {button('justify')}
      {button('rightToLeft')}
      {button('leftToRight')}
    </span>
  )
}

function Shading({ editor, actions: { layout } }: EditorContext) {
  // Follows the shading as shown, which may come from the style, hence the layout as a dependency.
  // Without any, the indicator is transparent.
  const shading = useFollow(editor, ({ state }) => shownLook(state, layout).shading ?? 'transparent', [
    layout,
  ])
  return (
    <Popover icon={<Icon name="shading" />} label="تظليل الفقرة" indicator={shading}>
      {close => {
        const pick = (next: string | null) => {
          setBlock(editor, { shading: next })
          close()
        }
        return (
          <Swatches
            colors={SHADING_COLORS}
            current={shading}
            onPick={pick}
            clearLabel="بلا تظليل"
            onClear={() => pick(null)}
          />
        )
      }}
    </Popover>
  )
}

function SpacingMenu({ editor, actions, close }: EditorContext & { close: () => void }) {
  const { line, after } = shownLook(editor.state, actions.layout)
  // The look of the style alone, without the paragraph's own settings. It decides how a removed
  // space is brought back.
  const style = styleLook(styleAt(editor.state), actions.layout)
  // Three cases follow. A paragraph showing 8 after it gets spaceAfter 0. One showing 0 whose
  // style has 8 gets null, which leaves the space to the style again. One showing 0 whose style
  // has none either gets USUAL_SPACE, since null would change nothing.
  const hasNone = after === 0
  const label = hasNone ? 'إضافة مسافة بعد الفقرة' : 'إزالة المسافة بعد الفقرة'
  const set = (attributes: Record<string, unknown>) => {
    setBlock(editor, attributes)
    close()
  }
  return (
    <>
      <ChoiceMenu options={LINE_CHOICES} current={line} onPick={height => set({ lineHeight: height })} />
      <div className="menu-line" />
      <button
        type="button"
        className="menu-item"
        data-ar={label}
        onClick={() => set({ spaceAfter: !hasNone ? 0 : style.after ? null : USUAL_SPACE })}
      >
        {tr(label)}
      </button>
    </>
  )
}
