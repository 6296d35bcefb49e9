// The Insert tab's groups for slides, links, text and symbols.

import type { CSSProperties } from 'react'
import { tr } from '../../../i18n'
import { Btn, ChoiceMenu, Group, Icon, Popover } from '../../../ui'
import type { PointProps } from '../../commands'
import type { ZoomMode } from '../../insert'
import type { ElementPatch } from '../../model'
import { ChoiceDrop, closing, LayoutPicker } from '../pickers'
import { WORDART } from './wordArt'
import { ZOOM_TITLES } from './ZoomDialog'

/**
 * Each value is the name of a command, called below as cmd[name](). The const assertion keeps the
 * names as literal types, so a misspelt one fails to compile.
 */
const SLIDE_CHOICES = [
  { value: 'duplicateSlide', label: 'تكرار الشريحة المحددة' },
  { value: 'reuseSlides', label: 'إعادة استخدام الشرائح...' },
] as const

/**
 * Object.entries widens the keys to string, hence the cast. The titles are a full record of
 * ZoomMode, so each mode gets its item.
 */
const ZOOM_CHOICES = Object.entries(ZOOM_TITLES).map(([mode, label]) => ({ value: mode as ZoomMode, label }))

/**
 * One popover holds two kinds of choice: a layout goes to cmd.newSlide as an argument, while the
 * items under the line call their command without any.
 */
export function InsertSlidesGroup({ cmd }: PointProps) {
  return (
    <Group title="الشرائح">
      <Popover large icon={<Icon name="slide-add" />} label="شريحة جديدة">
        {close => (
          <>
            <LayoutPicker cmd={cmd} on="new" onPick={closing(close, cmd.newSlide)} />
            <div className="menu-line" />
            <ChoiceMenu options={SLIDE_CHOICES} onPick={closing(close, name => cmd[name]())} />
          </>
        )}
      </Popover>
    </Group>
  )
}

/**
 * A link needs a selected element or an open text box, because askForLink can mark words as well
 * as set an element's action. An action belongs to an element alone, so its button asks for a
 * selection.
 */
export function LinksGroup({ cmd }: PointProps) {
  return (
    <Group title="الارتباطات">
      <ChoiceDrop
        large
        icon={<Icon name="thumbnails" />}
        label="تكبير/تصغير الشرائح"
        options={ZOOM_CHOICES}
        onPick={cmd.zoomInsert}
      />
      <div className="rb-col">
        <Btn
          showLabel
          icon={<Icon name="link" />}
          label="ارتباط"
          shortcut="Ctrl+K"
          disabled={!cmd.hasSelection && !cmd.editing}
          onClick={cmd.link}
        />
        <Btn
          showLabel
          icon={<Icon name="hand" />}
          label="إجراء"
          disabled={!cmd.hasSelection}
          onClick={cmd.action}
        />
      </div>
    </Group>
  )
}

/**
 * Translates a WordArt patch into CSS for the small letter on its tile. Nothing here touches the
 * slide; the style itself is applied by the wordArt command.
 */
function tileStyle({ color, textLine, textShadow, textGlow }: ElementPatch): CSSProperties {
  // Two layers of the same colour, 5 and 9 pixels wide, make the glow. Without a glow colour this
  // stays undefined and sets no style.
  const glow = textGlow && `0 0 5px ${textGlow}, 0 0 9px ${textGlow}`
  // Shadow and glow share the one CSS property, so a patch with both would show only the shadow.
  // None of the styles in WORDART has both.
  return {
    color,
    WebkitTextStroke: textLine && `1.2px ${textLine}`,
    textShadow: textShadow ? '2px 2px 2px rgb(0 0 0 / 40%)' : glow,
  }
}

/**
 * A tile passes its position to cmd.wordArt, which looks it up in the same WORDART list, so the
 * list must not be filtered or sorted here. Each tile has the theme's background and gets its
 * patch from the current theme, and so previews the colours that the command will use.
 */
export function InsertTextGroup({ cmd }: PointProps) {
  return (
    <Group title="نص">
      <Btn large icon={<Icon name="text-box" />} label="مربع نص" onClick={cmd.insertText} />
      <Popover large icon={<Icon name="wordart" />} label="WordArt">
        {close => (
          <div className="slide-wordart" role="menu">
            {WORDART.map(({ id, label, patch }, i) => (
              <button
                key={id}
                type="button"
                role="menuitem"
                aria-label={tr(label)}
                title={tr(label)}
                data-ar={label}
                style={{ background: cmd.theme.bg, ...tileStyle(patch(cmd.theme)) }}
                onClick={closing(close, () => cmd.wordArt(i))}
              >
                A
              </button>
            ))}
          </div>
        )}
      </Popover>
      <div className="rb-col">
        <Btn showLabel icon={<Icon name="footer" />} label="رأس وتذييل" onClick={cmd.headerFooter} />
        <Btn showLabel icon={<Icon name="calendar" />} label="التاريخ والوقت" onClick={cmd.dateTime} />
        <Btn showLabel icon={<Icon name="page-number" />} label="رقم الشريحة" onClick={cmd.slideNumber} />
      </div>
    </Group>
  )
}

/**
 * The two buttons take different ways: a symbol opens the dialog of this tab, while an equation is
 * passed to the drawing command.
 */
export function SymbolsGroup({ cmd }: PointProps) {
  return (
    <Group title="رموز">
      <div className="rb-col">
        <Btn
          showLabel
          icon={<Icon name="equation" />}
          label="معادلة"
          onClick={() => cmd.drawing('equation')}
        />
        <Btn showLabel icon={<Icon name="symbol" />} label="رمز" onClick={cmd.symbol} />
      </div>
    </Group>
  )
}
