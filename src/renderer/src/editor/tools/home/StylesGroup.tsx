// The style gallery: the usual styles at hand, the others in a menu.

import type { Editor, Command as Step } from '@tiptap/core'
import { tr } from '../../../i18n'
import { highlighted, selectedParagraphs } from '../../../lib/selectedParagraphs'
import { type Choice, ChoiceMenu, Group, Icon, Popover, stop } from '../../../ui'
import { type EditorContext, useFollow } from '../../actions'
import {
  applyNamedStyle,
  cleanNamedStyles,
  currentStyleId,
  dropNumbers,
  leaveListsFor,
  leaveLooks,
  leaveStyles,
  QUICK_STYLES,
  userStyles,
} from '../../styles'
import { asOneStep } from '../../undo/steps'
import { clearFormatting } from '../formatting/text'
import { createStyle } from '../styles/createStyle'

/**
 * Draws the style gallery and applies the picked style to the selected blocks. Chips and the
 * user's own styles go through applyNamedStyle; the entries of OTHER_STYLES carry their own
 * `apply`, mostly a chain that strips the former style, reshapes the block and then sets its
 * looks. The steps of a chain share one transaction, so each sees what the one before has left,
 * and their order counts. The menu sends plain strings, which `pick` sorts into fixed actions, own
 * styles and built-in entries.
 */
const CHIPS = [
  { id: 'p', label: 'عادي' },
  { id: 'h1', label: 'عنوان 1' },
  { id: 'h2', label: 'عنوان 2' },
  { id: 'h3', label: 'عنوان 3' },
  { id: 'h4', label: 'عنوان 4' },
]
/**
 * Limits the chips alone; the menu lists all own styles, including those that already have a chip.
 */
const MOST_OWN_CHIPS = 6

/** Where all is text already, the framework would take it out of its lists. */
const becomeText: Step = ({ tr, commands }) => {
  // `every` is true for an empty list, so the length is checked too: without any lines found,
  // setParagraph still gets its try. Returning true without a change counts as a step done.
  const lines = selectedParagraphs(tr.selection)
  const isText = lines.length > 0 && lines.every(({ node }) => node.type.name === 'paragraph')
  return isText || commands.setParagraph()
}

const { title, subtitle, nospacing } = QUICK_STYLES

/** Looks made of several settings at once, and headings that have no place beside the others. */
const OTHER_STYLES: Record<string, { label: string; apply: (editor: Editor) => void }> = {
  title: {
    label: 'العنوان الرئيسي',
    // Lists are left before the heading is set and the alignment comes last, on the block in its
    // final form. The letters are handed over separately because dressBlock must widen the
    // selection for them.
    apply: editor =>
      dressBlock(
        editor,
        steps =>
          steps
            .command(leaveListsFor)
            .setHeading({ level: 1 })
            .command(dropNumbers)
            .setTextAlign(title.line.textAlign),
        title.letters,
      ),
  },
  subtitle: {
    label: 'عنوان فرعي',
    apply: editor =>
      dressBlock(
        editor,
        steps => steps.command(dropNumbers).command(becomeText).setBlockAttr(subtitle.line),
        subtitle.letters,
      ),
  },
  nospacing: {
    label: 'بلا تباعد',
    // Sets nothing on the letters, so it needs no dressBlock and the selection stays as it is.
    apply: editor =>
      undressed(editor).command(dropNumbers).command(becomeText).setBlockAttr(nospacing.line).run(),
  },
  quote: {
    label: 'اقتباس',
    // Begins with leaveLooks instead of the leaveStyles of `undressed`. The last step is a toggle,
    // so it can lift a quote as well as make one.
    apply: editor =>
      editor
        .chain()
        .focus()
        .command(leaveLooks)
        .command(leaveListsFor)
        .command(dropNumbers)
        .command(becomeText)
        .toggleBlockquote()
        .run(),
  },
  h3: { label: 'عنوان 3', apply: editor => applyNamedStyle(editor, 'h3') },
  h4: { label: 'عنوان 4', apply: editor => applyNamedStyle(editor, 'h4') },
  h5: { label: 'عنوان 5', apply: editor => applyNamedStyle(editor, 'h5') },
  h6: { label: 'عنوان 6', apply: editor => applyNamedStyle(editor, 'h6') },
}

type Steps = ReturnType<Editor['chain']>

/** The first steps of each: without what the style before had set. */
const undressed = (editor: Editor) => editor.chain().focus().command(leaveStyles)

/** Dresses the whole block. What was selected grows to it, but a caret stays: the next letter replaces nothing. */
function dressBlock(editor: Editor, block: (steps: Steps) => Steps, text: Record<string, string>): void {
  // Read before the chain runs, since its steps move the selection. Only the caret's offset within
  // its block is used later.
  const { empty, $from: caret } = editor.state.selection
  block(undressed(editor))
    .command(({ tr, commands }) => {
      // On a bare caret setMark would only store the mark for the next letter, so the selection is
      // first stretched from the start of the first block to the end of the last.
      const { $from, $to } = highlighted(tr.selection)
      // Selected cells are whole already, and as text they would be one of them.
      return !$from.parent.inlineContent || commands.setTextSelection({ from: $from.start(), to: $to.end() })
    })
    .setMark('textStyle', text)
    .command(({ tr, commands }) => {
      // Puts a caret back by its offset, because leaving a list shifts positions in the document
      // but not within the block. A caret 3 letters into a block that now starts at 10 returns to
      // 13. An empty block left the selection bare, so there is nothing to undo.
      const { $from, empty: isBare } = tr.selection
      return !empty || isBare || commands.setTextSelection($from.start() + caret.parentOffset)
    })
    .run()
}

/**
 * The style and the marks are changed by separate calls; the wrapper lets one undo bring both
 * back.
 */
const clearStyle = (editor: Editor) =>
  asOneStep(editor, () => {
    applyNamedStyle(editor, 'p')
    clearFormatting(editor)
  })

/**
 * Derived from the keys of OTHER_STYLES, which is what lets the last branch of `pick` look an
 * entry up without a check.
 */
const OTHER_CHOICES: readonly Choice<string>[] = Object.entries(OTHER_STYLES).map(([value, { label }]) => ({
  value,
  label,
}))
const LAST_CHOICES: readonly Choice<string>[] = [
  { value: 'new', label: 'إنشاء نمط…' },
  { value: 'clear', label: 'مسح التنسيق' },
  { value: 'pane', label: 'جزء الأنماط…' },
]

/** An opened file brings ids of its own, which may be those of other entries. */
const OWN = 'own:'

export function StylesGroup({ editor, actions }: EditorContext) {
  const { layout, showPanel } = actions
  const currentStyle = useFollow(editor, currentStyleId)
  const own = userStyles(cleanNamedStyles(layout.namedStyles))

  // The prefix keeps own ids apart from built-in keys: "own:title" applies the user's style with
  // the id "title", while "title" runs the entry above. A new fixed choice needs a branch before
  // the last one, where an unknown key would fail.
  const pick = (picked: string) => {
    if (picked === 'new') void createStyle(editor, actions)
    else if (picked === 'pane') showPanel('styles')
    else if (picked === 'clear') clearStyle(editor)
    else if (picked.startsWith(OWN)) applyNamedStyle(editor, picked.slice(OWN.length))
    else OTHER_STYLES[picked].apply(editor)
  }
  return (
    <Group title="الأنماط" icon="styles" onMore={() => showPanel('styles')}>
      <div className="style-gallery">
        {CHIPS.map(({ id, label }) => (
          <button
            key={id}
            type="button"
            className={`style-chip ${id}${id === currentStyle ? ' active' : ''}`}
            aria-pressed={id === currentStyle}
            title={tr(label)}
            data-ar={label}
            onMouseDown={stop}
            onClick={() => applyNamedStyle(editor, id)}
          >
            <span>{tr(label)}</span>
          </button>
        ))}
        {own.slice(0, MOST_OWN_CHIPS).map(({ id, name }) => (
          <button
            key={id}
            type="button"
            className={`style-chip${id === currentStyle ? ' active' : ''}`}
            aria-pressed={id === currentStyle}
            data-custom-style={name}
            translate="no"
            title={name}
            onMouseDown={stop}
            onClick={() => applyNamedStyle(editor, id)}
          >
            <span dir="auto">{name}</span>
          </button>
        ))}
        <Popover icon={<Icon name="chevron-down" size={14} />} label="أنماط أخرى">
          {close => (
            <ChoiceMenu
              options={[
                ...OTHER_CHOICES,
                ...own.map(({ id, name }) => ({ value: OWN + id, label: name, own: true })),
                ...LAST_CHOICES,
              ]}
              onPick={picked => {
                // The menu is closed first, before a pick opens a pane or starts creating a style.
                close()
                pick(picked)
              }}
            />
          )}
        </Popover>
      </div>
    </Group>
  )
}
