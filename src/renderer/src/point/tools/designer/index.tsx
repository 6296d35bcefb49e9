// The designer: its button on the Design tab, and the pane of suggestions for the current slide.

import { memo, useCallback, useDeferredValue } from 'react'
import { tr } from '../../../i18n'
import { Btn, Group, Icon, PaneHead } from '../../../ui'
import type { PaneProps, PointProps } from '../../commands'
import { applyDesign, type DesignId, suggestions } from '../../designs'
import type { Backings, DeckTheme, SlideData } from '../../model'
import { SlideView } from '../../stage/render'
import './designer.css'

const TITLE = 'اقتراحات التصميم'
/**
 * Handed to SlideView as the width of each picture.
 */
const TILE_WIDTH = 276

/**
 * All but `slide`, `number` and `onApply` is gathered into `setting` and passed to `suggestions`,
 * so a prop added here reaches that call too.
 */
interface DesignsProps {
  slide: SlideData | null
  theme: DeckTheme
  backings: Backings
  stageW: number
  rtl: boolean
  number: number
  onApply: (id: DesignId) => void
}

/**
 * The memo holds only while every prop keeps its identity. An object or function made inline in
 * the pane would have all the pictures drawn again at each render of the pane.
 */
const Designs = memo(({ slide, number, onApply, ...setting }: DesignsProps) => {
  // No slide and a slide without suggestions both end as an empty list, which shows the hint.
  const designs = slide ? suggestions(slide, setting) : []
  if (!designs.length)
    return <p className="hint">{tr('أضف عنوانًا أو نصًا أو صورة إلى الشريحة لتظهر الاقتراحات.')}</p>
  // Inside the loop `slide` is the suggested version, not the one in the props. Its picture is
  // inert, so nothing in it takes focus or clicks and the whole tile acts as one button.
  return designs.map(({ id, label, slide }) => (
    <button
      key={id}
      type="button"
      className="design-idea"
      title={tr(label)}
      data-ar={label}
      onClick={() => onApply(id)}
    >
      <div inert>
        <SlideView slide={slide} theme={setting.theme} width={TILE_WIDTH} number={number} inkRuns />
      </div>
      {tr(label)}
    </button>
  ))
})

export function DesignerPane({ controller, onClose }: PaneProps) {
  // A key is painted in its box first, and in the six pictures after it.
  const slide = useDeferredValue(controller.slide)
  // Stable for as long as the controller is, which the memo of the list depends on.
  const onApply = useCallback(
    (id: DesignId) => {
      // Read at the click and not from the deferred slide, which may lag behind. Only the design's
      // id comes from the tile, so the design is applied to the slide as it stands now.
      const { deck, slide, dir } = controller
      if (slide) applyDesign(deck, slide.id, id, dir === 'rtl')
    },
    [controller],
  )
  return (
    <aside className="side-pane" aria-label={tr(TITLE)}>
      <PaneHead title={TITLE} icon="designer" onClose={onClose} />
      <div className="pane-body design-ideas">
        <p className="hint">
          {tr('تصاميم لهذه الشريحة من محتواها وألوان السمة. انقر على واحد لتطبيقه، وCtrl+Z للتراجع.')}
        </p>
        <Designs
          slide={slide}
          theme={controller.theme}
          backings={controller.deck.backings}
          stageW={controller.stage.w}
          rtl={controller.dir === 'rtl'}
          number={controller.index + 1}
          onApply={onApply}
        />
      </div>
    </aside>
  )
}

/**
 * The button reads as open whenever the panel on show is the designer, however it was opened.
 */
export const DesignerGroup = ({ cmd }: PointProps) => (
  <Group title="محرر" en="Designer">
    <Btn
      large
      icon={<Icon name="designer" />}
      label={TITLE}
      isOpen={cmd.panel === 'designer'}
      onClick={() => cmd.showPanel('designer')}
    />
  </Group>
)
