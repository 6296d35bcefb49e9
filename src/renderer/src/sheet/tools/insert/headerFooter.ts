// Header & Footer: the two texts in the middle of a printed page's margins.

import { dialogResult } from '../../../../../common/bothChanges'
import { untouched } from '../../../ui'
import { commandGroup, type SheetController } from '../../commands'
import { type HeaderSide, hfOf, withText } from '../../model/headerFooter'
import type { SheetPageSetup } from '../../model/records'

interface HeaderFooterCommands {
  headerFooter(): void
}

declare module '../../commands/contract' {
  interface InsertCommands extends HeaderFooterCommands {}
}

/** Once Page Setup has stored parts for a side, its plain text is no longer printed. */
function withCentre(page: SheetPageSetup, side: HeaderSide, text: string): SheetPageSetup {
  const { hf } = page
  // Without stored parts the plain field is enough, and an empty text clears it. Otherwise only
  // the centre part changes, and the plain field is emptied so that the two cannot disagree.
  if (!hf?.[side]) return { ...page, [side]: text || undefined }
  return { ...page, [side]: undefined, hf: withText(hf, side, 'c', text) }
}

async function headerFooter(ctl: SheetController): Promise<void> {
  // Held for the whole command, so the answer goes to the sheet it was asked for even if another
  // is shown by then.
  const { sheet } = ctl
  // A function, because the page setup has to be read again after the form closes.
  const page = () => sheet.field('page') ?? {}
  const fieldsNow = () => {
    const { header, footer } = hfOf(page())
    return [
      { name: 'header', label: 'الرأس', value: header?.c },
      { name: 'footer', label: 'التذييل', value: footer?.c },
    ]
  }
  const fields = fieldsNow()
  const answer = await ctl.dialogs.form('رأس وتذييل الصفحة', fields, 'حفظ')
  ctl.returnFocus()
  if (!answer) return
  // Compares the fields as first shown, the answer and the fields as they stand now, so a change
  // made elsewhere while the form was open is taken into account.
  const { header, footer } = dialogResult(untouched(fields), answer, untouched(fieldsNow()))
  // The footer is set on the result of the header, so both reach the sheet in one step.
  const next = withCentre(withCentre(page(), 'header', header.trim()), 'footer', footer.trim())
  ctl.apply('objects', () => ctl.cmd.layout.setPage(next, sheet), sheet)
}

export const HEADER_FOOTER = commandGroup<HeaderFooterCommands>(
  { headerFooter: { needs: 'objects', commits: true, run: ctl => void headerFooter(ctl) } },
  'ins',
)
