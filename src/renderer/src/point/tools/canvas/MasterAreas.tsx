// On the Slide Master: where the titles and the content of slides will stand.

import { tr } from '../../../i18n'
import type { PointProps } from '../../commands'
import { layoutBoxes } from '../../model'

export function MasterAreas({ controller }: PointProps) {
  if (controller.state.view !== 'master') return null
  return layoutBoxes('titleContent', controller.stage.w).map(({ ph, x, y, w, h }) => (
    <div key={ph} className="master-area" style={{ left: x, top: y, width: w, height: h }}>
      {tr(ph === 'title' ? 'منطقة العنوان' : 'منطقة المحتوى')}
    </div>
  ))
}
