// The looks of the selected text.

import type { Editor } from '@tiptap/core'
import { tr, trWith } from '../../../i18n'
import { ChoiceMenu, Group, Icon, Popover, Split, Swatches, TEXT_COLORS } from '../../../ui'
import { FontPicker } from '../../../ui/fontPicker'
import { type EditorContext, useFollow } from '../../actions'
import { CommandBtn } from '../../actions/CommandBtn'
import { changeCase } from '../../text'
import { CASE_MODES, EFFECTS, HIGHLIGHT_COLORS, SIZES, UNDERLINE_VARIANTS } from '../formatting/choices'
import { TEXT_COMMANDS } from '../formatting/commands'
import { designFor, selectionLook } from '../formatting/look'
import { shownLetters, shownLook } from '../formatting/selectionLook'
import { setSize, setTextStyle } from '../formatting/text'
import { FOR_LETTERS, lettersEditor } from '../notes/openNote'

/**
 * Draws the font group and applies its picks to the selected text. The group first settles which
 * editor the letters belong to, then hands that editor to its buttons and menus. What they show is
 * read from the editor's state, partly together with the layout. Picks go back as marks, through
 * setTextStyle and setSize or through a chain of the editor's own, and the next state brings the
 * new look. In the effects and colour menus, null stands for taking a setting away.
 */
const EFFECT_CHOICES = [...EFFECTS, { value: null, label: 'بلا تأثير' }]

export function FontGroup({ editor: main, actions }: EditorContext) {
  // The main editor serves only to find this one. Everything below must use `editor`, or a pick
  // would land in the main text while the letters of a note are being edited.
  const editor = useFollow(main, lettersEditor)
  // Rebuilt with the followed editor, since the context passed in still holds the main one.
  const context = { editor, actions }
  const button = (name: keyof typeof TEXT_COMMANDS) => (
    <CommandBtn command={TEXT_COMMANDS[name]} context={context} />
  )
  return (
    <Group title="الخط" onMore={() => actions.openDialog('font')}>
      <div className="rb-rows" {...{ [FOR_LETTERS]: '' }}>
        <div className="rb-row">
          <FontAndSize {...context} />
          {button('growFont')}
          {button('shrinkFont')}
          <Popover icon={<Icon name="case" />} label="تغيير حالة الأحرف">
            {close => (
              <ChoiceMenu
                options={CASE_MODES}
                onPick={mode => {
                  // changeCase is given no focus step, so the focus is returned to the text by
                  // hand before the menu closes.
                  changeCase(editor, mode)
                  editor.view.focus()
                  close()
                }}
              />
            )}
          </Popover>
        </div>
        <div className="rb-row">
          {button('bold')}
          {button('italic')}
          <Split label="الخط السفلي" button={button('underline')}>
            {close => <UnderlineMenu editor={editor} close={close} />}
          </Split>
          {button('strike')}
          {button('subscript')}
          {button('superscript')}
          <Popover icon={<Icon name="text-effects" />} label="تأثيرات النص">
            {close => (
              <ChoiceMenu
                options={EFFECT_CHOICES}
                current={selectionLook(editor.state).text.textEffect ?? null}
                onPick={textEffect => {
                  // The last choice sends null, which takes the effect away; setTextStyle then
                  // removes the mark if nothing else is left in it.
                  setTextStyle(editor, { textEffect })
                  close()
                }}
              />
            )}
          </Popover>
          <TextColor {...context} />
          <Highlight editor={editor} />
          {button('clearFormatting')}
        </div>
      </div>
    </Group>
  )
}

function FontAndSize({ editor, actions }: EditorContext) {
  const { layout, dialogs } = actions
  // The layout is a dependency because the font and size shown rest on it as well as on the state:
  // a new layout must give a new reading even if the selection stays.
  const { font, size } = useFollow(editor, ({ state }) => shownLetters(state, layout), [layout])
  const { heading, body } = designFor(layout).fonts
  // A select can only show a value that is among its options, so a size missing from SIZES is put
  // in front: 13.7 gives [13.7, ...SIZES]. A null size adds nothing here and matches the hidden
  // empty option instead. The options have no value of their own, so picking "12" sends that text,
  // which Number turns into 12 and setSize into "12pt".
  const sizes = size === null || SIZES.includes(size) ? SIZES : [size, ...SIZES]
  const onFailed = (name: string) =>
    dialogs.info('الخط', trWith('تعذّر تنزيل الخط «{0}». تأكد من الاتصال بالإنترنت ثم اختره مرة أخرى.', name))
  return (
    <>
      <FontPicker
        value={font ?? ''}
        theme={{ heading, body }}
        onPick={fontFamily => setTextStyle(editor, { fontFamily })}
        onFailed={onFailed}
      />
      <select
        className="rb-select size"
        aria-label={tr('حجم الخط')}
        title={tr('حجم الخط')}
        data-ar="حجم الخط"
        value={size ?? ''}
        onChange={event => setSize(editor, Number(event.target.value))}
      >
        {size === null && <option value="" hidden />}
        {sizes.map(points => (
          <option key={points}>{points}</option>
        ))}
      </select>
    </>
  )
}

interface MenuProps {
  editor: Editor
  close: () => void
}

function UnderlineMenu({ editor, close }: MenuProps) {
  // Keeps two cases apart: an underline without a variant gives null, and text without an
  // underline gives undefined, so that it isn't shown as having the plain one.
  const { underline } = selectionLook(editor.state).marks
  return (
    <ChoiceMenu
      options={UNDERLINE_VARIANTS}
      current={underline ? (underline.variant ?? null) : undefined}
      onPick={variant => {
        // Sets the mark rather than toggling it, so picking another variant on underlined text
        // changes the line instead of removing it.
        editor.chain().focus().setMark('underline', { variant }).run()
        close()
      }}
    />
  )
}

function TextColor({ editor, actions }: EditorContext) {
  const { layout } = actions
  // A colour set on the text itself comes first. `||` lets an empty string fall through as well as
  // null, to the colour the text is shown in.
  const color = useFollow(
    editor,
    ({ state }) => selectionLook(state).text.color || shownLook(state, layout).color,
    [layout],
  )
  return (
    <Popover icon={<Icon name="font-color" />} label="لون الخط" indicator={color}>
      {close => {
        const { accents, dk2 } = designFor(layout).colors
        const pick = (next: string | null) => {
          setTextStyle(editor, { color: next })
          close()
        }
        return (
          <Swatches
            colors={[...accents, dk2, ...TEXT_COLORS]}
            current={color}
            onPick={pick}
            clearLabel="اللون التلقائي"
            onClear={() => pick(null)}
          />
        )
      }}
    </Popover>
  )
}

function Highlight({ editor }: { editor: Editor }) {
  // Undefined without a highlight. The button then shows the first of HIGHLIGHT_COLORS, but the
  // swatches get undefined, so that colour isn't marked as the current one.
  const color = useFollow(editor, ({ state }) => selectionLook(state).marks.highlight?.color)
  return (
    <Popover icon={<Icon name="highlight" />} label="تمييز النص" indicator={color || HIGHLIGHT_COLORS[0]}>
      {close => (
        <Swatches
          colors={HIGHLIGHT_COLORS}
          current={color || undefined}
          onPick={color => {
            editor.chain().focus().setHighlight({ color }).run()
            close()
          }}
          clearLabel="بدون تمييز"
          onClear={() => {
            editor.chain().focus().unsetHighlight().run()
            close()
          }}
        />
      )}
    </Popover>
  )
}
