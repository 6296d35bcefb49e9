// The Home tab's group for shapes: adding and arranging them, their styles and effects.

import { nameInOrder, tr, trWith } from '../../../i18n'
import { Group, Icon, Popover } from '../../../ui'
import type { PointCommands, PointProps } from '../../commands'
import { FILLS, MenuDrop, MenuItem, ShapePicker, SwatchDrop } from '../pickers'
import { quickStyles } from '../shapes'
import { ArrangeMenu } from './ArrangeMenu'

/**
 * Shown after the theme's two accents, so in the row of samples these take the places from index 2
 * on.
 */
const GLOWS = ['#ffc000', '#00b0f0', '#92d050']

/**
 * Shared by the contents of the quick styles and of the effects. The close comes from the popover
 * or menu around them.
 */
interface MenuProps {
  cmd: PointCommands
  close: () => void
}

/**
 * Every control here acts through cmd on the selected element, apart from the shape picker, which
 * inserts a new one and so is never disabled. The others differ in what they accept: arranging and
 * effects need just a selection, fill and outline also refuse tables, and quick styles refuse ink
 * drawings too. The swatches begin with the theme's accents, so they change with the theme.
 */
export function DrawGroup({ controller, cmd }: PointProps) {
  const { selectedEl: el, theme } = cmd
  // True as well when nothing is selected, so this one flag is enough to disable fill and outline.
  // Testing !el first also lets TypeScript know that el is set where the quick styles go on to
  // read el.kind.
  const isStyledElsewhere = !el || el.kind === 'table' // it has colours and lines of its own
  return (
    <Group title="رسم">
      <Popover large icon={<Icon name="shapes" />} label="أشكال">
        {close => (
          <ShapePicker
            onPick={shape => {
              // The popover is closed before the command runs; the quick styles and the glow
              // samples keep the same order.
              close()
              cmd.insertShape(shape)
            }}
          />
        )}
      </Popover>
      <MenuDrop large icon={<Icon name="bring-front" />} label="ترتيب" disabled={!el}>
        {close => <ArrangeMenu controller={controller} cmd={cmd} close={close} />}
      </MenuDrop>
      <Popover
        large
        icon={<Icon name="brush" />}
        label="أنماط سريعة"
        disabled={isStyledElsewhere || el.kind === 'ink'}
      >
        {close => <QuickStyles cmd={cmd} close={close} />}
      </Popover>
      <div className="rb-col">
        <SwatchDrop
          showLabel
          icon={<Icon name="fill" />}
          label="تعبئة الشكل"
          disabled={isStyledElsewhere}
          colors={[theme.accent, theme.accent2, ...FILLS]}
          current={el?.fill ?? undefined}
          clearLabel="بلا تعبئة"
          onPick={cmd.fill}
        />
        <SwatchDrop
          showLabel
          icon={<Icon name="outline-color" />}
          label="مخطط تفصيلي للشكل"
          disabled={isStyledElsewhere}
          colors={[theme.accent, ...FILLS]}
          current={el?.line ?? undefined}
          clearLabel="بلا مخطط"
          onPick={cmd.outline}
        />
        <MenuDrop showLabel icon={<Icon name="effects" />} label="تأثيرات الشكل" disabled={!el}>
          {close => <Effects cmd={cmd} close={close} />}
        </MenuDrop>
      </div>
    </Group>
  )
}

/**
 * Draws one sample button for each style of the theme, on the theme's own background so that the
 * colours look as they would on a slide. A style without a line gets a transparent border of 1px.
 * The border is capped at 3px in the sample alone: a lineW of 6 is drawn as 3.
 */
function QuickStyles({ cmd, close }: MenuProps) {
  const { theme } = cmd
  return (
    <div className="quick-styles" style={{ background: theme.bg }}>
      {quickStyles(theme).map(({ fill, line = 'transparent', lineW = 1, color }, i) => (
        <button
          // biome-ignore lint/suspicious/noArrayIndexKey: a style is known by its number
          key={i}
          type="button"
          aria-label={trWith('نمط {0}', i + 1)}
          title={trWith('نمط {0}', i + 1)}
          data-ar={`نمط ${i + 1}`}
          style={{ background: fill, border: `${Math.min(lineW, 3)}px solid ${line}`, color }}
          onClick={() => {
            close()
            // The style is sent by its index, not by its colours, so the order of quickStyles is
            // part of the contract with the command. The labels count from one: the button named 1
            // sends 0.
            cmd.quickStyle(i)
          }}
        >
          Abc
        </button>
      ))}
    </div>
  )
}

/**
 * The shadow is an item with a check mark, read from the selected element, whereas the glow is
 * picked from samples and shows no current choice. All three kinds go through cmd.effect, and the
 * glow alone passes a colour. The last item sends 'none'.
 */
function Effects({ cmd, close }: MenuProps) {
  const { accent, accent2 } = cmd.theme
  return (
    <>
      <MenuItem
        label="ظل"
        checked={!!cmd.selectedEl?.shadow}
        close={close}
        onClick={() => cmd.effect('shadow')}
      />
      <div className="menu-title">{tr('توهج')}</div>
      <div className="glow-samples">
        {[accent, accent2, ...GLOWS].map((color, i) => (
          <button
            // biome-ignore lint/suspicious/noArrayIndexKey: an accent may be one of the fixed colours
            key={i}
            type="button"
            aria-label={trWith('توهج {0}', color)}
            title={nameInOrder(trWith('توهج {0}', color))}
            data-ar={`توهج ${color}`}
            style={{ boxShadow: `0 0 6px 2px ${color}` }}
            onClick={() => {
              close()
              // Sends the colour string itself, the same one that draws the sample's box shadow
              // and stands in its label.
              cmd.effect('glow', color)
            }}
          />
        ))}
      </div>
      <MenuItem label="بلا تأثيرات" close={close} onClick={() => cmd.effect('none')} />
    </>
  )
}
