// The worker in which a workbook's rows are read: whatever the file holds, the window stays alive.
import type { RowsMessage } from './workbookReading'
import { xlsxTables } from './workbookRows'

// What is thrown here reaches the page as the worker's error.
self.onmessage = ({ data: { file, results } }: MessageEvent<RowsMessage>) =>
  self.postMessage(xlsxTables(file, results))
