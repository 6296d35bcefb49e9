// The spreadsheet's part of the start screen.

import type { AppStart } from '../registry'
import './sheet.css'

/** Loaded when the first file is opened. */
async function opening() {
  const [{ LISTS }, files] = await Promise.all([
    import('../../sheet/workspace'),
    import('../../sheet/tools/files'),
  ])
  return { readers: LISTS.readers, ...files }
}

async function whileBusy<T>(reading: Promise<T>): Promise<T> {
  const { classList } = document.documentElement
  classList.add('reading-workbook')
  return reading.finally(() => classList.remove('reading-workbook'))
}

export const SHEET_START: AppStart = {
  tiles: [
    { id: 'blank', title: 'مصنف فارغ', description: 'مصنف فارغ', blank: true, seed: () => ({ fresh: true }) },
  ],
  Thumb: () => <span className="blank-sheet" />,
  async browse(flow, folder) {
    const { readers, openWorkbook } = await opening()
    await openWorkbook(readers, { ...flow, whileBusy }, folder)
  },
  async openFile(flow, file) {
    const { readers, openWorkbookFile } = await opening()
    await openWorkbookFile(readers, { ...flow, whileBusy }, file)
  },
}
