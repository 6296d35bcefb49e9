// On the Slide Master: where the titles and the content of slides will stand.

import { tr } from '../../../i18n'
import type { PointProps } from '../../commands'
import { boxesBehind } from '../../structure'

export function MasterAreas({ controller }: PointProps) {
  if (controller.state.view !== 'master') return null
  const { deck, slide } = controller
  return boxesBehind(deck, { layout: 'titleContent', fileLayout: slide?.fileLayout }).map(
    ({ ph, x, y, w, h }) => (
      <div key={ph} className="master-area" style={{ left: x, top: y, width: w, height: h }}>
        {tr(ph === 'title' ? 'منطقة العنوان' : 'منطقة المحتوى')}
      </div>
    ),
  )
}
