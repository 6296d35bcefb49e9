// The parts of a theme one by one: colours, fonts, paragraph spacing and the effect of drawings.

import { useState } from 'react'
import { dialogResult } from '../../../../../common/bothChanges'
import { tr, trWith } from '../../../i18n'
import { COLOR_SCHEMES, type ColorScheme, EFFECTS, FONT_SCHEMES } from '../../../themes'
import { Btn, CommandMenu, FontsIcon, Group, Icon, Popover } from '../../../ui'
import { fontList, SPACING_SCHEMES, savedColorSchemes, savedFontSchemes } from '../../design'
import { unlessDefault } from './choices'
import { customSpacing, keepNamed, setAsDefault } from './commands'
import { Entry, shownName } from './Entry'
import { ColorsDialog, FontsDialog } from './SchemeDialogs'
import { BodyLines, Colors } from './samples'
import type { Designer } from './useDesigner'

/** Each accent is a colour by itself. */
const apart = ({ accents, ...others }: ColorScheme) => ({ ...others, accents: { ...accents } })

/**
 * Brings together three states of the scheme: as the dialog first saw it, as the person made it,
 * and as it is in effect now. All three go through `apart` first, so the merge gets the accents
 * under the keys 0 to 5 and not as one array.
 */
function colorsResult(seen: ColorScheme, made: ColorScheme, now: ColorScheme): ColorScheme {
  const { accents, ...others } = dialogResult(apart(seen), apart(made), apart(now))
  // Turns the keyed accents back into an array. Object.values lists whole-number keys in ascending
  // order, so every accent returns to its own position even if the merge wrote the keys in another
  // order, such as 2, 0, 1.
  return { ...others, accents: Object.values(accents) as ColorScheme['accents'] }
}

interface MenuProps {
  designer: Designer
  close: () => void
}

/**
 * Black and white are fixed here and not read from the scheme; with six accents a row shows ten
 * colours.
 */
const schemeColors = ({ dk2, lt2, accents }: ColorScheme) => ['#000000', '#FFFFFF', dk2, lt2, ...accents]

/**
 * The person's saved schemes come before the built-in ones. Those made in the dialog all have the
 * id 'custom', so the key joins id and name, and the current row is found by name alone. Choosing
 * the default scheme writes null, through `unlessDefault`.
 */
function ColorRows({ designer, close }: MenuProps) {
  return (
    <div className="menu design-rows">
      {[...savedColorSchemes(designer.actions.userId), ...COLOR_SCHEMES].map(scheme => (
        <Entry
          key={`${scheme.id} ${scheme.name}`}
          kind="row"
          designer={designer}
          patch={{ colorScheme: unlessDefault(scheme) }}
          label={`ألوان ${scheme.name}`}
          name={trWith('ألوان {0}', shownName(scheme))}
          current={scheme.name === designer.design.colors.name}
          close={close}
        >
          <Colors colors={schemeColors(scheme)} />
          <bdi>{shownName(scheme)}</bdi>
        </Entry>
      ))}
    </div>
  )
}

/**
 * Works as ColorRows does, with saved schemes first and the current one found by name, but each
 * sample is set in the scheme's own heading and body fonts, so a row shows what it would bring.
 */
function FontRows({ designer, close }: MenuProps) {
  return (
    <div className="menu design-rows">
      {[...savedFontSchemes(designer.actions.userId), ...FONT_SCHEMES].map(scheme => (
        <Entry
          key={`${scheme.id} ${scheme.name}`}
          kind="row"
          designer={designer}
          patch={{ fontScheme: unlessDefault(scheme) }}
          label={`خطوط ${scheme.name}`}
          name={trWith('خطوط {0}', shownName(scheme))}
          current={scheme.name === designer.design.fonts.name}
          close={close}
        >
          <span className="design-paper font-sample">
            <span style={{ fontFamily: fontList(scheme.heading) }}>{tr('عنوان Aa')}</span>
            <small style={{ fontFamily: fontList(scheme.body) }}>{tr('نص Aa')}</small>
          </span>
          <bdi>{shownName(scheme)}</bdi>
        </Entry>
      ))}
    </div>
  )
}

/**
 * A chosen spacing is stored whole, not just by its id, and the first entry writes null, which
 * gives the paragraphs back to the style set.
 */
function SpacingMenu({ designer, close }: MenuProps) {
  // Empty as long as the document has no spacing of its own; then the default entry is the current
  // one and no scheme below matches.
  const own = designer.actions.layout.paragraphSpacing
  // `as const` keeps kind as the literal 'row'. Without it the type would widen to string and
  // could no longer stand for one particular kind when spread into an Entry.
  const entry = { kind: 'row', designer, close } as const
  return (
    <div className="menu">
      <Entry
        {...entry}
        patch={{ paragraphSpacing: null }}
        label="الافتراضي"
        name={tr('الافتراضي')}
        current={!own}
      >
        {tr('الافتراضي (من مجموعة الأنماط)')}
      </Entry>
      {SPACING_SCHEMES.map(paragraphSpacing => {
        const { id, name, before, after, line } = paragraphSpacing
        return (
          <Entry
            key={id}
            {...entry}
            patch={{ paragraphSpacing }}
            label={name}
            name={tr(name)}
            current={own?.id === id}
          >
            <span className="design-paper spacing-sample">
              <BodyLines gap={line * 1.5} style={{ marginBottom: Math.max(1, line * 1.5) + after / 2 }} />
              <i />
            </span>
            <span className="two-lines">
              <b>{tr(name)}</b>
              <small>{trWith('قبل {0} نقطة، بعد {1} نقطة، أسطر {2}', before, after, line)}</small>
            </span>
          </Entry>
        )
      })}
      <CommandMenu
        rows={['line', { label: 'تباعد فقرات مخصص…', run: () => customSpacing(designer) }]}
        close={close}
      />
    </div>
  )
}

/**
 * Each effect is drawn in the first accent of the design in effect, so the cards change with the
 * colour scheme. Only the id of the effect is written, unlike colours and fonts, which are stored
 * as whole schemes.
 */
function EffectCards({ designer, close }: MenuProps) {
  const { colors, effect } = designer.design
  return (
    <div className="design-cards effect-cards">
      {EFFECTS.map(choice => (
        <Entry
          key={choice.id}
          kind="card"
          designer={designer}
          patch={{ effect: choice.id }}
          label={`تأثير ${choice.name}`}
          name={trWith('تأثير {0}', shownName(choice))}
          current={choice.id === effect}
          unpreviewed
          close={close}
        >
          <i data-effect={choice.id} style={{ color: colors.accents[0] }} />
          {shownName(choice)}
        </Entry>
      ))}
    </div>
  )
}

/**
 * Holds which dialog is open and renders it beside the popovers, not inside them. The menu command
 * that opens a dialog also closes its menu, and a dialog living in that menu would go away with
 * it.
 */
export function SchemesGroup({ designer }: { designer: Designer }) {
  // One value for both dialogs, so they can't be open together.
  const [dialog, setDialog] = useState<'colors' | 'fonts' | null>(null)
  const { design, apply } = designer
  const onClose = () => setDialog(null)
  // The line and the command that end both the colour and the font menu. Running it only sets the
  // state above; the dialog then appears with the next render.
  const customize = (label: string, kind: typeof dialog, close: () => void) => (
    <CommandMenu rows={['line', { label, run: () => setDialog(kind) }]} close={close} />
  )
  // The button shows the first four accents of the design in effect, which is never a preview, so
  // it stays still while the pointer crosses the cards.
  const accents = <Colors className="accent-block" colors={design.colors.accents.slice(0, 4)} />
  return (
    <Group title="السمة">
      <Popover large icon={accents} label="ألوان">
        {close => (
          <>
            <ColorRows designer={designer} close={close} />
            {customize('تخصيص الألوان…', 'colors', close)}
          </>
        )}
      </Popover>
      <Popover large icon={<FontsIcon />} label="خطوط">
        {close => (
          <>
            <FontRows designer={designer} close={close} />
            {customize('تخصيص الخطوط…', 'fonts', close)}
          </>
        )}
      </Popover>
      <div className="rb-col">
        <Popover showLabel icon={<Icon name="line-spacing" size={18} />} label="تباعد الفقرات">
          {close => <SpacingMenu designer={designer} close={close} />}
        </Popover>
        <Popover showLabel icon={<Icon name="effects" size={18} />} label="تأثيرات">
          {close => <EffectCards designer={designer} close={close} />}
        </Popover>
        <Btn
          showLabel
          icon={<Icon name="check" size={18} />}
          label="تعيين كافتراضي"
          onClick={() => setAsDefault(designer)}
        />
      </div>
      {dialog === 'colors' && (
        <ColorsDialog
          initial={design.colors}
          onClose={onClose}
          onDone={(colorScheme, seen) => {
            onClose()
            // `design.colors` is what is in effect at the last render, not at opening, so it
            // serves as the present side of the merge, while `seen` is the side from opening.
            apply({ colorScheme: colorsResult(seen, colorScheme, design.colors) })
            // The person's list gets the scheme exactly as made in the dialog, while the document
            // gets the merged one. Nothing waits for this, because `keep` itself reports a failed
            // write and the document's change does not depend on it.
            void keepNamed(designer, 'colors', colorScheme)
          }}
        />
      )}
      {dialog === 'fonts' && (
        <FontsDialog
          initial={design.fonts}
          onClose={onClose}
          onDone={(fontScheme, seen) => {
            onClose()
            // A font scheme has its heading and body as plain fields, so it goes into the merge
            // directly, without the splitting that accents need.
            apply({ fontScheme: dialogResult(seen, fontScheme, design.fonts) })
            void keepNamed(designer, 'fonts', fontScheme)
          }}
        />
      )}
    </Group>
  )
}
