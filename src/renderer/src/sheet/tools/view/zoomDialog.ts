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
    { name: 'custom', label: 'مخصص (%)', type: 'number', value: now, chooses: { zoom: 'custom' } },
  ])
  if (!answer) return ctl.returnFocus()
  const { zoom, custom } = answer
  if (zoom === 'fit') cmd.zoomToSelection()
  else cmd.setZoom(Number(zoom === 'custom' ? custom : zoom) / 100)
}
