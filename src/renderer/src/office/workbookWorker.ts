// The worker in which a workbook's rows are read: whatever the file holds, the window stays alive.
import { xlsxTables } from './workbookRows'

// What is thrown here reaches the page as the worker's error.
self.onmessage = ({ data }: MessageEvent<Uint8Array>) => self.postMessage(xlsxTables(data))
