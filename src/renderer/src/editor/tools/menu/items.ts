// What the context menu of the document offers at this moment.

import type { Editor } from '@tiptap/core'
import { bridge } from '../../../../../bridge'
import type { IconName } from '../../../ui'
import {
  type Command,
  type ContextMenuRequest,
  type EditorContext,
  isAllowed,
  runCommand,
} from '../../actions'
import { copy, cut, paste, pasteAsText } from '../../input/clipboard'
import { setWrap, wrapChoices } from '../../pageLayout'
import { replaceIssue } from '../../review/proofing'
import { asOneStep } from '../../undo/steps'
import { NEW_COMMENT } from '../comments/commands'
import { PARAGRAPH_COMMANDS, TEXT_COMMANDS } from '../formatting/commands'
import { INSERT_COMMANDS } from '../insert/commands'

/**
 * Describes the context menu as plain data, from which the menu component draws its entries.
 * Separate builders deal with spelling, with text and clipboard, and with a selected picture, and
 * menuItems joins their blocks with lines between them. The disabled and checked flags are fixed
 * when the list is built, while run acts on the editor at the moment of the click. A list must
 * therefore be built again when the selection changes.
 */
export type MenuItem =
  | {
      kind: 'command'
      label: string
      en?: string
      icon?: IconName
      disabled?: boolean
      checked?: boolean
      /** The label is a word of the document's, not one of the interface. */
      own?: boolean
      run: () => unknown
    }
  | { kind: 'heading'; label: string }
  | { kind: 'line' }

const LINE: MenuItem = { kind: 'line' }
const MOST_SUGGESTIONS = 6

/**
 * A message in the shape of a command: it is disabled, so its run is there for the type alone.
 */
const note = (label: string): MenuItem => ({ kind: 'command', label, disabled: true, run: () => undefined })

/** `suggestions` is null until the dictionary has answered. */
export function menuItems(
  context: EditorContext,
  { spell, layoutOnly }: ContextMenuRequest,
  suggestions: readonly string[] | null,
): MenuItem[] {
  const { editor } = context
  // textItems gives several blocks and is spread; the other two builders give one block each.
  const blocks = [
    spell && editor.isEditable ? spellingItems(editor, spell, suggestions) : [],
    ...(layoutOnly ? [] : textItems(context)),
    wrapItems(editor),
  ]
  // Empty blocks are dropped before the lines are added, so a line never comes first or twice in a
  // row. If all are empty the result is an empty list, on which the menu closes itself.
  return blocks.filter(({ length }) => length).flatMap((block, i) => (i ? [LINE, ...block] : block))
}

function spellingItems(
  editor: Editor,
  { word, at }: NonNullable<ContextMenuRequest['spell']>,
  suggestions: readonly string[] | null,
): MenuItem[] {
  const { proofing } = editor.storage
  const words: MenuItem[] = (suggestions ?? []).slice(0, MOST_SUGGESTIONS).map(label => ({
    kind: 'command',
    label,
    own: true,
    // The request's range travels with the word: for 'a mispeling' that is 3 to 12, which the
    // chosen label replaces as one undo step.
    run: () => asOneStep(editor, () => replaceIssue(editor, { ...at, text: word }, label)),
  }))
  // Null and an empty list differ here: the first is still waiting, the second is a final answer.
  if (!suggestions) words.push(note('…'))
  else if (!words.length) words.push(note('لا توجد اقتراحات'))
  return [
    ...words,
    {
      kind: 'command',
      label: 'تجاهل الكل',
      // Adds the word to the editor's own set and leaves the dictionary alone. The refresh comes
      // last, when the set already holds the word.
      run: () => {
        proofing.ignored.add(word)
        proofing.refresh()
      },
    },
    {
      kind: 'command',
      label: 'إضافة إلى القاموس',
      run: () => {
        // The call is not awaited. Taking the word out of bad here lets the refresh work without
        // the dictionary's reply, and also where there is no bridge.
        void bridge?.spell.add(word)
        proofing.bad.delete(word)
        proofing.refresh()
      },
    },
  ]
}

function textItems(context: EditorContext): MenuItem[][] {
  const { editor } = context
  const { isEditable } = editor
  const { empty } = editor.state.selection
  // Wraps a shared command as an entry, so permission and execution go through the same functions
  // as for other users of that command.
  const item = (command: Command): MenuItem => ({
    kind: 'command',
    label: command.label,
    icon: command.icon,
    disabled: !isAllowed(command, context),
    run: () => runCommand(command, context),
  })
  const clipboard: MenuItem[] = [
    { kind: 'command', label: 'قص', icon: 'cut', disabled: !isEditable || empty, run: () => cut(editor) },
    { kind: 'command', label: 'نسخ', icon: 'copy', disabled: empty, run: () => copy(editor) },
  ]
  // A document that is only read ends here with two entries. Copying depends on the selection
  // alone, while cutting also needs an editable document.
  if (!isEditable) return [clipboard]
  clipboard.push(
    { kind: 'command', label: 'لصق', icon: 'paste', run: () => paste(editor) },
    { kind: 'command', label: 'لصق كنص فقط', icon: 'paste-text', run: () => pasteAsText(editor) },
  )
  return [
    clipboard,
    [item(TEXT_COMMANDS.fontDialog), item(PARAGRAPH_COMMANDS.paragraphDialog)],
    [item(INSERT_COMMANDS.link), item(NEW_COMMENT)],
  ]
}

function wrapItems(editor: Editor): MenuItem[] {
  const { selection } = editor.state
  // A text selection has no node property, so this yields null for it, and the check below also
  // turns away selected nodes other than pictures.
  const picture = 'node' in selection ? (selection.node as { type: any; attrs: any }) : null
  if (!editor.isEditable || picture?.type.name !== 'image') return []
  return [
    { kind: 'heading', label: 'التفاف النص' },
    ...wrapChoices(editor).map(
      ({ id, ...words }): MenuItem => ({
        kind: 'command',
        ...words,
        // The id is kept out of the entry and used here; the remaining properties of the choice
        // become the entry's own.
        run: () => asOneStep(editor, () => setWrap(editor, id)),
      }),
    ),
  ]
}
