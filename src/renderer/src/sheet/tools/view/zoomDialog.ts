// The Zoom dialog.

import type { SheetController } from '../../commands'

const PERCENTAGES = ['200', '100', '75', '50', '25']

export async function zoomDialog(ctl: SheetController): Promise<void> {
  const { cmd } = ctl
  const now = String(Math.round(cmd.zoom * 100))
  const options = [
    ...PERCENTAGES.map(value => ({ value, label: `${value}%` })),
    { value: 'fit', label: 'احتواء التحديد' },
    { value: 'custom', label: 'مخصص' },
  ]
  const answer = await ctl.dialogs.form('تكبير/تصغير', [
    { name: 'zoom', label: 'التكبير', value: PERCENTAGES.includes(now) ? now : 'custom', options },
    { name: 'custom', label: 'مخصص (%)', type: 'number', value: now },
  ])
  if (!answer) ctl.returnFocus()
  else if (answer.zoom === 'fit') cmd.zoomToSelection()
  else cmd.setZoom(Number(answer.zoom === 'custom' ? answer.custom : answer.zoom) / 100)
}
