// What stands behind the text of every page: a watermark, a colour or fill, a border.

import { useState } from 'react'
import { tr, trWith } from '../../../i18n'
import { type ColorScheme, mix } from '../../../themes'
import { Btn, ColorMenu, CommandMenu, Group, Icon, Popover } from '../../../ui'
import {
  cleanPageBorder,
  cleanPageFill,
  cleanWatermark,
  savedWatermarks,
  saveWatermark,
  type Watermark,
} from '../../design'
import { BorderDialog } from './BorderDialog'
import type { Patch } from './choices'
import { keep } from './commands'
import { FillDialog } from './FillDialog'
import type { Designer } from './useDesigner'
import { MARK_LAYOUTS, TEXT_MARKS, textMark, WatermarkDialog } from './WatermarkDialog'

/**
 * Offers the watermark, colour and border that stand behind the text of the pages. A pick in a
 * menu is applied at once through the designer, while a dialog gathers its choices and hands over
 * a patch when it is done. BackgroundGroup owns the dialogs, one open at a time, and remembers
 * what the layout held when one was opened. That record fills the dialog at first and goes to
 * apply together with the patch.
 */
interface MenuProps {
  designer: Designer
  close: () => void
  openDialog: () => void
}

/**
 * Texts are the outer loop, so the layouts of one text stand next to each other in the gallery.
 */
const READY_MARKS = TEXT_MARKS.flatMap(text => MARK_LAYOUTS.map(({ value }) => textMark(text, value)))

const THUMB_TEXT = 112 // px of type size for all letters together
const THUMB_LETTER = 20 // px at most

/**
 * The type shrinks as the text grows so that it fits the small page. Five letters would give 112 /
 * 5 = 22.4 and are held at 20 px; fourteen letters give 8 px.
 */
function MarkThumb({ mark }: { mark: Watermark }) {
  return (
    <span className="design-paper mark-thumb">
      {mark.kind === 'picture' ? (
        <img src={mark.src} alt="" />
      ) : (
        <span
          dir="auto"
          data-layout={mark.layout}
          style={{ color: mark.color, fontSize: Math.min(THUMB_LETTER, THUMB_TEXT / mark.text.length) }}
        >
          {mark.text}
        </span>
      )}
    </span>
  )
}

/**
 * A picture has no words to be named by, so it gets its place in the whole gallery, counted from
 * 1. A picture at index 2 is number 3 even when the two marks before it are texts.
 */
function markName(mark: Watermark, index: number): string {
  if (mark.kind === 'picture') return trWith('صورة {0}', index + 1)
  return `${mark.text} ${tr(mark.layout === 'diagonal' ? 'قطري' : 'أفقي')}`
}

function WatermarkMenu({ designer, close, openDialog }: MenuProps) {
  const { actions, apply } = designer
  const { userId, layout } = actions
  // Undefined or null when there is no usable watermark. Saving depends on this cleaned value, but
  // removing depends on the raw one, so a stored mark that does not pass cleaning can still be
  // taken off.
  const own = cleanWatermark(layout.watermark)
  const commands = [
    { label: 'علامة مائية مخصصة…', run: openDialog },
    { label: 'إزالة العلامة المائية', disabled: !layout.watermark, run: () => apply({ watermark: null }) },
    {
      label: 'حفظ العلامة الحالية في المعرض',
      disabled: !own,
      run: () => own && keep(designer, () => saveWatermark(userId, own), 'حُفظت العلامة في المعرض'),
    },
  ]
  return (
    <>
      <div className="design-cards design-rows">
        {[...savedWatermarks(userId), ...READY_MARKS].map((watermark, index) => (
          <button
            // biome-ignore lint/suspicious/noArrayIndexKey: the same watermark may be saved twice
            key={index}
            type="button"
            className="choice-card"
            translate="no"
            title={markName(watermark, index)}
            aria-label={trWith('علامة {0}', markName(watermark, index))}
            onClick={() => {
              close()
              apply({ watermark })
            }}
          >
            <MarkThumb mark={watermark} />
          </button>
        ))}
      </div>
      <CommandMenu rows={['line', ...commands]} close={close} />
    </>
  )
}

const WHITE = '#FFFFFF'
const STANDARD_COLORS = [
  ...['#C00000', '#FF0000', '#FFC000', '#FFFF00', '#92D050'],
  ...['#00B050', '#00B0F0', '#0070C0', '#002060', '#7030A0'],
]

/** Ten colours, then three rows of their tints and two of their shades. */
function themeRows({ lt2, dk2, accents }: ColorScheme): string[] {
  // This order fixes the columns of the menu, and every row made below repeats it.
  const first = [WHITE, '#000000', lt2, dk2, ...accents]
  // Amounts are the outer loop and colours the inner one, so each amount gives one whole row and a
  // tint stands in the column of its own colour. With ten colours that makes 10 + 30 + 20 = 60
  // entries.
  const toward = (other: string, amounts: number[]) =>
    amounts.flatMap(amount => first.map(color => mix(color, other, amount)))
  return [...first, ...toward(WHITE, [0.8, 0.6, 0.4]), ...toward('#000000', [0.25, 0.5])]
}

function PageColorMenu({ designer: { actions, design, apply }, close, openDialog }: MenuProps) {
  // A plain colour also clears the fill, so that an earlier gradient or picture does not stay
  // along with it.
  const paint = (pageColor: string) => apply({ pageColor, pageFill: null })
  return (
    <>
      <ColorMenu
        rows={[
          { title: 'ألوان السمة', colors: themeRows(design.colors) },
          { title: 'ألوان قياسية', colors: STANDARD_COLORS },
          { none: 'بلا لون' },
          { more: 'ألوان أخرى', start: WHITE, onPass: paint },
        ]}
        current={actions.layout.pageColor}
        onPick={(color = WHITE) => {
          close()
          // Picking no colour arrives without a value and becomes white through the default. White
          // in either letter case is then stored as no colour, so both picks end up the same.
          paint(color.toUpperCase() === WHITE ? '' : color)
        }}
      />
      <CommandMenu rows={[{ label: 'تأثيرات التعبئة…', run: openDialog }]} close={close} />
    </>
  )
}

export function BackgroundGroup({ designer }: { designer: Designer }) {
  const { actions, design, apply, notify } = designer
  const { pageColor, pageBorder } = actions.layout
  // The dialog's name and the layout seen at its opening are set together, so they cannot
  // disagree. Later changes to the layout leave this record as it was.
  const [opened, setOpened] = useState<{ dialog: 'watermark' | 'fill' | 'border'; seen: Patch } | null>(null)
  const { dialog, seen = {} } = opened ?? {}
  const setDialog = (dialog: 'watermark' | 'fill' | 'border') => {
    const { watermark, pageFill, pageBorder } = actions.layout
    // Values that are absent or do not pass cleaning become null, so a dialog starts either from a
    // usable value or from its own defaults.
    const shown = {
      watermark: cleanWatermark(watermark) ?? null,
      pageFill: cleanPageFill(pageFill) ?? null,
      pageBorder: cleanPageBorder(pageBorder) ?? null,
    }
    setOpened({ dialog, seen: { pageColor, ...shown } })
  }
  const onClose = () => setOpened(null)
  // Closing clears the state, but seen is a constant of this render, so apply still receives what
  // was recorded at opening. The fill dialog's patch sets the page colour too: a gradient's first
  // colour, or none for a picture, so that an older colour does not linger.
  const done = (patch: Patch) => {
    onClose()
    apply(patch, seen)
  }
  return (
    <Group title="خلفية الصفحة">
      <Popover large icon={<Icon name="watermark" />} label="علامة مائية">
        {close => (
          <WatermarkMenu designer={designer} close={close} openDialog={() => setDialog('watermark')} />
        )}
      </Popover>
      <Popover large icon={<Icon name="page-color" />} label="لون الصفحة" indicator={pageColor || undefined}>
        {close => <PageColorMenu designer={designer} close={close} openDialog={() => setDialog('fill')} />}
      </Popover>
      <Btn
        large
        icon={<Icon name="page-borders" />}
        label="حدود الصفحة"
        active={!!pageBorder}
        onClick={() => setDialog('border')}
      />
      {dialog === 'watermark' && (
        <WatermarkDialog
          initial={seen.watermark ?? null}
          notify={notify}
          onClose={onClose}
          onDone={watermark => done({ watermark })}
        />
      )}
      {dialog === 'fill' && (
        <FillDialog
          initial={seen.pageFill ?? null}
          colors={design.colors}
          notify={notify}
          onClose={onClose}
          onDone={pageFill =>
            done({ pageFill, pageColor: pageFill.kind === 'gradient' ? pageFill.from : '' })
          }
        />
      )}
      {dialog === 'border' && (
        <BorderDialog
          initial={seen.pageBorder ?? null}
          onClose={onClose}
          onDone={pageBorder => done({ pageBorder })}
        />
      )}
    </Group>
  )
}
