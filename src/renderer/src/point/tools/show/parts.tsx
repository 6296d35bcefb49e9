// The show's places in the editor beside its own tabs.

import { Btn, Icon } from '../../../ui'
import type { PointProps } from '../../commands'
import { SlideShow } from '../../stage/show'
import { StatusButton } from '../status'
import { showSlice } from './presenting'

/**
 * Draws nothing while `running` is null. `Presenting` asks for a redraw whenever it sets or clears
 * that field, which is what brings the show up and takes it down.
 */
export function ShowOverlay({ controller }: PointProps) {
  const { running } = controller.slice(showSlice)
  return running && <SlideShow show={running} />
}

/**
 * Both buttons begin at the current slide: the first always inside the window, the second as the
 * deck's show settings and the preferences direct.
 */
export const ShowItem = ({ cmd }: PointProps) => (
  <>
    <StatusButton icon="read-mode" label="عرض القراءة" onClick={cmd.readingView} />
    <StatusButton
      icon="slideshow"
      label="عرض الشرائح"
      title="عرض الشرائح من الشريحة الحالية (Shift+F5)"
      onClick={cmd.showFromCurrent}
    />
  </>
)

/**
 * Runs the same command as the reading button in the status bar, drawn large for a ribbon.
 */
export const ReadingViewButton = ({ cmd }: PointProps) => (
  <Btn large icon={<Icon name="read-mode" />} label="عرض القراءة" onClick={cmd.readingView} />
)
