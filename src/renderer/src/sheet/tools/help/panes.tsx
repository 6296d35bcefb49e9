// The shared panes of help and the feedback dialog, with the spreadsheet's own content.

import { useState } from 'react'
import { FeedbackDialog, HelpPane, SupportPane, TrainingPane, WhatsNewPane } from '../../../help'
import { trWith } from '../../../i18n'
import { type Hosted, type HostedProps, type SidePane, useController, useWatch } from '../../commands'
import { SHEET_ARTICLES, SHEET_TOPICS } from './articles'
import { SHEET_LESSONS } from './lessons'
import { SHEET_WHATS_NEW } from './news'
import './help.css'

/**
 * Passed to the shared panes and the feedback dialog, which take the program's name from their
 * caller.
 */
const APP = 'Gridmont'

const SUPPORT_TOPICS = [
  'الحفظ والملفات',
  'المزامنة بين الأجهزة',
  'الصيغ والدوال',
  'الطباعة وPDF',
  'ملفات Excel',
  'غير ذلك',
]

/**
 * The count of cells is taken when the pane opens and stays the same while it is open, whereas the
 * number of sheets, the zoom and the connection are read anew whenever the watched function runs.
 */
function Support({ onClose }: HostedProps<void>) {
  const { book, screen } = useController()
  const { session } = screen
  // Counted once: a map finds its size by walking all its entries.
  const [cells] = useState(() => book.sheets().reduce((sum, sheet) => sum + sheet.cells.size, 0))
  const context = useWatch(({ state }) => {
    const sheets = book.sheets()
    const words = 'المصنف المفتوح: {0} ورقة، {1} خلية فيها بيانات، تكبير {2}%'
    // The shape belongs to the shared support pane: `pages` carries the number of sheets, and
    // `words` is 0 because words aren't counted here. A zoom of 1.25 stays 1.25 in its field and
    // reads 125% in the summary.
    return {
      app: APP,
      pages: sheets.length,
      words: 0,
      view: state.viewMode,
      zoom: state.zoom,
      online: screen.online(),
      local: !!session.local,
      server: session.serverUrl,
      summary: trWith(words, sheets.length, cells, Math.round(state.zoom * 100)),
    }
  })
  return <SupportPane session={session} context={context} topics={SUPPORT_TOPICS} onClose={onClose} />
}

/**
 * Puts a view in the side slot, the place that all the panes below share.
 */
const pane = (View: SidePane['View']): SidePane => ({ slot: 'side', View })

/**
 * The keys are the names by which the ribbon, F1 and the help commands ask for a pane. Each pane
 * object is made once, when the module loads, and must stay the same object, because whether it is
 * shown is asked with the object itself.
 */
export const HELP_PANES = {
  help: pane(({ onClose }) => <HelpPane articles={SHEET_ARTICLES} topics={SHEET_TOPICS} onClose={onClose} />),
  training: pane(({ onClose }) => (
    <TrainingPane lessons={SHEET_LESSONS} storageKey="gridmont:lessons" onClose={onClose} />
  )),
  whatsNew: pane(({ onClose }) => <WhatsNewPane groups={SHEET_WHATS_NEW} app={APP} onClose={onClose} />),
  support: pane(Support),
}
/**
 * Follows from the object above: a pane added there becomes a valid argument of `help.show`
 * without further changes.
 */
export type HelpPanel = keyof typeof HELP_PANES

function Feedback({ onClose }: HostedProps<void>) {
  const ctl = useController()
  // Runs once the feedback is sent: the dialog goes first, then the thanks appear over the sheet.
  const onSent = () => {
    onClose()
    ctl.toast('شكرًا، وصلت ملاحظتك')
  }
  return <FeedbackDialog session={ctl.screen.session} app={APP} onClose={onClose} onSent={onSent} />
}

/**
 * Has a slot of its own, apart from the side panes, so it isn't among the keys of HELP_PANES and
 * `help.panel` never reports it.
 */
export const FEEDBACK_DIALOG: Hosted = { slot: 'feedback', View: Feedback }
