// The Layout tab: paper, margins, columns and breaks; indents and spacing; arranging pictures.

import { useState } from 'react'
import { tr } from '../../../i18n'
import { CommandMenu, Group, Icon, type MenuRow, Popover } from '../../../ui'
import type { EditorContext, RibbonTab } from '../../actions'
import { ActionMenu } from '../../actions/ActionMenu'
import { breakOutsideBoxes, breakPage } from '../../actions/pageBreak'
import { cleanHyphenation, presetColumns } from '../../pageLayout'
import { readingSide } from '../../paragraph'
import { asOneStep } from '../../undo/steps'
import { ArrangeGroup } from '../arrange/ArrangeGroup'
import { COLUMN_PRESETS, ColumnsDialog, ColumnsThumb } from './ColumnsDialog'
import { HyphenDialog } from './HyphenDialog'
import { hyphenationRows, lineNumberRows } from './lineText'
import { boundAt, marginRows, writeLastMargins } from './margins'
import { ORIENTATIONS, PAPERS, PageSetupDialog } from './PageSetupDialog'
import { ParagraphGroup } from './ParagraphGroup'
import { applyColumns, breakAtCursor, columnsHere, insertSectionBreak, textWidthOf } from './sections'
import './pageLayout.css'

/**
 * 'margins' and 'paper' both open Page Setup, each at its own tab.
 */
type OpenDialog = 'margins' | 'paper' | 'columns' | 'hyphens'

const SECTION_BREAKS = [
  { kind: 'nextPage', label: 'الصفحة التالية', hint: 'يبدأ القسم الجديد في الصفحة التالية' },
  { kind: 'continuous', label: 'مستمر', hint: 'يبدأ القسم الجديد في الصفحة نفسها' },
  { kind: 'evenPage', label: 'صفحة زوجية', hint: 'يبدأ القسم الجديد في الصفحة الزوجية التالية' },
  { kind: 'oddPage', label: 'صفحة فردية', hint: 'يبدأ القسم الجديد في الصفحة الفردية التالية' },
] as const

function breakRows(context: EditorContext): MenuRow[] {
  const { editor, actions } = context
  // Wraps an insertion for a menu row and returns a function, so nothing happens until the row is
  // chosen. `breakOutsideBoxes` gets the insertion together with the message about text boxes.
  const breakText = (insert: () => void) => () =>
    breakOutsideBoxes(context, tr('يبقى مربع النص كاملًا: ضع المؤشر خارجه لإدراج الفاصل'), insert)
  const breaks = [
    { label: 'صفحة', hint: 'بداية صفحة جديدة', run: () => breakPage(context, 1) },
    {
      label: 'عمود',
      hint: 'يبدأ ما بعده في العمود التالي',
      run: breakText(() => breakAtCursor(editor, { type: 'columnBreak' })),
    },
    {
      label: 'التفاف النص',
      hint: 'ينهي السطر ويبقى في الفقرة نفسها',
      // A line break stays inside its paragraph, so it goes in directly and not through
      // `breakText`. Focus comes first in the chain because the menu may have taken it.
      run: () => editor.chain().focus().setHardBreak().run(),
    },
  ]
  // The labels can be short because a title stands above them; `name` joins the two, so that a row
  // can still be told apart without its title.
  return [
    { title: 'فواصل الصفحات' },
    ...breaks.map(row => ({ ...row, name: `فاصل ${row.label}` })),
    { title: 'فواصل الأقسام' },
    ...SECTION_BREAKS.map(({ kind, label, hint }) => ({
      label,
      hint,
      name: `قسم ${label}`,
      run: breakText(() => insertSectionBreak(editor, actions.layout, kind)),
    })),
  ]
}

/**
 * Asks the browser for the direction in effect at the start of the selection, which includes what
 * the text inherits. `domAtPos` may return a text node, which has no computed style, so its parent
 * element is used; without any element the answer is false.
 */
function runsRtl({ view, state }: EditorContext['editor']): boolean {
  const { node } = view.domAtPos(state.selection.from)
  const element = node instanceof Element ? node : node.parentElement
  return !!element && getComputedStyle(element).direction === 'rtl'
}

function columnRows({ editor, actions }: EditorContext): MenuRow[] {
  // Columns whose preset is not in the list, such as 'custom', leave every row unchecked.
  const current = columnsHere(editor, actions.layout).preset
  return COLUMN_PRESETS.map(({ preset, label }) => ({
    label,
    name: `أعمدة ${label}`,
    icon: <ColumnsThumb preset={preset} rtl={runsRtl(editor)} />,
    checked: preset === current,
    // A row applies to the whole section; choosing another target takes the dialog. The preset is
    // turned into lengths only here, from the text width of the current layout.
    run: () => applyColumns(editor, actions, presetColumns(preset, textWidthOf(actions.layout)), 'section'),
  }))
}

/**
 * `open` is split off so that `context` can be handed on to the row builders as a plain editor
 * context.
 */
function PageSetupGroup({ open, ...context }: EditorContext & { open: (dialog: OpenDialog) => void }) {
  const { layout, setLayout } = context.actions
  // Returns a separator and the row that opens a dialog, to be spread at the end of a menu.
  const more = (label: string, dialog: OpenDialog): MenuRow[] => ['line', { label, run: () => open(dialog) }]
  // These are functions, so the rows and their check marks are made when a menu asks for them.
  const orientations = () =>
    ORIENTATIONS.map(({ value: orientation, ...names }) => ({
      ...names,
      checked: orientation === layout.orientation,
      run: () => setLayout({ orientation }),
    }))
  // Only named papers are listed. A custom size checks no row and is reached through the Page
  // Setup dialog.
  const sizes = () =>
    PAPERS.map(({ value: size, label }) => ({
      label,
      checked: size === layout.size,
      run: () => setLayout({ size }),
    }))
  const turned = layout.orientation === 'landscape' ? 'turned' : undefined
  return (
    <Group title="إعداد الصفحة" onMore={() => open('margins')}>
      <ActionMenu
        large
        icon="margins"
        label="الهوامش"
        rows={() => [...marginRows(context), ...more('هوامش مخصصة…', 'margins')]}
      />
      <Popover large icon={<Icon name="page" className={turned} />} label="الاتجاه">
        {close => <CommandMenu rows={orientations()} close={close} />}
      </Popover>
      <ActionMenu
        large
        icon="page-size"
        label="الحجم"
        rows={() => [...sizes(), ...more('أحجام ورق أخرى…', 'paper')]}
      />
      <ActionMenu
        large
        icon="columns"
        label="أعمدة"
        rows={() => [...columnRows(context), ...more('أعمدة أخرى…', 'columns')]}
      />
      <div className="rb-col">
        <ActionMenu icon="page-break" label="فواصل" rows={() => breakRows(context)} />
        <ActionMenu icon="line-numbers" label="أرقام الأسطر" rows={() => lineNumberRows(context)} />
        <ActionMenu
          icon="hyphenation"
          label="الواصلة"
          rows={() => hyphenationRows(context, () => open('hyphens'))}
        />
      </div>
    </Group>
  )
}

function LayoutDialog({
  editor,
  actions,
  dialog,
  onClose,
}: EditorContext & { dialog: OpenDialog; onClose: () => void }) {
  const { layout, setLayout, userId } = actions
  // The hyphenation settings go through `cleanHyphenation` before `caps` is read, so the dialog
  // does not depend on the form in which the layout holds them.
  if (dialog === 'hyphens')
    return <HyphenDialog editor={editor} caps={cleanHyphenation(layout.hyphenation).caps} onClose={onClose} />
  // `columnsNow` reads the editor's state at each call, which lets the dialog see changes made
  // while it is open. The other props are worked out on each render.
  if (dialog === 'columns')
    return (
      <ColumnsDialog
        columnsNow={() => columnsHere(editor, layout)}
        textWidth={textWidthOf(layout)}
        rtl={runsRtl(editor)}
        canSelection={!editor.state.selection.empty}
        onClose={onClose}
        onDone={(settings, to) => {
          onClose()
          applyColumns(editor, actions, settings, to)
        }}
      />
    )
  // Past the two returns above, `dialog` can only be 'margins' or 'paper', which is why it fits
  // `initialTab`. The side comes from the document, as the layout does not hold it.
  const side = readingSide(editor.state.doc)
  return (
    <PageSetupDialog
      layout={layout}
      side={side}
      initialTab={dialog}
      onClose={onClose}
      setLayout={(patch, seen) => {
        // `patch` holds the values submitted and `seen` those the dialog opened with. The wrapper
        // makes whatever `setLayout` does to the document a single step for undo.
        asOneStep(editor, () => setLayout(patch, seen))
        writeLastMargins(userId, boundAt(side, patch))
      }}
    />
  )
}

function LayoutTab(context: EditorContext) {
  // Null means that no dialog is open. The dialog is unmounted then, so each opening starts with
  // fresh state read from the document and not with what was typed last time.
  const [dialog, setDialog] = useState<OpenDialog | null>(null)
  return (
    <>
      <PageSetupGroup {...context} open={setDialog} />
      <ParagraphGroup {...context} />
      <ArrangeGroup {...context} />
      {dialog && <LayoutDialog {...context} dialog={dialog} onClose={() => setDialog(null)} />}
    </>
  )
}

export const layoutTab: RibbonTab = { label: 'تخطيط', Panel: LayoutTab }
